import { BluetoothIcon } from 'phosphor-react-native/src/icons/Bluetooth'
import { useState } from 'react'
import { StyleSheet } from 'react-native'
import { useTx } from '../../../i18n'
import { useDevices } from '../../../state/devices'
import { Message, PrimaryButton, SpokenText } from '../../../ui'
import type { StripLinkView } from './strip-link'

/** For a strip that isn't connected: its length is read from itself only. */
export function ConnectStripCard({ lightId, peripheralLocator, canEdit }: StripLinkView) {
  const t = useTx()
  const connectDevice = useDevices((hub) => hub.connectDevice)
  const [attempt, setAttempt] = useState<'running' | 'failed' | null>(null)
  const isConnecting = attempt === 'running'

  async function connect() {
    setAttempt('running')
    const outcome = connectDevice(lightId).then(
      () => null,
      () => 'failed' as const,
    )
    setAttempt(await outcome)
  }

  return (
    <Message
      icon={BluetoothIcon}
      title={t('light.calibration.connectTitle')}
      body={t('light.calibration.connectBody')}
    >
      {peripheralLocator && (
        <PrimaryButton
          icon={BluetoothIcon}
          label={t(isConnecting ? 'light.calibration.connecting' : 'light.calibration.connect')}
          isRunning={isConnecting}
          disabled={!canEdit}
          onPress={connect}
        />
      )}
      {attempt === 'failed' && (
        <SpokenText color="danger" role="alert" style={styles.centered}>
          {t('light.calibration.connectFailed')}
        </SpokenText>
      )}
    </Message>
  )
}

const styles = StyleSheet.create({
  centered: { textAlign: 'center' },
})
