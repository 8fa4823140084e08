/*
 * Checks the code and the text that a user gets for errors of the cloud, of Bluetooth and of the
 * phone, and for plain texts. The language is fixed first, since the expected messages are the
 * English ones.
 */
import { beforeAll, expect, test } from 'vitest'
import { BleFoundationError } from '../../ble/ble-error'
import { initI18nForTests } from '../../i18n'
import { CorvaneError, mapError } from './errors'
import { originalErrorMessage, userErrorCode, userErrorMessage } from './user-messages'

beforeAll(() => initI18nForTests('en'))

const cloudError = (code: CorvaneError['code'], serverCode?: string) =>
  new CorvaneError(code, '…', { serverCode })

// The backend's own code is preferred to the general one: a conflict with '23505' shows '23505',
// and an internal error without a server code shows 'internal_error'. Having a code doesn't ensure
// a message, as 'odd' keeps its code but gets the fallback. The reverse holds for the Chinese
// text, which has a message but no code, and only if it matches exactly: one trailing space leads
// to the fallback. For a full disk the cause decides, not the outer 'not_saved'.
test.each([
  { error: cloudError('conflict', '23505'), code: '23505', message: /^The information has changed/ },
  {
    error: cloudError('unauthenticated', 'session_not_found'),
    code: 'session_not_found',
    message: /has expired/,
  },
  { error: cloudError('forbidden', 'otp_expired'), code: 'otp_expired', message: /^The code is wrong/ },
  { error: cloudError('bad_request', 'otp_disabled'), code: 'otp_disabled', message: /^No account uses/ },
  { error: cloudError('internal_error'), code: 'internal_error', message: /could not add the device/ },
  { error: cloudError('internal_error', 'odd'), code: 'odd', message: 'fallback' },
  {
    error: cloudError('bad_request', 'device_tag_mismatch'),
    code: 'device_tag_mismatch',
    message: /information is invalid/,
  },
  {
    error: new BleFoundationError('ble_powered_off', true),
    code: 'ble_powered_off',
    message: /^Turn on Bluetooth/,
  },
  { error: new Error('ble_missing_service'), code: 'ble_missing_service', message: /services don't match/ },
  {
    error: new Error('effect_revision_conflict'),
    code: 'effect_revision_conflict',
    message: /^Somebody else has just changed this/,
  },
  { error: 'shadow.apply_in_flight', code: 'shadow.apply_in_flight', message: /unconfirmed/ },
  { error: new Error('local_device_not_found'), code: null, message: 'fallback' },
  {
    error: { code: 'light_cloud_stop_unsupported' },
    code: 'light_cloud_stop_unsupported',
    message: 'fallback',
  },
  { error: new Error('访客仅可查看定时'), code: null, message: /do not have permission/ },
  { error: new Error('访客仅可查看定时 '), code: null, message: 'fallback' },
  {
    error: new Error('not_saved', { cause: new Error('database or disk is full (code 13 SQLITE_FULL)') }),
    code: 'phone_storage_full',
    message: /^Your phone has no storage left/,
  },
  { error: null, code: null, message: 'fallback' },
])('$error has the code $code', ({ error, code, message }) => {
  expect(userErrorCode(error)).toBe(code)
  expect(userErrorMessage(error, 'fallback')).toMatch(message)
})

// Readable words are returned as they are, outer spaces included, and blank ones give way to the
// general message. A known code is translated, while an unknown one is not shown and gives the
// fallback.
test("an error's own words come first where they are wanted", () => {
  expect(originalErrorMessage(new Error(' Pump is dry '))).toBe(' Pump is dry ')
  expect(originalErrorMessage(new Error('  '))).toBe('The action could not finish. Please try again later.')
  expect(originalErrorMessage(new Error('controller_operation_in_progress'))).toMatch(/unconfirmed/)
  expect(originalErrorMessage(new Error('odd_code'), 'fallback')).toBe('fallback')
  // The mapped error carries a Chinese message of its own, yet the user must get the translated
  // one.
  expect(originalErrorMessage(mapError(new Error('fetch failed')))).toMatch(/^Could not connect/)
})
