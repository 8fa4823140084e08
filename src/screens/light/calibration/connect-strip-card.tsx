/*
 * Offers a button that connects the strip and tells why an attempt failed. A press runs connect(),
 * which drives two local states: whether an attempt is running, and the text of the last failure.
 * Nothing here reacts to success, because LengthCalibrator swaps this card for the length card
 * once the link is ready.
 */
import { BluetoothIcon } from 'phosphor-react-native/src/icons/Bluetooth'
import { useState } from 'react'
import { StyleSheet } from 'react-native'
import { failureMessage } from '../../../cloud'
import { isOutdatedWish } from '../../../device-hub'
import { useTx } from '../../../i18n'
import { useDevices } from '../../../state/devices'
import { isSilence } from '../../../state/silent-strip'
import { Message, PrimaryButton, SpokenText } from '../../../ui'
import type { StripLinkView } from './strip-link'

/** For a strip that isn't connected: its length is read from itself only. */
export function ConnectStripCard({ lightId, canEdit }: StripLinkView) {
  const t = useTx()
  const connectDevice = useDevices((hub) => hub.connectDevice)
  const [isConnecting, setIsConnecting] = useState(false)
  const [problem, setProblem] = useState<string | null>(null)

  async function connect() {
    setIsConnecting(true)
    // The old failure goes at once, so that it isn't taken for the result of the new attempt.
    setProblem(null)
    try {
      await connectDevice(lightId)
    } catch (error) {
      // Shown as it is when the strip stayed silent; for other failures it is handed to
      // failureMessage along with the error.
      const unheard = t('light.calibration.connectFailed')
      // Whoever has just left the app finds the strip connected when they come back.
      if (!isOutdatedWish(error)) setProblem(isSilence(error) ? unheard : failureMessage(error, unheard))
    }
    // Reached after success and failure alike, since the catch doesn't throw again. Without it the
    // button would go on running.
    setIsConnecting(false)
  }

  return (
    <Message
      icon={BluetoothIcon}
      title={t('light.calibration.connectTitle')}
      body={t('light.calibration.connectBody')}
    >
      <PrimaryButton
        icon={BluetoothIcon}
        label={t(isConnecting ? 'light.calibration.connecting' : 'light.calibration.connect')}
        isRunning={isConnecting}
        disabled={!canEdit}
        onPress={connect}
      />
      {problem !== null && (
        <SpokenText color="danger" role="alert" style={styles.centered}>
          {problem}
        </SpokenText>
      )}
    </Message>
  )
}

const styles = StyleSheet.create({
  centered: { textAlign: 'center' },
})
