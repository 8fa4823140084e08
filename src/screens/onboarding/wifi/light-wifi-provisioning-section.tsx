import { WifiHighIcon } from 'phosphor-react-native/src/icons/WifiHigh'
import { useState } from 'react'
import { useTx } from '../../../i18n'
import type { WifiProvisioningState } from '../../../light-protocol'
import { BottomSheet, CardSection, Row } from '../../../ui'
import { LightWifiProvisioningContent } from './light-wifi-provisioning-content'
import { wifiStateLabel } from './wifi-state'

type LightWifiProvisioningSectionProps = {
  /** The strip's id on this phone. */
  deviceId: string
  canEdit: boolean
  /** The strip is reachable over Bluetooth now. */
  connected: boolean
  /** The cloud reaches the strip over its Wi-Fi. */
  isOnline: boolean
}

/** A settings section: the strip's Wi-Fi state, and the sheet in which it gets another network. */
export function LightWifiProvisioningSection(props: LightWifiProvisioningSectionProps) {
  const { deviceId, canEdit, connected, isOnline } = props
  const t = useTx()
  const [isOpen, setIsOpen] = useState(false)
  const [lastState, setLastState] = useState<WifiProvisioningState | null>(null)
  const close = () => setIsOpen(false)
  // A network that was still tried has been given up with the sheet.
  const forgetCandidate = () => setLastState((last) => (last?.hasCandidate ? null : last))

  return (
    <>
      <CardSection title={t('light.wifi.section')}>
        <Row
          icon={WifiHighIcon}
          title={t('light.wifi.title')}
          subtitle={t(connected ? 'light.wifi.hintConnected' : 'light.wifi.hintDisconnected')}
          value={!lastState && isOnline ? t('light.wifi.online') : wifiStateLabel(lastState)}
          onPress={connected ? () => setIsOpen(true) : undefined}
        />
      </CardSection>
      <BottomSheet
        visible={isOpen}
        scrollable
        title={t('light.wifi.title')}
        subtitle={t('light.wifi.sheetHint')}
        onClose={close}
        onDismiss={forgetCandidate}
      >
        <LightWifiProvisioningContent
          deviceId={deviceId}
          canEdit={canEdit}
          // Whoever opened the form stays in it: what they send connects a strip that has been restarted meanwhile.
          connected
          onDone={close}
          onStateChange={setLastState}
        />
      </BottomSheet>
    </>
  )
}
