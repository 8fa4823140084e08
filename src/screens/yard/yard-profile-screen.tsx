import { useState } from 'react'
import { Keyboard, StyleSheet, View } from 'react-native'
import { createIdempotentRequestTracker, getCorvaneClient } from '../../cloud'
import { validYardTimeZone } from '../../domain'
import { useTx } from '../../i18n'
import { useCorvane, useCorvaneStore } from '../../state/account'
import { useGarden, useMayControl } from '../../state/garden'
import { useToast } from '../../state/toast'
import {
  CardSection,
  Field,
  Footer,
  PrimaryButton,
  Screen,
  ScreenHeader,
  Text,
  useErrorFeedback,
  ViewOnlyNotice,
} from '../../ui'
import type { ScreenProps } from '../navigation'
import { useRunning } from '../one-action'
import { perGarden } from '../per-garden'
import { useUnsavedWork } from '../unsaved-work'
import { TimeZoneField } from './time-zone-field'
import { getDeviceTimezone } from './time-zones'
import { useYardFormScope } from './use-yard-form-scope'
import { createCloudYardUpdateInput } from './yard-input'

export const YardProfileScreen = perGarden(YardProfile, ({ accountId, yardId }) => [accountId, yardId])

function YardProfile({ navigation: { goBack } }: ScreenProps<'YardProfile'>) {
  const t = useTx()
  const yard = useGarden((garden) => garden.activeYard)
  const mayControl = useMayControl()
  const [opened] = useState(yard)
  const [name, setName] = useState(opened.name)
  const [address, setAddress] = useState(opened.location)
  const [timeZone, setTimeZone] = useState(opened.timezone)
  const [phoneZone] = useState(getDeviceTimezone)
  const isChanged = name !== opened.name || address !== opened.location || timeZone !== opened.timezone
  const leaveSettled = useUnsavedWork(isChanged)
  const { isSaving, save } = useProfileSave(() => leaveSettled(goBack))
  const isComplete = name.trim() !== '' && address.trim() !== '' && validYardTimeZone(timeZone)

  return (
    <>
      <ScreenHeader
        title={t('yards.profile')}
        subtitle={t(mayControl ? 'yards.modifySave' : 'yards.guestView')}
        onBack={goBack}
      />
      <Screen contentStyle={styles.content}>
        <CardSection title={t('yards.code')} isPadded>
          <Text kind="title" selectable style={styles.figures}>
            {yard.yardCode}
          </Text>
          <Text>{t('yards.codeHelp')}</Text>
        </CardSection>
        <CardSection title={t('yards.basicProfile')} isPadded>
          <View style={styles.field}>
            <Field label={t('yards.name')} value={name} onChangeText={setName} editable={mayControl} />
            {mayControl && !name.trim() && <Text kind="detail">{t('yards.neededToSave')}</Text>}
          </View>
          <View style={styles.field}>
            <Field
              label={t('yards.address')}
              placeholder={mayControl ? t('yards.addressPlaceholder') : '—'}
              autoComplete="street-address"
              value={address}
              onChangeText={setAddress}
              editable={mayControl}
            />
            {mayControl && !address.trim() && <Text kind="detail">{t('yards.neededToSave')}</Text>}
          </View>
          <TimeZoneField
            value={timeZone}
            phoneZone={phoneZone}
            phoneNote={t('timezones.phoneCurrent')}
            hint={t('yards.timezoneHint')}
            isLocked={!mayControl || isSaving}
            onChange={setTimeZone}
          />
        </CardSection>
        {!mayControl && <ViewOnlyNotice title={t('yards.guestProfileOnly')} />}
      </Screen>
      {mayControl && (
        <Footer>
          <PrimaryButton
            label={t(isSaving ? 'common.saving' : 'yards.saveProfile')}
            isRunning={isSaving}
            disabled={!isComplete}
            onPress={() => save({ name, address, timeZone })}
            style={styles.save}
          />
        </Footer>
      )}
    </>
  )
}

function useProfileSave(goBack: () => void) {
  const t = useTx()
  const report = useErrorFeedback()
  const notify = useToast((toasts) => toasts.notify)
  const account = useCorvaneStore()
  const accountId = useCorvane((state) => state.accountId)
  const yardId = useGarden((garden) => garden.activeYardId)
  const updateYard = useGarden((garden) => garden.updateYard)
  const [requests] = useState(() => createIdempotentRequestTracker())
  const action = useYardFormScope(accountId, yardId)

  function save(fields: { name: string; address: string; timeZone: string }) {
    const { authStatus, refresh } = account.getState()
    const isInCloud = authStatus !== 'unconfigured'
    if (isInCloud && (authStatus !== 'signed-in' || !accountId)) return report(new Error('unauthenticated'))

    const work = async (isStillHere: () => boolean) => {
      if (isInCloud) {
        const input = createCloudYardUpdateInput(requests, fields, accountId, yardId)
        await getCorvaneClient().yards.update(yardId, input)
        if (!isStillHere()) return
        requests.clear()
        await refresh(yardId)
      } else {
        const { name, address, timeZone } = fields
        updateYard({ name: name.trim(), location: address.trim(), timezone: timeZone })
      }
      if (!isStillHere()) return
      notify(t('yards.profileSaved'))
      goBack()
    }
    Keyboard.dismiss()
    action.run(true, work, { fallbackMessage: t('yards.saveFailed') })
  }

  return { isSaving: useRunning(action, Boolean), save }
}

const styles = StyleSheet.create({
  content: { gap: 24, paddingTop: 12 },
  field: { gap: 8 },
  figures: { fontVariant: ['tabular-nums'] },
  save: { flex: 1 },
})
