/*
 * Draws the two kinds of line on the add screen: the state of the Bluetooth scan, and one device
 * found by it. Both lay out their content with DeviceLine and differ in what stands at its end, a
 * spinner or button for the scan and a label or button for a device. They hold no state and report
 * presses through callbacks.
 */
import { ArrowsClockwiseIcon } from 'phosphor-react-native/src/icons/ArrowsClockwise'
import { BluetoothIcon } from 'phosphor-react-native/src/icons/Bluetooth'
import { LightbulbIcon } from 'phosphor-react-native/src/icons/Lightbulb'
import { PlantIcon } from 'phosphor-react-native/src/icons/Plant'
import { ActivityIndicator, StyleSheet, View } from 'react-native'
import type { BleScanState, ScannedPeripheral } from '../../../ble'
import { useTx } from '../../../i18n'
import { darkColors, IconButton, SmallButton, Text } from '../../../ui'
import { DeviceLine } from '../device-line'
import { isIrrigationController, presentPeripheral } from './nearby-devices'

type DiscoveryCardProps = { scanState: BleScanState; onRefresh: () => void }

export function DiscoveryCard({ scanState, onRefresh }: DiscoveryCardProps) {
  const t = useTx()
  // Two flags give three looks: scanning, starting with the resting title but its own detail, and
  // any other state as stopped.
  const isScanning = scanState === 'scanning'
  const isStarting = scanState === 'starting'
  const restingDetail = isStarting ? 'management.checkingBle' : 'management.scanStopped'

  // The status role lets screen readers announce the change of text. The refresh button gives way
  // to the spinner during a scan, so it can't start a second one.
  return (
    <View role="status">
      <DeviceLine
        icon={BluetoothIcon}
        name={t(isScanning ? 'management.discovering' : 'management.discovery')}
        details={[t(isScanning ? 'management.discoveringHint' : restingDetail)]}
        isActive={isScanning}
      >
        {isScanning || isStarting ? (
          <ActivityIndicator aria-hidden color={darkColors.amberBright} />
        ) : (
          <IconButton
            icon={ArrowsClockwiseIcon}
            variant="plain"
            size={20}
            diameter={32}
            aria-label={t('management.rescan')}
            onPress={onRefresh}
          />
        )}
      </DeviceLine>
    </View>
  )
}

type NearbyCardProps = {
  peripheral: ScannedPeripheral
  /**
   * Used only to work out whether this device is already added; the comparison ignores case and
   * outer blanks.
   */
  accountHardwareIds: readonly string[]
  /** Another garden of the user, which has the device. */
  otherGarden: string | undefined
  onAdd: () => void
}

export function NearbyCard({ peripheral, accountHardwareIds, otherGarden, onAdd }: NearbyCardProps) {
  const t = useTx()
  // An added device shows a label instead of the button, so onAdd can't be called for it. The
  // other garden is independent of this and merely adds a second detail line.
  const { title, metadataLabel, added } = presentPeripheral(peripheral, accountHardwareIds)

  // The button's spoken label includes the title, since a list of buttons that all say the same
  // would be hard to tell apart.
  return (
    <DeviceLine
      icon={isIrrigationController(peripheral) ? PlantIcon : LightbulbIcon}
      name={title}
      details={[
        `${metadataLabel} · RSSI ${peripheral.rssi} dBm · ${t('management.ble')}`,
        ...(otherGarden ? [t('management.inOtherGarden', { name: otherGarden })] : []),
      ]}
      isQuiet={added}
    >
      {added ? (
        <Text kind="label" isStrong style={styles.added}>
          {t('management.added')}
        </Text>
      ) : (
        <SmallButton label={t('yards.add')} aria-label={`${title} · ${t('yards.add')}`} onPress={onAdd} />
      )}
    </DeviceLine>
  )
}

/**
 * The minimum width keeps a short label from shrinking the column at the line's end.
 */
const styles = StyleSheet.create({
  added: { minWidth: 60, textAlign: 'center' },
})
