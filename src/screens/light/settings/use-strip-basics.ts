/*
 * Gives the settings form its values, its areas and its way to save. What is read, sent and
 * allowed comes from `sharedStripBasics`; `useSharedFields` turns that into the form, and `save`
 * runs it as one action whose running state becomes `isSaving`.
 */
import type { LocalDevice } from '../../../domain'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { useDevicesStore } from '../../../state/devices'
import { useToast } from '../../../state/toast'
import { useOneAction, useRunning } from '../../one-action'
import { useSharedFields } from '../../use-shared-fields'
import { settingsErrorText, sharedStripBasics } from './settings-rules'

export type EditedBasics = ReturnType<typeof useStripBasics>

/** What a strip is called, where it belongs and whether home shows it, while somebody changes that. */
export function useStripBasics(device: LocalDevice) {
  const t = useTx()
  const hub = useDevicesStore()
  const areas = useCorvane((account) => account.areas)
  const notify = useToast((toasts) => toasts.notify)
  const action = useOneAction()
  // `words` names each field for people. An area needs a second entry that turns its id into a
  // name; an id that isn't in `areas`, or none at all, reads as unassigned.
  const fields = useSharedFields({
    ...sharedStripBasics(device, hub.getState()),
    words: {
      displayName: [t('light.settings.deviceName')],
      areaId: [
        t('light.settings.area'),
        (chosen) => areas.find((area) => area.id === chosen)?.name ?? t('areas.unassigned'),
      ],
      homeVisible: [t('light.settings.homeDisplay')],
    },
  })

  const save = () =>
    action.run(
      true,
      async (isStillHere) => {
        // The notice needs both a save that went through and a screen that is still there. A
        // thrown error skips it and goes to the function below, which names the strip as stored,
        // not as typed.
        const isSaved = await fields.save()
        if (isSaved && isStillHere()) notify(t('light.settings.saved'))
      },
      (error) => ({
        title: t('light.settings.saveFailed'),
        message: settingsErrorText(error),
        aboutDevice: device.displayName,
        isMissedElsewhere: true,
      }),
    )

  return { ...fields, areas, isSaving: useRunning(action, Boolean), save }
}
