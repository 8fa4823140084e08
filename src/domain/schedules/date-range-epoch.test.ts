/*
 * Checks which seconds a range of calendar dates covers in a given zone, also where clocks jump or
 * a date is skipped, and which error each failure gives.
 */
import { expect, test } from 'vitest'
import { calendarDateRangeEpoch } from './date-range-epoch'

// The last column is the first second after the range, so EndEpoch is one less. New York's day
// here lasts 23 hours, and Apia's three dates cover just 48, because 30 December was skipped
// there.
test.each([
  ['UTC', '1970-01-01', '1970-01-01', '1970-01-01T00:00:00Z', '1970-01-02T00:00:00Z'],
  ['UTC', '2106-02-06', '2106-02-06', '2106-02-06T00:00:00Z', '2106-02-07T00:00:00Z'],
  ['Asia/Shanghai', '1970-01-02', '1970-01-02', '1970-01-01T16:00:00Z', '1970-01-02T16:00:00Z'],
  ['America/New_York', '2024-03-10', '2024-03-10', '2024-03-10T05:00:00Z', '2024-03-11T04:00:00Z'],
  // Clocks moved at midnight, so the day began at 01:00.
  ['America/Sao_Paulo', '2018-11-04', '2018-11-04', '2018-11-04T03:00:00Z', '2018-11-05T02:00:00Z'],
  ['Pacific/Apia', '2011-12-29', '2011-12-31', '2011-12-29T10:00:00Z', '2011-12-31T10:00:00Z'],
])('in %s, %s to %s runs from %s until just before %s', (timeZone, startDate, endDate, start, end) => {
  expect(calendarDateRangeEpoch(startDate, endDate, timeZone)).toEqual({
    StartEpoch: Date.parse(start) / 1000,
    EndEpoch: Date.parse(end) / 1000 - 1,
    RepeatYearly: false,
  })
})

// Shanghai's first day of 1970 begins eight hours before second 0, and 2106-02-07 in UTC ends
// after the largest 32-bit number.
test.each([
  ['UTC', '2024-03-02', '2024-03-01', 'schedule_date_range_invalid'],
  ['UTC', '2023-02-29', '2023-03-01', 'schedule_date_range_invalid'],
  ['Pacific/Apia', '2011-12-30', '2011-12-30', 'schedule_date_not_in_timezone'],
  ['Asia/Shanghai', '1970-01-01', '1970-01-01', 'schedule_epoch_out_of_range'],
  ['UTC', '2106-02-07', '2106-02-07', 'schedule_epoch_out_of_range'],
  ['UTC', '2026-01-01', '9999-12-31', 'schedule_epoch_out_of_range'],
])('in %s, %s to %s fails with %s', (timeZone, startDate, endDate, code) => {
  expect(() => calendarDateRangeEpoch(startDate, endDate, timeZone)).toThrow(new Error(code))
})

test('an unknown zone is an error of its own', () => {
  // This error comes from Intl.DateTimeFormat, not from the schedule codes.
  expect(() => calendarDateRangeEpoch('2026-01-01', '2026-01-01', 'Garden/Pond')).toThrow(RangeError)
})
