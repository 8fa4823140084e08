// What a change on the repeat card makes of the rule. Dates are texts like "2026-05-01", which compare as dates do.

import { clamp, isCalendarDate, type RepeatRule, twoDigits } from '../../../domain'

export type WeeklyRule = Extract<RepeatRule, { kind: 'daily' | 'weekly' }>
export type HolidayRule = Extract<RepeatRule, { kind: 'holiday' }>
export type DateRange = { kind: 'date-range'; startDate: string; endDate: string }

export type DateField = 'startDate' | 'endDate'
export type DatePart = 'year' | 'month' | 'day'

export const allWeekdays = [1, 2, 3, 4, 5, 6, 7] as const

export const holidayPolicies = ['official-workdays', 'holidays', 'weekends-and-holidays'] as const

export const weekdaysOf = (rule: WeeklyRule): readonly number[] =>
  rule.kind === 'daily' ? allWeekdays : rule.weekdays

/** Every day of the week is daily. */
export function onWeekdays(rule: WeeklyRule, weekdays: readonly number[]): WeeklyRule {
  const { excludedDates } = rule
  if (weekdays.length === allWeekdays.length) return { kind: 'daily', excludedDates }
  return { kind: 'weekly', weekdays: [...weekdays], excludedDates }
}

export const toggledWeekdays = (weekdays: readonly number[], day: number): number[] =>
  weekdays.includes(day)
    ? weekdays.filter((candidate) => candidate !== day)
    : [...weekdays, day].sort((a, b) => a - b)

/** Always two real days in order. */
export function normalizedRange({ startDate, endDate }: Partial<DateRange>, today: string): DateRange {
  const start = isCalendarDate(startDate) ? startDate : today
  return {
    kind: 'date-range',
    startDate: start,
    endDate: isCalendarDate(endDate) && endDate >= start ? endDate : start,
  }
}

export type DateLimits = {
  today: string
  /** A range that had begun when it was opened may keep its start. */
  earliestStart: string | null
  /** A later start takes the end along, but only for as long as it's later. */
  chosenEnd: string
}

const earliestDate = (range: DateRange, field: DateField, { today, earliestStart }: DateLimits) =>
  field === 'endDate' ? range.startDate : earliestStart && earliestStart < today ? earliestStart : today

/** What the three wheels offer for one of the two dates. */
export function dateWheels(range: DateRange, field: DateField, limits: DateLimits) {
  const date = partsOf(range[field])
  const earliest = partsOf(earliestDate(range, field, limits))
  const isEarliestYear = date.year === earliest.year
  const isEarliestMonth = isEarliestYear && date.month === earliest.month
  return {
    date,
    firstYear: Math.min(earliest.year, date.year),
    lastYear: Math.max(partsOf(limits.today).year + 10, date.year, partsOf(range.endDate).year),
    earliestMonth: isEarliestYear ? earliest.month : 1,
    earliestDay: isEarliestMonth ? earliest.day : 1,
    dayCount: daysIn(date.year, date.month),
  }
}

export function withDatePart(
  range: DateRange,
  field: DateField,
  limits: DateLimits,
  change: Partial<Record<DatePart, number>>,
): DateRange {
  const { date, firstYear, lastYear } = dateWheels(range, field, limits)
  const wanted = { ...date, ...change }
  const year = clamp(wanted.year, firstYear, lastYear)
  const month = clamp(wanted.month, 1, 12)
  const day = clamp(wanted.day, 1, daysIn(year, month))
  const chosen = laterDate(dateText({ year, month, day }), earliestDate(range, field, limits))
  if (field === 'endDate') return { ...range, endDate: chosen }
  return { ...range, startDate: chosen, endDate: laterDate(limits.chosenEnd, chosen) }
}

export function laterDate(one: string, other: string): string {
  if (one > other) return one
  return other
}

function partsOf(date: string): Record<DatePart, number> {
  const [year = 1970, month = 1, day = 1] = date.split('-').map(Number)
  return { year, month, day }
}

const dateText = ({ year, month, day }: Record<DatePart, number>) =>
  [String(year).padStart(4, '0'), ...[month, day].map(twoDigits)].join('-')

const daysIn = (year: number, month: number) => new Date(Date.UTC(year, month, 0)).getUTCDate()

/** At noon, so that no time zone turns it into the day before. */
export function localDate(text: string): Date {
  const { year, month, day } = partsOf(text)
  return new Date(year, month - 1, day, 12)
}

export const textOfLocalDate = (date: Date) =>
  dateText({ year: date.getFullYear(), month: date.getMonth() + 1, day: date.getDate() })
