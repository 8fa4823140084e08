/*
 * Turns designs and saved effects into intents and compares them with what a strip of 50 segments
 * should get. The three designs stand for the three kinds: segments become painted ranges, while
 * recipes and doodles both become recipes. No cloud is involved, since the functions under test
 * only check and convert. Refusals show up as thrown errors whose text begins with or equals a
 * code.
 */
import { expect, test } from 'vitest'
import {
  createStripDoodle,
  defaultStripRecipe,
  lightStripAbiRevision,
  lightStripReferenceRevision,
  type StripEffectDesign,
  type StripEffectRecord,
  stripEffectCompilerRevision,
} from '../../../domain'
import { stripDesignIntent, stripEffectIntent } from './strip-intents'

const compatibility = { profileRevision: 'profile', activeSegmentCount: 50 }

/**
 * Two neighbours of the same colour and brightness, so that a correct conversion gives one range
 * of 2.
 */
const segmentDesign = (segmentCount: number): StripEffectDesign => ({
  schemaVersion: 1,
  kind: 'segment',
  segmentCount,
  assignments: [
    { index: 0, rgb: [255, 0, 0], relativeBrightness: 255 },
    { index: 1, rgb: [255, 0, 0], relativeBrightness: 255 },
  ],
})
const recipeDesign: StripEffectDesign = {
  schemaVersion: 1,
  kind: 'recipe',
  mode: 'simple',
  recipe: defaultStripRecipe(),
}
const doodleDesign: StripEffectDesign = {
  schemaVersion: 1,
  kind: 'doodle',
  segmentCount: 50,
  canvas: createStripDoodle(50),
  effect: 'loop',
  speed: 50,
}

/**
 * Suits the strip unless a case changes it. A null profile ties the effect to no profile, and
 * without activeSegmentCount only the count within the content matters.
 */
const saved = (changes: Partial<StripEffectRecord>) =>
  ({
    id: 'effect',
    revision: 3,
    schemaVersion: 1,
    abiRevision: lightStripAbiRevision,
    compilerRevision: stripEffectCompilerRevision,
    catalogRevision: lightStripReferenceRevision,
    profileRevision: null,
    content: segmentDesign(50),
    ...changes,
  }) as StripEffectRecord

test('a design becomes what the strip can show', () => {
  expect(stripDesignIntent(segmentDesign(50), compatibility)).toMatchObject({
    operation: 'paintSegments',
    compatibility,
    ranges: [{ startIndex: 0, segmentCount: 2 }],
  })
  // A recipe has no segment count of its own, so it is passed on untouched to a strip of 7
  // segments.
  expect(stripDesignIntent(recipeDesign, { ...compatibility, activeSegmentCount: 7 })).toEqual({
    operation: 'applyRecipe',
    compatibility: { ...compatibility, activeSegmentCount: 7 },
    recipe: recipeDesign.recipe,
  })
  expect(stripDesignIntent(doodleDesign, compatibility)).toMatchObject({
    operation: 'applyRecipe',
    recipe: { target: { ranges: [{ startIndex: 0, segmentCount: 50 }] } },
  })
  // The design is sound but made for 60 segments, so the strip refuses it. The doodle below has
  // the right count and fails earlier, because speed 101 breaks the design itself.
  expect(() => stripDesignIntent(segmentDesign(60), compatibility)).toThrow('effect_topology_changed')
  expect(() => stripDesignIntent({ ...doodleDesign, speed: 101 }, compatibility)).toThrow(
    'effect_doodle_shape',
  )
})

test('a saved effect is named as the source', () => {
  expect(stripEffectIntent(saved({}), compatibility)).toMatchObject({
    operation: 'paintSegments',
    sourceEffect: { id: 'effect', revision: 3 },
  })
})

// Each row has one thing wrong. The recipe in the third row has no count, so the record's 60 must
// be what is refused; in the fourth the record names none and the 60 comes from the content.
test.each<{ changes: Partial<StripEffectRecord>; code: string }>([
  { changes: { compilerRevision: 'older' }, code: 'effect_read_only:effect_revision_unsupported' },
  { changes: { profileRevision: 'other' }, code: 'effect_profile_changed' },
  { changes: { activeSegmentCount: 60, content: recipeDesign }, code: 'effect_topology_changed' },
  { changes: { content: segmentDesign(60) }, code: 'effect_topology_changed' },
])('a saved effect may not suit the strip: $code', ({ changes, code }) => {
  expect(() => stripEffectIntent(saved(changes), compatibility)).toThrow(code)
})
