// Recognises irrigation controllers in a scan.

import { type BleAdvertisement, type BleDriver, normalizeBleMacAddress } from '../../ble'
import {
  advertisedMacAddress,
  deviceDisplayName,
  displayAddressFromAdvertisement,
  localNameFromRawAdvertisement,
  selectAdvertisedDevice,
} from '../model/advertised-identity'
import type { AdvertisedTidroDevice } from '../model/controller-model'
import { isBluetoothUuid, TIDRO_BLE_UUIDS, TIDRO_CHARACTERISTICS, TIDRO_DRIVER_ID } from './gatt-profile'

export const tidroBleDriver: BleDriver = {
  id: TIDRO_DRIVER_ID,
  kind: 'irrigation-controller',
  cloudBindingRequirement: 'local-exempt',
  priority: 80,
  gatt: {
    requiredServices: [TIDRO_BLE_UUIDS.commandService],
    requiredCharacteristics: [TIDRO_CHARACTERISTICS.notify, TIDRO_CHARACTERISTICS.write],
  },
  // The advertised name decides: without a recognised one the answer is null, whatever services
  // are offered. The service UUID only raises confidence, from 96 to 100, and may come as "180f"
  // or in its full 128-bit form, in either case. An unknown address leaves `hardwareMac` out of
  // the result instead of setting it to null.
  match(advertisement) {
    const advertised = advertisedTidroDevice(advertisement)
    if (!advertised) return null
    const offersCommands = advertisement.serviceUuids.some((uuid) => isBluetoothUuid(uuid, '180F'))
    const hardwareMac = tidroHardwareMac(advertisement)
    return {
      confidence: offersCommands ? 100 : 96,
      modelHint: advertised.model,
      ...(hardwareMac && { hardwareMac }),
    }
  },
}

/**
 * The display address is also built into `defaultName`, so both have to come from the same
 * advertisement.
 */
export type TidroDiscoveryIdentity = {
  advertised: AdvertisedTidroDevice
  displayAddress: string
  defaultName: string
}

/** Null when the advertisement isn't an irrigation controller's. */
export function tidroDiscoveryIdentity(advertisement: BleAdvertisement): TidroDiscoveryIdentity | null {
  const advertised = advertisedTidroDevice(advertisement)
  if (!advertised) return null
  const displayAddress = displayAddressFromAdvertisement(advertisement)
  return { advertised, displayAddress, defaultName: deviceDisplayName(advertised.model, displayAddress) }
}

/** Some phones use the address as the peripheral's id. */
export const tidroHardwareMac = (advertisement: BleAdvertisement): string | null =>
  advertisedMacAddress(advertisement) ?? normalizeBleMacAddress(advertisement.peripheralId)

/**
 * Hands over three sources of the name in a fixed order: the parsed local name, the one dug out of
 * the raw scan record, then the general name. Matching and discovery both go through here, so they
 * agree on what counts as a controller.
 */
export const advertisedTidroDevice = ({
  localName,
  rawScanRecord,
  name,
}: BleAdvertisement): AdvertisedTidroDevice | null =>
  selectAdvertisedDevice(localName, localNameFromRawAdvertisement(rawScanRecord), name)
