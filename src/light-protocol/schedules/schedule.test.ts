/*
 * Tries the schedule validator on accepted and refused schedules. Two valid samples, a week and a
 * date range, are varied by a field or two per case, and the refused ones must fail with the given
 * message. Several cases depend on the order of the checks, so moving a check can change which
 * message appears.
 */
import { expect, test } from 'vitest'
import { type QelSchedule, type QelScheduleTransition, validateQelSchedule } from './schedule'

const at = (minuteOfDay: number): QelScheduleTransition => ({
  timeReference: 'fixedTime',
  minuteOfDay,
  offsetMinutes: 0,
  groupId: 0,
  sceneId: 200,
})
/**
 * Takes minute 0 from `at`, as the validator demands for solar times.
 */
const sun = (timeReference: 'sunrise' | 'sunset', offsetMinutes: number): QelScheduleTransition => ({
  ...at(0),
  timeReference,
  offsetMinutes,
})
const weekly: QelSchedule = {
  id: 1,
  name: '',
  enabled: true,
  type: 'weekly',
  weekdayMask: 127,
  transitions: [at(0)],
}
/**
 * Start and end are equal, the shortest range that is allowed.
 */
const dates: QelSchedule = {
  ...weekly,
  type: 'dateRange',
  weekdayMask: 0,
  startEpochSeconds: 5,
  endEpochSeconds: 5,
}

// Two transitions at one sunrise are fine as long as their offsets differ. A name of exactly 32
// bytes still fits, and an empty one is valid too.
test.each([
  ['a week', weekly],
  ['one day', dates],
  ['sunrise and sunset', { ...weekly, transitions: [sun('sunrise', 0), sun('sunset', 0)] }],
  ['around one sunrise', { ...weekly, transitions: [sun('sunrise', -10), sun('sunrise', 10)] }],
  ['a name of 32 bytes', { ...weekly, name: 'x'.repeat(32) }],
])('%s is a schedule', (_, schedule) => {
  expect(() => validateQelSchedule(schedule)).not.toThrow()
})

/**
 * The cast gets a value past the types that could still arrive at run time.
 */
const unknownReference = { ...at(0), timeReference: 'noon' } as unknown as QelScheduleTransition

// Eleven characters of three bytes each make 33, one byte too many. Next to a fixed time an
// unknown reference is reported as mixed, because the week is checked before the single
// transitions; alone it reaches the check of references. The nine equal transitions fail by their
// number before duplicates are looked for.
test.each([
  ['id', { ...weekly, id: 0 }, 'scheduleId must be an integer between 1 and 65535'],
  ['long name', { ...weekly, name: '园'.repeat(11) }, 'qel_schedule_name_or_enabled_invalid'],
  ['NUL in the name', { ...weekly, name: 'a\0' }, 'qel_schedule_name_or_enabled_invalid'],
  ['no transition', { ...weekly, transitions: [] }, 'qel_schedule_requires_1_to_8_transitions'],
  [
    'nine transitions',
    { ...weekly, transitions: Array(9).fill(at(0)) },
    'qel_schedule_requires_1_to_8_transitions',
  ],
  ['no weekday', { ...weekly, weekdayMask: 0 }, 'weekdayMask must be an integer between 1 and 127'],
  ['a week with an end', { ...weekly, endEpochSeconds: 5 }, 'qel_weekly_schedule_invalid'],
  [
    'clock and sun',
    { ...weekly, transitions: [at(0), sun('sunrise', 0)] },
    'qel_schedule_mixed_time_references',
  ],
  [
    'clock and nonsense',
    { ...weekly, transitions: [at(0), unknownReference] },
    'qel_schedule_mixed_time_references',
  ],
  ['nonsense alone', { ...weekly, transitions: [unknownReference] }, 'qel_schedule_reference_invalid'],
  [
    'dates without a start',
    { ...dates, startEpochSeconds: undefined },
    'startEpochSeconds must be an integer between 1 and 4294967295',
  ],
  ['dates with a weekday', { ...dates, weekdayMask: 1 }, 'qel_date_schedule_invalid'],
  ['dates every year', { ...dates, repeatYearly: true }, 'qel_date_schedule_invalid'],
  ['dates by the sun', { ...dates, transitions: [sun('sunset', 0)] }, 'qel_date_schedule_invalid'],
  [
    'a minute at sunset',
    { ...weekly, transitions: [{ ...sun('sunset', 0), minuteOfDay: 5 }] },
    'minuteOfDay must be an integer between 0 and 0',
  ],
  [
    'the same sunrise twice',
    { ...weekly, transitions: [sun('sunrise', 10), sun('sunrise', 10)] },
    'qel_schedule_duplicate_time',
  ],
] as [string, QelSchedule, string][])('%s is refused', (_, schedule, message) => {
  // A string needs only to occur in the error's message, and the error's class is not checked.
  expect(() => validateQelSchedule(schedule)).toThrow(message)
})
