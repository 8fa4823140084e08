/*
 * Starts a Bluetooth connection to one light through the device hub. While the attempt runs the
 * button is disabled and its label says so, which keeps a second press from starting another.
 */
import { BluetoothIcon } from 'phosphor-react-native/src/icons/Bluetooth'
import { useTx } from '../../../i18n'
import { useDevices } from '../../../state/devices'
import { SmallButton } from '../../../ui'
import { useOneAction, useRunning } from '../../one-action'

/** For whatever can be done over Bluetooth only, or doesn't go through the cloud now. */
export function ConnectStripButton({ lightId }: { lightId: string }) {
  const t = useTx()
  const connectDevice = useDevices((hub) => hub.connectDevice)
  const action = useOneAction()
  // Any running value but null counts; the press below passes true, as there is only one action to
  // tell apart.
  const isConnecting = useRunning(action, (running) => running !== null)
  return (
    <SmallButton
      icon={BluetoothIcon}
      label={t(isConnecting ? 'light.calibration.connecting' : 'light.calibration.connect')}
      disabled={isConnecting}
      onPress={() =>
        action.run(true, () => connectDevice(lightId), {
          fallbackMessage: t('light.calibration.connectFailed'),
        })
      }
    />
  )
}
