/*
 * Checks the arithmetic of the chip grid, the way of a colour from the recipe to the picker and
 * back, and the order in which new colours are offered.
 */
import { expect, test } from 'vitest'
import {
  chipColumns,
  colorFromHsv,
  colorFromRgb,
  colorSchemes,
  dropIndex,
  hsvOfColor,
  nextColor,
  schemeColors,
} from './color-sequence'

test.each([
  { drag: { x: 130, y: 70 }, count: 8, to: 7 },
  { drag: { x: 130, y: 70 }, count: 4, to: 3 },
  { drag: { x: 29, y: 33 }, count: 8, to: 0 },
  { drag: { x: -90, y: -70 }, count: 8, to: 0 },
])('a chip dragged by $drag among $count lands at $to', ({ drag, count, to }) => {
  // 130 / 60 rounds to 2 steps and 70 / 68 to 1 row of 5, which makes 7; among four chips that is
  // cut to 3. 29 and 33 both round to 0.
  expect(dropIndex(0, drag, { columns: 5, count })).toBe(to)
})

test('as many chips stand in a row as find room', () => {
  // At 349, (349 + 10) / 60 is just under 6, so five fit; one more makes six.
  expect([0, 49, 110, 290, 349, 350].map(chipColumns)).toEqual([1, 1, 2, 5, 5, 6])
})

test('a colour goes to the strip and back unharmed; one of another source opens as white', () => {
  const color = { source: 'hsb', value1: 43690, value2: 190, brightness: 201 } as const
  expect(colorFromHsv(hsvOfColor(color))).toEqual(color)
  expect(hsvOfColor({ source: 'cct', value1: 250, value2: 0, brightness: 100 })).toEqual({
    hue: 0,
    saturation: 0,
    value: 1,
  })
})

test('new colours follow the presets, and start again after the fifth', () => {
  // 5 % 5 is 0, the first preset.
  expect(nextColor(5)).toEqual(colorFromRgb({ red: 223, green: 96, blue: 75 }))
  expect(nextColor(1)).toEqual(colorFromRgb({ red: 229, green: 163, blue: 79 }))
  expect(schemeColors(colorSchemes[1])[1]).toEqual({
    source: 'hsb',
    value1: 5461,
    value2: 220,
    brightness: 254,
  })
})
