/*
 * Shows a button that deletes a strip once the user has confirmed it in a dialog. The press only
 * opens the dialog; its destructive choice starts the removal, which runs as the screen's one
 * action and drives the button's running state. Success brings a toast and then `onDeleted`,
 * failure an error text.
 */
import { TrashIcon } from 'phosphor-react-native/src/icons/Trash'
import type { LocalDevice } from '../../../domain'
import { useTx } from '../../../i18n'
import { useDevices } from '../../../state/devices'
import { useToast } from '../../../state/toast'
import { PrimaryButton, showDialog } from '../../../ui'
import { useOneAction, useRunning } from '../../one-action'
import { settingsErrorText } from './settings-rules'

type DeleteStripButtonProps = { device: LocalDevice; canChange: boolean; onDeleted: () => void }

/** For a strip that only this phone knows. */
export function DeleteStripButton({ device, canChange, onDeleted }: DeleteStripButtonProps) {
  const t = useTx()
  const removeDevice = useDevices((hub) => hub.removeDevice)
  const notify = useToast((toasts) => toasts.notify)
  const action = useOneAction()
  const isDeleting = useRunning(action, Boolean)

  const remove = () =>
    action.run(
      true,
      async (isStillHere) => {
        // Must finish before the toast, since a failure here skips both the toast and the leaving.
        await removeDevice(device.id)
        notify(t('light.settings.deleted'))
        // The user may have left during the removal, and `onDeleted` would then navigate away from
        // another screen.
        if (isStillHere()) onDeleted()
      },
      (error) => ({
        title: t('light.settings.deleteFailed'),
        message: device.cloudBindingStatus === 'bound' ? undefined : settingsErrorText(error),
        isMissedElsewhere: true,
      }),
    )

  // Cancel has no handler, so nothing is removed.
  const confirmDelete = () =>
    showDialog({
      title: t('light.settings.deleteTitle'),
      message: t('light.settings.deleteBody'),
      buttons: [
        { text: t('common.cancel'), style: 'cancel' },
        { text: t('light.settings.deleteDevice'), style: 'destructive', onPress: remove },
      ],
    })

  return (
    <PrimaryButton
      kind="danger"
      icon={TrashIcon}
      label={t('light.settings.deleteDevice')}
      isRunning={isDeleting}
      disabled={!canChange}
      onPress={confirmDelete}
    />
  )
}
