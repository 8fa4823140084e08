import { openSettings } from 'expo-linking'
import { Platform } from 'react-native'

/** The system that the app runs on. */
export type System = {
  platform: 'android' | 'ios' | 'web' | 'node'
  /** On Android the API level, on iOS the main version, elsewhere 0. */
  version: number
  /** Whether the app may open them. Elsewhere it can only say how the user does. */
  mayOpenSettings: boolean
  /**
   * Opens the app's own page in the system settings. Fails with "system_settings_unavailable" where there is none, and
   * with "browser_settings_unavailable" where only the user can open them.
   */
  openSettings(): Promise<void>
}

export const system: System = {
  platform: Platform.OS === 'ios' ? 'ios' : 'android',
  version: Number.parseInt(String(Platform.Version), 10),
  mayOpenSettings: true,
  async openSettings() {
    try {
      await openSettings()
    } catch (cause) {
      throw new Error('system_settings_unavailable', { cause })
    }
  },
}
