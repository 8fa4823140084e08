import type { WifiPermission } from './permissions/wifi-permission'

/**
 * Hands the password of the phone's Wi-Fi to a device nearby that waits for it. Failures carry a `code` such as
 * "WIFI_ERROR" or "TASK_RUNNING_ERROR".
 */
export type EspTouch = WifiPermission & {
  /** The network's name and its access point, as the system reports them. */
  getCurrentWifiInfo(): Promise<{ ssid?: unknown; bssid?: unknown }>
  /** The answer has a `code`, 200 when a device acknowledged and -2 when cancelled, and details of the task. */
  startProvisioning(password: string, deviceCount: 1): Promise<Record<string, unknown>>
  /** Ends a running task, which then answers with the code -2. */
  cancelProvisioning(): void
}

/** null on phones: how the devices listen for it is only known to their maker. */
export const espTouch: EspTouch | null = null
