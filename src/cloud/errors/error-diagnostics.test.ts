/*
 * Checks the list of recent errors: what gets in, how long it stays and what is removed from its
 * texts. The list and the memory of errors already seen belong to the module, so they outlive a
 * test and are emptied before each one.
 */
import { beforeEach, expect, test } from 'vitest'
import { clearErrorDiagnostics, getErrorDiagnostics, recordErrorDiagnostic } from './error-diagnostics'
import { CorvaneError } from './errors'
import { DeviceOnboardingError } from './onboarding-error'

beforeEach(clearErrorDiagnostics)

test('an error object is kept once, a text every time', () => {
  const error = new Error('broken')
  // Six values leave three entries: null and undefined are skipped, and the second `error` is the
  // same object as the first.
  for (const each of [null, undefined, error, error, 'text', 'text']) recordErrorDiagnostic(each)
  expect(getErrorDiagnostics().map(({ message }) => message)).toEqual(['broken', 'text', 'text'])
  clearErrorDiagnostics()
  // Clearing also forgets which objects were seen, so the same error is accepted again.
  recordErrorDiagnostic(error)
  expect(getErrorDiagnostics()).toHaveLength(1)
})

test('the latest fifty stay, and a copy can be changed freely', () => {
  // Makes 51 entries, timed 0 to 50, so the one timed 0 drops out.
  for (let index = 0; index <= 50; index++) recordErrorDiagnostic(`error ${index}`, index)
  const diagnostics = getErrorDiagnostics()
  expect([diagnostics.length, diagnostics[0]?.at, diagnostics.at(-1)?.at]).toEqual([50, 1, 50])
  diagnostics[0] = { at: 0, code: null, message: 'changed' }
  expect(getErrorDiagnostics()[0]?.at).toBe(1)
})

test('secrets are taken out before a text is cut', () => {
  const secret = 'a1'.repeat(20)
  // The secret starts at character 3,986 and is 40 long. Cutting at 4,000 first would leave 14
  // characters of it, too few to count on being recognised.
  recordErrorDiagnostic(`bearer abc.def, ${'- '.repeat(1_985)}${secret}`)
  const [diagnostic] = getErrorDiagnostics()
  expect(diagnostic?.message).toMatch(/^Bearer \[REDACTED\], - /)
  expect(diagnostic?.message).not.toContain('a1a1')
  expect(diagnostic?.message.length).toBeLessThanOrEqual(4_000)
})

test('cloud and onboarding errors keep what support needs', () => {
  const error = {
    message: null,
    reason: null,
    errorCode: 201,
    iosErrorCode: null,
    attErrorCode: null,
    androidErrorCode: 133,
  }
  const failure = { eventName: 'connect_failed', phase: 'connecting', operation: null, error } as const
  recordErrorDiagnostic(
    new CorvaneError('conflict', 'Stale', { status: 409, requestId: 'r', details: 'pin=1234' }),
    5,
  )
  recordErrorDiagnostic(new DeviceOnboardingError('ble_operation_timeout', failure))
  const [cloud, onboarding] = getErrorDiagnostics()
  expect(cloud).toMatchObject({
    at: 5,
    code: 'conflict',
    status: 409,
    requestId: 'r',
    details: 'pin=[REDACTED]',
  })
  // The member must be absent altogether, not present as undefined.
  expect(cloud).not.toHaveProperty('hint')
  expect(JSON.parse(onboarding?.nativeDetails ?? '')).toEqual(failure)
})
