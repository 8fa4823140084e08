// How an irrigation controller is reached over Bluetooth. It carries its commands on the characteristics that
// other devices use for their battery.

import type { BleCharacteristicRef } from '../../ble'

export const TIDRO_DRIVER_ID = 'tidro-rq16xtn'

const baseUuidEnd = '-0000-1000-8000-00805f9b34fb'

export const TIDRO_BLE_UUIDS = {
  commandService: `0000180f${baseUuidEnd}`,
  notifyCharacteristic: `00002a19${baseUuidEnd}`,
  writeCharacteristic: `00002a1a${baseUuidEnd}`,
  deviceInfoService: `0000180a${baseUuidEnd}`,
  firmwareCharacteristic: `00002a50${baseUuidEnd}`,
}

export const TIDRO_CHARACTERISTICS = {
  notify: {
    serviceUuid: TIDRO_BLE_UUIDS.commandService,
    characteristicUuid: TIDRO_BLE_UUIDS.notifyCharacteristic,
  },
  write: {
    serviceUuid: TIDRO_BLE_UUIDS.commandService,
    characteristicUuid: TIDRO_BLE_UUIDS.writeCharacteristic,
  },
  /** The version as text. Not every controller has it. */
  firmware: {
    serviceUuid: TIDRO_BLE_UUIDS.deviceInfoService,
    characteristicUuid: TIDRO_BLE_UUIDS.firmwareCharacteristic,
  },
} satisfies Record<string, BleCharacteristicRef>

export const TIDRO_TIMING = {
  /** For one attempt at a command. */
  commandTimeoutMs: 8000,
  /** For the reads that show what the firmware can answer. */
  compatibilityReadTimeoutMs: 3000,
  compatibilityReadRetryCount: 1,
  recordsReadTimeoutMs: 45_000,
  writeChunkDelayMs: 12,
  /** From listening to the controller to the first question. */
  postSubscribeDelayMs: 500,
  reconnectDelaysMs: [500, 1000, 2000, 4000, 8000] as readonly number[],
}

export type TidroTiming = typeof TIDRO_TIMING

/** Whether a UUID is the one that a short form such as "180F" or "0x180F" stands for. */
export function isBluetoothUuid(uuid: string, shortForm: string): boolean {
  const digits = shortForm.trim().toLowerCase().replace(/^0x/, '').padStart(4, '0')
  return [digits, `0000${digits}${baseUuidEnd}`].includes(uuid.trim().toLowerCase())
}
