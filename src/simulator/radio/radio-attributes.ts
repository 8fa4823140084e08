/*
 * Turns a simulated device into what an app gets to see of it, and resolves the UUIDs that an app
 * asks for to those the device uses. The lookups throw a failure instead of returning nothing.
 * Looking up a characteristic goes through looking up its service, so both need a link on which
 * discovery has run.
 */
import { sameBleUuid } from '../../ble/uuid'
import { encodeBase64 } from '../../platform/base64'
import type { BleCharacteristicRef, BluetoothDevice, BluetoothFailure } from '../../platform/bluetooth'
import type { SimulatedAdvertisement, SimulatedCharacteristic, SimulatedPeripheral } from './peripheral'
import * as failures from './radio-failures'

type DiscoverableLink = { peripheral: SimulatedPeripheral; isDiscovered: boolean }

/** What the phone tells of a device. */
export function deviceOf({ id }: SimulatedPeripheral, heard: SimulatedAdvertisement | null): BluetoothDevice {
  // The mtu stays null here because it belongs to a connection; connect adds it to its answer.
  return {
    id,
    name: heard?.name ?? null,
    localName: heard?.localName ?? null,
    rssi: heard?.rssi ?? null,
    isConnectable: heard?.isConnectable ?? null,
    mtu: null,
    serviceUUIDs: heard?.serviceUuids ?? null,
    manufacturerData: base64OrNull(heard?.manufacturerData),
    serviceData: heard
      ? Object.fromEntries([...heard.serviceData].map(([uuid, bytes]) => [uuid, encodeBase64(bytes)]))
      : null,
    rawScanRecord: base64OrNull(heard?.rawScanRecord),
  }
}

/** What the phone tells of a device that it has a link to: nothing from its advertisement, and no services. */
export const linkedDeviceOf = (peripheral: SimulatedPeripheral): BluetoothDevice => ({
  ...deviceOf(peripheral, null),
  name: peripheral.advertise()?.name ?? null,
})

const base64OrNull = (bytes: Uint8Array | null | undefined) => (bytes ? encodeBase64(bytes) : null)

export function findService(link: DiscoverableLink, wanted: string) {
  const found = [...link.peripheral.services].find(([uuid]) => sameBleUuid(uuid, wanted))
  // A service that the device does have counts as missing until it was discovered on this link.
  if (!found || !link.isDiscovered) throw failures.serviceNotFound(link.peripheral.id, wanted)
  return { uuid: found[0], characteristics: found[1] }
}

export function findCharacteristic(
  link: DiscoverableLink,
  { serviceUuid, characteristicUuid }: BleCharacteristicRef,
  ability: SimulatedCharacteristic['can'][number],
  unable: () => BluetoothFailure,
) {
  const service = findService(link, serviceUuid)
  const found = service.characteristics.find(({ uuid }) => sameBleUuid(uuid, characteristicUuid))
  if (!found) throw failures.characteristicNotFound(characteristicUuid)
  // Checked last, so that a characteristic which exists but lacks the ability gives the caller's
  // own failure.
  if (!found.can.includes(ability)) throw unable()
  // The device's spelling, not the caller's: notifications are later matched to monitors by plain
  // equality.
  return { service: service.uuid, uuid: found.uuid }
}
