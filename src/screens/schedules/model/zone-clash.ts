import type { ScheduleDraft } from './schedule-draft'
import { clockText } from './schedule-texts'

/** A zone that is switched on and off in the same minute: nobody knows which comes last. */
export function findZoneClash(
  { actions }: Pick<ScheduleDraft, 'actions'>,
  /** Those that an action switches which names none. */
  allOutputIds: readonly string[],
): { outputId: string; time: string } | null {
  const kinds = new Map<string, string>()
  for (const { kind, time, outputIds = allOutputIds } of actions) {
    if (time?.kind !== 'clock') continue
    for (const outputId of outputIds) {
      const moment = `${outputId} ${clockText(time)}`
      if ((kinds.get(moment) ?? kind) !== kind) return { outputId, time: clockText(time) }
      kinds.set(moment, kind)
    }
  }
  return null
}
