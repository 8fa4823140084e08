/**
 * English wording for sending Wi-Fi credentials to an ESP device by local broadcast, from the
 * instructions through progress to success or failure. The broadcast warning matters because
 * compatible devices nearby in provisioning mode may receive the password too. Success is worded
 * carefully: a response proves that some compatible device acknowledged, not which one, so neither
 * success text may claim that a given controller was set up. `successWithIp` needs an `ip` value,
 * while `successBody` is the complete sentence for when no address is known. The nested `errors`
 * keys separate causes the user can fix, such as permissions or Wi-Fi, from timeouts and
 * unexpected failures.
 */
export const espTouch = {
  section: 'Network setup',
  title: 'Provision device',
  hint: 'Configure the current Wi-Fi for an ESP device in provisioning mode',
  sheetHint: 'This tool is independent and does not bind a device identity',
  broadcastTitle: 'Local network broadcast',
  broadcastBody:
    'Make sure only the intended device is in provisioning mode. Every compatible nearby device in provisioning mode may receive these Wi-Fi credentials.',
  readOnlyTitle: 'Management access required',
  readOnlyBody: 'Guests can read these instructions but cannot broadcast Wi-Fi credentials.',
  currentWifi: 'Current Wi-Fi',
  noWifi: 'Current Wi-Fi unavailable',
  readingWifi: 'Reading current Wi-Fi…',
  refreshWifi: 'Refresh current Wi-Fi',
  password: 'Wi-Fi password',
  showPassword: 'Show password',
  hidePassword: 'Hide password',
  pairingHint:
    'Put the ESP device in provisioning mode and keep this phone connected to the target Wi-Fi before starting.',
  start: 'Start provisioning',
  cancel: 'Cancel provisioning',
  provisioning: 'Broadcasting Wi-Fi credentials and waiting for a device response…',
  busyCloseBlocked: 'Cancel provisioning before closing',
  successTitle: 'A device responded',
  successBody:
    'A compatible ESP device acknowledged provisioning. This result is not bound to the current 3-channel zone controller.',
  successWithIp:
    'A compatible ESP device acknowledged provisioning and returned {{ip}}. This result is not bound to the current 3-channel zone controller.',
  failedTitle: 'Provisioning incomplete',
  errors: {
    nativeUnavailable:
      'This build does not include the ESPTouch native module. Reinstall the full app build.',
    locationPermission:
      'Nearby Wi-Fi or location permission is required to read the current Wi-Fi. Grant it and try again.',
    localNetworkPermission: 'Local Network permission is required for ESPTouch. Grant it in system settings.',
    wifiUnavailable: 'The Wi-Fi name and BSSID could not be read. Connect to the target Wi-Fi and try again.',
    taskRunning: 'Another provisioning task is already running.',
    taskCreation: 'The ESPTouch task could not be created. Try again.',
    cancelled: 'Provisioning was cancelled.',
    timeout: 'No device responded before the timeout. Confirm provisioning mode and try again.',
    noResponse:
      'No successful device acknowledgement was received. Check the password and provisioning mode.',
    unknown: 'Provisioning failed unexpectedly. Try again.',
  },
}
