import { formatClock } from '../../../irrigation'

/** Local month, day and time, such as "7/4 06:30". */
export function formatShortDateTime(moment: number): string {
  const local = new Date(moment)
  return `${local.getMonth() + 1}/${local.getDate()} ${formatTimeOfDay(moment)}`
}

/** Such as "06:30", in the phone's time zone. */
export function formatTimeOfDay(moment: number): string {
  const local = new Date(moment)
  return formatClock(local.getHours() * 3600 + local.getMinutes() * 60)
}
