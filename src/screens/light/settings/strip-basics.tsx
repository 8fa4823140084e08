import type { Dispatch, SetStateAction } from 'react'
import { StyleSheet, View } from 'react-native'
import type { LocalDevice } from '../../../domain'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { useDevices } from '../../../state/devices'
import { useToast } from '../../../state/toast'
import { CardSection, Field, GlassCard, PrimaryButton, SwitchRow, useErrorFeedback } from '../../../ui'
import { AreaChoices } from '../../onboarding'
import { useOneAction, useRunning } from '../../one-action'
import { humanError, metadataOf, type StripEdits, stripForm } from './settings-rules'

type StripBasicsProps = {
  device: LocalDevice
  canChange: boolean
  edits: StripEdits
  onEdit: Dispatch<SetStateAction<StripEdits>>
}

/** What the strip is called and where it belongs. Nothing counts until it is saved. */
export function StripBasics({ device, canChange, edits, onEdit }: StripBasicsProps) {
  const t = useTx()
  const areas = useCorvane((account) => account.areas)
  const updateDevice = useDevices((hub) => hub.updateDevice)
  const notify = useToast((toasts) => toasts.notify)
  const reportError = useErrorFeedback()
  const action = useOneAction()
  const isSaving = useRunning(action, Boolean)
  const form = stripForm(device, edits)
  const isLocked = !canChange || isSaving
  const edit = (change: StripEdits) => onEdit((before) => ({ ...before, ...change }))

  const save = () =>
    action.run(true, async (isStillHere) => {
      try {
        await updateDevice(device.id, metadataOf(form))
        if (!isStillHere()) return
        onEdit({})
        notify(t('light.settings.saved'))
      } catch (error) {
        const title = t('light.settings.saveFailed')
        if (isStillHere()) reportError(error, { title, message: humanError(error) })
      }
    })

  return (
    <View style={styles.basics}>
      <CardSection isPadded title={t('light.settings.basics')}>
        <Field
          label={t('light.settings.deviceName')}
          value={form.name}
          maxLength={40}
          editable={!isLocked}
          onChangeText={(name) => edit({ name })}
        />
        <AreaChoices
          areas={areas}
          areaId={form.areaId}
          disabled={isLocked}
          onChange={(areaId) => edit({ areaId })}
        />
      </CardSection>
      <GlassCard flat>
        <SwitchRow
          title={t('light.settings.homeDisplay')}
          subtitle={t('light.settings.homeDisplayHint')}
          value={form.homeVisible}
          disabled={isLocked}
          onChange={(homeVisible) => edit({ homeVisible })}
        />
      </GlassCard>
      <PrimaryButton
        label={t(isSaving ? 'common.savingShort' : 'light.settings.save')}
        isRunning={isSaving}
        disabled={!canChange || !form.name.trim()}
        onPress={save}
      />
    </View>
  )
}

const styles = StyleSheet.create({ basics: { gap: 12 } })
