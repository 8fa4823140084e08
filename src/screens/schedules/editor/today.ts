import { clockInZone, twoDigits } from '../../../domain'
import { trueNow } from '../../../platform/clock'
import type { ClockTime } from '../model'

/** The date at a place, like "2026-05-01"; the phone's own where the zone is unknown. */
export function todayInTimezone(timeZone: string, now = new Date(trueNow())): string {
  return (
    clockInZone(timeZone, now)?.toISOString().slice(0, 10) ??
    `${now.getFullYear()}-${twoDigits(now.getMonth() + 1)}-${twoDigits(now.getDate())}`
  )
}

/** What the clocks at a place show; the phone's own where the zone is unknown. */
export function timeInTimezone(timeZone: string, now: Date): ClockTime {
  const clock = clockInZone(timeZone, now)
  const [hour, minute] = clock
    ? [clock.getUTCHours(), clock.getUTCMinutes()]
    : [now.getHours(), now.getMinutes()]
  return { kind: 'clock', hour, minute }
}
