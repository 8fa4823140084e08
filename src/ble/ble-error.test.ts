/*
 * Checks which code a failure of any shape gets, and what is cut from its texts before they are
 * kept. `normalizeBleError` searches message and reason together, rule by rule;
 * `redactBleDiagnosticText` makes its replacements one after another. In both the order matters,
 * so some rows hold a text that fits more than one pattern.
 */
import { expect, test } from 'vitest'
import * as radioFailures from '../simulator/radio/radio-failures'
import {
  BleFoundationError,
  bleErrorDiagnostic,
  bleNativeDebugDetails,
  normalizeBleError,
  redactBleDiagnosticText,
} from './ble-error'

// The first row has phrases of two rules, and the permission wins as it stands earlier in `rules`.
// Where no phrase is found, a message that isn't empty gives "ble_native_error", else it is
// "ble_unknown_error": the bare string 'odd' is taken as a message, the same word as a `reason`
// isn't.
test.each<{ failure: unknown; code: string; retryable: boolean }>([
  { failure: new Error('Permission request: TIMEOUT'), code: 'ble_permission_denied', retryable: false },
  { failure: new Error('cancelled: not connected'), code: 'ble_not_connected', retryable: true },
  { failure: new Error('orvoble_response_timeout'), code: 'ble_operation_timeout', retryable: true },
  { failure: new Error('ble_stale_session'), code: 'ble_stale_session', retryable: false },
  { failure: { message: '', reason: 'Bluetooth is off' }, code: 'ble_powered_off', retryable: true },
  {
    failure: { message: 'Location services are disabled', errorCode: 601 },
    code: 'ble_location_services_disabled',
    retryable: true,
  },
  { failure: { message: '', reason: 'odd' }, code: 'ble_unknown_error', retryable: true },
  { failure: null, code: 'ble_unknown_error', retryable: true },
  { failure: 'odd', code: 'ble_native_error', retryable: true },
  { failure: radioFailures.operationCancelled(), code: 'ble_operation_cancelled', retryable: true },
  { failure: radioFailures.deviceNotConnected('A1'), code: 'ble_not_connected', retryable: true },
  { failure: radioFailures.radioUnusable('PoweredOff'), code: 'ble_powered_off', retryable: true },
  { failure: radioFailures.radioUnusable('Unauthorized'), code: 'ble_permission_denied', retryable: false },
])('$failure means $code', ({ failure, code, retryable }) => {
  expect(normalizeBleError(failure)).toMatchObject({
    name: 'BleFoundationError',
    message: code,
    code,
    retryable,
  })
})

test('an error of our own stays itself; of others the first code present counts, also 0', () => {
  const own = new BleFoundationError('ble_connection_pool_full', true)
  expect(normalizeBleError(own)).toBe(own)
  expect(bleErrorDiagnostic({ message: 'x', androidErrorCode: 133, errorCode: 201 }).nativeCode).toBe(133)
  // `null` is passed over, but 0 is a code: with `||` in place of `??` this would give 201.
  const iPhone = { message: 'x', androidErrorCode: null, iosErrorCode: 0, errorCode: 201 }
  expect(bleErrorDiagnostic(iPhone).nativeCode).toBe(0)
})

test('the details of a failure are kept without its secrets', () => {
  const failure = { message: 'Device D4:C1:38:F0:1B:2E failed', reason: 'pin=1234', errorCode: 201 }
  expect(bleNativeDebugDetails(failure)).toEqual({
    message: 'Device [DEVICE_ID] failed',
    reason: 'pin=[REDACTED]',
    errorCode: 201,
    iosErrorCode: null,
    attErrorCode: null,
    androidErrorCode: null,
  })
})

/**
 * 24 digits, the fewest that are replaced; `hex.slice(1)` has 23 and stays. With eight more it has
 * 32 and fits the Base64 pattern too, but the one for hex runs first.
 */
const hex = '0123456789abcdef01234567'
const letters = 'g'.repeat(32)

// Word boundaries explain several rows: there is none before the "pin" in "spin", nor after the
// "x" of "0x". A secret's value runs to the next space, comma or semicolon, so a closing bracket
// goes with it. A "=" at the end is taken only if a word character follows: it stays in "= x" and
// goes in "==x".
test.each([
  ['PIN: 1234, then', 'PIN=[REDACTED], then'],
  ['(token = a b)', '(token=[REDACTED] b)'],
  ['[secret=x]', '[secret=[REDACTED]'],
  ['spin=1', 'spin=1'],
  ['id 12345678-1234-1234-1234-1234567890AB', 'id [DEVICE_ID]'],
  ['D4:C1:38:F0:1B:2E:99', '[DEVICE_ID]:99'],
  ['D4-C1-38-F0-1B-2E', 'D4-C1-38-F0-1B-2E'],
  [hex, '[HEX_PAYLOAD]'],
  [hex.slice(1), hex.slice(1)],
  [`0x${hex}`, `0x${hex}`],
  [`${hex}01234567`, '[HEX_PAYLOAD]'],
  ['user <nina.o@example.com>, again', 'user <[MAIL_ADDRESS]>, again'],
  ['/users?email=nina%40example.com&page=1', '/users?email=[MAIL_ADDRESS]&page=1'],
  ['at node_modules/@supabase/auth.js:1', 'at node_modules/@supabase/auth.js:1'],
  // So long that the search would never end if it took more than one look at each place.
  ['%40'.repeat(50_000), '%40'.repeat(50_000)],
  [`${letters}= x`, '[BASE64_PAYLOAD]= x'],
  [`${letters}==x`, '[BASE64_PAYLOAD]x'],
])('"%.60s" is kept as "%.60s"', (text, kept) => {
  expect(redactBleDiagnosticText(text)).toBe(kept)
})
