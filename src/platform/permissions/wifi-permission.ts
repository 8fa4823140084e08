// Android counts the Wi-Fi that a phone is on as its location, so the user is asked for that.

import type { AndroidPermissions } from './android-permissions'
import type { PermissionReason } from './permission'

export type WifiPermission = {
  isPermitted(): Promise<boolean>
  requestPermission(reason: PermissionReason): Promise<boolean>
}

export const fineLocation = 'android.permission.ACCESS_FINE_LOCATION'
export const coarseLocation = 'android.permission.ACCESS_COARSE_LOCATION'

/** What reading the network's name needs. */
export const createWifiNamePermission = (phone: AndroidPermissions): WifiPermission => ({
  isPermitted: () => phone.isGranted(fineLocation),
  requestPermission: (reason) => requestFineLocation(phone, reason),
})

/** From Android 12 on the user may grant a coarse location only, which isn't enough for the name. */
async function requestFineLocation(phone: AndroidPermissions, reason: PermissionReason): Promise<boolean> {
  const answers =
    phone.apiLevel >= 31
      ? await phone.request([coarseLocation, fineLocation])
      : await phone.request([fineLocation], reason)
  return answers[fineLocation] === 'granted'
}
