/*
 * Checks how a free colour is found, both for palettes that keep brightness and for controllers
 * that don't. The first test feeds each answer back into the palette, so it walks through the
 * candidates in their order.
 */
import { expect, test } from 'vitest'
import { lampColorFromRgb } from '../../../state/lamps'
import { hsvToRgb, LIGHT_COLOR_PRESETS, rgbToHsv } from '../colors'
import { asFullColor, nextControllerColor, nextUniqueEffectColor } from './effect-colors'

test('a palette grows by the wheel’s colour, then by the presets, then around the wheel', () => {
  const red = { hue: 0, saturation: 1, value: 1 }
  const presets = LIGHT_COLOR_PRESETS.map(({ color }) => lampColorFromRgb(color))
  // Seven more rounds bring the palette to eight colours, enough to use up the presets and reach
  // the turns around the wheel.
  const palette = [nextUniqueEffectColor([], red)]
  for (let count = 1; count < 8; count++) {
    // Spaces and small letters check that taken colours are compared trimmed and in capitals.
    palette.push(
      nextUniqueEffectColor(
        palette.map((color) => ({ hex: ` ${color?.hex.toLowerCase()} ` })),
        red,
      ),
    )
  }
  expect(palette.map((color) => color?.hex)).toEqual([
    '#FF0000',
    ...presets.map(({ hex }) => hex),
    '#00FF4A',
    '#9500FF',
  ])
})

test('a dark colour is no news to a palette that has its bright one', () => {
  const coral = LIGHT_COLOR_PRESETS[0].color
  const palette = [asFullColor({ hue: 0, saturation: 1 }), asFullColor(rgbToHsv(coral))]
  const next = nextControllerColor(palette, { hue: 0, saturation: 1, value: 0.2 })
  expect(next && hsvToRgb(next)).toEqual(LIGHT_COLOR_PRESETS[1].color)
})
