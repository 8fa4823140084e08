/*
 * Checks which failed Bluetooth attempts earn a message. Shown failures stay in one module-wide
 * set, so the tests keep apart by using different scopes.
 */
import { expect, test } from 'vitest'
import { BleFoundationError } from '../ble'
import {
  claimBleConnectionFailureNotice,
  resetBleConnectionFailureNotices,
} from './connection-failure-notices'

const claim = (failure: unknown, scope = 'valves') =>
  claimBleConnectionFailureNotice(failure, 'automatic', scope)

test('an attempt of the app itself tells once of what the user can mend, until the device is reached', () => {
  const poweredOff = new BleFoundationError('ble_powered_off', true)
  expect([claim(poweredOff), claim(poweredOff), claim(poweredOff, 'valves 2')]).toEqual([true, false, true])
  // Keys start with the scope and a colon, so clearing `valves:` leaves `valves 2:ble_powered_off`
  // in place.
  resetBleConnectionFailureNotices('valves')
  expect([claim(poweredOff), claim(poweredOff, 'valves 2')]).toEqual([true, false])
})

// Without a code property, the message up to its first colon counts: `ble_device_not_found: 12` is
// still a passing failure.
test.each([
  { failure: new Error('ble_device_not_found: 12'), isShown: false },
  { failure: new BleFoundationError('ble_stale_session', false), isShown: false },
  { failure: new BleFoundationError('something_broken', false), isShown: true },
  { failure: new Error('something went wrong'), isShown: false },
  { failure: undefined, isShown: false },
])('$failure is shown: $isShown, and always to whoever asked', ({ failure, isShown }) => {
  expect(claim(failure, 'another')).toBe(isShown)
  expect(claimBleConnectionFailureNotice(failure, 'manual', 'another')).toBe(true)
  // Manual claims return before the set is read or written, so repeating one changes nothing.
  expect(claimBleConnectionFailureNotice(failure, 'manual', 'another')).toBe(true)
})
