// When a site waters next, or why it won't.

import { comingRunsOfSite, lastDownloadedProgram, type TidroSite } from '../../../irrigation'
import type { TidroDevice } from '../device'
import { isMasterValve, reasonForRest, tellsRuns } from '../rules'

/** "unknown" while a program may run that this phone doesn't know of. */
export type SitePlan =
  | { starts: readonly [number, ...number[]] }
  | { starts: null; because: 'master' | 'paused' | 'none' | 'unknown' }

const shownRuns = 3

/**
 * The order decides which reason is told: a master valve comes first, then a reason for rest, and
 * only a site with neither has its coming runs worked out.
 */
export function planOfSite(
  {
    capabilities,
    snapshot,
    confirmedPrograms,
  }: Pick<TidroDevice, 'capabilities' | 'snapshot' | 'confirmedPrograms'>,
  site: TidroSite,
  now: number,
): SitePlan {
  const settings = snapshot?.settings ?? null
  const program = lastDownloadedProgram(confirmedPrograms)
  if (isMasterValve(site, settings)) return { starts: null, because: 'master' }
  const rest = reasonForRest(site, settings)
  // Any reason other than 'paused' is told as 'none'.
  if (rest) return { starts: null, because: rest === 'paused' ? 'paused' : 'none' }

  const sections = comingRunsOfSite({
    program,
    siteNumber: site.number,
    settings,
    runtime: snapshot?.runtime ?? null,
    site1IsMaster: settings?.site1Mode === 2,
    usesRotationProgram: capabilities.usesRotationProgram,
    now,
    // Today's may be over.
    dateLimit: shownRuns + 1,
  })
  const runs = sections.flatMap(({ items }) => items.map(({ startsAt }) => startsAt))
  // Two dates with two starts each give four runs, of which the first three stay. Taking the first
  // one apart shows the type checker that `starts` holds at least one.
  const [next, ...later] = runs.slice(0, shownRuns)
  if (next !== undefined) return { starts: [next, ...later] }
  // Without a run, `tellsRuns` decides whether that counts as knowledge or as a gap in it.
  return { starts: null, because: tellsRuns(capabilities, snapshot, program) ? 'none' : 'unknown' }
}
