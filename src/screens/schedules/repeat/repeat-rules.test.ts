/*
 * Checks the date and weekday arithmetic of the repeat rules with fixed texts, so the real clock
 * plays no part. The cases build on one today, 2026-05-10, and one set of limits, which single
 * tests spread and override. They cover repair of bad ranges, wheel turns that would leave the
 * calendar or the allowed span, an end pushed along by the start, and the change between daily and
 * weekly.
 */
import { expect, test } from 'vitest'
import {
  type DateRange,
  dateWheels,
  normalizedRange,
  onWeekdays,
  toggledWeekdays,
  withDatePart,
} from './repeat-rules'

const today = '2026-05-10'
const limits = { today, earliestStart: null, chosenEnd: '2026-06-05' }
const range = (startDate: string, endDate: string): DateRange => ({ kind: 'date-range', startDate, endDate })

test.each([
  { start: '2026-02-30', end: undefined, becomes: range(today, today) },
  { start: '2026-13-01', end: '2026-06-01', becomes: range(today, '2026-06-01') },
  { start: '2026-06-01', end: '2026-05-20', becomes: range('2026-06-01', '2026-06-01') },
  { start: '2026-04-01', end: '2026-06-01', becomes: range('2026-04-01', '2026-06-01') },
])('a range from $start to $end is shown in order', ({ start, end, becomes }) => {
  expect(normalizedRange({ startDate: start, endDate: end }, today)).toEqual(becomes)
})

test('turning a wheel gives a real day that isn’t over', () => {
  const may = range('2026-05-31', '2026-06-05')
  // June has no 31st, so the day drops to 30. That is past the chosen end of 06-05, so the end
  // moves along.
  expect(withDatePart(may, 'startDate', limits, { month: 6 })).toEqual(range('2026-06-30', '2026-06-30'))
  // 2026-01-31 is over, so the start stops at today.
  expect(withDatePart(may, 'startDate', limits, { month: 1 })).toEqual(range(today, '2026-06-05'))
  // 2026-05-01 lies before the start, and an end can't go below its own range's start.
  expect(withDatePart(may, 'endDate', limits, { day: 1, month: 5 })).toEqual(
    range('2026-05-31', '2026-05-31'),
  )
  const january = range('2027-01-31', '2027-01-31')
  expect(withDatePart(january, 'startDate', limits, { month: 2 }).startDate).toBe('2027-02-28')

  // A range that had begun when it was opened may keep its start.
  const begun = { ...limits, earliestStart: '2026-04-20' }
  expect(withDatePart(range('2026-04-20', today), 'startDate', begun, { month: 3 }).startDate).toBe(
    '2026-04-20',
  )
  // April 2026 is both the earliest year and the earliest month here, so month and day are both
  // bounded. The last year is today's plus ten.
  expect(dateWheels(range('2026-04-20', today), 'startDate', begun)).toMatchObject({
    firstYear: 2026,
    lastYear: 2036,
    earliestMonth: 4,
    earliestDay: 20,
    dayCount: 30,
  })
})

test('the wheels pass many dates on their way to the start, and none of them becomes the end', () => {
  const onTheWay = withDatePart(range('2026-05-20', '2026-06-05'), 'startDate', limits, { month: 6 })
  expect(onTheWay).toEqual(range('2026-06-20', '2026-06-20'))
  expect(withDatePart(onTheWay, 'startDate', limits, { day: 14 })).toEqual(range('2026-06-14', '2026-06-14'))
  // The limits still hold 06-05 as chosen end, so it returns once the start is no longer later.
  expect(withDatePart(onTheWay, 'startDate', limits, { day: 1 })).toEqual(range('2026-06-01', '2026-06-05'))
})

test('all seven days are daily, and days that were left out stay so', () => {
  const rule = onWeekdays(
    { kind: 'daily', excludedDates: [today] },
    toggledWeekdays([1, 2, 3, 4, 5, 6, 7], 3),
  )
  expect(rule).toEqual({ kind: 'weekly', weekdays: [1, 2, 4, 5, 6, 7], excludedDates: [today] })
  expect(onWeekdays(rule, toggledWeekdays([1, 2, 4, 5, 6, 7], 3))).toEqual({
    kind: 'daily',
    excludedDates: [today],
  })
})
