import type { ScheduleTime } from '../../../domain'
import type { ScheduleDraft } from './schedule-draft'

type ClockTime = Extract<ScheduleTime, { kind: 'clock' }>

/**
 * All actions run on the chosen days. So an "off" after midnight ends the evening before only where that day was chosen
 * too, and after the last one the light stays on. Gives the two times that are meant; null where every evening ends.
 */
export function unendedEvening(
  { repeatRule, actions }: Pick<ScheduleDraft, 'repeatRule' | 'actions'>,
  /** Of a controller: those that an action switches which names none. */
  allOutputIds: readonly string[] = [''],
): { on: ClockTime; off: ClockTime } | null {
  const isEveryDay =
    repeatRule.kind === 'daily' || (repeatRule.kind === 'weekly' && repeatRule.weekdays.length === 7)
  if (isEveryDay) return null

  const switching = actions.flatMap(({ kind, time, outputIds = allOutputIds }) =>
    time?.kind === 'clock' && (kind === 'power-on' || kind === 'power-off')
      ? [{ kind, time, outputIds }]
      : [],
  )
  const inOrder = switching.toSorted((one, other) => minuteOf(one.time) - minuteOf(other.time))
  for (const outputId of new Set(inOrder.flatMap(({ outputIds }) => outputIds))) {
    const own = inOrder.filter(({ outputIds }) => outputIds.includes(outputId))
    const last = own.at(-1)
    const off = own.findLast(({ kind }) => kind === 'power-off')
    if (last?.kind === 'power-on' && off) return { on: last.time, off: off.time }
  }
  return null
}

const minuteOf = ({ hour, minute }: ClockTime) => hour * 60 + minute
