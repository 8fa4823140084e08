/**
 * English wording for setting a strip's length in cut units: read the saved length, preview the
 * end position, then save, adjust or cancel. A preview is not a save, and several texts depend on
 * that, so an unconfirmed result must not be worded as a success. `unitsAndLength` expects a
 * length with its unit already in it, whereas `stepHint` adds “mm” itself: 50 gives “Adjust by 1
 * cut unit (50 mm)”, but “50 mm” would show the unit twice. `stepUnknown` is the wording without a
 * length. The input error states an inclusive range, so a `max` of 40 allows 1 to 40.
 */
export const calibration = {
  title: 'Strip Length',
  entryHint: 'Set the strip length after cutting or extending',
  savedLength: 'Currently saved',
  settingLength: 'Setting',
  unitsAndLength: '{{count}} units · {{length}}',
  readAfterConnection: 'Read after connecting',
  cutUnits: '{{count}} cut units',
  loading: 'Reading device',
  cutUnitInput: 'Cut units',
  shorten: 'Remove one cut unit',
  lengthen: 'Add one cut unit',
  stepHint: 'Adjust by 1 cut unit ({{length}} mm)',
  stepUnknown: 'Adjust by 1 cut unit',
  inputError: 'Enter a cut unit count between 1 and {{max}}',
  start: 'Preview end position',
  previewing: 'Previewing',
  question: 'Is the breathing light at the actual end of the strip?',
  remaining: 'Device reported {{seconds}} seconds remaining',
  save: 'Correct position, save',
  saving: 'Saving',
  continueAdjusting: 'Not at the end, keep adjusting',
  cancel: 'Cancel',
  working: 'Syncing with the strip. Please wait…',
  expired: 'Preview ended and device length was read again. Adjust and preview again.',
  cancelled: 'Preview cancelled. The device restored the saved length.',
  restartHint: 'This save needs verification. Cancel the preview before adjusting again.',
  waitForPreview: 'A device preview is still active. Wait until it ends, then read the state again.',
  errorTitle: 'Device state could not be confirmed',
  errorBody:
    'Retry reading the state. An unconfirmed save will not be repeated automatically. Cancel an active preview before adjusting again.',
  unsupportedBody:
    'No usable cut profile was read. Read again. The device must support end preview by cut unit.',
  refresh: 'Retry reading state',
  connectTitle: 'Bluetooth connection required',
  connectBody:
    'Keep the strip powered and nearby. Connecting reads the saved length. A preview from a disconnected session must be checked again.',
  connect: 'Connect strip',
  connecting: 'Connecting…',
  connectFailed: 'Could not connect. Check power and Bluetooth, move closer, and retry.',
  guestBody: 'Guests can view the saved length but cannot preview or save a length.',
  waitTitle: 'Wait for the current operation',
  waitBody: 'The strip is syncing. Cancel the preview and return once it finishes.',
  leaveTitle: 'Cancel preview and restore the saved length?',
  leaveBody:
    'The preview will be cancelled and the restored length verified first. If device state cannot be confirmed, this page stays open so you can read it again.',
  keepCalibrating: 'Continue preview',
  cancelAndLeave: 'Cancel and exit',
  previewNotActive:
    'The device replied, but readback did not confirm the requested length preview. Retry reading state. The length has not been saved.',
  deviceRejected:
    'The strip rejected this operation. Read the device state again and check the strip profile and length before retrying.',
  notSent:
    'The command could not be sent over Bluetooth. Check that this strip is connected, move closer, and reconnect.',
  connectionChanged:
    'The Bluetooth session changed and this operation stopped. Read the device state again before retrying.',
  noAcknowledgement:
    'No valid strip acknowledgement was received. The outcome is unknown. Retry reading state.',
}
