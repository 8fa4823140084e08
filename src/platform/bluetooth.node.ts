import type { BluetoothDevice, BluetoothRestoration, CreateBluetoothManager } from './bluetooth'
import { createBluetoothManager as createInstalledManager } from './bluetooth.web'

export type * from './bluetooth'
export { installBluetoothManager } from './bluetooth.web'

let restoration: BluetoothRestoration | undefined

export const createBluetoothManager: CreateBluetoothManager = (wanted) => {
  restoration = wanted
  return createInstalledManager()
}

/** Hands links back to the manager made last, as iOS does when it starts the app anew. */
export const restoreBluetoothDevices = (devices: BluetoothDevice[] | null) => restoration?.onRestored(devices)
