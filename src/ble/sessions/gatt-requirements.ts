/*
 * Checks a connected device against the services and characteristics that its driver names, and
 * throws at the first that is missing. It asks for the services once, then for the characteristics
 * of each service that has required ones. Services have to be discovered before.
 */
import type { BluetoothManager } from '../../platform/bluetooth'
import { BleFoundationError } from '../ble-error'
import type { BleDriver } from '../driver'
import { sameBleUuid } from '../uuid'

/** Fails unless the connected device offers what its driver needs. */
export async function assertGattOffers(
  manager: Pick<BluetoothManager, 'services' | 'characteristics'>,
  peripheralId: string,
  { requiredServices, requiredCharacteristics }: BleDriver['gatt'],
) {
  const services = await manager.services(peripheralId)
  for (const required of requiredServices) {
    if (!includesUuid(services, required)) throw new BleFoundationError('ble_missing_service', false)
  }
  // Two characteristics of one service cost one question. Services are told apart by their exact
  // text here, so two spellings of one UUID are asked about separately.
  for (const serviceUuid of new Set(requiredCharacteristics.map((required) => required.serviceUuid))) {
    const characteristics = await manager.characteristics(peripheralId, serviceUuid)
    for (const required of requiredCharacteristics) {
      if (
        required.serviceUuid === serviceUuid &&
        !includesUuid(characteristics, required.characteristicUuid)
      ) {
        throw new BleFoundationError('ble_missing_characteristic', false)
      }
    }
  }
}

const includesUuid = (uuids: readonly string[], wanted: string) =>
  uuids.some((uuid) => sameBleUuid(uuid, wanted))
