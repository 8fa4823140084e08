import type { BluetoothManager, CreateBluetoothManager } from './bluetooth'

export type * from './bluetooth'

const unsupported = async (): Promise<never> => {
  throw new Error('bluetooth_unsupported')
}
const nothingToRemove = { remove() {} }

/** There is no Bluetooth here until somebody puts a radio in. */
const phoneWithoutBluetooth: BluetoothManager = {
  state: async () => 'Unsupported',
  watchState(listener) {
    listener('Unsupported')
    return nothingToRemove
  },
  startScan: unsupported,
  stopScan: async () => {},
  isConnected: async () => false,
  signalStrength: unsupported,
  devices: async () => [],
  connect: unsupported,
  disconnect: unsupported,
  watchDisconnection: () => nothingToRemove,
  discover: unsupported,
  services: unsupported,
  characteristics: unsupported,
  read: unsupported,
  write: unsupported,
  monitor() {
    throw new Error('bluetooth_unsupported')
  },
  cancelTransaction: async () => {},
  destroy: async () => {},
}

let installed = phoneWithoutBluetooth

/** Puts a radio in place, or with null takes it out again. */
export function installBluetoothManager(manager: BluetoothManager | null) {
  installed = manager ?? phoneWithoutBluetooth
}

// Managers look the radio up with each call, so one made before the radio came works as well.
export const createBluetoothManager: CreateBluetoothManager = () =>
  new Proxy(phoneWithoutBluetooth, {
    get(_, name) {
      const member = Reflect.get(installed, name)
      return typeof member === 'function' ? member.bind(installed) : member
    },
  })
