/*
 * Feeds failures of several shapes (client errors, onboarding errors, plain errors and bare
 * strings) through the two places that read them. The first table checks which texts and recovery
 * action a failure leads to, with an identity translator so that the keys themselves are compared.
 * The second checks that the tracer hands a failure on unchanged and logs codes instead of its
 * words.
 */
import { expect, test, vi } from 'vitest'
import { CorvaneError, DeviceOnboardingError } from '../../../cloud'
import { presentDeviceOnboardingError } from './onboarding-errors'
import { createDeviceOnboardingTracer } from './onboarding-tracer'

const refusal = (message: string, serverCode?: string) =>
  new CorvaneError('bad_request', message, { serverCode })

// `toString` sits on every object's prototype, so its row fails if the lookup ever accepts
// inherited keys.
test.each([
  { failure: refusal('x', 'device_already_bound'), key: 'device_already_bound', action: 'none' },
  { failure: refusal('x'), key: 'bad_request', action: 'none' },
  { failure: new DeviceOnboardingError('tidro_pin_required'), key: 'tidro_pin_required', action: 'edit-pin' },
  { failure: new Error('ble_permission_blocked'), key: 'ble_permission_blocked', action: 'open-settings' },
  { failure: 'ble_powered_off', key: 'ble_powered_off', action: 'enable-bluetooth' },
  { failure: new Error('local_device_save_failed'), key: 'fallback', action: 'retry' },
  { failure: new Error('toString'), key: 'fallback', action: 'retry' },
])('$failure reads as $key', ({ failure, key, action }) => {
  expect(presentDeviceOnboardingError(failure, (textKey) => textKey)).toEqual({
    title: `deviceErrors.${key}.title`,
    message: `deviceErrors.${key}.message`,
    action,
  })
})

// Messages with a name in them stand for free text, which must come out as a general code.
test.each([
  {
    failure: refusal('MAC 地址格式无效'),
    logged: { errorCode: 'bad_request', failureReason: 'invalid_mac_address' },
  },
  {
    failure: refusal('Ana’s strip', 'bad_request'),
    logged: { errorCode: 'bad_request', failureReason: 'invalid_request' },
  },
  { failure: new Error('local_device_save_failed'), logged: { errorCode: 'local_device_save_failed' } },
  { failure: new Error('no room for Ana'), logged: { errorCode: 'unexpected_error' } },
])('a step that fails with $failure fails the same, and leaves only codes in the log', async (each) => {
  const { failure, logged } = each
  const logger = { info: vi.fn(), warn: vi.fn() }
  // The clock runs backwards here: 1500 - 2000 is -500, which has to be logged as 0.
  const times = [2_000, 1_500]
  const tracer = createDeviceOnboardingTracer({ enabled: true, logger, now: () => times.shift() ?? 0 })
  const fail = () => Promise.reject(failure)
  await expect(tracer.trace({ operation: 'local-save', requestId: 'r' }, fail)).rejects.toBe(failure)
  expect(logger.info).toHaveBeenCalledOnce()
  const [, record] = logger.warn.mock.calls[0] ?? []
  expect(record).toMatchObject({ phase: 'failure', requestId: 'r', durationMs: 0, ...logged })
  expect(JSON.stringify(record)).not.toContain('Ana')

  // Only `local-save` is traced, so the warning count stays at the one from the call above.
  await expect(tracer.trace({ operation: 'bind', requestId: 'r' }, fail)).rejects.toBe(failure)
  expect(logger.warn).toHaveBeenCalledOnce()
})
