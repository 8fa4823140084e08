/**
 * Turns an error code into the last part of a text key. Exact codes are looked up in a table
 * first; after that, parts of the code are searched for, because some carry a prefix or a number,
 * as "orvoble_response_timeout:17" does. Whatever is left gets 'errorBody'.
 */
type Explanation =
  | 'unsupportedBody'
  | 'previewNotActive'
  | 'deviceRejected'
  | 'notSent'
  | 'connectionChanged'
  | 'noAcknowledgement'
  | 'errorBody'

/** Which text under "light.calibration." tells of the failure. */
export function lengthCalibrationErrorBody(code: string): Explanation {
  const explanation = explanations.get(code)
  if (explanation) return explanation
  if (code.includes('session_changed') || code.includes('stale_session')) return 'connectionChanged'
  return code.includes('response_timeout') ? 'noAcknowledgement' : 'errorBody'
}

const explanations = new Map<string, Explanation>([
  ['length_profile_unavailable', 'unsupportedBody'],
  ['length_preview_not_active', 'previewNotActive'],
  ['light_device_rejected', 'deviceRejected'],
  ['control_route_unavailable', 'notSent'],
  ['ble_binding_missing', 'notSent'],
  ['ble_command_ambiguous', 'noAcknowledgement'],
])
