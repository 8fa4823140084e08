/*
 * Checks the unit conversions in both directions: first some known values with their rounding,
 * then every level from 1 to the highest, turned into its unit and back without loss.
 */
import { expect, test } from 'vitest'
import {
  lightCodeToHue,
  lightHueToCode,
  lightHueToLevel,
  lightKelvinToMireds,
  lightLevelToHue,
  lightLevelToPercent,
  lightLevelToShare,
  lightMiredsToKelvin,
  lightPercentToLevel,
  lightShareToLevel,
} from './level-units'

test('values fall on the nearest level, and nothing is clamped', () => {
  // 1 percent is 2.54 levels and rounds to 3. 120 percent gives 305, above the highest level of
  // 254, so callers have to keep the range themselves.
  expect([1, 50, 100, 120].map(lightPercentToLevel)).toEqual([3, 127, 254, 305])
  expect([0.01, 0.5, 1].map(lightShareToLevel)).toEqual([3, 127, 254])
  expect([180, 360].map(lightHueToLevel)).toEqual([127, 254])
  expect([180, 360].map(lightHueToCode)).toEqual([32_768, 65_535])
  expect([2700, 6500].map(lightKelvinToMireds)).toEqual([370, 154])
})

test.each([
  { unit: 'percent', back: lightLevelToPercent, there: lightPercentToLevel, highest: 254, most: 100 },
  { unit: 'shares', back: lightLevelToShare, there: lightShareToLevel, highest: 254, most: 1 },
  { unit: 'degrees', back: lightLevelToHue, there: lightHueToLevel, highest: 254, most: 360 },
  { unit: 'fine degrees', back: lightCodeToHue, there: lightHueToCode, highest: 65_535, most: 360 },
  { unit: 'kelvin', back: lightMiredsToKelvin, there: lightKelvinToMireds, highest: 1000, most: 1000 },
])('what a light tells survives the way to $unit and back', ({ back, there, highest, most }) => {
  // The top of the scale must be met exactly, not just nearly.
  expect(back(highest)).toBe(most)
  const told = Array.from({ length: highest }, (_, index) => index + 1)
  expect(told.map(back).map(there)).toEqual(told)
})
