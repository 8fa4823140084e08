/*
 * Checks when a site waters next, and the lists built by asking for that again and again. Local
 * times go in and come out as texts, so the expected values are what a clock on the wall in the
 * stubbed zone shows. The cases cover weekdays, intervals, even and odd days, skipped days and
 * both changes of the clocks.
 */
import { expect, test, vi } from 'vitest'
import { nextRunForSite, upcomingRunsForSite } from './next-runs'
import { wateringProgram } from './program.fixture'

// The clocks there change on 31 March and 27 October 2024.
vi.stubEnv('TZ', 'Europe/Berlin')

/**
 * A text with a time but no offset is read as local time, so the zone has to be stubbed before
 * this is called.
 */
const at = (localTime: string) => new Date(localTime).getTime()
/**
 * The Swedish format is like "2024-06-03 12:00:00"; 16 characters leave out the seconds. Null
 * passes through.
 */
const local = (moment: number | null) => moment && new Date(moment).toLocaleString('sv').slice(0, 16)

/**
 * Intervals are counted from the date of this download, so it decides which days are hit.
 */
const confirmed = (confirmedOn: string, parameters: Parameters<typeof wateringProgram>[0] = {}) =>
  wateringProgram({ lastDownloadedAt: at(confirmedOn), ...parameters })

// A start at exactly "now" has passed already, so Monday 06:00 leads to the Monday after. An
// interval of 2 means two days between runs: from 1 June that gives 4, 7 and 10 June, and since 7
// June is a Friday, skipping Fridays leads to the 10th. Odd days can follow each other, as 31 July
// and 1 August do.
test.each([
  {
    about: 'later today',
    program: { startTimesSeconds: [20 * 3600, 6 * 3600, 12 * 3600] },
    now: '2024-06-03T06:00',
    next: '2024-06-03 12:00',
  },
  {
    about: 'a week later',
    program: { parameters: { weekdays: '1000000' } },
    now: '2024-06-03T06:00',
    next: '2024-06-10 06:00',
  },
  {
    about: 'no weekday',
    program: { parameters: { weekdays: '0000000' } },
    now: '2024-06-03T06:00',
    next: null,
  },
  {
    about: 'every three days',
    program: { parameters: { repeatMode: 2, intervalDays: 2 } },
    now: '2024-06-05T12:00',
    next: '2024-06-07 06:00',
  },
  {
    about: 'every three days, but never on Fridays',
    program: { parameters: { repeatMode: 2, intervalDays: 2, skipDays: '0000100' } },
    now: '2024-06-05T12:00',
    next: '2024-06-10 06:00',
  },
  {
    about: 'a broken interval',
    program: { parameters: { repeatMode: 2, intervalDays: -1 } },
    now: '2024-06-05T12:00',
    next: '2024-06-06 06:00',
  },
  {
    about: 'even days at the end of a month',
    program: { parameters: { repeatMode: 3, evenOdd: 1 } },
    now: '2024-07-31T00:00',
    next: '2024-08-02 06:00',
  },
  {
    about: 'odd days',
    program: { parameters: { repeatMode: 3, evenOdd: 2 } },
    now: '2024-07-31T12:00',
    next: '2024-08-01 06:00',
  },
  {
    about: 'every weekday skipped',
    program: { parameters: { repeatMode: 3, skipDays: '1111111' } },
    now: '2024-07-31T12:00',
    next: null,
  },
  { about: 'no starts', program: { startTimesSeconds: [] }, now: '2024-06-03T00:00', next: null },
  {
    about: 'no such site',
    program: { siteDurationsSeconds: { 2: 60 } },
    now: '2024-06-03T00:00',
    next: null,
  },
  { about: 'no duration', program: { siteDurationsSeconds: { 1: 0 } }, now: '2024-06-03T00:00', next: null },
] as const)('$about: after $now comes $next', ({ program, now, next }) => {
  // The table is read-only because of "as const", so each case gets a copy of its own that may be
  // typed as changeable.
  const changes = structuredClone(program) as Parameters<typeof wateringProgram>[0]
  expect(local(nextRunForSite(confirmed('2024-06-01T15:00', changes), 1, at(now)))).toBe(next)
})

test('intervals count dates across a change of the clocks and from long ago', () => {
  const everyThreeDays = { parameters: { repeatMode: 2, intervalDays: 2 } } as const
  const runs = upcomingRunsForSite(
    confirmed('2024-03-29T23:30', everyThreeDays),
    1,
    3,
    at('2024-03-30T00:10'),
  )
  // From 30 March to 1 April it is 47 hours only.
  expect(runs.map(local)).toEqual(['2024-04-01 06:00', '2024-04-04 06:00', '2024-04-07 06:00'])

  // An interval of 60 gives steps of 61 days. The sixth ends on 1 May 2024, the seventh, after 427
  // days, on 1 July.
  const longAgo = confirmed('2023-05-01T12:00', { parameters: { repeatMode: 2, intervalDays: 60 } })
  expect(local(nextRunForSite(longAgo, 1, at('2024-06-05T12:00')))).toBe('2024-07-01 06:00')
})

// Adding 6 hours' worth of seconds to midnight would give 07:00 on 31 March and 05:00 on 27
// October.
test('on the days on which the clocks change it waters at the hour on the wall', () => {
  const daily = confirmed('2024-03-01T12:00', { startTimesSeconds: [6 * 3600, 20 * 3600] })
  const runsFrom = (now: string) => upcomingRunsForSite(daily, 1, 4, at(now)).map(local)
  expect(runsFrom('2024-03-30T12:00')).toEqual([
    ...['2024-03-30 20:00', '2024-03-31 06:00', '2024-03-31 20:00', '2024-04-01 06:00'],
  ])
  expect(runsFrom('2024-10-26T12:00')).toEqual([
    ...['2024-10-26 20:00', '2024-10-27 06:00', '2024-10-27 20:00', '2024-10-28 06:00'],
  ])
})

test('a start in the hour that the clocks leave out comes after those of the next one', () => {
  const nightly = confirmed('2024-03-01T12:00', { startTimesSeconds: [2.5 * 3600, 3.25 * 3600] })
  const runs = upcomingRunsForSite(nightly, 1, 3, at('2024-03-31T00:00'))
  // 02:30 doesn't exist on 31 March and turns into 03:30, behind 03:15. The earliest moment
  // therefore has to be picked, not the first start in the list.
  expect(runs.map(local)).toEqual(['2024-03-31 03:15', '2024-03-31 03:30', '2024-04-01 02:30'])
})

test('a program that the controller never took runs nothing', () => {
  expect(nextRunForSite(wateringProgram(), 1, at('2024-06-03T00:00'))).toBeNull()
  expect(upcomingRunsForSite(null, 1, 3)).toEqual([])
})
