// The app doesn't use this yet.

// The list of controllers: those stored on the phone, and those that a scan finds nearby.

import { deviceDisplayName, preferredDisplayAddress } from '../model/advertised-identity'
import { batteryReplacementReminder } from '../model/battery-reminder'
import type { AdvertisedTidroDevice } from '../model/controller-model'
import type { TidroSessionState } from '../model/session-state'

export type DiscoveredTidroDevice = AdvertisedTidroDevice & {
  peripheralId: string
  displayAddress: string
  rssi: number
  isConnectable: boolean
  lastSeenAt: number
}

/** By peripheral id. */
type DiscoveredTidroDevices = ReadonlyMap<string, DiscoveredTidroDevice>

type KnownDeviceRow<Known> = { kind: 'known'; key: string; device: Known }
type NearbyDeviceRow = { kind: 'nearby'; key: string; device: DiscoveredTidroDevice }

/**
 * Both sections are there even when empty. The prefix keeps row keys apart when a stored id equals
 * a peripheral id: "known:7" and "nearby:7".
 */
export const buildDeviceListSections = <Known extends { id: string }>(
  knownDevices: readonly Known[],
  discovered: DiscoveredTidroDevices,
): [{ kind: 'known'; data: KnownDeviceRow<Known>[] }, { kind: 'nearby'; data: NearbyDeviceRow[] }] => [
  {
    kind: 'known',
    data: knownDevices.map((device) => ({ kind: 'known', key: `known:${device.id}`, device })),
  },
  {
    kind: 'nearby',
    data: [...discovered.values()].map((device) => ({
      kind: 'nearby',
      key: `nearby:${device.peripheralId}`,
      device,
    })),
  },
]

export const deviceListRowKey = (row: { key: string }) => row.key

/**
 * The connection is asked first, so a connected controller needn't be among the discovered ones to
 * count as present.
 */
export function deviceCardState(isConnected: boolean, isDiscovered: boolean) {
  if (isConnected) return 'connected'
  return isDiscovered ? 'disconnected' : 'notFound'
}

/** The advertisement knows better than what was stored once. */
export function deviceCardProfile(
  stored: { model: string; channelCount: number },
  advertised: AdvertisedTidroDevice | null,
) {
  // Both values come from the same source, so an advertised model is never paired with a stored
  // channel count.
  const { model, channelCount } = advertised ?? stored
  return { model, channelCount }
}

export const deviceCardTitle = deviceDisplayName
export const deviceCardDisplayAddress = preferredDisplayAddress

export const deviceCardBatteryReminder = (
  device: { batteryLifeMonths: number | null; batteryReplacedOn: string | null },
  today?: string,
) =>
  batteryReplacementReminder(
    { lifeMonths: device.batteryLifeMonths, replacedOn: device.batteryReplacedOn },
    today,
  )

/**
 * 'ready' and 'disconnecting' are in neither list. That is why a scan may be stopped but not
 * started while disconnecting, and why 'ready' is named separately where it is allowed.
 */
const restingStates: readonly TidroSessionState[] = ['idle', 'disconnected', 'error']
const busyStates: readonly TidroSessionState[] = [
  'connecting',
  'discovering',
  'subscribing',
  'authenticating',
  'identifying',
  'initializing',
  'reconnecting',
]

export const isConnectionOperationInProgress = (state: TidroSessionState) => busyStates.includes(state)

/**
 * Narrower than `canStartDeviceScan`: with a controller in the state 'ready', a scan doesn't start
 * by itself but may still be asked for.
 */
export const shouldAutoScanOnDeviceListFocus = (state: TidroSessionState) => restingStates.includes(state)

export const canStartDeviceScan = (state: TidroSessionState) =>
  state === 'ready' || restingStates.includes(state)

/** While a scan runs, the button stops it. */
export const canPressDeviceScanButton = (state: TidroSessionState, isScanning: boolean) =>
  !isConnectionOperationInProgress(state) && (isScanning || canStartDeviceScan(state))

/**
 * The connecting and disconnecting ids make a card busy whatever the state is. The active id does
 * so only in one of the busy states, so a card at rest on 'ready' stays free. Ids that are null or
 * left out match no card.
 */
export const isDeviceConnectionBusy = (
  peripheralId: string,
  connection: {
    state: TidroSessionState
    activePeripheralId?: string | null
    connectingPeripheralId?: string | null
    disconnectingPeripheralId?: string | null
  },
) =>
  peripheralId === connection.connectingPeripheralId ||
  peripheralId === connection.disconnectingPeripheralId ||
  (peripheralId === connection.activePeripheralId && isConnectionOperationInProgress(connection.state))

export const shouldShowKnownDevice = (isDiscovered: boolean, isActiveConnection: boolean) =>
  isDiscovered || isActiveConnection

/** Gives the same map when nothing changed, so that a list needn't be drawn again. */
export function mergeDiscoveredDevices(
  current: DiscoveredTidroDevices,
  discoveries: readonly DiscoveredTidroDevice[],
): DiscoveredTidroDevices {
  // Works on a copy, so the caller's map stays as it was. A device that is already in it keeps its
  // place in the order when its entry is replaced.
  const merged = new Map(current)
  let hasChanged = false
  for (const device of discoveries) {
    // Compared with the merged map, so a device that comes twice in one batch is measured against
    // its latest entry.
    if (isSameDiscovery(merged.get(device.peripheralId), device)) continue
    merged.set(device.peripheralId, device)
    hasChanged = true
  }
  return hasChanged ? merged : current
}

/**
 * Gives a new map each time, even for equal content. If a peripheral id comes twice, the later
 * entry wins.
 */
export const replaceDiscoveredDevices = (
  discoveries: readonly DiscoveredTidroDevice[],
): DiscoveredTidroDevices => new Map(discoveries.map((device) => [device.peripheralId, device]))

type DeviceNavigationEvent =
  { type: 'acquire'; deviceId: string } | { type: 'blur' } | { type: 'focus' } | { type: 'timeout' }

/** Lets one tap open one device: the gate holds the device that is being opened. */
export function reduceDeviceNavigationGate(gate: string | null, event: DeviceNavigationEvent): string | null {
  // A held gate keeps its device: with "first" inside, acquiring "second" still gives "first".
  if (event.type === 'acquire') return gate ?? event.deviceId
  // Focus and timeout open the gate again, while blur leaves it as it is.
  return event.type === 'blur' ? gate : null
}

/**
 * Every field of the new discovery counts, signal strength and time included: a `lastSeenAt` that
 * goes from 1000 to 2000 is a change even if all else is equal. A device not yet in the map is
 * never the same.
 */
function isSameDiscovery(known: DiscoveredTidroDevice | undefined, device: DiscoveredTidroDevice) {
  const fields = Object.keys(device) as (keyof DiscoveredTidroDevice)[]
  return known !== undefined && fields.every((field) => known[field] === device[field])
}
