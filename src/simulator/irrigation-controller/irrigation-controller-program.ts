// What a controller waters by its program. It counts the days by its own clock and asks no phone.

import type { TidroModelCapabilities } from '../../irrigation/model/controller-model'
import type { TidroProgram } from '../../irrigation/model/programs/program'
import type { TidroSettings } from '../../irrigation/model/settings'

export type PlannedRun = {
  siteNumber: number
  /** By the controller's wall clock. */
  startsAt: number
  totalSeconds: number
}

export const secondsOfDay = 86_400

type Plan = {
  program: TidroProgram
  /** The day on which it was taken, counted from 1970: intervals begin there. */
  takenOn: number
  settings: TidroSettings
  model: TidroModelCapabilities
}

/** The runs that begin after the first moment and not after the second. */
export function runsBetween(plan: Plan, after: number, until: number): PlannedRun[] {
  const runs: PlannedRun[] = []
  // The last sites of a long rotation get their turn days after its start.
  const firstDay = Math.floor(after / secondsOfDay) - 4
  for (let day = firstDay; day * secondsOfDay <= until; day++) {
    if (isRunDay(plan, day)) runs.push(...runsOf(plan, day))
  }
  return runs
    .filter(({ startsAt }) => startsAt > after && startsAt <= until)
    .sort((a, b) => a.startsAt - b.startsAt)
}

function isRunDay({ program: { parameters }, takenOn }: Plan, day: number): boolean {
  // The first day of 1970 was a Thursday.
  const weekday = (day + 3) % 7
  if (parameters.repeatMode === 1) return parameters.weekdays[weekday] === '1'
  if (parameters.skipDays[weekday] === '1') return false
  if (parameters.repeatMode === 2) {
    return day >= takenOn && (day - takenOn) % (parameters.intervalDays + 1) === 0
  }
  return dateOf(day).getUTCDate() % 2 === parameters.evenOdd - 1
}

/** All sites together, or one after the other. A master valve has no run of its own. */
function runsOf({ program, settings, model }: Plan, day: number): PlannedRun[] {
  const percent = program.parameters.seasonalAdjustmentEnabled ? seasonPercent(settings, day) : 0
  const sites = Object.entries(program.siteDurationsSeconds)
    .map(([site, seconds]) => ({
      siteNumber: Number(site),
      totalSeconds: seconds + Math.trunc((seconds * percent) / 100),
    }))
    .filter(({ siteNumber }) => settings.site1Mode === 1 || siteNumber > 1)
  return program.startTimesSeconds.flatMap((start) => {
    let startsAt = day * secondsOfDay + start
    return sites.map((site) => {
      const run = { ...site, startsAt }
      if (model.usesRotationProgram) startsAt += site.totalSeconds
      return run
    })
  })
}

const seasonPercent = (settings: TidroSettings, day: number) =>
  settings.seasonAdjustmentMode === 0
    ? settings.seasonAdjustmentAll
    : (settings.seasonAdjustmentMonths[dateOf(day).getUTCMonth()] ?? 0)

const dateOf = (day: number) => new Date(day * secondsOfDay * 1000)
