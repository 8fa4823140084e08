import type { BluetoothPermissions } from './bluetooth-permissions'

export type * from './bluetooth-permissions'

const unavailable = async () => {
  throw new Error('system_settings_unavailable')
}

/** A browser asks for nothing: the radio put in place is free to use. */
export const bluetoothPermissions: BluetoothPermissions = {
  platform: 'web',
  osVersion: 0,
  isGranted: async () => true,
  request: async () => ({}),
  openSettings: unavailable,
  requestEnable: unavailable,
}
