import { hasSite, lastDownloadedProgram, type ProgramRun, restOfRotation } from '../../../irrigation'
import type { TidroDevice } from '../device'

/** What the program still waters by itself after somebody has closed a valve in the middle of its rotation. */
export function turnsAfterStop(
  {
    capabilities,
    snapshot,
    confirmedPrograms,
    closedByHandAt,
  }: Pick<TidroDevice, 'capabilities' | 'snapshot' | 'confirmedPrograms' | 'closedByHandAt'>,
  now: number,
): ProgramRun[] {
  if (closedByHandAt === null) return []
  const settings = snapshot?.settings ?? null
  return restOfRotation(closedByHandAt, {
    program: lastDownloadedProgram(confirmedPrograms),
    settings,
    site1IsMaster: settings?.site1Mode === 2,
    usesRotationProgram: capabilities.usesRotationProgram,
  }).filter(
    ({ startsAt, siteNumber }) => startsAt > now && !hasSite(settings?.disabledSiteMask ?? 0, siteNumber),
  )
}
