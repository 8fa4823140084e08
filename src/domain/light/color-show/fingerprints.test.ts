/*
 * Pins the exact text that stripRecipeFingerprint writes for a small recipe, then checks how
 * recipe defaults are folded into units. Both tests build on the shared jump unit and recipe,
 * which are spread into new objects and not changed. The second parses the text back where only
 * the presence or order of members matters.
 */
import { expect, test } from 'vitest'
import type { StripAbiUnit } from '../built-in/built-in-parameters'
import { lightStripAbiRevision } from '../revisions'
import { stripRecipeFingerprint } from './fingerprints'
import { manualStripUnit } from './recipe-builders'
import type { LightStripRecipe, StripStandardUnit } from './strip-recipe'

const jump: StripStandardUnit = {
  kind: 'standard',
  transitionMode: 'Jump',
  color: { mode: 'hueSaturation', hueDegrees: 120, saturationPercent: 100, brightnessPercent: 50 },
  holdTime: 0,
}
const recipe: LightStripRecipe = {
  schemaVersion: 1,
  abiRevision: lightStripAbiRevision,
  loopType: 'Once',
  units: [jump],
  target: {
    scope: 'segmentRanges',
    ranges: [{ startIndex: 0, segmentCount: 10, colorShowSequenceIndex: [0], frameIndex: 0 }],
  },
}

// The whole text is compared, so a change in member order fails here. Hue 120° of 360° becomes
// 21845 of 65535, and 50 % brightness becomes level 127 of 254.
test('writes a recipe in the units of the strip', () => {
  expect(stripRecipeFingerprint(recipe)).toBe(
    '{"abiRevision":"qel-strip-builtin-9a732a0.1","loopType":"Once","units":[{"kind":"standard",' +
      '"transitionMode":"Jump","color":{"source":1,"hue":21845,"saturation":254,"brightness":127},' +
      '"options":{"easing":0,"colorPath":0},"holdTime":0}],"target":{"scope":"segmentRanges","ranges":' +
      '[{"startIndex":0,"segmentCount":10,"frameIndex":0,"colorShowSequenceIndex":[0]}]}}',
  )
})

test('folds the defaults into the units and leaves out what a unit has no use for', () => {
  const linear: StripStandardUnit = { ...jump, transitionMode: 'Linear', options: { colorPath: 1 } }
  const music = { ...manualStripUnit('music-0'), inputSource: 'device' } as StripAbiUnit
  const text = stripRecipeFingerprint({
    ...recipe,
    units: [linear, jump, { kind: 'builtIn', parameters: music }],
    target: { scope: 'wholeEndpoint', ranges: [] },
    defaults: { transitionTime: 5, holdTime: 6, options: { easing: 3, colorMode: 'xy' } },
  })
  const { units, target } = JSON.parse(text)
  // Easing 3 and transitionTime 5 come from the defaults, while colorPath 1 and holdTime 0 are the
  // unit's own. Zero counts as a set value, so the default hold of 6 doesn't replace it.
  expect(text).toContain('"options":{"easing":3,"colorPath":1},"transitionTime":5,"holdTime":0}')
  // A jump gets no transition time even though the defaults offer 5.
  expect(units[1]).not.toHaveProperty('transitionTime')
  // Sensitivity comes last because inputSource isn't copied and the undefined role vanishes from
  // the JSON.
  expect(Object.keys(units[2]).slice(-3)).toEqual(['paletteId', 'colors', 'sensitivity'])
  expect(target).toEqual({ scope: 'wholeEndpoint' })
})
