/*
 * Shows the devices found nearby, lets the user search them and starts adding the chosen one. Scan
 * state, errors and discovered devices are read from the shared device hub, while the search text
 * is local to the screen and handed down to the list. Choosing a card passes its peripheral id to
 * the flow, whose store then opens the sheet mounted beside the list. A scan error brings up a
 * recovery card with one suitable action.
 */
import { MagnifyingGlassIcon } from 'phosphor-react-native/src/icons/MagnifyingGlass'
import { QrCodeIcon } from 'phosphor-react-native/src/icons/QrCode'
import { WarningCircleIcon } from 'phosphor-react-native/src/icons/WarningCircle'
import { useState } from 'react'
import { StyleSheet, View } from 'react-native'
import {
  openBlePermissionSettings,
  requestAndroidBluetoothEnable,
  type ScannedPeripheral,
} from '../../../ble'
import { useTx } from '../../../i18n'
import { system } from '../../../platform/system'
import { useCorvane } from '../../../state/account'
import { useDevices } from '../../../state/devices'
import {
  darkColors,
  LargeSectionHeader,
  Message,
  PermissionRecoveryCard,
  Pressable,
  Screen,
  ScreenHeader,
  SearchBox,
  Text,
  useErrorFeedback,
} from '../../../ui'
import { useFreshGarden } from '../../fresh-garden'
import type { ScreenProps } from '../../navigation'
import { AddDeviceSheet } from './add-device-sheet'
import { DiscoveryCard, NearbyCard } from './nearby-cards'
import { matchingDevices, normalizeHardwareIdentity } from './nearby-devices'
import { type OnboardingRecoveryAction, presentDeviceOnboardingError } from './onboarding-errors'
import { useAddDevice, useNearbyScan } from './use-add-device'

/**
 * Creates the flow once for list and sheet together: choose writes to the store that the sheet
 * reads, so the screen needs no open state of its own.
 */
export function AddDeviceScreen({ navigation }: ScreenProps<'AddDevice'>) {
  const t = useTx()
  const yardName = useCorvane(({ activeYard }) => activeYard?.name)
  const flow = useAddDevice()
  useNearbyScan(flow)
  useFreshGarden()
  const [search, setSearch] = useState('')

  return (
    <>
      <ScreenHeader
        title={t('management.add')}
        subtitle={yardName ?? t('management.localBle')}
        onBack={navigation.goBack}
        right={<ScanButton onPress={() => navigation.navigate('ScanAddDevice')} />}
      />
      <Screen contentStyle={styles.content}>
        <SearchBox placeholder={t('management.search')} value={search} onChange={setSearch} />
        <Discovery />
        <NearbyList search={search} onChoose={flow.choose} />
      </Screen>
      <AddDeviceSheet flow={flow} />
    </>
  )
}

/**
 * The visible label is a short word, so the spoken one carries the fuller title. Text growth is
 * capped at 1.1 and one line to fit the narrow header slot.
 */
function ScanButton({ onPress }: { onPress: () => void }) {
  const t = useTx()
  return (
    <Pressable role="button" aria-label={t('management.scanAddTitle')} onPress={onPress} style={styles.scan}>
      <QrCodeIcon size={22} color={darkColors.text} />
      <Text kind="badge" color="text" maxFontSizeMultiplier={1.1} numberOfLines={1}>
        {t('management.scan')}
      </Text>
    </Pressable>
  )
}

/** How the scan does, and what Bluetooth lacks. */
function Discovery() {
  const t = useTx()
  const scanState = useDevices((hub) => hub.scanState)
  const startScan = useDevices((hub) => hub.startScan)
  const scanError = useDevices((hub) => hub.scanError)
  // Without a scan error there is no problem and no recovery card. Otherwise the presented error
  // supplies the title, the message and the action that remedy turns into a button.
  const problem = scanError === null ? null : presentDeviceOnboardingError(scanError)
  const reportError = useErrorFeedback()
  // A rejected start is dropped here because the card below takes its problem from hub.scanError,
  // not from this promise.
  const scanAgain = () => startScan().catch(() => {})

  // Returns label and action as a pair, so the button can't say one thing and do another. The
  // branches end in a rescan, which also serves actions without a special case.
  function remedy(action: OnboardingRecoveryAction) {
    if (action === 'open-settings') return { label: t('management.system'), act: openBlePermissionSettings }
    // Elsewhere only the user can turn it on.
    const canBeAsked = action === 'enable-bluetooth' && system.platform === 'android'
    // For 'enable-bluetooth' Android gets a button that asks to turn Bluetooth on; on iOS the same
    // action falls through to the rescan.
    return canBeAsked
      ? { label: t('management.enableBle'), act: requestAndroidBluetoothEnable }
      : { label: t('management.rescan'), act: scanAgain }
  }

  // A remedy may reject, for instance when the settings can't be opened, and that goes to
  // reportError. The rescan has swallowed its own rejection before it gets there.
  return (
    <>
      <DiscoveryCard scanState={scanState} onRefresh={scanAgain} />
      {problem && (
        <PermissionRecoveryCard
          message={t('common.titled', { title: problem.title, text: problem.message })}
          actionLabel={remedy(problem.action).label}
          onAction={() => void remedy(problem.action).act().catch(reportError)}
        />
      )}
    </>
  )
}

/**
 * onChoose passes an id rather than the peripheral, because the flow looks the device up again in
 * the hub's current list.
 */
type NearbyListProps = { search: string; onChoose: (peripheralId: string) => void }

function NearbyList({ search, onChoose }: NearbyListProps) {
  const t = useTx()
  const discovered = useDevices((hub) => hub.discovered)
  const accountHardwareIds = useDevices((hub) => hub.accountHardwareIds)
  // Reducing the state to a boolean inside the selector spares the list a render when 'starting'
  // turns into 'scanning'.
  const isScanning = useDevices(({ scanState }) => scanState === 'scanning' || scanState === 'starting')
  const hasFailed = useDevices((hub) => hub.scanError !== null)
  const yards = useCorvane((account) => account.yards)
  const openId = useCorvane(({ activeYard }) => activeYard?.id)
  const yardIds = useDevices((hub) => hub.yardIdsByHardwareId)
  // The heading counts these, not all that were discovered. With three devices found and a search
  // that fits none, it says 0 and the message is noMatch; noneFound needs a running scan that has
  // discovered nothing.
  const listed = matchingDevices(discovered, search)

  // Names the garden that already has this device, as a hint on its card. The open garden is left
  // out, and so are gardens where the user is only a guest.
  function otherGardenOf({ hardwareMac }: ScannedPeripheral) {
    // The map is read with the normalized address, so ' aa:bb' looks under 'AA:BB'. A null address
    // stays null and matches no yard.
    const yardId = hardwareMac && yardIds[normalizeHardwareIdentity(hardwareMac)]
    return yards.find(({ id, role }) => id === yardId && id !== openId && role !== 'guest')?.name
  }

  return (
    <>
      <View style={styles.found}>
        <LargeSectionHeader label={t('management.nearbyCount', { count: listed.length })} />
        <Text kind="detail" color="muted">
          {t('management.supportedOnly')}
        </Text>
      </View>
      {listed.length === 0 && (
        <Message
          icon={hasFailed ? WarningCircleIcon : MagnifyingGlassIcon}
          title={t(isScanning && discovered.length === 0 ? 'management.noneFound' : 'management.noMatch')}
          body={t('management.rediscover')}
        />
      )}
      <View style={styles.list}>
        {listed.map((peripheral) => (
          <NearbyCard
            key={peripheral.peripheralId}
            peripheral={peripheral}
            accountHardwareIds={accountHardwareIds}
            otherGarden={otherGardenOf(peripheral)}
            onAdd={() => onChoose(peripheral.peripheralId)}
          />
        ))}
      </View>
    </>
  )
}

/**
 * The heading row may wrap, so a long count and the note beside it go onto two lines instead of
 * being squeezed.
 */
const styles = StyleSheet.create({
  content: { gap: 12, paddingTop: 14 },
  // Ends at the page's margin, with room for Spanish.
  scan: { minWidth: 60, minHeight: 44, paddingRight: 10, alignItems: 'flex-end', justifyContent: 'center' },
  found: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'center',
    justifyContent: 'space-between',
    columnGap: 12,
    marginTop: 12,
  },
  list: { gap: 8 },
})
