// What the season adjustment does to the program that the controller runs.

import { buildProgramSyncPreview, lastDownloadedProgram, type TidroProgram } from '../../../irrigation'
import type { TidroDevice } from '../device'

export type SeasonEffect =
  | { effect: 'none'; program: TidroProgram | null }
  | { effect: 'adjusts'; program: TidroProgram }
  /** Its runs become so long that one is still going at the next start, in epoch milliseconds. */
  | { effect: 'skips'; program: TidroProgram; startsAt: number }

export function seasonEffect(
  {
    confirmedPrograms,
    snapshot,
    capabilities,
  }: Pick<TidroDevice, 'confirmedPrograms' | 'snapshot' | 'capabilities'>,
  now?: number,
): SeasonEffect {
  const program = lastDownloadedProgram(confirmedPrograms)
  if (!program?.parameters.seasonalAdjustmentEnabled) return { effect: 'none', program }
  const settings = snapshot?.settings
  if (!settings) return { effect: 'adjusts', program }

  const { seasonAdjustmentMode, seasonAdjustmentAll, seasonAdjustmentMonths } = settings
  // The month with the longest runs may be far away.
  const longest = seasonAdjustmentMode === 1 ? Math.max(...seasonAdjustmentMonths) : seasonAdjustmentAll
  const { sections } = buildProgramSyncPreview({
    program,
    settings: { ...settings, seasonAdjustmentMode: 0, seasonAdjustmentAll: longest },
    site1IsMaster: settings.site1Mode === 2,
    usesRotationProgram: capabilities.usesRotationProgram,
    now,
  })
  const skipped = sections.flatMap(({ items }) => items).find(({ conflict }) => conflict)
  return skipped ? { effect: 'skips', program, startsAt: skipped.startsAt } : { effect: 'adjusts', program }
}
