/*
 * Checks the formatters against exact texts in English, Spanish and Chinese. They read the
 * language from the shared translator, so each test sets it before it formats anything.
 */
import { expect, test } from 'vitest'
import {
  formatDate,
  formatDateTime,
  formatDayAndTime,
  formatMonth,
  formatNumber,
  formatSize,
  formatTime,
  initI18nForTests,
  weekdayWithin,
} from '.'

/**
 * Built from local parts, with months counted from 0, so 06:05 on January 4 holds in whatever time
 * zone the test runs.
 */
const moment = new Date(2027, 0, 4, 6, 5).getTime()

test.each([
  ['en', 'Jan 4, 2027', 'Jan 4, 2027, 06:05', 'Jan 4, 06:05', '8.5', '1.5 KB', 'Mon'],
  ['es', '4 ene 2027', '4 ene 2027, 06:05', '4 ene, 06:05', '8,5', '1,5 KB', 'mon'],
  ['zh', '2027年1月4日', '2027年1月4日 06:05', '1月4日 06:05', '8.5', '1.5 KB', 'Mon'],
] as const)('dates and numbers in %s', async (language, date, dateTime, dayAndTime, number, size, monday) => {
  await initI18nForTests(language)
  // A moment and a day written with either separator must all give the same date.
  expect([moment, '2027-01-04', '2027/01/04'].map(formatDate)).toEqual([date, date, date])
  expect([formatDateTime(moment), formatDayAndTime(moment)]).toEqual([dateTime, dayAndTime])
  // 1536 / 1024 is 1.5, which also shows the Spanish decimal comma. Only Spanish puts the weekday
  // in lower case.
  expect([formatNumber(8.5), formatSize(1536), weekdayWithin('Mon')]).toEqual([number, size, monday])
})

test('a month begins its line', async () => {
  await initI18nForTests('es')
  // Spanish writes its months in lower case, so the capital comes from `formatMonth`.
  expect([1, 12].map(formatMonth)).toEqual(['Enero', 'Diciembre'])
})

test('midnight is 00:00, and sizes have no more digits than they need', async () => {
  await initI18nForTests('en')
  expect(formatTime(new Date(2027, 0, 4).getTime())).toBe('00:00')
  // 1023 is the last size in whole bytes. 1024 ** 2 is the first in MB and skips "1024.0 KB".
  expect([1023, 1024 ** 2].map(formatSize)).toEqual(['1023 B', '1.0 MB'])
})
