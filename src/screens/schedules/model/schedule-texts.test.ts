/*
 * Compares the finished sentences for times, actions and repeat rules with what a reader should
 * see. Each group maps a list of inputs through one formatter and checks the results together. The
 * expected texts depend on the language that is loaded: English before the first test, Chinese for
 * the last expectation.
 */
import { beforeAll, expect, test } from 'vitest'
import type { RepeatRule, ScheduleAction, ScheduleTime } from '../../../domain'
import { initI18nForTests } from '../../../i18n'
import {
  formatRepeatRule,
  formatScheduleAction,
  formatScheduleTime,
  previewNextScheduleAction,
} from './schedule-texts'

beforeAll(() => initI18nForTests('en'))

const at = (hour: number, minute: number): ScheduleTime => ({ kind: 'clock', hour, minute })
const solar = (event: 'sunrise' | 'sunset', offsetMinutes: number): ScheduleTime => ({
  kind: 'solar',
  event,
  offsetMinutes,
})
/**
 * Has neither a duration nor a stop time; the cases below add one of them.
 */
const run: ScheduleAction = { id: 'run', kind: 'run', time: at(6, 30) }
const on: ScheduleAction = { id: 'on', kind: 'power-on', time: solar('sunset', 0) }

test('times, actions and repeats read as people say them', async () => {
  expect(
    [at(7, 5), solar('sunset', -90), solar('sunrise', 0), solar('sunrise', 15)].map(formatScheduleTime),
  ).toEqual(['At 07:05', '1 hour 30 minutes before sunset', 'At sunrise', '15 minutes after sunrise'])
  // 3725 seconds split into 3600 + 120 + 5. A duration of 0 is still spelled out, whereas a
  // missing one is left away.
  expect(
    [
      { ...run, durationSeconds: 3_725 },
      { ...run, durationSeconds: 0 },
      { ...run, stopTime: at(7, 0) },
      { ...on, time: null },
      on,
    ].map(formatScheduleAction),
  ).toEqual([
    '06:30 On · run 1 hour 2 minutes 5 seconds',
    '06:30 On · run 0 seconds',
    '06:30 On · stop 07:00',
    'Time not set On',
    'At sunset On',
  ])
  // Takes the days in any order, so that sorting is tested as well.
  const weekly = (...weekdays: number[]): RepeatRule => ({ kind: 'weekly', weekdays, excludedDates: [] })
  expect(
    [
      weekly(7, 1),
      weekly(5, 4, 3, 2, 1),
      weekly(6, 7),
      { kind: 'date-range', startDate: '2026-05-01', endDate: '2026-05-10' } as const,
      { kind: 'date-range', startDate: '2026-05-01' } as const,
    ].map(formatRepeatRule),
  ).toEqual([
    'Weekly Mon, Sun',
    'Weekdays',
    'Weekends',
    'May 1, 2026 to May 10, 2026',
    'Date range · not set',
  ])
  // The first action has no time yet and is passed over.
  expect(previewNextScheduleAction({ actions: [{ ...on, time: null }, run] })).toBe('06:30 On')

  // Comes last because it changes the language for whatever runs after it. In Chinese the time and
  // the action join without a space, which is why the solar sentence is a message of its own.
  await initI18nForTests('zh')
  expect(formatScheduleAction(on)).toBe('日落时开启')
})
