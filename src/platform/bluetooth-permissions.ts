import { openSettings, sendIntent } from 'expo-linking'
// biome-ignore lint/correctness/useReactNativePlatformComponents: iPhones have it too, and need no permission from it.
import { type Permission, PermissionsAndroid, Platform } from 'react-native'

/** What the phone lets the app do with Bluetooth, and the ways to ask its user for more. */
export type BluetoothPermissions = {
  /** "android", "ios" or another name. */
  platform: string
  /** On Android the API level. */
  osVersion: string | number
  isGranted(permission: string): Promise<boolean>
  /** Asks the user for all of them at once. "never_ask_again" is a refusal for good. */
  request(permissions: readonly string[]): Promise<Partial<Record<string, BluetoothPermissionAnswer>>>
  /** Opens the app's own page in the system settings. */
  openSettings(): Promise<void>
  /** Completes when the system has been asked to switch Bluetooth on, not when it is on. */
  requestEnable(): Promise<void>
}

export type BluetoothPermissionAnswer = 'granted' | 'denied' | 'never_ask_again'

export const bluetoothPermissions: BluetoothPermissions = {
  platform: Platform.OS,
  osVersion: Platform.Version,
  isGranted: (permission) => PermissionsAndroid.check(permission as Permission),
  request: (permissions) => PermissionsAndroid.requestMultiple([...permissions] as Permission[]),
  openSettings,
  requestEnable: () => sendIntent('android.bluetooth.adapter.action.REQUEST_ENABLE'),
}
