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
    const start = startsOn(program, day).find(({ startsAt }) => startsAt > now)
    if (start) return start.startsAt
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
