// A controller holds four watering programs, A to D.

export type TidroProgramSlot = 1 | 2 | 3 | 4

type TidroProgramTag = 'A' | 'B' | 'C' | 'D'

/** Weekday masks are seven characters "0" or "1", Monday first. */
export type TidroProgramParameters = {
  /** 1: on `weekdays`. 2: every `intervalDays` + 1 days. 3: on even or odd days of the month. */
  repeatMode: 1 | 2 | 3
  weekdays: string
  /** 0 is every day, 60 every 61 days. */
  intervalDays: number
  /** 1: even days. 2: odd days. */
  evenOdd: 1 | 2
  /** Weekdays on which the modes 2 and 3 never run. */
  skipDays: string
  /** Uses the cycle and soak times of the settings. */
  ecEnabled: boolean
  /** Follows the seasonal adjustment of the settings. */
  seasonalAdjustmentEnabled: boolean
}

export type TidroProgram = {
  slot: TidroProgramSlot
  tag: TidroProgramTag
  parameters: TidroProgramParameters
  /** Seconds after local midnight, ascending, without repeats. */
  startTimesSeconds: number[]
  /** How long each site waters at every start, by site number. A site without an entry takes no part. */
  siteDurationsSeconds: Record<number, number>
  /** Epoch milliseconds at which the controller last confirmed the program. */
  lastDownloadedAt: number | null
  /** Differs from what the controller last confirmed. */
  hasPendingChanges?: boolean
}

export type TidroProgramBackup = {
  id: string
  name: string
  /** Other models can't use the backup. */
  model: string
  selectedProgramSlot: TidroProgramSlot | null
  programs: TidroProgram[]
  createdAt: number
}

export const PROGRAM_TAGS: readonly TidroProgramTag[] = ['A', 'B', 'C', 'D']

/** Monday, Wednesday and Friday. */
export const DEFAULT_PROGRAM_WEEKDAYS = '1010100'

export const isProgramSlot = (value: unknown): value is TidroProgramSlot =>
  value === 1 || value === 2 || value === 3 || value === 4

export const isWeekdayMask = (value: unknown): value is string =>
  typeof value === 'string' && /^[01]{7}$/.test(value)

/** The same for every model. */
export function createDefaultPrograms(): TidroProgram[] {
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
  return (
    a.slot === b.slot &&
    a.tag === b.tag &&
    hasSameEntries(a.parameters, b.parameters) &&
    hasSameEntries(a.startTimesSeconds, b.startTimesSeconds) &&
    hasSameEntries(a.siteDurationsSeconds, b.siteDurationsSeconds)
  )
}

function hasSameEntries(a: object, b: object) {
  const entriesOfB = new Map(Object.entries(b))
  const entriesOfA = Object.entries(a)
  return (
    entriesOfA.length === entriesOfB.size && entriesOfA.every(([key, value]) => entriesOfB.get(key) === value)
  )
}
