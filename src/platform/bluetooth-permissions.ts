import { sendIntent } from 'expo-linking'
import { Platform } from 'react-native'
import { whileSystemAsks } from './app-state'
import { androidPermissions } from './permissions/android-permissions'
import type { PermissionAnswer } from './permissions/permission'
import { system } from './system'

/** What the phone lets the app do with Bluetooth, and the ways to ask its user for more. */
export type BluetoothPermissions = {
  /** "android", "ios" or another name. */
  platform: string
  /** On Android the API level. */
  osVersion: string | number
  isGranted(permission: string): Promise<boolean>
  /** Asks the user for all of them at once. */
  request(permissions: readonly string[]): Promise<Partial<Record<string, PermissionAnswer>>>
  /** Opens the app's own page in the system settings. */
  openSettings(): Promise<void>
  /** Completes when the system has been asked to switch Bluetooth on, not when it is on. */
  requestEnable(): Promise<void>
}

export type { PermissionAnswer as BluetoothPermissionAnswer }

export const bluetoothPermissions: BluetoothPermissions = {
  platform: Platform.OS,
  osVersion: Platform.Version,
  isGranted: androidPermissions.isGranted,
  request: (permissions) => androidPermissions.request(permissions),
  openSettings: system.openSettings,
  requestEnable: () => whileSystemAsks(() => sendIntent('android.bluetooth.adapter.action.REQUEST_ENABLE')),
}
