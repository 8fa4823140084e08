// The app doesn't use this yet.

import type { TidroProgram } from './program'
import { comingRunDays, startsOn } from './run-days'

/** When the site waters next, in epoch milliseconds. A program that the controller never took runs nothing. */
export function nextRunForSite(
  program: TidroProgram | null,
  siteNumber: number,
  now = Date.now(),
): number | null {
  if (!program || program.lastDownloadedAt === null) return null
  if (!((program.siteDurationsSeconds[siteNumber] ?? 0) > 0)) return null

  const lastOffset = program.parameters.repeatMode === 1 ? 14 : 365
  for (const day of comingRunDays(program, now, lastOffset)) {
    const starts = startsOn(program, day).filter(({ startsAt }) => startsAt > now)
    // When the clocks go forward, the hour that they leave out comes after the next one has begun.
    if (starts.length > 0) return Math.min(...starts.map(({ startsAt }) => startsAt))
  }
  return null
}

export function upcomingRunsForSite(
  program: TidroProgram | null,
  siteNumber: number,
  count = 30,
  from = Date.now(),
): number[] {
  const runs: number[] = []
  while (runs.length < count) {
    const next = nextRunForSite(program, siteNumber, runs.at(-1) ?? from)
    if (next === null) break
    runs.push(next)
  }
  return runs
}
