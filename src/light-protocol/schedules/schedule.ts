// A schedule that a light keeps itself: at set times it recalls scenes stored on it.

import { assertIntegerInRange, assertUint16 } from '../bytes'
import { ORVO_BLE_MAX_SCHEDULE_TRANSITIONS } from '../constants'
import type { BuiltInRecipe } from '../recipes/recipe-model'
import { encodeUtf8 } from '../utf8'

/**
 * Encoding looks the number up by name, decoding the name by number, and validation accepts just
 * these names.
 */
export const SCHEDULE_TIME_REFERENCE_CODES = { fixedTime: 0, sunrise: 1, sunset: 2 } as const
export type ScheduleTimeReference = keyof typeof SCHEDULE_TIME_REFERENCE_CODES

export type QelScheduleTransition = {
  timeReference: ScheduleTimeReference
  /** 0 at sunrise and sunset. */
  minuteOfDay: number
  /** From sunrise or sunset, -240 to 240; 0 at a fixed time. */
  offsetMinutes: number
  /**
   * 0 to 65535.
   */
  groupId: number
  /**
   * 0 to 254, so 255 is refused.
   */
  sceneId: number
}

export type QelSchedule = {
  id: number
  name: string
  enabled: boolean
  type: 'weekly' | 'dateRange'
  /** One bit for each weekday; 0 for a date range. */
  weekdayMask: number
  /** Only for a date range, as is the end. */
  startEpochSeconds?: number
  /**
   * May equal the start but not lie before it. Both go from 1 to 4294967295.
   */
  endEpochSeconds?: number
  /**
   * True is refused for either type; a week may leave it out or set it to false.
   */
  repeatYearly?: boolean
  transitions: readonly QelScheduleTransition[]
}

/**
 * Counted in UTF-8 bytes, not characters.
 */
const maxNameBytes = 32

/** Fails on the first broken rule. */
export function validateQelSchedule(schedule: QelSchedule): void {
  const { id, enabled, name, transitions } = schedule
  assertScheduleId(id)
  // The type of the name is tested before isScheduleName, which would call a string method on it.
  if (typeof enabled !== 'boolean' || typeof name !== 'string' || !isScheduleName(name)) {
    throw new Error('qel_schedule_name_or_enabled_invalid')
  }
  if (transitions.length < 1 || transitions.length > ORVO_BLE_MAX_SCHEDULE_TRANSITIONS) {
    throw new Error('qel_schedule_requires_1_to_8_transitions')
  }
  // The rules of the type come before those of the single transitions, so a broken transition may
  // be reported as a broken week or date range.
  if (schedule.type === 'weekly') validateWeek(schedule)
  else if (schedule.type === 'dateRange') validateDateRange(schedule)
  else throw new Error('qel_schedule_type_invalid')

  const times = new Set<string>()
  for (const transition of transitions) {
    // Must run before timeKey, which ignores one of the two time fields; after this check the
    // ignored one is known to be 0.
    validateTransition(transition)
    const time = timeKey(transition)
    if (times.has(time)) throw new Error('qel_schedule_duplicate_time')
    times.add(time)
  }
}

/**
 * Id 0 is refused, although it would fit into 16 bits.
 */
export function assertScheduleId(id: number): void {
  assertIntegerInRange('scheduleId', id, 1, 0xffff)
}

const isScheduleName = (name: string) => !name.includes('\0') && encodeUtf8(name).length <= maxNameBytes

const isFixed = (transition: QelScheduleTransition) => transition.timeReference === 'fixedTime'

function validateWeek(schedule: QelSchedule): void {
  const { weekdayMask, startEpochSeconds, endEpochSeconds, repeatYearly, transitions } = schedule
  assertIntegerInRange('weekdayMask', weekdayMask, 1, 0x7f)
  // Start and end must be absent, so even 0 is refused.
  if (startEpochSeconds !== undefined || endEpochSeconds !== undefined || repeatYearly) {
    throw new Error('qel_weekly_schedule_invalid')
  }
  // Sunrise and sunset may share a week; only a fixed time next to a solar one is refused.
  if (transitions.some(isFixed) && !transitions.every(isFixed)) {
    throw new Error('qel_schedule_mixed_time_references')
  }
}

function validateDateRange(schedule: QelSchedule): void {
  // A start or end left out becomes 0 and then fails the lower bound of 1.
  const { startEpochSeconds = 0, endEpochSeconds = 0, weekdayMask, repeatYearly, transitions } = schedule
  assertIntegerInRange('startEpochSeconds', startEpochSeconds, 1, 0xffffffff)
  assertIntegerInRange('endEpochSeconds', endEpochSeconds, 1, 0xffffffff)
  // A date range has no weekdays and no solar times, so its mask is 0 and each transition is at a
  // fixed time.
  if (
    startEpochSeconds > endEpochSeconds ||
    weekdayMask !== 0 ||
    repeatYearly ||
    !transitions.every(isFixed)
  ) {
    throw new Error('qel_date_schedule_invalid')
  }
}

function validateTransition(transition: QelScheduleTransition): void {
  const { timeReference, minuteOfDay, offsetMinutes, groupId, sceneId } = transition
  // An own key is required, as names such as `toString` are inherited by every plain object and
  // would pass an `in` test.
  if (!Object.hasOwn(SCHEDULE_TIME_REFERENCE_CODES, timeReference)) {
    throw new Error('qel_schedule_reference_invalid')
  }
  const fixed = isFixed(transition)
  // The field that the reference doesn't use gets 0 as both its bounds: the minute at sunrise or
  // sunset, the offset at a fixed time.
  assertIntegerInRange('minuteOfDay', minuteOfDay, 0, fixed ? 1439 : 0)
  assertIntegerInRange('offsetMinutes', offsetMinutes, fixed ? 0 : -240, fixed ? 0 : 240)
  assertUint16('groupId', groupId)
  assertIntegerInRange('sceneId', sceneId, 0, 254)
}

/**
 * Ten minutes before and after sunrise give `sunrise:-10` and `sunrise:10`, two different times.
 * The reference in front keeps sunrise and sunset apart at equal offsets.
 */
function timeKey(transition: QelScheduleTransition): string {
  const { timeReference, minuteOfDay, offsetMinutes } = transition
  return `${timeReference}:${isFixed(transition) ? minuteOfDay : offsetMinutes}`
}

/** The same show, dimmed to a percentage of its brightness. */
export function scaleQelScheduleRecipeBrightness(recipe: BuiltInRecipe, percent: number): BuiltInRecipe {
  // Adding 50 before the division rounds halves up: 3 at 50 percent gives 200 / 100 = 2. A faint
  // colour can still reach 0, as 1 at 1 percent gives 51 / 100, cut to 0.
  assertIntegerInRange('percent', percent, 1, 100)
  // Copies the recipe, its units and their colours, so the recipe passed in keeps its brightness;
  // everything else is carried over as it is.
  return {
    ...recipe,
    units: recipe.units.map((unit) => ({
      ...unit,
      colors: unit.colors.map((color) => ({
        ...color,
        brightness: Math.floor((color.brightness * percent + 50) / 100),
      })),
    })),
  }
}
