import { getForegroundPermissionsAsync, requestForegroundPermissionsAsync } from 'expo-location'
import { netInfo } from './net-info'
import { androidPermissions } from './permissions/android-permissions'
import { askForPermission } from './permissions/permission-line'
import { createWifiNamePermission, type WifiPermission } from './permissions/wifi-permission'
import { system } from './system'

/** As the system reports them: perhaps in double quotes, "<unknown ssid>" or empty. */
type WifiNetwork = { ssid: string | null; bssid: string | null }

/**
 * The Wi-Fi that the phone is on. Systems count its name as a location, so they ask the user for that; Android before 12
 * gives the reason first.
 */
export type WifiInfo = WifiPermission & {
  currentNetwork(): Promise<WifiNetwork>
}

const permissionOnIphone: WifiPermission = {
  isPermitted: async () => (await getForegroundPermissionsAsync()).granted,
  requestPermission: async () =>
    (await askForPermission('location', requestForegroundPermissionsAsync)).granted,
}

/** null where nobody tells, as in a browser. */
export const wifiInfo: WifiInfo | null = {
  ...(system.platform === 'android' ? createWifiNamePermission(androidPermissions) : permissionOnIphone),
  async currentNetwork() {
    const network = await netInfo().fetch('wifi')
    if (network.type !== 'wifi') return { ssid: null, bssid: null }
    return { ssid: network.details.ssid, bssid: network.details.bssid }
  },
}
