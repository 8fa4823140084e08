/**
 * Maps error codes from Bluetooth scanning, PIN entry and cloud binding to a title that says what
 * went wrong and a message that says what to do next. Each entry has the same two fields, so one
 * lookup by code gives a complete notice; `fallback` is worded generally enough for a code without
 * an entry. The keys are codes, not wording, so renaming one breaks the lookup. Some codes share
 * text on purpose of meaning: both Bluetooth permission codes have one title but different
 * remedies, and the two `owned_by_another_workspace` entries read the same, so edit them together.
 */
export const deviceErrors = {
  bad_request: {
    title: 'Invalid device binding information',
    message: 'The binding information is invalid. Close setup and scan the device again.',
  },
  fallback: {
    title: "Couldn't connect to the device",
    message: 'Make sure the device is powered on and nearby, then try again.',
  },
  ble_permission_denied: {
    title: 'Bluetooth permission needed',
    message: 'Allow this app to use Bluetooth in system settings, then scan again.',
  },
  ble_permission_blocked: {
    title: 'Bluetooth permission needed',
    message: 'Bluetooth access is turned off. Restore it in system settings.',
  },
  ble_powered_off: {
    title: 'Bluetooth is off',
    message: 'Turn on Bluetooth, then scan for nearby devices again.',
  },
  ble_location_services_disabled: {
    title: 'Location is off',
    message:
      "Turn on Location in the phone's settings, then scan again. This Android version needs it to find Bluetooth devices.",
  },
  ble_state_initializing: {
    title: 'Bluetooth is starting',
    message: 'System Bluetooth is still starting. Try again in a moment.',
  },
  ble_operation_timeout: {
    title: 'Connection timed out',
    message: 'Move closer to the device and make sure it is still discoverable.',
  },
  ble_missing_service: {
    title: 'Device not supported',
    message:
      "This device's services don't match the protocol this app supports. Check the model or firmware.",
  },
  ble_missing_characteristic: {
    title: 'Device not supported',
    message:
      "This device's characteristics don't match the protocol this app supports. Check the model or firmware.",
  },
  ble_protocol_version_mismatch: {
    title: 'Light strip firmware is incompatible',
    message: 'The device firmware is incompatible with this app. Update the device firmware, then reconnect.',
  },
  ble_firmware_version_invalid: {
    title: "Couldn't read the light strip firmware version",
    message: 'Could not read the device version. Reconnect, then check the firmware if the issue persists.',
  },
  orvoble_session_not_initialized: {
    title: 'Light strip setup failed',
    message: "Couldn't read the light strip capabilities. Check the firmware version and reconnect.",
  },
  ble_hardware_mac_missing: {
    title: 'Device MAC unavailable',
    message:
      "The advertisement doesn't contain a valid hardware MAC. Put the device back into pairing mode and scan again.",
  },
  tidro_advertisement_invalid: {
    title: "Couldn't identify the controller",
    message:
      "The controller model wasn't recognized from its advertisement. Put the device back into pairing mode.",
  },
  tidro_pin_required: {
    title: 'Device PIN required',
    message: "Enter the device's current 4-digit PIN, then connect again.",
  },
  tidro_pin_challenge_cancelled: {
    title: 'PIN verification cancelled',
    message: 'Enter the device PIN and connect again.',
  },
  invalid_legacy_pin: {
    title: 'Invalid PIN format',
    message: 'The device PIN must be exactly 4 digits.',
  },
  device_already_added: {
    title: 'Device already added',
    message: 'This device is already in the current garden.',
  },
  ble_locator_owned_by_another_workspace: {
    title: 'Device belongs to another garden',
    message: 'This device is already in another garden on this account. Remove it there first.',
  },
  stable_device_owned_by_another_workspace: {
    title: 'Device belongs to another garden',
    message: 'This device is already in another garden on this account. Remove it there first.',
  },
  cloud_binding_owner_required: {
    title: 'Garden owner required',
    message: 'Light strips must be cloud-bound first. Switch to the garden owner account and try again.',
  },
  cloud_onboarding_unavailable: {
    title: 'Cloud setup unavailable',
    message: 'Device setup is temporarily unavailable. Please try again later.',
  },
  invalid_mac_address: {
    title: 'Invalid device MAC',
    message: 'Scan the device again and use the hardware MAC from its advertisement.',
  },
  invalid_serial_number: {
    title: 'Invalid device SN',
    message: 'Check the SN printed on the device label or packaging and try again.',
  },
  device_not_found: {
    title: 'Device not found in the cloud',
    message: 'Check the device SN or MAC and make sure the device is registered in the cloud.',
  },
  device_identity_ambiguous: {
    title: 'Duplicate cloud identity',
    message:
      'The device identifier matched multiple devices. Setup stopped; contact support to resolve the duplicate.',
  },
  device_product_mismatch: {
    title: 'Device product changed',
    message: 'The cloud product no longer matches this strip. Scan and look it up again.',
  },
  device_tag_mismatch: {
    title: 'Device MAC changed',
    message: 'The cloud device identity no longer matches the scan. Look it up again.',
  },
  device_already_bound: {
    title: 'Device already bound',
    message: 'This device is already assigned to another garden.',
  },
  unauthenticated: {
    title: 'Session expired',
    message: 'Sign in again before adding the device.',
  },
  forbidden: {
    title: 'Permission denied',
    message: 'This account or area cannot bind the device.',
  },
  runtime_unavailable: {
    title: 'Device cloud unavailable',
    message: 'Could not connect. Check your network and try again.',
  },
  internal_error: {
    title: 'Cloud setup failed',
    message: 'The service could not add the device. Try again later.',
  },
}
