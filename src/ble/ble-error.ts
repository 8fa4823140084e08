/** A failure on the way to a device. Its code is its message; `retryable` says whether trying again can help. */
export class BleFoundationError extends Error {
  override readonly name = 'BleFoundationError'
  readonly code: string
  readonly retryable: boolean
  readonly nativeCode: number | string | null

  constructor(code: string, retryable: boolean, nativeCode: number | string | null = null) {
    super(code)
    this.code = code
    this.retryable = retryable
    this.nativeCode = nativeCode
  }
}

type BleErrorDiagnostic = Pick<BleFoundationError, 'code' | 'retryable' | 'nativeCode'>

/** A failure as the phone told it, without secrets and device ids. */
export type BleNativeDebugDetails = {
  message: string | null
  reason: string | null
  errorCode: number | string | null
  iosErrorCode: number | null
  attErrorCode: number | null
  androidErrorCode: number | null
}

type FailureRecord = {
  message?: string | null
  reason?: string | null
  errorCode?: number | null
  iosErrorCode?: number | null
  attErrorCode?: number | null
  androidErrorCode?: number | null
  nativeCode?: number | string | null
}

// The first rule with a phrase in the failure's text decides.
const rules: readonly { phrases: readonly string[]; code: string; retryable: boolean }[] = [
  { phrases: ['permission', 'unauthorized'], code: 'ble_permission_denied', retryable: false },
  { phrases: ['powered off', 'poweredoff', 'bluetooth is off'], code: 'ble_powered_off', retryable: true },
  // Up to Android 11 nothing is heard without them.
  {
    phrases: ['location services are disabled'],
    code: 'ble_location_services_disabled',
    retryable: true,
  },
  { phrases: ['not connected', 'devicenotconnected'], code: 'ble_not_connected', retryable: true },
  {
    phrases: ['cancelled', 'canceled', 'operationcancelled'],
    code: 'ble_operation_cancelled',
    retryable: true,
  },
  { phrases: ['timeout', 'timed out'], code: 'ble_operation_timeout', retryable: true },
  { phrases: ['ble_missing_service'], code: 'ble_missing_service', retryable: false },
  { phrases: ['ble_missing_characteristic'], code: 'ble_missing_characteristic', retryable: false },
  { phrases: ['ble_stale_session'], code: 'ble_stale_session', retryable: false },
]

/** Takes whatever was thrown. */
export function normalizeBleError(failure: unknown): BleFoundationError {
  if (failure instanceof BleFoundationError) return failure
  const record = readFailure(failure)
  const text = `${record.message ?? ''} ${record.reason ?? ''}`.toLowerCase()
  const nativeCode =
    record.androidErrorCode ??
    record.iosErrorCode ??
    record.attErrorCode ??
    record.errorCode ??
    record.nativeCode ??
    null
  const rule = rules.find(({ phrases }) => phrases.some((phrase) => text.includes(phrase)))
  if (rule) return new BleFoundationError(rule.code, rule.retryable, nativeCode)
  return new BleFoundationError(record.message ? 'ble_native_error' : 'ble_unknown_error', true, nativeCode)
}

export function bleErrorDiagnostic(failure: unknown): BleErrorDiagnostic {
  const { code, retryable, nativeCode } = normalizeBleError(failure)
  return { code, retryable, nativeCode }
}

export function bleNativeDebugDetails(failure: unknown): BleNativeDebugDetails {
  const record = readFailure(failure)
  return {
    message: redactedOrNull(record.message),
    reason: redactedOrNull(record.reason),
    errorCode: record.errorCode ?? record.nativeCode ?? null,
    iosErrorCode: record.iosErrorCode ?? null,
    attErrorCode: record.attErrorCode ?? null,
    androidErrorCode: record.androidErrorCode ?? null,
  }
}

function readFailure(failure: unknown): FailureRecord {
  if (failure === null || failure === undefined) return {}
  return typeof failure === 'object' ? failure : { message: String(failure) }
}

const redactedOrNull = (text: string | null | undefined) =>
  typeof text === 'string' ? redactBleDiagnosticText(text) : null

/**
 * Also as it stands in an address of the web. A host ends before the next "%40", else a text full of them would be read
 * to its end from each.
 */
export const mailAddresses =
  /[^\s@<>()"',;:=/?&]{1,64}(?:@|%40)(?:(?!%40)[^\s@<>()"',;:=/?&.])+\.[^\s@<>()"',;:=/?&]+/g

export const redactBleDiagnosticText = (text: string) =>
  text
    .replace(mailAddresses, '[MAIL_ADDRESS]')
    .replace(/\b(password|passwd|pin|token|secret)\s*[:=]\s*[^\s,;]+/gi, '$1=[REDACTED]')
    .replace(/\b[\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12}\b/gi, '[DEVICE_ID]')
    .replace(/\b(?:[\da-f]{2}:){5}[\da-f]{2}\b/gi, '[DEVICE_ID]')
    .replace(/\b[\da-f]{24,}\b/gi, '[HEX_PAYLOAD]')
    .replace(/\b[A-Za-z\d+/]{32,}={0,2}\b/g, '[BASE64_PAYLOAD]')
