/*
 * Checks the conversion from kelvin to mireds and the range of colour temperatures offered for a
 * strip.
 */
import { expect, test } from 'vitest'
import { kelvinToMireds, supportedLightCctRange } from './color-temperature'

// 1,000,000 / 2700 is 370.37, so 370; for 6500 it is 153.85, so 154.
test.each([
  [2700, 370],
  [4000, 250],
  [6500, 154],
])('%i K are %i mireds', (kelvin, mireds) => {
  expect(kelvinToMireds(kelvin)).toBe(mireds)
})

test.each([2699.9, 6501, Number.NaN, '4000', null])('%j is no colour temperature of a strip', (kelvin) => {
  expect(() => kelvinToMireds(kelvin)).toThrow('light_color_temperature_invalid')
})

// Limits round inwards: 2700.2 to 2700.9 becomes 2701 to 2700, which is empty and gives null.
test.each([
  [2000, 9000, { minimumKelvin: 2700, maximumKelvin: 6500 }],
  [3000.2, 5000.8, { minimumKelvin: 3001, maximumKelvin: 5000 }],
  [2700.2, 2700.9, null],
  [2700, Number.POSITIVE_INFINITY, null],
])('%d to %d K is offered as %o', (minimumKelvin, maximumKelvin, range) => {
  expect(supportedLightCctRange({ minimumKelvin, maximumKelvin })).toEqual(range)
})
