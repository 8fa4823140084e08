// A schedule while it is edited, and what keeps it from being saved.

import { isNumberWithin } from '../plain-values'
import type { RepeatRule, ScheduleAction, ScheduleDefinition, ScheduleTime } from './schedule-definition'

export type ScheduleDraft = Pick<
  ScheduleDefinition,
  'kind' | 'name' | 'target' | 'targetName' | 'targetDetail' | 'repeatRule' | 'actions'
> &
  /** A new schedule has neither. */
  Partial<Pick<ScheduleDefinition, 'id' | 'enabled'>>

/** As much of a schedule as is checked, whichever way it names the effects of lights. */
type CheckedSchedule = Pick<ScheduleDefinition, 'kind' | 'name' | 'repeatRule'> & {
  actions: readonly CheckedAction[]
}

/**
 * With `effect` unknown, validation can ask whether an effect is there but not what it is.
 */
type CheckedAction = Omit<ScheduleAction, 'lightState'> & {
  lightState?: { mode: string; brightness?: number; effect?: unknown }
}

export type ScheduleProblem =
  | 'name-required'
  | 'action-required'
  | 'light-state-required'
  | 'action-time-required'
  | 'action-limit-exceeded'
  | 'duplicate-action-time'
  | 'weekday-required'
  | 'date-required'
  | 'date-range-invalid'
  | 'date-expired'
  | 'holiday-calendar-unavailable'
  | 'stop-strategy-required'
  | 'stop-strategy-conflict'
  | 'duration-out-of-range'

/**
 * A missing rule doesn't always relax its check. Without `maxActions` or `today` there is no limit
 * and no expiry, but duplicate times and holiday repeats are refused until they are allowed, and
 * durations fall back to `longestRange`.
 */
export type ScheduleRules = {
  holidayCalendarAvailable?: boolean
  /** In the garden, like "2026-05-01". */
  today?: string
  allowDuplicateActionTimes?: boolean
  durationRangeSeconds?: { min: number; max: number }
  maxActions?: number
  /** Every light that is switched on gets a brightness and an effect. */
  requireExplicitLightState?: boolean
}

/** Everything that keeps the draft from being saved; the first comes first. */
export function validateScheduleDraft(draft: CheckedSchedule, rules: ScheduleRules = {}): ScheduleProblem[] {
  const { kind, name, actions, repeatRule } = draft
  const { maxActions, durationRangeSeconds: range = longestRange } = rules
  // A set keeps each problem once, at the place where it was first added, so the order of the
  // checks below is the order of the result.
  const problems = new Set<ScheduleProblem>()
  const check = (problem: ScheduleProblem, isThere: boolean | undefined) => {
    if (isThere) problems.add(problem)
  }

  check('name-required', name.trim() === '')
  check('action-required', actions.length === 0)
  // Undefined when the rule is absent, which `check` takes as no problem.
  check('light-state-required', rules.requireExplicitLightState && !actions.every(saysHowLightLooks))
  check(
    'action-time-required',
    actions.some(({ time }) => time === null),
  )
  check('action-limit-exceeded', maxActions !== undefined && actions.length > maxActions)
  check('duplicate-action-time', !rules.allowDuplicateActionTimes && hasDuplicateActionTimes(actions))
  for (const problem of repeatProblems(repeatRule, rules.today)) problems.add(problem)
  // A time of the other kind counts as not set. This check follows those of the repeat, so a solar
  // time in a clock schedule is listed after a missing weekday, unless an unset time was already
  // found above.
  const wantedTime = kind === 'solar' ? 'solar' : 'clock'
  check(
    'action-time-required',
    actions.some(({ time }) => time !== null && time.kind !== wantedTime),
  )
  check('holiday-calendar-unavailable', repeatRule.kind === 'holiday' && !rules.holidayCalendarAvailable)

  for (const { durationSeconds, stopTime } of actions.filter((action) => action.kind === 'run')) {
    // Drafts from elsewhere may say null where there is none.
    const hasDuration = durationSeconds != null
    // A duration of 0 is still a duration, so it is reported as out of range and not as a missing
    // end.
    check('stop-strategy-required', !hasDuration && !stopTime)
    check('stop-strategy-conflict', hasDuration && stopTime != null)
    check('duration-out-of-range', hasDuration && !isNumberWithin(durationSeconds, range.min, range.max))
  }
  return [...problems]
}

/** 9 h 59 min 59 s. */
const longestRange = { min: 1, max: 35_999 }

/**
 * Only switching on needs a description. A missing brightness becomes 0 and fails the range of 1
 * to 100, and the mode 'restore' fails because it describes nothing.
 */
function saysHowLightLooks({ kind, lightState }: CheckedAction): boolean {
  if (kind !== 'power-on') return true
  if (lightState?.mode !== 'explicit') return false
  const { brightness = 0, effect } = lightState
  return Number.isInteger(brightness) && brightness >= 1 && brightness <= 100 && effect !== undefined
}

/**
 * Dates like "2026-05-01" sort as text in calendar order, so comparing strings is enough. One
 * range can have two problems: 2026-05-10 to 2026-05-01 is backwards and, if today is 2026-06-01,
 * also expired. A range that ends today has not expired.
 */
function repeatProblems(rule: RepeatRule, today: string | undefined): ScheduleProblem[] {
  if (rule.kind === 'weekly') return rule.weekdays.length === 0 ? ['weekday-required'] : []
  if (rule.kind !== 'date-range') return []
  const { startDate, endDate } = rule
  return [
    ...(startDate && endDate ? [] : (['date-required'] as const)),
    ...(startDate && endDate && startDate > endDate ? (['date-range-invalid'] as const) : []),
    ...(today && endDate && endDate < today ? (['date-expired'] as const) : []),
  ]
}

/**
 * Unset times are left out, so two of them are no duplicate. For 7:00, 7:00 and null there are two
 * texts but one distinct text, which gives true.
 */
export function hasDuplicateActionTimes(actions: readonly Pick<ScheduleAction, 'time'>[]): boolean {
  const moments = actions.flatMap(({ time }) => (time ? [momentOf(time)] : []))
  return new Set(moments).size < moments.length
}

const momentOf = (time: ScheduleTime) =>
  time.kind === 'clock' ? `clock:${time.hour}:${time.minute}` : `solar:${time.event}:${time.offsetMinutes}`
