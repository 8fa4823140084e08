/*
 * Replaces parts of one valid schedule and compares the problem code, or null, that the validator
 * returns for the result. Further tests cover the copy made from a weekly schedule, and input that
 * must be refused without an exception.
 */
import { expect, test } from 'vitest'
import { refusalsOfSpoiled } from '../spoiled.fixture'
import {
  calendarScheduleFromWeekly,
  type LightCalendarSchedule,
  validateLightCalendarSchedule,
} from './calendar-schedule'

const clock = (hour: number, minute = 0) => ({ type: 'clock', hour, minute })
const solar = (offsetMinutes: number, event = 'sunrise') => ({ type: 'solar', event, offsetMinutes })
/**
 * Builds just the `transitions` part, to be spread over a schedule. The ids t0, t1 and so on are
 * distinct, so a refusal comes from the times or their number.
 */
const at = (...times: unknown[]) => ({
  transitions: times.map((time, index) => ({ id: `t${index}`, time, state: { power: 'on' } })),
})
const schedule = {
  schemaVersion: 2,
  id: null,
  name: 'Evening',
  enabled: true,
  repeat: { type: 'daily' },
  ...at(clock(18), clock(23)),
}
const [evening, night] = schedule.transitions
const range = (startDate: string, endDate: string) => ({ repeat: { type: 'date-range', startDate, endDate } })
/**
 * Steps the hour first to get distinct times: index 23 is 23:00, index 24 is 0:01 and index 100 is
 * 4:04. So 101 of them fail for their number, not for a duplicate.
 */
const minutes = (count: number) =>
  Array.from({ length: count }, (_, index) => clock(index % 24, Math.floor(index / 24)))

// Some rows break two rules to fix which one is reported. Empty weekdays with no transitions give
// the weekdays problem, because the repeat is checked first. Hour 24 followed by a repeated id
// gives the time problem, because each transition is checked to its end before the next.
test.each([
  [{}, null],
  [{ revision: 1, id: '0A1B2C3D-4E5F-6071-8293-A4B5C6D7E8F9' }, null],
  [{ name: ` ${'🌿'.repeat(32)} ` }, null],
  [{ repeat: { type: 'weekly', weekdays: [7, 1] } }, null],
  [range('2024-02-29', '2024-02-29'), null],
  [at(...minutes(100)), null],
  [at(solar(-30), solar(30), solar(720, 'sunset')), null],

  [{ revision: null }, 'schedule_invalid'],
  [{ schemaVersion: 1 }, 'schedule_invalid'],
  [{ name: '🌿'.repeat(33) }, 'schedule_invalid'],
  [{ id: 'cloud', repeat: null }, 'schedule_invalid'],
  [{ color: 1 }, 'schedule_invalid'],

  [{ repeat: null }, 'schedule_repeat_invalid'],
  [{ repeat: { type: 'daily', weekdays: [1] } }, 'schedule_repeat_invalid'],
  [{ repeat: { type: 'weekly', weekdays: [1], note: 1 } }, 'schedule_weekdays_invalid'],
  [{ repeat: { type: 'weekly', weekdays: [1, 1] } }, 'schedule_weekdays_invalid'],
  [{ repeat: { type: 'weekly', weekdays: [] }, transitions: [] }, 'schedule_weekdays_invalid'],
  [range('2023-02-29', '2023-03-01'), 'schedule_date_range_invalid'],
  [range('2024-03-02', '2024-03-01'), 'schedule_date_range_invalid'],
  [{ repeat: { type: 'yearly' } }, 'schedule_repeat_unsupported'],
  [{ repeat: {} }, 'schedule_repeat_unsupported'],

  [{ transitions: [] }, 'schedule_transitions_invalid'],
  [at(...minutes(101)), 'schedule_transitions_invalid'],
  [{ transitions: [evening, { ...night, id: evening?.id }] }, 'schedule_transition_invalid'],
  [{ transitions: [{ ...evening, state: { power: 'off', brightness: 5 } }] }, 'schedule_transition_invalid'],
  [{ transitions: [{ ...evening, id: 'a b' }] }, 'schedule_transition_invalid'],
  [{ transitions: [{ ...evening, time: clock(24) }, evening] }, 'schedule_time_invalid'],
  [at(null), 'schedule_time_invalid'],
  [at(solar(721)), 'schedule_solar_invalid'],
  [at({ ...solar(0), event: 'noon' }), 'schedule_solar_invalid'],
  [at({ type: 'lunar' }), 'schedule_time_unsupported'],
  [at(clock(7, 30), clock(7, 30)), 'schedule_time_duplicate'],
  [at(solar(5), solar(5)), 'schedule_time_duplicate'],
  [at(clock(7), solar(0)), 'schedule_combination_unsupported'],
  [{ ...range('2024-03-01', '2024-03-02'), ...at(solar(0)) }, 'schedule_combination_unsupported'],
])('a schedule with %j has the problem %s', (change, problem) => {
  // The spread is shallow, so a changed `repeat` or `transitions` replaces the whole part and is
  // not merged with it.
  expect(validateLightCalendarSchedule({ ...schedule, ...change })).toBe(problem)
})

test('a weekly schedule becomes a calendar schedule of its own', () => {
  const weekly: Omit<LightCalendarSchedule, 'schemaVersion'> = {
    id: null,
    name: 'Evening',
    enabled: true,
    repeat: { type: 'weekly', weekdays: [1] },
    transitions: [{ id: 't', time: { type: 'clock', hour: 7, minute: 0 }, state: { power: 'off' } }],
  }
  const calendar = calendarScheduleFromWeekly(weekly)
  // Comparing entries instead of objects also fixes the order of the keys, with `schemaVersion`
  // first.
  expect(Object.entries(calendar)).toEqual([['schemaVersion', 2], ...Object.entries(weekly)])
  expect(calendar.transitions[0]).not.toBe(weekly.transitions[0])
})

test('no JSON makes the check throw', () => {
  const color = { kind: 'static-color', hueDegrees: 1, saturationPercent: 1 }
  const preset = { kind: 'app-preset', selection: { key: 'fire', catalogRevision: '', parameters: {} } }
  // Gives the two transitions different kinds of effect, so that the checks of nested effect
  // fields are reached too.
  const transitions = [color, preset].map((effect, index) => ({
    ...schedule.transitions[index],
    state: { power: 'on', brightness: 1, effect },
  }))
  const weekly = { ...schedule, repeat: { type: 'weekly', weekdays: [1] }, transitions }
  // The schedule must be valid before it is spoiled; otherwise an early refusal could keep the
  // deeper checks from running at all.
  expect(validateLightCalendarSchedule(weekly)).toBeNull()
  expect(refusalsOfSpoiled(validateLightCalendarSchedule, weekly)).toEqual([])
})
