import { decodeBase64 } from '../platform/base64'
import type { BluetoothDevice } from '../platform/bluetooth'
import type { BleDriverMatch } from './driver'

/** What a scan heard of a device. */
export type BleAdvertisement = {
  peripheralId: string
  name: string | null
  localName: string | null
  /** In dBm; -127 when the phone doesn't tell. */
  rssi: number
  isConnectable: boolean
  mtu: number | null
  serviceUuids: readonly string[]
  manufacturerData: Uint8Array | null
  /** By service UUID, in the order received. */
  serviceData: ReadonlyMap<string, Uint8Array>
  rawScanRecord: Uint8Array | null
  lastSeenAt: number
}

/** An advertisement that at least one driver claims. */
export type ScannedPeripheral = BleAdvertisement & {
  /** Best first, never empty. */
  matches: readonly BleDriverMatch[]
  preferredDriverId: string
  hardwareMac: string | null
}

const unknownRssi = -127

export function mapAdvertisement(device: BluetoothDevice, now: number): BleAdvertisement {
  return {
    peripheralId: device.id,
    name: device.name ?? null,
    localName: device.localName ?? null,
    rssi: device.rssi ?? unknownRssi,
    isConnectable: device.isConnectable !== false,
    mtu: finiteOrNull(device.mtu),
    serviceUuids: device.serviceUUIDs ?? [],
    manufacturerData: bytesOrNull(device.manufacturerData),
    serviceData: new Map(
      Object.entries(device.serviceData ?? {}).map(([uuid, value]) => [
        uuid,
        bytesOrNull(value) ?? new Uint8Array(),
      ]),
    ),
    rawScanRecord: bytesOrNull(device.rawScanRecord),
    lastSeenAt: now,
  }
}

/** Stands for a device that no scan has heard of. */
export const emptyAdvertisement = (peripheralId: string, now: number): BleAdvertisement => ({
  peripheralId,
  name: null,
  localName: null,
  rssi: unknownRssi,
  isConnectable: true,
  mtu: null,
  serviceUuids: [],
  manufacturerData: null,
  serviceData: new Map(),
  rawScanRecord: null,
  lastSeenAt: now,
})

/** The advertisement with what the connected device says of itself. */
export const withConnectedDevice = (
  advertisement: BleAdvertisement,
  device: BluetoothDevice,
): BleAdvertisement => ({
  ...advertisement,
  name: device.name ?? advertisement.name,
  localName: device.localName ?? advertisement.localName,
  mtu: finiteOrNull(device.mtu) ?? advertisement.mtu,
  isConnectable: true,
})

const finiteOrNull = (value: number | null) => (Number.isFinite(value) ? value : null)

function bytesOrNull(base64: string | null): Uint8Array | null {
  if (!base64) return null
  try {
    return decodeBase64(base64)
  } catch {
    return null
  }
}
