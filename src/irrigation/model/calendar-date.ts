// Days without a time or a time zone, written such as "2024-02-29". Such texts sort by date.

import { isCalendarDate, roundWithin, twoDigits } from '../../domain'
import { trueNow } from '../../platform/clock'

type CalendarDate = { year: number; month: number; day: number }

export function parseCalendarDate(value: unknown): CalendarDate | null {
  if (!isCalendarDate(value)) return null
  const [year = 0, month = 0, day = 0] = value.split('-').map(Number)
  return year >= 1 ? { year, month, day } : null
}

export const formatCalendarDate = ({ year, month, day }: CalendarDate) =>
  [String(year).padStart(4, '0'), twoDigits(month), twoDigits(day)].join('-')

/** The nearest real date. */
export function clampCalendarDate(year: number, month: number, day: number): string {
  const realYear = Math.max(1, Math.round(year))
  const realMonth = roundWithin(month, 1, 12)
  const realDay = roundWithin(day, 1, daysInMonth(realYear, realMonth))
  return formatCalendarDate({ year: realYear, month: realMonth, day: realDay })
}

/** One month after 31 January is the last day of February. */
export function addCalendarMonths(date: string, months: number): string | null {
  const start = parseCalendarDate(date)
  if (!start || !Number.isInteger(months)) return null
  const monthCount = start.year * 12 + start.month - 1 + months
  const year = Math.floor(monthCount / 12)
  return clampCalendarDate(year, monthCount - year * 12 + 1, start.day)
}

/** -1 when the first date is the earlier one. */
export function compareCalendarDates(first: string, second: string): -1 | 0 | 1 {
  if (!parseCalendarDate(first) || !parseCalendarDate(second)) throw new Error('calendar_date_invalid')
  if (first === second) return 0
  return first < second ? -1 : 1
}

/** The phone's date at that moment. */
export function localCalendarDate(moment = trueNow()): string {
  const local = new Date(moment)
  return formatCalendarDate({
    year: local.getFullYear(),
    month: local.getMonth() + 1,
    day: local.getDate(),
  })
}

export function normalizeCalendarDate(value: unknown): string | null {
  const date = parseCalendarDate(value)
  return date && formatCalendarDate(date)
}

function daysInMonth(year: number, month: number) {
  if (month === 2) return (year % 4 === 0 && year % 100 !== 0) || year % 400 === 0 ? 29 : 28
  return [4, 6, 9, 11].includes(month) ? 30 : 31
}
