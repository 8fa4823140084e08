/*
 * Checks the editing steps for programs and the final check before a download. A step returns
 * either a changed program or a problem code as text, so many tests first look at the type of the
 * result and then compare just the edited field.
 */
import { expect, test } from 'vitest'
import type { TidroProgram } from './program'
import { wateringProgram } from './program.fixture'
import {
  addProgramStart,
  removeProgramStart,
  replaceProgramStart,
  setProgramSiteDuration,
  toggleWeekday,
  validateProgramForDownload,
} from './program-editing'

/**
 * Every ten minutes from 00:00 to 04:50, which fills the list to its limit.
 */
const thirtyStarts = Array.from({ length: 30 }, (_, index) => index * 600)

// The order of the checks shows where two problems meet: with a full list, -1 is still an invalid
// start, while 600, which is in the list already, is one too many. The start at 80,000 shows that
// sorting goes by number, since as text it would come before 9,000.
test.each([
  { starts: [], add: 0, result: [0] },
  { starts: [300, 900], add: 600, result: [300, 600, 900] },
  { starts: [9_000, 1_000], add: 80_000, result: [1_000, 9_000, 80_000] },
  { starts: [], add: 86_400, result: 'invalid_start' },
  { starts: [], add: 3600.5, result: 'invalid_start' },
  { starts: thirtyStarts, add: -1, result: 'invalid_start' },
  { starts: thirtyStarts, add: 600, result: 'too_many_starts' },
  { starts: [600], add: 600, result: 'duplicate_start' },
])('a start at $add gives $result', ({ starts, add, result }) => {
  const program = wateringProgram({ startTimesSeconds: starts })
  const edited = addProgramStart(program, add)
  expect(typeof edited === 'string' ? edited : edited.startTimesSeconds).toEqual(result)
  // The program passed in must stay as it was.
  expect(program.startTimesSeconds).toEqual(starts)
})

// Moving a start to its own time is no duplicate, because the old one is taken out first.
test.each([
  { to: 900, result: [300, 900] },
  { to: 600, result: [300, 600] },
  { to: 300, result: 'duplicate_start' },
])('the start at 600 moves to $to', ({ to, result }) => {
  const edited = replaceProgramStart(wateringProgram({ startTimesSeconds: [300, 600] }), 600, to)
  expect(typeof edited === 'string' ? edited : edited.startTimesSeconds).toEqual(result)
})

test('the last start stays', () => {
  const program = wateringProgram({ startTimesSeconds: [300, 600] })
  expect(removeProgramStart(program, 300)).toEqual({ ...program, startTimesSeconds: [600] })
  expect(removeProgramStart(program, 1)).toEqual(program)
  // The count is checked before the search, so even a start that isn't there gives the code.
  expect(removeProgramStart(wateringProgram({ startTimesSeconds: [300] }), 1)).toBe('last_start')
})

// Null takes a site out, and does nothing for a site that isn't in the program. Zero is no way to
// remove one: durations run from 1 to 35,999.
test.each<{
  durations: Record<number, number>
  site: number
  seconds: number | null
  result: Record<number, number> | string
}>([
  { durations: { 1: 60 }, site: 3, seconds: 35_999, result: { 1: 60, 3: 35_999 } },
  { durations: { 1: 60, 3: 60 }, site: 1, seconds: null, result: { 3: 60 } },
  { durations: { 1: 60 }, site: 3, seconds: null, result: { 1: 60 } },
  { durations: { 1: 60 }, site: 1, seconds: null, result: 'last_site' },
  { durations: { 1: 60 }, site: 3, seconds: 0, result: 'invalid_duration' },
  { durations: { 1: 60 }, site: 3, seconds: 36_000, result: 'invalid_duration' },
])('site $site with $seconds s gives $result', ({ durations, site, seconds, result }) => {
  const edited = setProgramSiteDuration(wateringProgram({ siteDurationsSeconds: durations }), site, seconds)
  expect(typeof edited === 'string' ? edited : edited.siteDurationsSeconds).toEqual(result)
})

test('switches one weekday', () => {
  expect(toggleWeekday('1010100', 6)).toBe('1010101')
  expect(toggleWeekday('1010100', 0)).toBe('0010100')
  // A mask too short, a digit other than 0 and 1, and days beyond either end.
  for (const [weekdays, day] of [
    ['101010', 0],
    ['1010102', 0],
    ['1010100', 7],
    ['1010100', -1],
  ] as const) {
    expect(() => toggleWeekday(weekdays, day)).toThrow('invalid_weekday_mask')
  }
})

// Starts are checked before sites and their number before their values. So 31 starts with a -1
// among them are too many, and a start at 86,400 is reported before the missing sites.
test.each<{ changes: Partial<Omit<TidroProgram, 'parameters'>>; problem: string | null }>([
  { changes: {}, problem: null },
  { changes: { startTimesSeconds: [] }, problem: 'last_start' },
  { changes: { startTimesSeconds: [...thirtyStarts, -1] }, problem: 'too_many_starts' },
  { changes: { startTimesSeconds: [600, 86_400], siteDurationsSeconds: {} }, problem: 'invalid_start' },
  { changes: { siteDurationsSeconds: {} }, problem: 'last_site' },
  { changes: { siteDurationsSeconds: { 1: 60, 2: 0 } }, problem: 'invalid_duration' },
])('with $changes the controller may not get it: $problem', ({ changes, problem }) => {
  expect(validateProgramForDownload(wateringProgram(changes))).toBe(problem)
})

test('a master valve counts for nothing', () => {
  const withSites = (siteDurationsSeconds: Record<number, number>) =>
    wateringProgram({ siteDurationsSeconds })
  // Site 1 is left out as the master, so nothing remains to be watered. Below, its duration of 0
  // is not even looked at.
  expect(validateProgramForDownload(withSites({ 1: 60 }), true)).toBe('last_site')
  expect(validateProgramForDownload(withSites({ 1: 0, 2: 60 }), true)).toBeNull()
})
