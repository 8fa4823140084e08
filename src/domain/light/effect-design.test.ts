/*
 * Runs the design validator over a table of values, each paired with the code it must give, or
 * null where the design is valid. Rows are derived from valid designs by spreading them and
 * changing what the row is about, so a code points at that change. A second test wraps a valid
 * doodle in a saved record and checks that the record's own revisions count as well as its
 * content.
 */
import { expect, test } from 'vitest'
import type { StripEffectRecord } from '../strip-effect-record'
import { stripCloudEffectIssue } from './cloud-effect-issue'
import { createStripDoodle, defaultStripRecipe } from './color-show/recipe-builders'
import { type StripEffectDesign, validateStripEffectDesign } from './effect-design'
import { lightStripAbiRevision, lightStripReferenceRevision, stripEffectCompilerRevision } from './revisions'

const fade = defaultStripRecipe('fade-0')
const music = defaultStripRecipe('music-0')
/**
 * Holds twice the units of `fade`: refused as 'simple', which takes exactly one unit, yet valid as
 * 'mixed'.
 */
const twoFades = { ...fade, units: [...fade.units, ...fade.units] }
const recipeDesign = (mode: string, recipe: unknown) => ({ schemaVersion: 1, kind: 'recipe', mode, recipe })

/**
 * The fraction is deliberate input: a cell's brightness may be any number from 0 to 100, while a
 * doodle's `speed` must be a whole percent.
 */
const cell = { rgb: [255, 0, 0], brightness: 50.5, role: 'fill' }
const doodle = { schemaVersion: 1, kind: 'doodle', segmentCount: 1, canvas: [cell], effect: 'loop', speed: 0 }

const assignment = (index: number) => ({ index, rgb: [0, 0, 255], relativeBrightness: 255 })
/**
 * Segment 1 has no assignment, which is valid. Gaps are allowed as long as the indexes ascend.
 */
const painting = {
  schemaVersion: 1,
  kind: 'segment',
  segmentCount: 3,
  assignments: [assignment(0), assignment(2)],
}

// Several rows depend on the order of the checks. A 'photo' without a segment count gives
// 'effect_segment_count', because the count is checked before an unknown kind is refused. The
// recipe design with `name` in place of `recipe` still has four members, so it passes the outer
// shape and fails on the recipe itself. 'toString' shows that names inherited by every object
// don't pass as effects.
test.each([
  [null, 'effect_schema'],
  [{ ...doodle, schemaVersion: 2 }, 'effect_schema'],
  [{ schemaVersion: 1, kind: 'photo' }, 'effect_segment_count'],
  [{ schemaVersion: 1, kind: 'photo', segmentCount: 1 }, 'effect_kind'],

  [recipeDesign('simple', fade), null],
  [recipeDesign('simple', twoFades), 'effect_recipe_mode'],
  [recipeDesign('mixed', twoFades), null],
  [recipeDesign('mixed', { ...twoFades, loopType: 'Once' }), 'effect_recipe_mode'],
  [recipeDesign('mixed', defaultStripRecipe('doodle-0')), 'effect_recipe_mode'],
  [recipeDesign('snapshot', music), null],
  [recipeDesign('draft', fade), 'effect_recipe_shape'],
  [{ ...recipeDesign('simple', fade), name: 'x' }, 'effect_recipe_shape'],
  [{ schemaVersion: 1, kind: 'recipe', mode: 'simple', name: 'x' }, 'recipe_shape'],
  [recipeDesign('simple', { ...fade, units: [] }), 'recipe_units'],

  [doodle, null],
  [{ ...doodle, segmentCount: 101, canvas: Array(101).fill(cell) }, 'effect_doodle_shape'],
  [{ ...doodle, segmentCount: 2 }, 'effect_doodle_shape'],
  [{ ...doodle, effect: 'toString' }, 'effect_doodle_shape'],
  [{ ...doodle, canvas: [{ ...cell, brightness: 101 }] }, 'effect_doodle_cell'],
  [{ ...doodle, canvas: [{ ...cell, name: 'x' }] }, 'effect_doodle_cell'],

  [painting, null],
  [{ ...painting, segmentCount: 65_535 }, null],
  [{ ...painting, segmentCount: 65_536 }, 'effect_segment_count'],
  [{ ...painting, segmentCount: 1 }, 'effect_segment_shape'],
  [{ ...painting, assignments: [] }, 'effect_segment_shape'],
  [{ ...painting, assignments: [assignment(3)] }, 'effect_segment_assignment'],
  [{ ...painting, assignments: [assignment(1), assignment(1)] }, 'effect_segment_assignment'],
  [{ ...painting, assignments: [{ ...assignment(1), name: 'x' }] }, 'effect_segment_assignment'],
])('design %j gives %s', (design, code) => {
  expect(validateStripEffectDesign(design)).toBe(code)
})

test('a saved effect must follow the revisions that this app speaks', () => {
  // The canvas must have as many cells as `segmentCount`, hence 5 in both places.
  const content: StripEffectDesign = {
    schemaVersion: 1,
    kind: 'doodle',
    segmentCount: 5,
    canvas: createStripDoodle(5),
    effect: 'flash',
    speed: 50,
  }
  // The revisions come from the constants, so this record stays current when they move on.
  const saved: StripEffectRecord = {
    id: '6b1c4d62-7f0a-4a57-9f0e-0c8f3d6f2a11',
    yardId: 'b0a4c2de-1c7b-4f8e-8a55-3f6f0c9d7e22',
    name: 'Porch',
    revision: 1,
    schemaVersion: 1,
    content,
    contentHash: 'a1',
    abiRevision: lightStripAbiRevision,
    compilerRevision: stripEffectCompilerRevision,
    catalogRevision: lightStripReferenceRevision,
    profileRevision: null,
    createdBy: 'owner',
    updatedBy: 'owner',
    createdAt: '2026-05-01T10:00:00Z',
    updatedAt: '2026-05-01T10:00:00Z',
  }
  // The untouched record has to pass first, or the refusals below would prove nothing.
  expect(stripCloudEffectIssue(saved)).toBeNull()
  // The code of the design inside comes out of the record's check unchanged.
  expect(stripCloudEffectIssue({ ...saved, content: { ...content, speed: 101 } })).toBe('effect_doodle_shape')
  // `schemaVersion` here is the record's own member, next to the one within `content`.
  for (const member of ['abiRevision', 'compilerRevision', 'catalogRevision', 'schemaVersion']) {
    expect(stripCloudEffectIssue({ ...saved, [member]: 'older' })).toBe('effect_revision_unsupported')
  }
})
