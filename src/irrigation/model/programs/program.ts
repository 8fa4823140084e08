// A controller holds four watering programs, A to D.

import type { TidroProgram, TidroProgramSlot, TidroProgramTag } from '../../../domain'

export type { TidroProgram, TidroProgramParameters, TidroProgramSlot } from '../../../domain'

export type TidroProgramBackup = {
  id: string
  name: string
  /** Other models can't use the backup. */
  model: string
  selectedProgramSlot: TidroProgramSlot | null
  programs: TidroProgram[]
  createdAt: number
}

/**
 * The position decides the slot: createDefaultPrograms counts from 1, so A gets slot 1 and D slot
 * 4. Another order here would pair them differently.
 */
export const PROGRAM_TAGS: readonly TidroProgramTag[] = ['A', 'B', 'C', 'D']

/** Monday, Wednesday and Friday. */
export const DEFAULT_PROGRAM_WEEKDAYS = '1010100'

export const isProgramSlot = (value: unknown): value is TidroProgramSlot =>
  value === 1 || value === 2 || value === 3 || value === 4

/**
 * The first digit is Monday, as isRunDay reads it. A mask without a single day, '0000000', passes
 * too.
 */
export const isWeekdayMask = (value: unknown): value is string =>
  typeof value === 'string' && /^[01]{7}$/.test(value)

/** The same for every model. */
export function createDefaultPrograms(): TidroProgram[] {
  // Every call builds new objects, so a caller may change its own. isTouched compares with these
  // values, so another default here also changes which programs count as touched.
  return PROGRAM_TAGS.map((tag, index) => ({
    slot: (index + 1) as TidroProgramSlot,
    tag,
    parameters: {
      repeatMode: 1,
      weekdays: DEFAULT_PROGRAM_WEEKDAYS,
      intervalDays: 1,
      evenOdd: 2,
      skipDays: '0000000',
      ecEnabled: false,
      seasonalAdjustmentEnabled: false,
    },
    startTimesSeconds: [],
    siteDurationsSeconds: {},
    lastDownloadedAt: null,
  }))
}

export const programWeekdaysOrDefault = (weekdays: string) =>
  weekdays === '0000000' ? DEFAULT_PROGRAM_WEEKDAYS : weekdays

/** Whether two programs water alike; when they were confirmed doesn't matter. */
export function isSameProgram(a: TidroProgram, b: TidroProgram): boolean {
  // The day from which intervals count is left out as well; isKnownToRun compares it separately.
  return (
    a.slot === b.slot &&
    a.tag === b.tag &&
    hasSameEntries(a.parameters, b.parameters) &&
    hasSameEntries(a.startTimesSeconds, b.startTimesSeconds) &&
    hasSameEntries(a.siteDurationsSeconds, b.siteDurationsSeconds)
  )
}

/**
 * Compares one level deep with ===. Arrays become pairs of index and value, so the order of start
 * times counts, while the order of an object's keys doesn't.
 */
function hasSameEntries(a: object, b: object) {
  const entriesOfB = new Map(Object.entries(b))
  const entriesOfA = Object.entries(a)
  return (
    entriesOfA.length === entriesOfB.size && entriesOfA.every(([key, value]) => entriesOfB.get(key) === value)
  )
}
