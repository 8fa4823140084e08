// The calendar schedules that the cloud keeps for a light strip.

import { hasExactKeys, isPlainRecord, isWholeNumberWithin, type PlainRecord } from '../plain-values'
import { isUuidText } from '../text-forms'
import { isClockTime, isDateRange, isScheduleName, isTransitionId, isWeekdayList } from './schedule-fields'
import { type LightScheduleState, validateScheduleState } from './schedule-state'

/** Goes with every call about calendar schedules, so that both ends mean the same record. */
export const lightStripCalendarRevision = 'garden-strip-calendar-2'

export type LightCalendarRepeat =
  | { type: 'daily' }
  /** 1 is Monday, 7 is Sunday. */
  | { type: 'weekly'; weekdays: number[] }
  /** Both days are included. */
  | { type: 'date-range'; startDate: string; endDate: string }

export type LightCalendarTime =
  | { type: 'clock'; hour: number; minute: number }
  /** A negative offset is before the event. */
  | { type: 'solar'; event: 'sunrise' | 'sunset'; offsetMinutes: number }

export type LightCalendarTransition = { id: string; time: LightCalendarTime; state: LightScheduleState }

/** The id is null until the cloud has stored the schedule. */
export type LightCalendarSchedule = {
  schemaVersion: 2
  id: string | null
  /**
   * Left out when there is none: a null here fails the header check, as does anything but a whole
   * number from 1 up.
   */
  revision?: number
  name: string
  enabled: boolean
  repeat: LightCalendarRepeat
  transitions: LightCalendarTransition[]
}

type LightCalendarScheduleProblem =
  | 'schedule_invalid'
  | 'schedule_repeat_invalid'
  | 'schedule_weekdays_invalid'
  | 'schedule_date_range_invalid'
  | 'schedule_repeat_unsupported'
  | 'schedule_transitions_invalid'
  | 'schedule_transition_invalid'
  | 'schedule_time_invalid'
  | 'schedule_solar_invalid'
  | 'schedule_time_unsupported'
  | 'schedule_time_duplicate'
  | 'schedule_combination_unsupported'

/** The first problem in the order of the record's parts, or null for a valid schedule. */
export function validateLightCalendarSchedule(value: unknown): LightCalendarScheduleProblem | null {
  // A faulty header hides all later problems: the id 'cloud' together with a null `repeat` gives
  // schedule_invalid.
  if (!isPlainRecord(value) || !hasValidHeader(value)) return 'schedule_invalid'
  // Each check runs only if the one before it returned null. The cast relies on that:
  // combinationProblem reads `time.type` and `repeat.type` without looking first, so it would
  // throw on a null time if it were moved to the front.
  return (
    repeatProblem(value.repeat) ??
    transitionsProblem(value.transitions) ??
    combinationProblem(value as LightCalendarSchedule)
  )
}

/** A weekly schedule has the same fields as a calendar schedule, but for the version. */
export function calendarScheduleFromWeekly(
  schedule: Omit<LightCalendarSchedule, 'schemaVersion'> & { schemaVersion?: 2 },
): LightCalendarSchedule {
  // The round trip through JSON makes a deep copy, so later changes to the weekly schedule's
  // weekdays or transitions don't reach the result. It also drops keys that hold undefined, such
  // as an unset `revision`, which the header check would refuse as a key that is present.
  return JSON.parse(JSON.stringify({ schemaVersion: 2, ...schedule }))
}

/**
 * Looks at the keys and the simple fields. `repeat` and `transitions` need only be present here,
 * because faults inside them have codes of their own.
 */
function hasValidHeader(schedule: PlainRecord): boolean {
  const keys = ['schemaVersion', 'id', 'name', 'enabled', 'repeat', 'transitions']
  return (
    hasExactKeys(schedule, keys, ['revision']) &&
    schedule.schemaVersion === 2 &&
    (schedule.id === null || isUuidText(schedule.id)) &&
    (!Object.hasOwn(schedule, 'revision') ||
      isWholeNumberWithin(schedule.revision, 1, Number.MAX_SAFE_INTEGER)) &&
    isScheduleName(schedule.name) &&
    typeof schedule.enabled === 'boolean'
  )
}

/**
 * Tells an unknown type from a known one with faulty fields: 'yearly' is unsupported, while a
 * daily repeat that also lists weekdays is invalid.
 */
function repeatProblem(repeat: unknown): LightCalendarScheduleProblem | null {
  if (!isPlainRecord(repeat)) return 'schedule_repeat_invalid'
  switch (repeat.type) {
    case 'daily':
      return hasExactKeys(repeat, ['type']) ? null : 'schedule_repeat_invalid'
    case 'weekly': {
      // An extra key counts against the weekdays as well, so a `note` beside a good list gives
      // schedule_weekdays_invalid.
      const isValid = hasExactKeys(repeat, ['type', 'weekdays']) && isWeekdayList(repeat.weekdays)
      return isValid ? null : 'schedule_weekdays_invalid'
    }
    case 'date-range': {
      const isValid =
        hasExactKeys(repeat, ['type', 'startDate', 'endDate']) &&
        isDateRange(repeat.startDate, repeat.endDate)
      return isValid ? null : 'schedule_date_range_invalid'
    }
    default:
      return 'schedule_repeat_unsupported'
  }
}

/**
 * Stops at the first problem, transition by transition. Within one, the shape and id come before
 * the time, and the time must be valid before it is compared with earlier ones.
 */
function transitionsProblem(transitions: unknown): LightCalendarScheduleProblem | null {
  if (!Array.isArray(transitions) || transitions.length < 1 || transitions.length > 100) {
    return 'schedule_transitions_invalid'
  }

  const earlierIds = new Set<string>()
  const earlierTimes = new Set<string>()
  for (const transition of transitions) {
    if (!isTransition(transition) || earlierIds.has(transition.id)) return 'schedule_transition_invalid'
    earlierIds.add(transition.id)

    const problem = timeProblem(transition.time)
    if (problem) return problem

    // The cast holds because timeProblem has just returned null for this time.
    const moment = momentOf(transition.time as LightCalendarTime)
    if (earlierTimes.has(moment)) return 'schedule_time_duplicate'
    earlierTimes.add(moment)
  }
  return null
}

/**
 * `time` stays unknown in the proven type, since a bad time is reported by timeProblem under more
 * exact codes.
 */
function isTransition(value: unknown): value is { id: string; time: unknown; state: LightScheduleState } {
  return (
    isPlainRecord(value) &&
    hasExactKeys(value, ['id', 'time', 'state']) &&
    isTransitionId(value.id) &&
    validateScheduleState(value.state) === null
  )
}

function timeProblem(time: unknown): LightCalendarScheduleProblem | null {
  if (!isPlainRecord(time)) return 'schedule_time_invalid'
  switch (time.type) {
    case 'clock':
      return hasExactKeys(time, ['type', 'hour', 'minute']) && isClockTime(time)
        ? null
        : 'schedule_time_invalid'
    case 'solar':
      return isSolarTime(time) ? null : 'schedule_solar_invalid'
    default:
      return 'schedule_time_unsupported'
  }
}

/**
 * The offset reaches twelve hours either way, both ends included: 720 passes and 721 fails.
 */
function isSolarTime(time: PlainRecord): boolean {
  return (
    hasExactKeys(time, ['type', 'event', 'offsetMinutes']) &&
    (time.event === 'sunrise' || time.event === 'sunset') &&
    isWholeNumberWithin(time.offsetMinutes, -720, 720)
  )
}

/**
 * Two transitions clash when these texts are equal. 7:30 twice clashes, while "sunrise 5" and
 * "sunset 5" don't. The state plays no part, so switching on and off at the same moment is refused
 * too.
 */
function momentOf(time: LightCalendarTime): string {
  return time.type === 'clock' ? `${time.hour}:${time.minute}` : `${time.event} ${time.offsetMinutes}`
}

/**
 * Holds the rules that span several parts: all times are of one type, and solar times don't go
 * with a date range.
 */
function combinationProblem({
  repeat,
  transitions,
}: LightCalendarSchedule): LightCalendarScheduleProblem | null {
  const solarCount = transitions.filter(({ time }) => time.type === 'solar').length
  // Of three transitions, 0 or 3 solar ones are uniform, while 1 or 2 make a mix.
  const mixesTimes = solarCount > 0 && solarCount < transitions.length
  const isSolarRange = solarCount > 0 && repeat.type === 'date-range'
  return mixesTimes || isSolarRange ? 'schedule_combination_unsupported' : null
}
