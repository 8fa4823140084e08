// What can go wrong when a device nearby is handed the phone's Wi-Fi, under codes that the form has texts for.

import { isPlainRecord } from '../../../domain'
import type { MessageKey } from '../../../i18n'
import type { EspTouchTransportDiagnostics } from './esp-touch-diagnostics'

/**
 * The keys are the error codes, the values the last part of the message key. A new code needs an
 * entry here and a text to match, or `espTouchErrorKey` no longer fits `MessageKey`.
 */
const textKeys = {
  native_module_unavailable: 'nativeUnavailable',
  location_permission_denied: 'locationPermission',
  local_network_permission_denied: 'localNetworkPermission',
  wifi_info_unavailable: 'wifiUnavailable',
  task_running: 'taskRunning',
  task_creation_failed: 'taskCreation',
  cancelled: 'cancelled',
  timeout: 'timeout',
  no_response: 'noResponse',
  unknown: 'unknown',
} as const

export type EspTouchErrorCode = keyof typeof textKeys

/**
 * Null is treated as `unknown`; `task_running` gives `espTouch.errors.taskRunning`.
 */
export const espTouchErrorKey = (code: EspTouchErrorCode | null): MessageKey =>
  `espTouch.errors.${textKeys[code ?? 'unknown']}`

export class EspTouchError extends Error {
  override readonly name = 'EspTouchError'
  readonly code: EspTouchErrorCode
  /** Only of a task that ended without success. */
  readonly transportDiagnostics?: EspTouchTransportDiagnostics

  /**
   * An undefined message also falls back to the code, so callers may pass on a text they didn't
   * find.
   */
  constructor(
    code: EspTouchErrorCode,
    message: string = code,
    transportDiagnostics?: EspTouchTransportDiagnostics,
  ) {
    super(message)
    this.code = code
    if (transportDiagnostics) this.transportDiagnostics = transportDiagnostics
  }
}

/**
 * An `EspTouchError` passes unchanged and so keeps its diagnostics. Anything else is translated by
 * its native code: `{ code: 'WIFI_ERROR' }` becomes `wifi_info_unavailable`, with that code as its
 * message too, since only a real `Error` has its message kept.
 */
export function normalizeEspTouchError(failure: unknown): EspTouchError {
  if (failure instanceof EspTouchError) return failure
  const nativeCode = failure instanceof Error || isPlainRecord(failure) ? codeOf(failure) : ''
  const code = nativeCodes.get(nativeCode) ?? 'unknown'
  return new EspTouchError(code, failure instanceof Error ? failure.message : code)
}

const codeOf = (failure: object) => ('code' in failure ? String(failure.code ?? '') : '')

/**
 * Codes not listed end as `unknown`. `no_response` has no entry because `normalizeEspTouchResult`
 * derives it from the result.
 */
const nativeCodes = new Map<string, EspTouchErrorCode>([
  ['PERMISSION_ERROR', 'location_permission_denied'],
  ['LOCAL_NETWORK_PERMISSION_DENIED', 'local_network_permission_denied'],
  ['WIFI_ERROR', 'wifi_info_unavailable'],
  ['TASK_RUNNING_ERROR', 'task_running'],
  ['TASK_CREATION_ERROR', 'task_creation_failed'],
  ['CANCELLED', 'cancelled'],
])
