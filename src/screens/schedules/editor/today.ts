import { twoDigits } from '../../../domain'

/** The date at a place, like "2026-05-01"; the phone's own where the zone is unknown. */
export function todayInTimezone(timeZone: string, now: Date = new Date()): string {
  try {
    const format = new Intl.DateTimeFormat('en-US', {
      timeZone,
      year: 'numeric',
      month: '2-digit',
      day: '2-digit',
    })
    const parts = Object.fromEntries(format.formatToParts(now).map(({ type, value }) => [type, value]))
    return `${parts.year}-${parts.month}-${parts.day}`
  } catch {
    return `${now.getFullYear()}-${twoDigits(now.getMonth() + 1)}-${twoDigits(now.getDate())}`
  }
}
