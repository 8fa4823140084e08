import { expect, test } from 'vitest'
import { lightHueToLevel, lightKelvinToMireds, lightPercentToLevel } from './level-units'

test('values fall on the nearest level, and nothing is clamped', () => {
  expect([1, 50, 100, 120].map(lightPercentToLevel)).toEqual([3, 127, 254, 305])
  expect([180, 360].map(lightHueToLevel)).toEqual([127, 254])
  expect([2700, 6500].map(lightKelvinToMireds)).toEqual([370, 154])
})
