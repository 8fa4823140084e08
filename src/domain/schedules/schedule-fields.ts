// Rules that the schedules of light strips and of controllers have in common.

import { isWholeNumberWithin, type PlainRecord } from '../plain-values'
import { isCalendarDate } from '../text-forms'

/** Up to 32 characters as a reader counts them, surrounding space aside: an emoji is one. */
export function isScheduleName(value: unknown): value is string {
  if (typeof value !== 'string') return false
  const length = Array.from(value.trim()).length
  return length >= 1 && length <= 32
}

/** 1 is Monday, 7 is Sunday. */
export function isWeekdayList(value: unknown): value is number[] {
  return (
    Array.isArray(value) &&
    value.length >= 1 &&
    value.every((day) => isWholeNumberWithin(day, 1, 7)) &&
    new Set(value).size === value.length
  )
}

export function isTransitionId(value: unknown): value is string {
  return typeof value === 'string' && /^[A-Za-z0-9._:-]{1,64}$/.test(value)
}

export function isClockTime(time: PlainRecord): time is { hour: number; minute: number } {
  return isWholeNumberWithin(time.hour, 0, 23) && isWholeNumberWithin(time.minute, 0, 59)
}

export function isDateRange(startDate: unknown, endDate: unknown): boolean {
  return isCalendarDate(startDate) && isCalendarDate(endDate) && startDate <= endDate
}
