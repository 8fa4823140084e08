/*
 * Feeds the two validators of device schedules one broken rule after another and compares the full
 * message. Every case starts from a valid entry or clock and changes what the rule is about. The
 * valid one is checked in each case as well, so a validator that refuses everything can't pass.
 */
import { expect, test } from 'vitest'
import {
  type DeviceScheduleClock,
  type DeviceScheduleEntry,
  type DeviceScheduleTransition,
  validateDeviceScheduleClock,
  validateDeviceScheduleEntry,
} from './device-schedule-entry'

const at = (minuteOfDay: number): DeviceScheduleTransition => ({
  timeReference: 'fixedTime',
  minuteOfDay,
  solarOffsetMinutes: 0,
  action: 'recallScene',
  brightness: 100,
  sceneId: 200,
})
/**
 * Built on minute 0, because a solar time must not carry a minute of the day.
 */
const sunrise: DeviceScheduleTransition = { ...at(0), timeReference: 'sunrise', solarOffsetMinutes: 10 }
const entry = (...transitions: DeviceScheduleTransition[]): DeviceScheduleEntry => ({
  id: 0,
  enabled: true,
  weekdayMask: 1,
  type: 'weekly',
  transitions,
})

// Some entries break two rules, and the message shows which is checked first: the coloured sunrise
// in a weekly entry is refused for its colour, not for its mismatch with the type.
test.each([
  [entry(), 'entry.transitions must contain 1-8 items'],
  [entry(at(0), at(1440)), 'entry.transitions[1].minuteOfDay must be an integer between 0 and 1439'],
  [entry({ ...at(0), solarOffsetMinutes: 1 }), 'entry.transitions[0] fixed time must have zero solar offset'],
  [entry({ ...sunrise, minuteOfDay: 1 }), 'entry.transitions[0] solar time must have zero local minute'],
  [
    entry({ ...at(0), brightness: 0 }),
    'entry.transitions[0].brightness must be an integer between 1 and 100',
  ],
  [entry(sunrise), 'entry.transitions[0] does not match schedule type weekly'],
  [entry(at(5), at(5)), 'entry contains duplicate execution time fixed:5'],
  [{ ...entry(sunrise, sunrise), type: 'sunrise' }, 'entry contains duplicate execution time sunrise:10'],
  [
    entry({ ...sunrise, color: { yellow: 1 } }),
    'entry.transitions[0] recallScene must not contain legacy color parameters',
  ],
] as [DeviceScheduleEntry, string][])('entry %# is refused', (refused, message) => {
  expect(() => validateDeviceScheduleEntry(entry(at(0), at(1)))).not.toThrow()
  // Given an error object, toThrow compares the whole message, while a string would only have to
  // occur in it.
  expect(() => validateDeviceScheduleEntry(refused)).toThrow(new RangeError(message))
})

/**
 * Sits on the edge of several rules: the first second of 2020 and the lowest offset, -840 minutes.
 * Flag bit 1 is clear, so both solar minutes have to be 0.
 */
const clock: DeviceScheduleClock = {
  flags: 1,
  utcEpochSeconds: 1577836800,
  utcOffsetMinutes: -840,
  sunriseMinute: 0,
  sunsetMinute: 0,
}

// The last case sets flags to 3, since the range of the solar minutes is checked only when bit 1
// is set.
test.each([
  [{ flags: 4 }, 'clock.flags contains unknown bits'],
  [{ flags: 0 }, 'clock.flags must mark UTC time as valid'],
  [{ utcEpochSeconds: 1577836799 }, 'clock.utcEpochSeconds must not predate 2020-01-01'],
  [{ sunriseMinute: 300 }, 'clock sunrise and sunset must be zero while solar time is invalid'],
  [{ flags: 3, sunsetMinute: 1440 }, 'clock.sunsetMinute must be an integer between 0 and 1439'],
])('a clock with %j is refused', (difference, message) => {
  // Without this option flags of 0 would be accepted.
  const options = { requireUtcValid: true }
  expect(() => validateDeviceScheduleClock(clock, options)).not.toThrow()
  expect(() => validateDeviceScheduleClock({ ...clock, ...difference }, options)).toThrow(
    new RangeError(message),
  )
})
