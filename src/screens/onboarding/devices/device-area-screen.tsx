/*
 * Lets the user put one device into another area of the garden, or into none. `useDeviceArea`
 * supplies the areas, the stored area, the right to edit and the way to save, while the screen
 * itself holds just the choice not yet saved. Saving goes through `useOneAction`, whose checks
 * tell after the wait whether the screen and the garden are still the same. A successful save
 * confirms and goes back; an area that has vanished meanwhile returns the screen to what is
 * stored.
 */
import { MapPinIcon } from 'phosphor-react-native/src/icons/MapPin'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { useGarden, useMayControl } from '../../../state/garden'
import { useToast } from '../../../state/toast'
import {
  CardSection,
  ChoiceRow,
  Footer,
  PrimaryButton,
  Screen,
  ScreenHeader,
  ViewOnlyNotice,
} from '../../../ui'
import { useLeaveRemovedDevice } from '../../leave-gone'
import type { ScreenProps } from '../../navigation'
import { useOneAction, useRunning } from '../../one-action'
import { useDeviceArea } from './use-device-area'

export function DeviceAreaScreen({ navigation, route }: ScreenProps<'DeviceArea'>) {
  const t = useTx()
  const yardName = useCorvane(({ activeYard }) => activeYard?.name)
  const workspaceName = useGarden(({ activeYard }) => activeYard.name)
  const mayControl = useMayControl()
  const notify = useToast((toasts) => toasts.notify)
  const { areas, current, canEdit, deviceName, save } = useDeviceArea(route.params)
  useLeaveRemovedDevice(route.params.id)
  /** Undefined until somebody chooses: what is stored may change meanwhile. */
  const [choice, setChoice] = useState<string | null>()
  // `null` is a real choice, "no area", so `??` would be wrong here: with `a` stored and `null`
  // chosen, it would fall back to `a`.
  const chosen = choice === undefined ? current : choice
  const action = useOneAction()
  const isSaving = useRunning(action, Boolean)

  const saveArea = () =>
    action.run(
      true,
      async (isStillHere, isSameGarden) => {
        const isThere = await save(chosen)
        // The choice is dropped so that the stored area shows as chosen again, instead of one that
        // can't be saved.
        if (!isThere && isSameGarden()) {
          setChoice(undefined)
          // `areas` is the list from when the button was pressed, so the name can still be found
          // after the area has gone from the garden.
          const name = areas.find(({ id }) => id === chosen)?.name ?? ''
          return notify(t('feedback.goneFromGarden', { name }), { variant: 'warning' })
        }
        // Whoever has left the screen meanwhile should not be sent back from where they are now.
        if (!isStillHere()) return
        notify(t('management.areaUpdated'))
        navigation.goBack()
      },
      { title: t('light.settings.saveFailed'), aboutDevice: deviceName, isMissedElsewhere: true },
    )

  // Without the right to edit, the rows are disabled and the footer is absent. The notice then has
  // two wordings: one for people who may control the garden but not change this setting, one for
  // guests. Save stays disabled while the choice equals the stored area, also after choosing
  // another and returning to it.
  return (
    <>
      <ScreenHeader
        title={t('management.area')}
        subtitle={t('management.areaHint')}
        onBack={navigation.goBack}
      />
      <Screen contentStyle={styles.content}>
        {!canEdit && (
          <ViewOnlyNotice
            title={t(mayControl ? 'controllerCloud.ownerSettingsOnly' : 'management.guestAreaView')}
          />
        )}
        <CardSection title={t('management.chooseArea')} isPadded>
          <View role="radiogroup" aria-label={t('management.chooseArea')} style={styles.areas}>
            {areas.map(({ id, name }) => (
              <ChoiceRow
                key={id ?? ''}
                icon={MapPinIcon}
                title={name ?? t('areas.unassigned')}
                subtitle={
                  name === null ? t('management.notInFilter') : `${yardName ?? workspaceName} · ${name}`
                }
                isChosen={id === chosen}
                disabled={!canEdit}
                onPress={() => setChoice(id)}
              />
            ))}
          </View>
        </CardSection>
      </Screen>
      {canEdit && (
        <Footer>
          <PrimaryButton
            label={t(isSaving ? 'common.saving' : 'management.saveArea')}
            isRunning={isSaving}
            disabled={chosen === current}
            onPress={saveArea}
            style={styles.save}
          />
        </Footer>
      )}
    </>
  )
}

const styles = StyleSheet.create({
  content: { gap: 24, paddingTop: 14 },
  areas: { gap: 8 },
  save: { flex: 1 },
})
