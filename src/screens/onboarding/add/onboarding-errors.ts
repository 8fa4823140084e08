// What the user reads when adding a device fails, and what can be done about it.

import { CorvaneError, DeviceOnboardingError } from '../../../cloud'
import { failureText } from '../../../device-control'
import { type MessageKey, tx } from '../../../i18n'

/** "edit-pin" leads back to the field with the device's PIN. */
export type OnboardingRecoveryAction = 'open-settings' | 'enable-bluetooth' | 'retry' | 'edit-pin' | 'none'

export type OnboardingErrorPresentation = {
  title: string
  message: string
  action: OnboardingRecoveryAction
}

/**
 * A refusal with code `bad_request` and server code `device_already_bound` reads as
 * `deviceErrors.device_already_bound.*` with action `none`. A failure without an entry in
 * `recoveryActions`, such as `local_device_save_failed`, takes the `fallback` texts and offers a
 * retry. Tests pass their own `translate` to see the bare keys.
 */
export function presentDeviceOnboardingError(
  failure: unknown,
  translate: (key: MessageKey) => string = tx,
): OnboardingErrorPresentation {
  const failureCode = codeOf(failure)
  const code = isKnown(failureCode) ? failureCode : 'fallback'
  return {
    title: translate(`deviceErrors.${code}.title`),
    message: translate(`deviceErrors.${code}.message`),
    action: code === 'fallback' ? 'retry' : recoveryActions[code],
  }
}

/** Whether adding devices has words of its own for it. */
export const isOnboardingFailure = (failure: unknown): boolean => isKnown(codeOf(failure))

/**
 * The server's code goes before the client's, as it is the more specific of the two. `||` also
 * skips an empty server code, which `??` would keep. A server code that the table lacks ends in
 * `fallback`, even if the client's code is known.
 */
function codeOf(failure: unknown): string {
  if (failure instanceof DeviceOnboardingError) return failure.code
  if (failure instanceof CorvaneError) return failure.serverCode || failure.code
  return failureText(failure)
}

/**
 * `in` would also find inherited names such as `toString` and then hand out a function as the
 * action.
 */
const isKnown = (code: string): code is keyof typeof recoveryActions => Object.hasOwn(recoveryActions, code)

/**
 * The keys double as the list of known codes, and each needs a title and a message under
 * `deviceErrors`. `satisfies` checks the actions without widening the keys to `string`, which
 * `isKnown` and the text keys rely on. `fallback` stays out, since its action is chosen in
 * `presentDeviceOnboardingError`.
 */
const recoveryActions = {
  ble_permission_denied: 'open-settings',
  ble_permission_blocked: 'open-settings',
  ble_powered_off: 'enable-bluetooth',
  ble_location_services_disabled: 'retry',
  ble_state_initializing: 'retry',
  ble_operation_timeout: 'retry',
  ble_missing_service: 'none',
  ble_missing_characteristic: 'none',
  ble_protocol_version_mismatch: 'none',
  ble_firmware_version_invalid: 'none',
  orvoble_session_not_initialized: 'retry',
  ble_hardware_mac_missing: 'retry',
  tidro_advertisement_invalid: 'retry',
  tidro_pin_required: 'edit-pin',
  tidro_pin_challenge_cancelled: 'edit-pin',
  invalid_legacy_pin: 'edit-pin',
  device_already_added: 'none',
  ble_locator_owned_by_another_workspace: 'none',
  stable_device_owned_by_another_workspace: 'none',
  cloud_binding_owner_required: 'none',
  cloud_onboarding_unavailable: 'retry',
  bad_request: 'none',
  invalid_mac_address: 'none',
  invalid_serial_number: 'none',
  device_not_found: 'retry',
  device_identity_ambiguous: 'none',
  device_product_mismatch: 'retry',
  device_tag_mismatch: 'retry',
  device_already_bound: 'none',
  unauthenticated: 'none',
  forbidden: 'none',
  runtime_unavailable: 'retry',
  internal_error: 'retry',
} as const satisfies Record<string, OnboardingRecoveryAction>

/** The backend explains a malformed request in words; only a code of ours may be logged. */
export function safeDeviceOnboardingFailureReason(failure: unknown): string | undefined {
  if (!(failure instanceof CorvaneError)) return undefined
  const { code, serverCode, message } = failure
  // Either code is enough: the client may class the failure differently from the server.
  if (code !== 'bad_request' && serverCode !== 'bad_request') return undefined
  // The message must match a key exactly. Other wording becomes `invalid_request`, so the
  // backend's own words don't get into the result.
  return refusals.get(message) ?? 'invalid_request'
}

/**
 * The keys are compared with what the backend sends, so translating or tidying them would turn
 * their reasons into `invalid_request`.
 */
const refusals = new Map([
  ['请求体过大', 'body_too_large'],
  ['请求体必须是有效 JSON', 'invalid_json'],
  ['请求体必须是 JSON object', 'invalid_json_object'],
  ['请求字段不符合契约', 'invalid_contract_fields'],
  ['请求字段无效', 'invalid_request_fields'],
  ['设备名称无效', 'invalid_device_name'],
  ['yardId 无效', 'invalid_yard_id'],
  ['thingId 无效', 'invalid_thing_id'],
  ['areaId 无效', 'invalid_area_id'],
  ['requestId 无效', 'invalid_request_id'],
  ['MAC 地址格式无效', 'invalid_mac_address'],
])
