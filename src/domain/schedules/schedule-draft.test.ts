/*
 * Changes a valid draft a little in each case and compares the whole list of problems that
 * validation returns. Cases may also pass rules, which set limits or turn single checks on or off.
 */
import { expect, test } from 'vitest'
import type { ScheduleAction } from './schedule-definition'
import {
  type ScheduleDraft,
  type ScheduleProblem,
  type ScheduleRules,
  validateScheduleDraft,
} from './schedule-draft'

/**
 * `as const` keeps 'clock' a literal type; as a plain string it wouldn't fit ScheduleTime.
 */
const at = (hour: number, minute = 0) => ({ kind: 'clock', hour, minute }) as const
const atSunset = { kind: 'solar', event: 'sunset', offsetMinutes: 0 } as const

/**
 * Every action is a power-off, so the checks for light states and for the ends of runs find
 * nothing in them. Ids are the positions, and null stands for a time not set yet.
 */
const switching = (...times: ScheduleAction['time'][]): ScheduleAction[] =>
  times.map((time, index) => ({ id: `${index}`, kind: 'power-off', time }))

/**
 * Has no problems under the default rules, so whatever a case reports comes from its changes or
 * its rules.
 */
const draft: ScheduleDraft = {
  kind: 'fixed-time',
  name: 'Porch',
  target: { kind: 'device', id: 'strip' },
  targetName: 'Porch',
  targetDetail: '',
  repeatRule: { kind: 'daily', excludedDates: [] },
  actions: switching(at(7), at(8)),
}

/**
 * Starts the run at 6:00 but gives it no end, so each case names the end that it is about.
 */
const run = (fields: Partial<ScheduleAction>): Partial<ScheduleDraft> => ({
  actions: [{ id: 'run', kind: 'run', time: at(6), ...fields }],
})
/**
 * A date left out becomes a key that holds undefined, like a range that the user has half filled
 * in.
 */
const range = (startDate?: string, endDate?: string): Partial<ScheduleDraft> => ({
  repeatRule: { kind: 'date-range', startDate, endDate },
})

// Without `rules`, any number of actions is allowed, no range counts as expired, and a run may
// last from 1 to 35,999 seconds. One case goes through JSON.parse to get values that the types
// forbid: a null duration and a clock time without an hour.
test.each<{
  what: string
  changes: Partial<ScheduleDraft>
  rules?: Partial<ScheduleRules>
  /**
   * In the expected order, and each problem once, however many actions have it.
   */
  problems: ScheduleProblem[]
}>([
  { what: 'nothing amiss', changes: {}, problems: [] },
  { what: 'a blank name', changes: { name: '  ' }, problems: ['name-required'] },
  { what: 'no actions', changes: { actions: [] }, problems: ['action-required'] },
  {
    what: 'a solar time among clock times, and one unset',
    changes: { actions: switching(atSunset, null) },
    problems: ['action-time-required'],
  },
  {
    what: 'the same time twice',
    changes: { actions: switching(at(7), at(7), null) },
    problems: ['action-time-required', 'duplicate-action-time'],
  },
  {
    what: 'two unset times',
    changes: { actions: switching(null, null) },
    problems: ['action-time-required'],
  },
  {
    what: 'the same time twice on a controller',
    changes: { actions: switching(at(7), at(7)) },
    rules: { allowDuplicateActionTimes: true },
    problems: [],
  },
  {
    what: 'too many actions',
    changes: { actions: switching(at(7), at(8)) },
    rules: { maxActions: 1 },
    problems: ['action-limit-exceeded'],
  },
  {
    what: 'no weekday',
    changes: { repeatRule: { kind: 'weekly', weekdays: [], excludedDates: [] } },
    problems: ['weekday-required'],
  },
  { what: 'half a range', changes: range('2026-05-01'), problems: ['date-required'] },
  { what: 'a range backwards', changes: range('2026-05-10', '2026-05-01'), problems: ['date-range-invalid'] },
  {
    what: 'a range that ends today',
    changes: range('2026-04-01', '2026-05-01'),
    rules: { today: '2026-05-01' },
    problems: [],
  },
  {
    what: 'a range that ended yesterday',
    changes: range('2026-04-01', '2026-04-30'),
    rules: { today: '2026-05-01' },
    problems: ['date-expired'],
  },
  {
    what: 'holidays',
    changes: { repeatRule: { kind: 'holiday', region: 'CN', policy: 'holidays', excludedDates: [] } },
    problems: ['holiday-calendar-unavailable'],
  },
  { what: 'a run without an end', changes: run({}), problems: ['stop-strategy-required'] },
  {
    what: 'a run with two ends',
    changes: run({ durationSeconds: 60, stopTime: at(7) }),
    problems: ['stop-strategy-conflict'],
  },
  {
    what: 'a run that never was given a length',
    changes: {
      actions: JSON.parse('[{"id":"a","kind":"run","time":{"kind":"clock"},"durationSeconds":null}]'),
    },
    problems: ['stop-strategy-required'],
  },
  { what: 'a run of no length', changes: run({ durationSeconds: 0 }), problems: ['duration-out-of-range'] },
  { what: 'no number', changes: run({ durationSeconds: Number.NaN }), problems: ['duration-out-of-range'] },
  {
    what: 'too long a run',
    changes: run({ durationSeconds: 601 }),
    rules: { durationRangeSeconds: { min: 5, max: 600 } },
    problems: ['duration-out-of-range'],
  },
  {
    what: 'a light that nobody described',
    changes: {
      actions: [
        { id: 'on', kind: 'power-on', time: at(6), lightState: { mode: 'explicit', brightness: 70 } },
      ],
    },
    rules: { requireExplicitLightState: true },
    problems: ['light-state-required'],
  },
])('a schedule with $what: $problems', ({ changes, rules, problems }) => {
  // toEqual compares the lists in order, so the order of the validator's checks is fixed here too.
  // With 7:00 twice and an unset time, the missing time comes before the duplicate. A solar time
  // and an unset one in a clock schedule are found by separate checks, yet give a single entry.
  expect(validateScheduleDraft({ ...draft, ...changes }, rules)).toEqual(problems)
})
