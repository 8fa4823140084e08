/*
 * Checks the two preset catalogs against each other and against the validator for units. The
 * reference must be playable in full, the app's catalog must keep its order and differ only in
 * known ways for the keys listed, and lookups must fail for a key or revision that doesn't fit.
 */
import { expect, test } from 'vitest'
import { validateStripAbiUnit } from '../built-in/built-in-parameters'
import {
  lightStripPresetCatalogRevision as appRevision,
  lightStripPaletteDraftRevision,
  lightStripReferenceRevision as referenceRevision,
} from '../revisions'
import {
  lightStripMusicPresetKeys,
  lightStripPresetCatalog,
  lightStripReferenceCatalog,
  presetDefinition,
  presetParametersForRevision,
} from './preset-catalog'

test('the app offers the presets of the reference in the same order, then its music presets', () => {
  // A map keeps the order of insertion, so comparing the key lists compares the order on offer
  // too.
  const referenceKeys = [...lightStripReferenceCatalog.keys()]
  expect(referenceKeys).toHaveLength(32)
  expect([...lightStripPresetCatalog.keys()]).toEqual([...referenceKeys, ...lightStripMusicPresetKeys])
})

test('every reference preset can be played as a unit of a recipe', () => {
  for (const {
    effect,
    variant,
    speed,
    intensity,
    directions,
    colors,
  } of lightStripReferenceCatalog.values()) {
    // Tries each direction a preset offers, not just the one it starts with.
    for (const direction of directions) {
      const unit = { payloadVersion: 1, effect, variant, speed, intensity, direction, paletteId: 0, colors }
      expect(validateStripAbiUnit(unit)).toBeNull()
    }
  }
})

// The first object is what the app's catalog holds, the second the reference. Only the members
// named are compared, but lists of directions must match in full. 'neon_dual_comet' has `editable`
// 3, without the 4 for direction, so the app offers its single start direction while the reference
// lists three.
test.each([
  [
    'sunrise',
    { effect: null, variant: null, loopType: 'Once' },
    { effect: 'Fade', variant: 2, loopType: 'Loop' },
  ],
  ['candle', { variant: 2 }, { variant: 0 }],
  ['rainbow_cycle', { variant: 0 }, { variant: 1 }],
  ['snowfall', { directions: ['forward', 'reverse', 'ping-pong'] }, { directions: ['forward', 'reverse'] }],
  ['ocean_waves', { directions: ['forward'] }, { directions: ['forward', 'reverse'] }],
  [
    'neon_dual_comet',
    { direction: 'bidirectional', directions: ['bidirectional'], editable: 3 },
    { direction: 'forward', directions: ['forward', 'reverse', 'bidirectional'], editable: 3 },
  ],
])('%s differs between the catalogs', (key, inApp, inReference) => {
  expect(presetDefinition(key)).toMatchObject(inApp)
  expect(presetDefinition(key, referenceRevision)).toMatchObject(inReference)
})

// `toStrictEqual` tells a missing member from one that is undefined, so sunrise must not have
// `sensitivity` at all.
test('default parameters name a sensitivity for music only', () => {
  const sunrise = { speed: 20, intensity: 50, direction: 'forward', customColor: null }
  expect(presetParametersForRevision('sunrise')).toStrictEqual(sunrise)
  expect(presetParametersForRevision('music_spectrum')).toStrictEqual({
    speed: 50,
    intensity: 80,
    direction: 'forward',
    customColor: null,
    sensitivity: 50,
  })
})

// Keys are case-sensitive, and 'constructor' must not reach a member that objects inherit. Music
// presets are unknown to the reference, and the revision of the palette draft selects no catalog.
test.each([
  ['Aurora', appRevision],
  ['constructor', appRevision],
  ['music_rhythm', referenceRevision],
  ['aurora', lightStripPaletteDraftRevision],
  ['aurora', ''],
])('there is no preset %s in revision "%s"', (key, revision) => {
  expect(presetDefinition(key, revision)).toBeNull()
  expect(() => presetParametersForRevision(key, revision)).toThrow('preset_catalog_revision')
})
