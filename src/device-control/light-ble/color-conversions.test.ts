/*
 * Pins down the rounding and limits of the colour conversions, from 8-bit channels to hue and
 * saturation and back, and to 16-bit channels. The expected numbers are worked out by hand in the
 * tables, so a changed scale or rounding shows up here.
 */
import { expect, test } from 'vitest'
import type { RecipeColor } from '../../light-protocol'
import {
  recipeColorToRgbw8,
  rgb8ToWholeHsb,
  rgbw8ToRecipeColor,
  toDeviceSemanticColor16,
  toRgbw8,
} from './color-conversions'

const rgb = (red: number, green: number, blue: number) => ({ red, green, blue })

// For 255, 128, 0 the hue is 30.12 degrees: 21.25 on the scale to 254, so 21, and 5483 on the
// scale to 65535.
test.each([
  { color: rgb(255, 128, 0), whole: [21, 254], recipe: [5483, 254, 254] },
  { color: rgb(0, 0, 255), whole: [169, 254], recipe: [43690, 254, 254] },
  { color: rgb(10, 20, 30), whole: [148, 169], recipe: [38229, 169, 30] },
  { color: rgb(255, 255, 255), whole: [0, 0], recipe: [0, 0, 254] },
  { color: rgb(0, 0, 0), whole: [0, 0], recipe: [0, 0, 0] },
])('$color has hue and saturation $whole, in recipes $recipe', ({ color, whole, recipe }) => {
  const { hue, saturation } = rgb8ToWholeHsb(color)
  expect([hue, saturation]).toEqual(whole)
  const { source, value1, value2, brightness } = rgbw8ToRecipeColor(color)
  expect([source, value1, value2, brightness]).toEqual(['hsb', ...recipe])
})

// 5461 lies just under 30 degrees, so green comes to 127.49 and rounds down to 127.
test.each([
  [0, rgb(255, 0, 0)],
  [5461, rgb(255, 127, 0)],
  [10923, rgb(255, 255, 0)],
  [21845, rgb(0, 255, 0)],
  [32768, rgb(0, 255, 255)],
  [43690, rgb(0, 0, 255)],
  [49151, rgb(127, 0, 255)],
  [62000, rgb(255, 0, 83)],
])('the recipe hue %i looks like %o', (value1, color) => {
  const recipeColor: RecipeColor = { source: 'hsb', value1, value2: 254, brightness: 254 }
  expect(recipeColorToRgbw8(recipeColor)).toEqual({ ...color, white: 0 })
  // The same numbers under another source are ignored and give white.
  expect(recipeColorToRgbw8({ ...recipeColor, source: 'cct' })).toEqual({ ...rgb(255, 255, 255), white: 0 })
})

test('channels may be missing, but not out of range', () => {
  // 254.6 rounds to 255, and 255 times 257 is 65535.
  expect(toDeviceSemanticColor16({ red: 254.6, warmWhite: 1 })).toMatchObject({
    red: 65535,
    green: 0,
    warmWhite: 257,
  })
  // 255.1 would round to 255, but the range is checked before rounding.
  for (const red of [255.1, -1, Number.NaN]) {
    expect(() => toDeviceSemanticColor16({ red })).toThrow(RangeError('light_color_channel_out_of_range'))
  }
  expect(toRgbw8({ red: 1, green: 2, blue: 3, yellow: 4 })).toEqual({ ...rgb(1, 2, 3), white: 0 })
})
