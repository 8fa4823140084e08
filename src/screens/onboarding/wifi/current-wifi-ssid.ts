// The name of the Wi-Fi that the phone is on, so that nobody has to type it.

import { tx } from '../../../i18n'
import { wifiInfo as phoneWifiInfo, type WifiInfo } from '../../../platform/wifi-info'

/** Only an `interactive` read may ask the user for permission. Null when the system doesn't tell. */
export async function getCurrentWifiSsid(
  interactive: boolean,
  wifiInfo: WifiInfo | null = phoneWifiInfo,
): Promise<string | null> {
  if (!wifiInfo) throw new Error('wifi_info_native_module_unavailable')
  if (!(await wifiInfo.isPermitted())) {
    if (!interactive) return null
    const isGranted = await wifiInfo.requestPermission({
      title: tx('wifiPermission.title'),
      message: tx('wifiPermission.fillsName'),
      accept: tx('wifiPermission.allow'),
      refuse: tx('wifiPermission.notNow'),
    })
    if (!isGranted) throw new Error('wifi_ssid_permission_denied')
  }
  const { ssid } = await wifiInfo.currentNetwork()
  return normalizeCurrentWifiSsid(ssid)
}

export function normalizeCurrentWifiSsid(raw: string | null): string | null {
  const name = raw?.trim() ?? ''
  if (placeholders.has(name)) return null
  const isQuoted = name.length >= 2 && name.startsWith('"') && name.endsWith('"')
  return (isQuoted ? name.slice(1, -1) : name) || null
}

const placeholders = new Set(['', '<unknown ssid>', 'Wi-Fi', 'WLAN'])
