/*
 * Takes configurations through the validator and the conversion into a Music effect, and compares
 * the outcome with worked numbers. Refused input is the default configuration with one change, so
 * a refusal can be traced to that change. The same value must both fail the check and make the
 * conversion throw, which ties the two together. The defaults are also written to, to show that
 * callers get copies.
 */
import { expect, test } from 'vitest'
import { validateStripAbiUnit } from './built-in-parameters'
import {
  defaultStripMusicConfig,
  musicBuiltIn,
  type StripMusicConfig,
  stripMusicDefaultColors,
  validateStripMusicConfig,
} from './music-config'

test('the default configuration becomes a valid Music effect', () => {
  const effect = musicBuiltIn(defaultStripMusicConfig())
  expect(effect).toMatchObject({ effect: 'Music', variant: 0, speed: 50, intensity: 85, sensitivity: 70 })
  const hues = effect.colors.map((color) => color.mode === 'hueSaturation' && color.hueDegrees)
  // The second colour has a green of 128, so its hue is 60 * 128 / 255, about 30.12. The last has
  // a red of 160 beside a full blue: 240 + 60 * 160 / 255, about 277.65.
  expect(hues).toEqual([0, expect.closeTo(30.12), 60, 120, 180, 240, expect.closeTo(277.65)])
  expect(validateStripAbiUnit(effect)).toBeNull()
})

test('colours keep their fractions', () => {
  const config: StripMusicConfig = {
    ...defaultStripMusicConfig(),
    effect: 'spectrum',
    colors: [
      [128, 0, 0],
      [0, 0, 0],
      [255, 0, 128],
    ],
  }
  const effect = musicBuiltIn(config)
  expect(effect.variant).toBe(2)
  // Brightness is the largest component as a share of 255, so 128 gives about 50.2 percent without
  // rounding. Black has no hue of its own and comes out with zeros throughout.
  expect(effect.colors).toEqual([
    { mode: 'hueSaturation', hueDegrees: 0, saturationPercent: 100, brightnessPercent: 12_800 / 255 },
    { mode: 'hueSaturation', hueDegrees: 0, saturationPercent: 0, brightnessPercent: 0 },
    {
      mode: 'hueSaturation',
      hueDegrees: expect.closeTo(329.88),
      saturationPercent: 100,
      brightnessPercent: 100,
    },
  ])
})

// Most rows replace a member of the default configuration, while the last adds one, which the
// exact key check must refuse.
test.each([
  ['a phone as the source', { inputSource: 'phone' }],
  ['a direction that music does not take', { direction: 'ping-pong' }],
  ['an unknown style', { effect: 'jazz' }],
  ['no colours', { colors: [] }],
  ['nine colours', { colors: Array(9).fill([0, 0, 0]) }],
  ['four components', { colors: [[0, 0, 0, 0]] }],
  ['a component of 256', { colors: [[256, 0, 0]] }],
  ['a seventh member', { speed: 50 }],
])('refuses %s', (_, change) => {
  const config = { ...defaultStripMusicConfig(), ...change }
  expect(validateStripMusicConfig(config)).toBe(false)
  expect(() => musicBuiltIn(config as StripMusicConfig)).toThrow('music_configuration_invalid')
})

test('the shared default colours stay as they are', () => {
  // The cast drops the tuple type so that the test can write into an inner colour. A copy of the
  // outer list alone would still hand out the shared, frozen colours.
  const [first] = defaultStripMusicConfig().colors as unknown as number[][]
  first?.fill(9)
  expect(defaultStripMusicConfig().colors).toEqual(stripMusicDefaultColors)
  expect(stripMusicDefaultColors[0]).toEqual([255, 0, 0])
})
