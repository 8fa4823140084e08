// The app doesn't use this yet.

// The schedule entries and the clock of lights that take brightness and colour with a schedule.

import { assertByte, assertIntegerInRange, assertUint16, assertUint32 } from '../bytes'
import { check } from '../check'
import { ORVO_BLE_MAX_SCHEDULE_TRANSITIONS } from '../constants'
import { SEMANTIC_COLOR_16_BLACK, type SemanticColor16, semanticColorsEqual } from '../light/colors'

/**
 * These lists serve twice: the types below are derived from them, and the validators look values
 * up in them at run time.
 */
export const DEVICE_SCHEDULE_TYPES = ['weekly', 'sunrise', 'sunset'] as const
export const DEVICE_SCHEDULE_TIME_REFERENCES = ['fixedTime', 'sunrise', 'sunset'] as const
export const DEVICE_SCHEDULE_ACTIONS = ['recallScene'] as const
/** The protocol's code of that action. */
export const DEVICE_SCHEDULE_RECALL_SCENE_ACTION = 2

export type DeviceScheduleType = (typeof DEVICE_SCHEDULE_TYPES)[number]
export type DeviceScheduleTimeReference = (typeof DEVICE_SCHEDULE_TIME_REFERENCES)[number]

export type DeviceScheduleTransition = {
  timeReference: DeviceScheduleTimeReference
  /**
   * 0 to 1439 at a fixed time; must be 0 at sunrise and sunset.
   */
  minuteOfDay: number
  /**
   * -240 to 240 from sunrise or sunset; must be 0 at a fixed time.
   */
  solarOffsetMinutes: number
  action: (typeof DEVICE_SCHEDULE_ACTIONS)[number]
  /** Percent. */
  brightness: number
  /**
   * 0 to 254, so 255 is refused.
   */
  sceneId: number
  /**
   * This and `color` may be present only without effect: a mask of 0 and a colour equal to black.
   */
  colorChannelMask?: number
  color?: SemanticColor16
}

export type DeviceScheduleEntry = {
  id: number
  enabled: boolean
  /**
   * 1 to 0x7f: seven bits, of which at least one must be set.
   */
  weekdayMask: number
  type: DeviceScheduleType
  transitions: readonly DeviceScheduleTransition[]
}

export type DeviceScheduleClock = {
  /** Bit 0: the UTC time is valid; bit 1: the solar times are. */
  flags: number
  /**
   * Must fit into 32 bits even when bit 0 of the flags is clear.
   */
  utcEpochSeconds: number
  /**
   * Up to 14 hours either way, -840 to 840.
   */
  utcOffsetMinutes: number
  sunriseMinute: number
  sunsetMinute: number
}

/**
 * Each type allows a single time reference, so the transitions of one entry can't mix clock and
 * sun.
 */
const referenceOfType: Record<DeviceScheduleType, DeviceScheduleTimeReference> = {
  weekly: 'fixedTime',
  sunrise: 'sunrise',
  sunset: 'sunset',
}

/**
 * Stops at the first broken rule: first the entry's own fields, then its transitions in order.
 * Messages about a transition carry its index from 0.
 */
export function validateDeviceScheduleEntry(entry: DeviceScheduleEntry): void {
  assertUint16('entry.id', entry.id)
  if (typeof entry.enabled !== 'boolean') throw new TypeError('entry.enabled must be boolean')
  assertIntegerInRange('entry.weekdayMask', entry.weekdayMask, 1, 0x7f)
  check(DEVICE_SCHEDULE_TYPES.includes(entry.type), 'entry.type is unknown')
  const { length } = entry.transitions
  check(
    length >= 1 && length <= ORVO_BLE_MAX_SCHEDULE_TRANSITIONS,
    `entry.transitions must contain 1-${ORVO_BLE_MAX_SCHEDULE_TRANSITIONS} items`,
  )

  const times = new Set<string>()
  for (const [index, transition] of entry.transitions.entries()) {
    const path = `entry.transitions[${index}]`
    // Comes first because timeKey leaves one of the two time fields out, and this check makes sure
    // that the ignored one is 0.
    validateTransition(path, transition)
    check(!hasLegacyColor(transition), `${path} recallScene must not contain legacy color parameters`)
    check(
      transition.timeReference === referenceOfType[entry.type],
      `${path} does not match schedule type ${entry.type}`,
    )
    // Two transitions at minute 5 both give `fixed:5`, and the second is refused.
    const time = timeKey(transition)
    check(!times.has(time), `entry contains duplicate execution time ${time}`)
    times.add(time)
  }
}

function validateTransition(path: string, transition: DeviceScheduleTransition): void {
  const { timeReference, minuteOfDay, solarOffsetMinutes, action, brightness, sceneId } = transition
  check(DEVICE_SCHEDULE_TIME_REFERENCES.includes(timeReference), `${path}.timeReference is unknown`)
  assertIntegerInRange(`${path}.minuteOfDay`, minuteOfDay, 0, 1439)
  assertIntegerInRange(`${path}.solarOffsetMinutes`, solarOffsetMinutes, -240, 240)
  // The field that the time reference doesn't use must be 0, so that one moment can't be written
  // in two ways.
  if (timeReference === 'fixedTime') {
    check(solarOffsetMinutes === 0, `${path} fixed time must have zero solar offset`)
  } else {
    check(minuteOfDay === 0, `${path} solar time must have zero local minute`)
  }
  check(DEVICE_SCHEDULE_ACTIONS.includes(action), `${path}.action is unknown`)
  assertIntegerInRange(`${path}.brightness`, brightness, 1, 100)
  assertIntegerInRange(`${path}.sceneId`, sceneId, 0, 254)
}

/**
 * Fields left out count as mask 0 and an empty colour, which passes as black. Either a mask or a
 * colour alone is enough to be refused.
 */
function hasLegacyColor({ colorChannelMask = 0, color = {} }: DeviceScheduleTransition): boolean {
  return colorChannelMask !== 0 || !semanticColorsEqual(color, SEMANTIC_COLOR_16_BLACK)
}

/**
 * Uses the field that counts for the reference: minute 10 gives `fixed:10`, ten minutes after
 * sunrise gives `sunrise:10`.
 */
function timeKey({ timeReference, minuteOfDay, solarOffsetMinutes }: DeviceScheduleTransition): string {
  return timeReference === 'fixedTime' ? `fixed:${minuteOfDay}` : `${timeReference}:${solarOffsetMinutes}`
}

/**
 * Months count from 0 and Date.UTC returns milliseconds, so this is 1577836800.
 */
const earliestUtcSeconds = Date.UTC(2020, 0, 1) / 1000

/**
 * Reads the flags first, because they decide which rules hold for the other fields. By default a
 * clock without a valid UTC time is accepted.
 */
export function validateDeviceScheduleClock(
  clock: DeviceScheduleClock,
  { requireUtcValid = false }: { requireUtcValid?: boolean } = {},
): void {
  assertByte('clock.flags', clock.flags)
  // With bits 0 and 1 the highest value is 3; 4 would set a bit without a meaning here.
  check(clock.flags <= 3, 'clock.flags contains unknown bits')
  const isUtcValid = (clock.flags & 1) !== 0
  const isSolarValid = (clock.flags & 2) !== 0
  check(isUtcValid || !requireUtcValid, 'clock.flags must mark UTC time as valid')
  assertUint32('clock.utcEpochSeconds', clock.utcEpochSeconds)
  // The earliest date matters only for a time marked valid; a clock without one may hold 0.
  check(
    !isUtcValid || clock.utcEpochSeconds >= earliestUtcSeconds,
    'clock.utcEpochSeconds must not predate 2020-01-01',
  )
  assertIntegerInRange('clock.utcOffsetMinutes', clock.utcOffsetMinutes, -840, 840)
  // Valid solar times may be any minute of the day, 0 included. Without the flag both must be 0,
  // so leftover minutes can't be mistaken for real ones.
  if (isSolarValid) {
    assertIntegerInRange('clock.sunriseMinute', clock.sunriseMinute, 0, 1439)
    assertIntegerInRange('clock.sunsetMinute', clock.sunsetMinute, 0, 1439)
  } else {
    check(
      clock.sunriseMinute === 0 && clock.sunsetMinute === 0,
      'clock sunrise and sunset must be zero while solar time is invalid',
    )
  }
}
