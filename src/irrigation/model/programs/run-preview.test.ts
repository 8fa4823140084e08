/*
 * Checks which runs the preview plans for a program, which of them conflict, and what is left of
 * them for one site or for a rotation under way. The tests build a program with wateringProgram,
 * spread the shared surroundings and override what matters to the case. Mostly timesOf then turns
 * the resulting sections into short strings of site, day and time, with a mark for a conflict.
 * Times are written as local time, so the time zone has to be set before any of them is parsed.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { TidroRuntimeSnapshot } from '../runtime'
import { createDefaultSettingsSnapshot } from '../settings'
import { wateringProgram } from './program.fixture'
import { buildProgramSyncPreview, buildSiteSchedule, comingRunsOfSite, restOfRotation } from './run-preview'

// Has to come before midnight is worked out below, because a time without an offset is read in the
// zone that holds at that moment.
vi.stubEnv('TZ', 'Europe/Berlin')

const hour = 3600
const at = (localTime: string) => new Date(localTime).getTime()
/**
 * A Monday. With this as now, a start at 0:00 on the same day is already left out, as only starts
 * after now count.
 */
const midnight = at('2024-06-03T00:00')

/**
 * Without settings nothing is adjusted by season, and a fixed now keeps the real clock out of the
 * results.
 */
const surroundings = {
  ...{ settings: null, runtime: null, site1IsMaster: false },
  ...{ usesRotationProgram: false, now: midnight },
}

/** Site, local time and whether it conflicts. */
const timesOf = (sections: ReturnType<typeof buildSiteSchedule>) =>
  sections.flatMap(({ items }) =>
    items.map(
      (run) =>
        `${run.siteNumber} ${new Date(run.startsAt).toLocaleString('sv').slice(8, 16)}${run.conflict ? ' !' : ''}`,
    ),
  )

test('a run day whose starts have passed still counts', () => {
  const now = at('2024-06-03T20:00')
  const preview = buildProgramSyncPreview({ ...surroundings, program: wateringProgram(), now })
  // Today's 6:00 is over at 20:00, yet today uses up one of the 30 run days, which leaves 29.
  expect(preview.sections).toHaveLength(29)
  expect(preview.sections[0]).toMatchObject({ dateKey: '2024-06-04', totalDurationSeconds: 600 })
  expect(preview).toMatchObject({ hasRuns: true, hasConflict: false })
})

test('a program without run days, sites or room for days has no runs', () => {
  const preview = (changes: Parameters<typeof wateringProgram>[0], dateLimit = 30) =>
    buildProgramSyncPreview({ ...surroundings, program: wateringProgram(changes), dateLimit })
  expect(preview({ parameters: { weekdays: '0000000' } })).toEqual({
    sections: [],
    hasConflict: false,
    hasRuns: false,
  })
  // The limit is checked before a day is added, so 0 gives no day at all.
  expect(preview({}, 0).sections).toEqual([])
  // The dates show all the same.
  expect(preview({ siteDurationsSeconds: {} }, 2)).toMatchObject({
    sections: [{ items: [] }, { items: [] }],
    hasRuns: false,
  })
})

test('the interval of an unconfirmed program starts today', () => {
  // An interval of 60 days means 60 dry days between two run days, so the program waters every
  // 61st day: 3 June, 3 August, 3 October.
  const program = wateringProgram({ parameters: { repeatMode: 2, intervalDays: 60 } })
  const { sections } = buildProgramSyncPreview({ ...surroundings, program })
  expect(sections.map((section) => section.dateKey).slice(0, 3)).toEqual([
    '2024-06-03',
    '2024-08-03',
    '2024-10-03',
  ])
  // The search ends 365 days ahead, long before 30 run days are found: the offsets are 0, 61, 122,
  // 183, 244 and 305, and 366 is too far.
  expect(sections).toHaveLength(6)
})

test('in rotation the sites take turns, and a late rotation spoils the next start', () => {
  const program = wateringProgram({
    startTimesSeconds: [6 * hour, 8 * hour, 11 * hour],
    siteDurationsSeconds: { 2: 2 * hour, 1: hour },
  })
  const rotation = { ...surroundings, usesRotationProgram: true, dateLimit: 1 }
  const preview = buildProgramSyncPreview({ ...rotation, program })
  // The first rotation lasts from 6:00 to 9:00, so the start at 8:00 is late and both its runs are
  // marked. That one ends at 11:00 sharp, which doesn't hold up the start at 11:00.
  expect(timesOf(preview.sections)).toEqual([
    '1 03 06:00',
    '2 03 07:00',
    '1 03 08:00 !',
    '2 03 09:00 !',
    '1 03 11:00',
    '2 03 12:00',
  ])
  expect(preview.hasConflict).toBe(true)
  // Runs that conflict count too: three starts of three hours each.
  expect(preview.sections[0]?.totalDurationSeconds).toBe(9 * hour)
})

test('together each site only gets in its own way, also past midnight', () => {
  const program = wateringProgram({
    startTimesSeconds: [0, 23 * hour],
    siteDurationsSeconds: { 1: hour, 2: 2 * hour, 3: hour },
  })
  const { sections } = buildProgramSyncPreview({
    ...surroundings,
    program,
    dateLimit: 2,
    site1IsMaster: true,
  })
  // Site 1 is missing as the master. Site 2 waters from 23:00 to 1:00 and so conflicts at 0:00,
  // while site 3 ends exactly at 0:00 and doesn't.
  expect(timesOf(sections)).toEqual([
    '2 03 23:00',
    '3 03 23:00',
    '2 04 00:00 !',
    '3 04 00:00',
    '2 04 23:00',
    '3 04 23:00',
  ])
})

// In Cairo the clocks change at midnight, on 26 April.
test.each([
  { zone: 'Europe/Berlin', now: '2024-03-30T12:00' },
  { zone: 'Africa/Cairo', now: '2024-04-25T12:00' },
])('a day that a change of the clocks makes shorter brings no conflict: $zone', ({ zone, now }) => {
  vi.stubEnv('TZ', zone)
  // Runs even when the test fails; otherwise the later tests would read their local times in the
  // wrong zone.
  onTestFinished(() => void vi.stubEnv('TZ', 'Europe/Berlin'))
  // In rotation the two half hours fill the time from 23:00 to midnight exactly, so a next start
  // that moved any closer would conflict.
  const program = wateringProgram({
    startTimesSeconds: [0, 23 * hour],
    siteDurationsSeconds: { 1: 1800, 2: 1800 },
  })
  // Parsed only now, after the zone of this case has been set.
  const across = { ...surroundings, program, now: at(now) }
  for (const usesRotationProgram of [false, true]) {
    expect(buildProgramSyncPreview({ ...across, usesRotationProgram }).hasConflict).toBe(false)
  }
})

// The change is cut off towards zero before it is added: 10 % of 55 s is 5.5 s, so 5 s are taken
// away and 50 s remain. Rounding down would leave 49 s.
test.each([
  { percent: -99, duration: 100, adjusted: 1 },
  { percent: 100, duration: 100, adjusted: 200 },
  { percent: 10, duration: 100, adjusted: 110 },
  { percent: -10, duration: 55, adjusted: 50 },
])('$duration s at $percent % become $adjusted s', ({ percent, duration, adjusted }) => {
  const settings = { ...createDefaultSettingsSnapshot(1), seasonAdjustmentAll: percent }
  // The fixture has the adjustment switched off, and then the percentage would be ignored.
  const program = wateringProgram({
    siteDurationsSeconds: { 1: duration },
    parameters: { seasonalAdjustmentEnabled: true },
  })
  const { sections } = buildProgramSyncPreview({ ...surroundings, program, settings })
  expect(sections[0]?.items[0]).toMatchObject({ durationSeconds: adjusted, adjustmentPercent: percent })
})

test('adjusts by the month of the start, where the program wants it', () => {
  const settings = createDefaultSettingsSnapshot(1)
  settings.seasonAdjustmentMode = 1
  // Months count from 0, so this is March.
  settings.seasonAdjustmentMonths[2] = -20
  const durations = (seasonalAdjustmentEnabled: boolean) =>
    buildProgramSyncPreview({
      ...surroundings,
      program: wateringProgram({ parameters: { seasonalAdjustmentEnabled } }),
      settings,
      now: at('2024-02-29T00:00'),
      dateLimit: 2,
    }).sections.map((section) => section.totalDurationSeconds)
  // The two days are 29 February and 1 March. Only the second falls in March: 600 s less 20 % are
  // 480 s.
  expect(durations(true)).toEqual([600, 480])
  expect(durations(false)).toEqual([600, 600])
})

test("a site's schedule is its share of what the controller runs", () => {
  const program = wateringProgram({ siteDurationsSeconds: { 1: hour, 2: 600 }, lastDownloadedAt: midnight })
  const schedule = (siteNumber: number, downloaded: typeof program | null = program) =>
    buildSiteSchedule({
      ...surroundings,
      program: downloaded,
      siteNumber,
      usesRotationProgram: true,
      dateLimit: 1,
    })
  expect(schedule(2)).toMatchObject([{ dateKey: '2024-06-03', totalDurationSeconds: 600 }])
  // Site 1 waters first, from 6:00 to 7:00. The whole rotation is planned before the other sites
  // are filtered out, or site 2 would seem to start at 6:00.
  expect(timesOf(schedule(2))).toEqual(['2 03 07:00'])
  expect(schedule(3)).toEqual([])
  // The fixture's program has never been downloaded, so the controller doesn't run it.
  expect(schedule(1, wateringProgram())).toEqual([])
  expect(schedule(1, null)).toEqual([])
})

test('a site waters in its own turn, also in a rotation that is under way', () => {
  const program = wateringProgram({
    lastDownloadedAt: at('2024-06-01T12:00'),
    startTimesSeconds: [22 * hour],
    siteDurationsSeconds: { 1: 2 * hour, 2: 2 * hour, 3: 600 },
  })
  const options = { ...surroundings, usesRotationProgram: true, dateLimit: 2, program, siteNumber: 3 }
  const now = at('2024-06-03T23:00')
  const coming = comingRunsOfSite({ ...options, now })
  // The rotation of 22:00 had begun before now, and site 3 has its turn four hours later. It is
  // found only because the search looks back up to four days.
  expect(timesOf(coming).slice(0, 2)).toEqual(['3 04 02:00', '3 05 02:00'])
  expect(coming.map(({ dateKey }) => dateKey).slice(0, 2)).toEqual(['2024-06-04', '2024-06-05'])
  // Before it was taken nothing had begun.
  const taken = { ...program, lastDownloadedAt: now }
  // The search can't look back past the download at 23:00, so the start at 22:00 doesn't count and
  // the next one is on 4 June.
  expect(timesOf(comingRunsOfSite({ ...options, program: taken, now }))[0]).toBe('3 05 02:00')
})

// At 21:59 the start is still 60 s away, more than the 30 s allowed for the clock. At 2:05 the
// last site is watering, and the pause until 6:00 ends the list.
test.each([
  { now: '2024-06-03T21:59', rest: [] },
  { now: '2024-06-03T22:30', rest: ['2 04 00:00', '3 04 02:00'] },
  { now: '2024-06-04T00:10', rest: ['3 04 02:00'] },
  { now: '2024-06-04T02:05', rest: [] },
])('a rotation under way at $now goes on with $rest', ({ now, rest }) => {
  const program = wateringProgram({
    lastDownloadedAt: at('2024-06-01T12:00'),
    startTimesSeconds: [6 * hour, 22 * hour],
    siteDurationsSeconds: { 1: 2 * hour, 2: 2 * hour, 3: 600 },
  })
  const options = { ...surroundings, program }
  const items = restOfRotation(at(now), { ...options, usesRotationProgram: true })
  // timesOf reads nothing but the items, so the date and the total are only there for the type.
  expect(timesOf([{ dateKey: '', totalDurationSeconds: 0, items }])).toEqual(rest)
  // Without rotation no site waits for another, so nothing follows.
  expect(restOfRotation(at(now), options)).toEqual([])
})

// Longer runs make 06:25 come too early, and by 06:50 the site is free again.
test.each([
  { now: '2024-06-03T05:00', next: ['1 03 06:00', '1 03 06:50', '1 04 06:00'] },
  { now: '2024-06-03T06:10', next: ['1 03 06:50', '1 04 06:00', '1 04 06:50'] },
  { now: '2024-06-03T05:55', byHand: 600, next: ['1 03 06:25', '1 04 06:00', '1 04 06:50'] },
  { now: '2024-06-03T05:55', byHand: 300, next: ['1 03 06:00', '1 03 06:50', '1 04 06:00'] },
])('a start that comes while the site still waters is passed over: at $now', ({ now, byHand = 0, next }) => {
  // With 60 % more, site 1 waters for 32 minutes and site 2 for 16. Site 1 is therefore busy from
  // 6:00 to 6:32, which rules out 6:25 but not 6:50.
  const program = wateringProgram({
    lastDownloadedAt: at('2024-06-01T12:00'),
    startTimesSeconds: [6 * hour, 6 * hour + 1500, 6 * hour + 3000],
    siteDurationsSeconds: { 1: 1200, 2: 600 },
    parameters: { seasonalAdjustmentEnabled: true },
  })
  const settings = { ...createDefaultSettingsSnapshot(4), seasonAdjustmentAll: 60 }
  const options = { ...surroundings, program, settings, now: at(now) }
  // The first entry belongs to site 1. From 5:55 on, 600 s last until 6:05 and block the start at
  // 6:00; 300 s end right at 6:00 and, with 30 s of tolerance, don't.
  const runtime = { remainingSeconds: [byHand], capturedAt: at(now) } as TidroRuntimeSnapshot
  expect(timesOf(comingRunsOfSite({ ...options, runtime, siteNumber: 1 })).slice(0, 3)).toEqual(next)
  // Site 2 is done at 6:16, so the same start suits it.
  expect(timesOf(comingRunsOfSite({ ...options, siteNumber: 2 }))).toContain('2 03 06:25')
  // In rotation the whole start has to wait for the last site.
  const rotation = comingRunsOfSite({ ...options, siteNumber: 2, usesRotationProgram: true })
  // That would be its turn after site 1 if the start at 6:25 went ahead, but the first rotation
  // lasts until 6:48.
  expect(timesOf(rotation)).not.toContain('2 03 06:57')
})

test('of intervals that nobody knows the beginning of nothing is said', () => {
  // Null means that the first day is unknown; leaving the field out would count from the download
  // instead. The download is set so that the empty result can't come from a program that was never
  // taken.
  const program = wateringProgram({
    lastDownloadedAt: midnight,
    intervalsFrom: null,
    parameters: { repeatMode: 2, intervalDays: 2 },
  })
  expect(comingRunsOfSite({ ...surroundings, program, siteNumber: 1 })).toEqual([])
})
