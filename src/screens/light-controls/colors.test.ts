/*
 * Checks by numbers how a wanted colour becomes a brightness for a light that takes only a tone,
 * and which RGB colour a tone is read back as.
 */
import { expect, test } from 'vitest'
import { brightnessOfNumbers, LIGHT_COLOR_PRESETS, rgbOfTone, rgbToHsv } from './colors'

const red = (value: number) => ({ red: value, green: 0, blue: 0 })

test.each([
  { what: 'another tone', wanted: { red: 0, green: 255, blue: 9 }, shown: red(255), percent: 80 },
  { what: 'half as much', wanted: red(128), shown: red(255), percent: 40 },
  { what: 'twice as much', wanted: red(255), shown: red(128), percent: 100 },
  { what: 'hardly anything', wanted: red(1), shown: red(255), percent: 1 },
  { what: 'nothing', wanted: red(0), shown: red(255), percent: 0 },
  { what: 'something after nothing', wanted: red(255), shown: red(0), percent: 80 },
  { what: 'half as much as white', wanted: red(128), shown: null, percent: 40 },
])('of a light at 80 %, $what leaves $percent %', ({ wanted, shown, percent }) => {
  // Red 128 after 255 gives 80 × 128 / 255, about 40; the other way round gives 159, which is cut
  // to 100.
  expect(brightnessOfNumbers(wanted, shown, 80)).toBe(percent)
})

test.each(LIGHT_COLOR_PRESETS)('$id is known by its tone', ({ color }) => {
  expect(rgbOfTone(rgbToHsv(color))).toEqual(color)
})

test('any other tone is as bright as can be', () => {
  // Red 9 matches no preset, so its tone comes back at full value.
  expect(rgbOfTone(rgbToHsv(red(9)))).toEqual(red(255))
})
