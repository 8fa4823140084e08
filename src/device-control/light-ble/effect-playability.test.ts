/*
 * Checks which effects a strip can play, and with which code the others are turned down. The
 * constants above the tables build a strip of 50 segments, a design of each kind and a library
 * record, all of which pass as they stand. Each row then varies the design, the snapshot or the
 * record, so a refusal comes from the change the row makes. In the table of refusals the first
 * column is both the test's name and the text expected in the error.
 */
import { expect, test } from 'vitest'
import {
  createStripDoodle,
  defaultStripRecipe,
  type LightStripColor,
  type LightStripRecipe,
  lightStripAbiRevision,
  lightStripReferenceRevision,
  type StripEffectDesign,
  type StripEffectRecord,
  stripEffectCompilerRevision,
} from '../../domain'
import { LightCapabilityFeature } from '../../light-protocol'
import { type EffectStripSnapshot, validateBluetoothStripEffect } from './effect-playability'

/**
 * The colour map is a set of bits: 17 is 16 + 1. The tables show that paintings need the 1, white
 * the 16, and colours by coordinates the 8, which is absent here.
 */
const capabilities = {
  featureBits: LightCapabilityFeature.builtinRecipe,
  colorFeatureMap: 17,
  effects: { maximumVariants: { fade: 3, doodle: 3 } },
}
/**
 * Paintings ask only whether there is a topology, so an empty object will do.
 */
const strip: EffectStripSnapshot = { activeLogicalSegments: 50, topology: {}, capabilities }
/**
 * Replaces the whole map instead of adding to it: withColors(16) also takes away the 1.
 */
const withColors = (colorFeatureMap: number) => ({
  ...strip,
  capabilities: { ...capabilities, colorFeatureMap },
})

const recipeDesign = (recipe: LightStripRecipe): StripEffectDesign => ({
  schemaVersion: 1,
  kind: 'recipe',
  mode: 'snapshot',
  recipe,
})
const fade = recipeDesign(defaultStripRecipe('fade-0'))
const doodle: StripEffectDesign = {
  schemaVersion: 1,
  kind: 'doodle',
  segmentCount: 50,
  canvas: createStripDoodle(50),
  effect: 'flash',
  speed: 50,
}
const painting: StripEffectDesign = {
  schemaVersion: 1,
  kind: 'segment',
  segmentCount: 50,
  assignments: [{ index: 7, rgb: [0, 0, 255], relativeBrightness: 255 }],
}

/**
 * The range starts at 0, so 50 just fits the strip and 60 runs 10 segments past its end. A recipe
 * states no length of its own, so the range check has to catch this, not the comparison of segment
 * counts.
 */
function fadeOver(segmentCount: number) {
  const ranges = [{ startIndex: 0, segmentCount, frameIndex: 0, colorShowSequenceIndex: [0] }]
  return recipeDesign({ ...defaultStripRecipe('fade-0'), target: { scope: 'segmentRanges', ranges } })
}

function fadeIn(color: LightStripColor) {
  const recipe = defaultStripRecipe('fade-0')
  // A single colour in place of the default ones leaves one colour source to decide the outcome.
  for (const unit of recipe.units) if (unit.kind === 'builtIn') unit.parameters.colors = [color]
  return recipeDesign(recipe)
}
const warmWhite = fadeIn({ mode: 'colorTemperature', kelvin: 3000, brightnessPercent: 100 })
const xy = fadeIn({ mode: 'xy', x: 20_000, y: 20_000, brightnessPercent: 100 })

/**
 * The revisions are the ones the domain module exports, so a row fails only through its own
 * changes. Without an activeSegmentCount the record fits any length.
 */
const record = (changes: Partial<StripEffectRecord> = {}): StripEffectRecord => ({
  id: 'effect',
  yardId: 'yard',
  name: 'Evening',
  revision: 1,
  schemaVersion: 1,
  abiRevision: lightStripAbiRevision,
  compilerRevision: stripEffectCompilerRevision,
  catalogRevision: lightStripReferenceRevision,
  content: fade,
  contentHash: '',
  profileRevision: null,
  createdBy: 'user',
  updatedBy: 'user',
  createdAt: '',
  updatedAt: '',
  ...changes,
})

test.each<[string, StripEffectDesign, EffectStripSnapshot, StripEffectRecord?]>([
  ['a fade', fade, strip],
  ['a fade on every segment', fadeOver(50), strip],
  ['a doodle', doodle, strip],
  ['a painting', painting, strip],
  ['white', warmWhite, withColors(16)],
  ['a colour by its coordinates', xy, withColors(8)],
  ['a saved fade', fade, strip, record({ activeSegmentCount: 50 })],
  ['a saved fade for any strip', fade, strip, record({ activeSegmentCount: null, profileRevision: '' })],
])('%s can be played', (_, design, snapshot, saved) => {
  expect(() => validateBluetoothStripEffect(design, snapshot, saved)).not.toThrow()
})

// The topology code is reached in three ways: a record for 120 segments on a strip of 50, a strip
// that reports 0, and a design for 50 on a strip of 60. The design is typed unknown to let in the
// kind 'photo'.
test.each<[string, unknown, EffectStripSnapshot, StripEffectRecord?]>([
  ['effect_kind', { ...painting, kind: 'photo' }, strip],
  ['effect_revision_unsupported', fade, strip, record({ compilerRevision: 'next' })],
  ['effect_profile_changed', fade, strip, record({ profileRevision: 'v2' })],
  ['effect_topology_changed', fade, strip, record({ activeSegmentCount: 120 })],
  ['effect_topology_changed', fade, { ...strip, activeLogicalSegments: 0 }],
  ['effect_topology_changed', doodle, { ...strip, activeLogicalSegments: 60 }],
  ['effect_topology_changed', painting, { ...strip, activeLogicalSegments: 60 }],
  ['light_segment_unavailable', painting, withColors(16)],
  ['light_segment_unavailable', painting, { ...strip, topology: null }],
  ['recipe_bluetooth_unsupported', fade, { ...strip, capabilities: { ...capabilities, featureBits: 0 } }],
  ['recipe_bluetooth_unsupported', fade, { ...strip, capabilities: { ...capabilities, effects: undefined } }],
  ['Recipe range exceeds the active logical segment count', fadeOver(60), strip],
  ['Recipe effect is not supported: fire', recipeDesign(defaultStripRecipe('fire-0')), strip],
  ['light_color_unsupported', warmWhite, withColors(1)],
  ['light_color_unsupported', xy, withColors(17)],
])('%s', (code, design, snapshot, saved) => {
  // Given a string, toThrow looks for it anywhere in the message.
  expect(() => validateBluetoothStripEffect(design, snapshot, saved)).toThrow(code)
})
