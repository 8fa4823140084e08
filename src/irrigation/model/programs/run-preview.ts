// Every run that a program will make over its coming run days, and where runs get in each other's way.

import { trueNow } from '../../../platform/clock'
import { localCalendarDate } from '../calendar-date'
import { remainingSecondsAt } from '../countdown'
import type { TidroRuntimeSnapshot } from '../runtime'
import type { TidroSettingsSnapshot } from '../settings'
import type { TidroProgram } from './program'
import { wateringSites } from './program-editing'
import { comingRunDays, startsOn } from './run-days'

export type ProgramRun = {
  siteNumber: number
  /** Epoch milliseconds. */
  startsAt: number
  /** After the seasonal adjustment. */
  durationSeconds: number
  adjustmentPercent: number
  /** It begins before an earlier run has ended. */
  conflict: boolean
}

/** The runs of one local date. */
export type ProgramRunSection = { dateKey: string; totalDurationSeconds: number; items: ProgramRun[] }

export type ProgramSyncPreview = {
  sections: ProgramRunSection[]
  hasConflict: boolean
  hasRuns: boolean
}

type PreviewOptions = {
  settings: TidroSettingsSnapshot | null
  site1IsMaster: boolean
  usesRotationProgram: boolean
  now?: number
  /** How many run days to look at. */
  dateLimit?: number
  /** Runs that conflict are left out, as the controller does it: it passes over a start while the last run still waters. */
  withoutConflicts?: boolean
}

export function buildProgramSyncPreview({
  program,
  settings,
  site1IsMaster,
  usesRotationProgram,
  now = trueNow(),
  dateLimit = 30,
  withoutConflicts = false,
}: PreviewOptions & { program: TidroProgram }): ProgramSyncPreview {
  const planRuns = usesRotationProgram ? planRotations(withoutConflicts) : planTogether(withoutConflicts)
  const sections = new Map<string, ProgramRun[]>()

  for (const { startsAt, steadyStartsAt } of comingStarts(program, now, dateLimit)) {
    const adjustmentPercent = seasonalAdjustment(program, settings, new Date(startsAt).getMonth())
    const waterings = adjustedWaterings(program, site1IsMaster, adjustmentPercent)
    // A rotation past midnight stays with the date of its start.
    const dateKey = localCalendarDate(startsAt)
    const items = sections.get(dateKey) ?? []
    // On a steady clock no change of the phone's moves runs together.
    const runs = planRuns(steadyStartsAt, waterings)
    items.push(...runs.map((run) => ({ ...run, startsAt: run.startsAt - steadyStartsAt + startsAt })))
    sections.set(dateKey, items)
  }

  const runs = [...sections.values()].flat()
  return {
    sections: [...sections].map(([dateKey, items]) => toSection(dateKey, items)),
    hasConflict: runs.some((run) => run.conflict),
    hasRuns: runs.length > 0,
  }
}

/** One site's share of what the controller is going to run. */
export function buildSiteSchedule({
  program,
  siteNumber,
  ...options
}: PreviewOptions & { program: TidroProgram | null; siteNumber: number }): ProgramRunSection[] {
  if (!program || program.lastDownloadedAt === null) return []
  return buildProgramSyncPreview({ ...options, program })
    .sections.map(({ dateKey, items }) =>
      toSection(
        dateKey,
        items.filter((run) => run.siteNumber === siteNumber),
      ),
    )
    .filter((section) => section.items.length > 0)
}

/** What the site really waters from now on, also in its turn of a rotation that is under way, by the date of its own start. */
export function comingRunsOfSite(
  options: PreviewOptions & {
    program: TidroProgram | null
    siteNumber: number
    /** What the controller waters now. */
    runtime: TidroRuntimeSnapshot | null
  },
): ProgramRunSection[] {
  const { siteNumber, runtime, usesRotationProgram, now = trueNow() } = options
  const remainingSeconds = remainingSecondsAt(runtime, now)[siteNumber - 1] ?? 0
  // A run that was begun by hand lets starts pass by too.
  const since =
    remainingSeconds > 0 && !usesRotationProgram
      ? { now: now + (remainingSeconds - clockToleranceSeconds) * 1000 }
      : sinceLastRuns(options)
  const dates = new Map<string, ProgramRun[]>()
  for (const { items } of buildSiteSchedule({ ...options, ...since, withoutConflicts: true })) {
    for (const run of items.filter(({ startsAt }) => startsAt > now)) {
      const dateKey = localCalendarDate(run.startsAt)
      dates.set(dateKey, [...(dates.get(dateKey) ?? []), run])
    }
  }
  return [...dates].map(([dateKey, runs]) => toSection(dateKey, runs))
}

/** The controller's clock may be this far off, and a start right at the end of a run isn't held up. */
const clockToleranceSeconds = 30

/**
 * When a valve could open next, whichever days the program has; null for a program without runs. Both times are a
 * controller's own, which knows no summer time: epoch milliseconds as if its wall clock showed UTC.
 */
export function nextStartByController(
  wallTime: number,
  {
    program,
    settings,
    site1IsMaster,
    usesRotationProgram,
  }: Pick<PreviewOptions, 'settings' | 'site1IsMaster' | 'usesRotationProgram'> & { program: TidroProgram },
): number | null {
  const planRuns = usesRotationProgram ? planRotations(false) : planTogether(false)
  const today = Math.floor(wallTime / dayMs) * dayMs
  let next = Number.POSITIVE_INFINITY
  for (let day = today - longestRunDays * dayMs; day <= today + dayMs; day += dayMs) {
    const adjustment = seasonalAdjustment(program, settings, new Date(day).getUTCMonth())
    const waterings = adjustedWaterings(program, site1IsMaster, adjustment)
    for (const seconds of program.startTimesSeconds) {
      for (const { startsAt } of planRuns(day + seconds * 1000, waterings)) {
        if (startsAt > wallTime) next = Math.min(next, startsAt)
      }
    }
  }
  return Number.isFinite(next) ? next : null
}

/** What follows without a pause on the run under way at that moment: closing a valve doesn't end its rotation. */
export function restOfRotation(
  now: number,
  options: Omit<PreviewOptions, 'now' | 'dateLimit'> & { program: TidroProgram | null },
): ProgramRun[] {
  const { program, usesRotationProgram } = options
  if (!program || !usesRotationProgram) return []
  const since = sinceLastRuns({ program, now, dateLimit: 2 })
  const { sections } = buildProgramSyncPreview({ ...options, ...since, program, withoutConflicts: true })
  const endOf = ({ startsAt, durationSeconds }: ProgramRun) => startsAt + durationSeconds * 1000
  const [underWay, ...later] = sections.flatMap(({ items }) => items).filter((run) => endOf(run) > now)
  if (!underWay || underWay.startsAt > now + clockToleranceSeconds * 1000) return []
  const pause = later.findIndex((run, place) => run.startsAt > endOf(later[place - 1] ?? underWay))
  return pause < 0 ? later : later.slice(0, pause)
}

const dayMs = 86_400_000

/** What began this long ago may still water: a rotation has up to eight sites of ten hours each. */
const longestRunDays = 4

/** Looks back to where a run under way may have begun, but not to before the controller took the program. */
function sinceLastRuns({
  program,
  now = trueNow(),
  dateLimit = 30,
}: Pick<PreviewOptions, 'now' | 'dateLimit'> & { program: TidroProgram | null }) {
  const longAgo = new Date(now)
  longAgo.setDate(longAgo.getDate() - longestRunDays)
  return {
    now: Math.min(now, Math.max(longAgo.getTime(), program?.lastDownloadedAt ?? 0)),
    dateLimit: dateLimit + longestRunDays,
  }
}

const toSection = (dateKey: string, items: ProgramRun[]): ProgramRunSection => ({
  dateKey,
  totalDurationSeconds: items.reduce((total, run) => total + run.durationSeconds, 0),
  items,
})

/** A run day whose starts have passed still counts towards the limit. */
function comingStarts(program: TidroProgram, now: number, dateLimit: number) {
  const days: Date[] = []
  for (const day of comingRunDays(program, now, 365)) {
    if (days.length >= dateLimit) break
    days.push(day)
  }
  return days.flatMap((day) => startsOn(program, day).filter(({ startsAt }) => startsAt > now))
}

function seasonalAdjustment(program: TidroProgram, settings: TidroSettingsSnapshot | null, month: number) {
  if (!program.parameters.seasonalAdjustmentEnabled || !settings) return 0
  if (settings.seasonAdjustmentMode === 0) return settings.seasonAdjustmentAll
  return settings.seasonAdjustmentMonths[month] ?? 0
}

type Watering = Omit<ProgramRun, 'startsAt' | 'conflict'>

const adjustedWaterings = (program: TidroProgram, site1IsMaster: boolean, adjustmentPercent: number) =>
  wateringSites(program, site1IsMaster).map(
    ({ siteNumber, durationSeconds }): Watering => ({
      siteNumber,
      durationSeconds: durationSeconds + Math.trunc((durationSeconds * adjustmentPercent) / 100),
      adjustmentPercent,
    }),
  )

/** The runs of one start. The planner remembers when earlier starts end. */
type RunPlanner = (startsAt: number, waterings: readonly Watering[]) => ProgramRun[]

/** The sites water one after another, so a whole start is late when the last one still runs. */
function planRotations(withoutConflicts: boolean): RunPlanner {
  let rotationEndsAt = 0
  return (startsAt, waterings) => {
    const conflict = rotationEndsAt > startsAt
    if (conflict && withoutConflicts) return []
    rotationEndsAt = startsAt
    return waterings.map((watering) => {
      const run = { ...watering, startsAt: rotationEndsAt, conflict }
      rotationEndsAt += watering.durationSeconds * 1000
      return run
    })
  }
}

/** All sites water at once, so each only gets in its own way. */
function planTogether(withoutConflicts: boolean): RunPlanner {
  const runEndsAt = new Map<number, number>()
  return (startsAt, waterings) =>
    waterings.flatMap((watering) => {
      const conflict = (runEndsAt.get(watering.siteNumber) ?? 0) > startsAt
      if (conflict && withoutConflicts) return []
      runEndsAt.set(watering.siteNumber, startsAt + watering.durationSeconds * 1000)
      return { ...watering, startsAt, conflict }
    })
}
