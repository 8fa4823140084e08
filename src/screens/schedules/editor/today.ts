import { twoDigits } from '../../../domain'
import type { ClockTime } from '../model'

/** The date at a place, like "2026-05-01"; the phone's own where the zone is unknown. */
export function todayInTimezone(timeZone: string, now: Date = new Date()): string {
  const parts = partsInTimezone(timeZone, now)
  return parts
    ? `${parts.year}-${parts.month}-${parts.day}`
    : `${now.getFullYear()}-${twoDigits(now.getMonth() + 1)}-${twoDigits(now.getDate())}`
}

/** What the clocks at a place show; the phone's own where the zone is unknown. */
export function timeInTimezone(timeZone: string, now: Date = new Date()): ClockTime {
  const parts = partsInTimezone(timeZone, now)
  const [hour, minute] = parts ? [parts.hour, parts.minute] : [now.getHours(), now.getMinutes()]
  return { kind: 'clock', hour: Number(hour), minute: Number(minute) }
}

function partsInTimezone(timeZone: string, now: Date): Record<string, string> | null {
  try {
    const format = new Intl.DateTimeFormat('en-US', {
      timeZone,
      year: 'numeric',
      month: '2-digit',
      day: '2-digit',
      hour: '2-digit',
      minute: '2-digit',
      hourCycle: 'h23',
    })
    return Object.fromEntries(format.formatToParts(now).map(({ type, value }) => [type, value]))
  } catch {
    return null
  }
}
