/*
 * Checks the calendar-date functions against fixed texts and numbers. Only the last test depends
 * on a time zone, which it sets itself before it reads a date.
 */
import { expect, test, vi } from 'vitest'
import {
  addCalendarMonths,
  clampCalendarDate,
  compareCalendarDates,
  localCalendarDate,
  parseCalendarDate,
} from './calendar-date'

test('reads real days only', () => {
  expect(parseCalendarDate('2024-02-29')).toEqual({ year: 2024, month: 2, day: 29 })
  expect(parseCalendarDate('2000-02-29')).not.toBeNull()
  const unreal = [
    '2023-02-29',
    '1900-02-29',
    '2024-13-01',
    '2024-00-01',
    '2024-04-31',
    '0000-01-01',
    '2024-1-01',
  ]
  for (const value of [...unreal, '2024-01-01 ', 20240101, null]) expect(parseCalendarDate(value)).toBeNull()
})

// The day is cut to the length of the month reached. The year is raised to 1 only after the month
// is worked out: one month before January of year 1 is December of year 0, which becomes 0001-12.
test.each([
  ['2024-01-31', 1, '2024-02-29'],
  ['2023-01-31', 1, '2023-02-28'],
  ['2024-03-31', -1, '2024-02-29'],
  ['2024-02-29', -12, '2023-02-28'],
  ['2024-12-15', 13, '2026-01-15'],
  ['0001-01-15', -1, '0001-12-15'],
  ['2024-01-31', 1.5, null],
  ['2024-02-30', 1, null],
])('%s and %d months give %s', (date, months, result) => {
  expect(addCalendarMonths(date, months)).toBe(result)
})

test('finds the nearest real date', () => {
  expect(clampCalendarDate(2023, 2, 31)).toBe('2023-02-28')
  // Year -4 rises to 1, month 14.2 falls to 12, and day 0 becomes 1.
  expect(clampCalendarDate(-4, 14.2, 0)).toBe('0001-12-01')
})

test('compares days', () => {
  expect(compareCalendarDates('2024-03-01', '2024-02-29')).toBe(1)
  expect(compareCalendarDates('0999-12-31', '1000-01-01')).toBe(-1)
  expect(compareCalendarDates('2024-03-01', '2024-03-01')).toBe(0)
  expect(() => compareCalendarDates('2024-03-01', 'soon')).toThrow('calendar_date_invalid')
})

test("today is the phone's day", () => {
  vi.stubEnv('TZ', 'Asia/Tokyo')
  // Month 11 is December here; 16:00 UTC is already 01:00 of the next day in Tokyo.
  expect(localCalendarDate(Date.UTC(2024, 11, 31, 16))).toBe('2025-01-01')
})
