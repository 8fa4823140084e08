// Which failed attempts to reach a device over Bluetooth are worth a message. Whoever presses "Connect" always hears what
// became of it; an attempt that the app made by itself speaks up only for what the user can mend, and only once.

import { bleErrorDiagnostic, bleNativeDebugDetails, normalizeBleError } from '../ble'
import { isOutdatedWish } from '../device-control'

export type ConnectionTrigger = 'automatic' | 'manual'

/** What was shown, until the device is reached. */
const shown = new Set<string>()

export function shouldPresentBleConnectionFailure(error: unknown, trigger: ConnectionTrigger): boolean {
  // Its page was left.
  if (isOutdatedWish(error)) return false
  if (trigger === 'manual') return true
  const code = failureCode(error)
  if (worthTelling.has(code)) return true
  return !passing.has(code) && !normalizeBleError(error).retryable
}

/** True when the caller shall show the failure now. The scope is the device's. */
export function claimBleConnectionFailureNotice(
  error: unknown,
  trigger: ConnectionTrigger,
  scope: string,
): boolean {
  if (!shouldPresentBleConnectionFailure(error, trigger)) return false
  if (trigger === 'manual') return true
  const key = `${scope}:${failureCode(error) || 'unknown'}`
  if (shown.has(key)) return false
  shown.add(key)
  return true
}

/** For a device that was reached. */
export function resetBleConnectionFailureNotices(scope: string) {
  for (const key of shown) if (key.startsWith(`${scope}:`)) shown.delete(key)
}

type LogOptions = { enabled?: boolean; logger?: (message: string, record: unknown) => void }

/** For whoever looks into a phone that can't reach its devices. Without options it writes nothing. */
export function logBleConnectionFailure(
  deviceKind: string,
  trigger: ConnectionTrigger,
  error: unknown,
  { enabled = false, logger = console.info }: LogOptions = {},
): void {
  if (!enabled) return
  logger('[BLE CONNECTION] failed', {
    event: 'ble_connection_failed',
    deviceKind,
    trigger,
    rawCode: failureCode(error) || null,
    normalized: bleErrorDiagnostic(error),
    native: bleNativeDebugDetails(error),
  })
}

/** Empty when the failure has none. */
function failureCode(error: unknown): string {
  const code = typeof error === 'object' && error !== null && 'code' in error ? error.code : null
  if (typeof code === 'string' && code.trim()) return code.trim()
  const text = error instanceof Error ? error.message : String(error ?? '')
  return text.split(':', 1)[0]?.trim() ?? ''
}

const worthTelling = new Set([
  'ble_permission_denied',
  'ble_permission_blocked',
  'ble_powered_off',
  'ble_device_taken',
  'ble_connection_pool_full',
  'ble_missing_service',
  'ble_missing_characteristic',
  'ble_protocol_version_mismatch',
  'cloud_binding_owner_required',
  'cloud_onboarding_unavailable',
])

/** Out of reach, or busy: the next attempt may well succeed. */
const passing = new Set([
  'ble_binding_missing',
  'tidro_ble_binding_missing',
  'ble_device_not_found',
  'ble_hardware_identity_missing',
  'ble_not_connected',
  'ble_connection_failed',
  'ble_connection_timeout',
  'ble_operation_timeout',
  'ble_operation_cancelled',
  'ble_scan_failed',
  'ble_state_initializing',
  'ble_stale_session',
])
