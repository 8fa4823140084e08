/*
 * Pins down the English wording of programs on their cards. Each case builds a program from the
 * fixture, changes a few fields and compares the whole text, so a change in order, separators or
 * rounding shows up.
 */
import { expect, test } from 'vitest'
import { initI18nForTests } from '../../../i18n'
import type { TidroProgramParameters, TidroSite } from '../../../irrigation'
import { wateringProgram } from '../../../irrigation/model/programs/program.fixture'
import { programText, repeatText, startTimesText, zonesText } from './program-texts'

// The texts are looked up when a test calls them, so the language has to be loaded before the
// first one runs.
await initI18nForTests('en')

// An interval counts the days in between: 0 reads as every day, and 60 as every 61 days.
test.each<Partial<TidroProgramParameters> & { text: string }>([
  { repeatMode: 1, weekdays: '1111111', text: 'Every day' },
  { repeatMode: 1, weekdays: '1010100', text: 'Weekly Mon, Wed, Fri' },
  { repeatMode: 1, weekdays: '0000000', text: 'Weekly None' },
  { repeatMode: 2, intervalDays: 0, text: 'Every day' },
  { repeatMode: 2, intervalDays: 60, text: 'Every 61 days' },
  { repeatMode: 3, evenOdd: 1, text: 'Even days' },
  { repeatMode: 3, evenOdd: 2, text: 'Odd days' },
])('a program reads "$text"', ({ text, ...parameters }) =>
  expect(repeatText(wateringProgram({ parameters }).parameters)).toBe(text),
)

test('a card names start times and zones, but no master valve', () => {
  // 21,600 seconds is 06:00 and 73,800 is 20:30. Zone 3 has no entry among the sites, so it gets a
  // numbered name.
  const program = wateringProgram({
    startTimesSeconds: [21_600, 73_800],
    siteDurationsSeconds: { 3: 60, 1: 60 },
  })
  const sites = [{ number: 1, name: 'Roses' }] as TidroSite[]
  expect(startTimesText(program)).toBe('06:00  20:30')
  expect(startTimesText({ ...program, startTimesSeconds: [] })).toBe('No start times set')
  expect(zonesText(program, sites, false)).toBe('Roses, Zone 3')
  expect(zonesText({ ...program, siteDurationsSeconds: { 1: 60 } }, sites, true)).toBe('No zones selected')
})

test('programs that differ in anything read differently', () => {
  const parameters = { repeatMode: 2, intervalDays: 2 } as const
  // Changes one program at a time, so two unequal results can only come from the named fields or
  // the duration.
  const read = (changes: Partial<TidroProgramParameters>, seconds = 1200) =>
    programText(
      wateringProgram({ parameters: { ...parameters, ...changes }, siteDurationsSeconds: { 2: seconds } }),
      [],
      false,
    )
  expect(read({})).toBe('Every 3 days · 06:00 · Zone 2 00:20:00')
  expect(read({}, 1500)).toBe('Every 3 days · 06:00 · Zone 2 00:25:00')
  expect(read({ skipDays: '0000011', ecEnabled: true, seasonalAdjustmentEnabled: true })).toBe(
    'Every 3 days · Skip days Sat, Sun · 06:00 · Zone 2 00:20:00 · EC duration · Season adjustment',
  )
})
