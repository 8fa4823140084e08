/*
 * Follows a DIY program that wraps a stored recipe through its life: created, edited, saved,
 * copied and read back. The recipe is kept as base64 text, so the tests compare decoded recipes.
 * The table in the middle checks which recipes each mode accepts, and the last group checks
 * damaged programs and the order in which their faults are reported.
 */
import { describe, expect, test } from 'vitest'
import { type BuiltInRecipe, LIGHT_RECIPE_MUSIC_TEMPLATES } from '../recipes'
import { type DiyRecipeMode, validateDiyRecipeMode } from './diy-recipe-mode'
import {
  createDefaultLightDiyRecipeProgram,
  prepareDiyProgramForSave,
  recipeForDiyProgram,
  updateDiyProgramRecipe,
  validateDiyRecipeProgram,
} from './diy-recipe-program'
import { encodeRecipeBase64 } from './recipe-base64'

const program = createDefaultLightDiyRecipeProgram({ id: 'diy-1', name: 'Evening', now: 1000 })
const flow = recipeForDiyProgram(program)
/**
 * The same effect twice is enough to break the rule of one unit, while everything else stays as in
 * the valid recipe.
 */
const twoFlows: BuiltInRecipe = { ...flow, units: [...flow.units, ...flow.units] }
const music = LIGHT_RECIPE_MUSIC_TEMPLATES[0]?.recipe ?? flow

test('a new program flows through the rainbow', () => {
  expect(() => validateDiyRecipeProgram(program)).not.toThrow()
  expect(program).toMatchObject({ schemaVersion: 2, mode: 'simple', createdAt: 1000, updatedAt: 1000 })
  expect(flow.units).toMatchObject([{ effect: 'flow', variant: 1 }])
})

// A failure of null means the recipe is accepted. The last case meets every rule of its mode, so
// its message comes from the general recipe check.
test.each<[DiyRecipeMode, string, BuiltInRecipe, string | null]>([
  ['simple', 'one effect', flow, null],
  ['simple', 'music', music, null],
  ['simple', 'two effects', twoFlows, 'diy_simple_requires_one_unit'],
  ['mixed', 'two effects', twoFlows, null],
  ['mixed', 'music', music, 'diy_mixed_does_not_support_music'],
  ['mixed', 'a shuffle', { ...twoFlows, loopType: 'shuffle' }, 'diy_mixed_must_loop'],
  ['mixed', 'ranges', { ...flow, scope: 'segmentRanges' }, 'diy_recipe_must_target_whole_endpoint'],
  [
    'simple',
    'an invalid recipe',
    { ...flow, ranges: [{ startIndex: 0, segmentCount: 1, frameIndex: 0, unitRefs: [0] }] },
    'Recipe scope does not match its range layout',
  ],
])('%s mode with %s', (mode, _, recipe, failure) => {
  const validate = () => validateDiyRecipeMode(mode, recipe)
  if (failure === null) expect(validate).not.toThrow()
  else expect(validate).toThrow(failure)
})

test('an edited recipe is stored with its mode', () => {
  const edited = updateDiyProgramRecipe(program, 'mixed', twoFlows, 2000)
  expect(recipeForDiyProgram(edited)).toEqual(twoFlows)
  expect(edited).toMatchObject({ id: 'diy-1', mode: 'mixed', createdAt: 1000, updatedAt: 2000 })
  // An edit returns a new program, and the one passed in keeps its mode.
  expect(program.mode).toBe('simple')
})

test('saving trims the name, and a new id starts a new program', () => {
  // Without a new id it stays the same program: the creation time is kept and only the update time
  // moves. With one, both times start at `now`.
  const renamed = prepareDiyProgramForSave(program, { name: ' Dusk ', now: 2000 })
  expect(renamed).toEqual({ ...program, name: 'Dusk', updatedAt: 2000 })
  const copy = prepareDiyProgramForSave(program, { name: 'Dusk', now: 2000, newId: 'diy-2' })
  expect(copy).toEqual({ ...program, id: 'diy-2', name: 'Dusk', createdAt: 2000, updatedAt: 2000 })
  expect(() => prepareDiyProgramForSave(program, { name: ' ' })).toThrow('diy_program_name_required')
})

describe('stored recipes', () => {
  test('padding may be missing', () => {
    // One colour per unit gives the encoded recipe a length that needs exactly one padding sign.
    const padded = encodeRecipeBase64({
      ...flow,
      units: flow.units.map((unit) => ({ ...unit, colors: unit.colors.slice(0, 1) })),
    })
    // Guards the setup: without that sign at the end, the slice below would cut off data instead
    // of padding.
    expect(padded).toMatch(/^[A-Za-z0-9+/]+=$/)
    const recipeBase64 = padded.slice(0, -1)
    expect(recipeForDiyProgram({ ...program, recipeBase64 })).toEqual(
      recipeForDiyProgram({ ...program, recipeBase64: padded }),
    )
  })

  // The first three cases break two rules at once and so fix the order: id, name, schema version,
  // then the recipe text. The others cover padding alone, a lone character that can't fill a byte,
  // the URL alphabet, and text after the padding. The last one is well-formed base64, so it fails
  // only when the recipe itself is read.
  test.each([
    ['diy_program_id_required', { id: ' ', name: ' ' }],
    ['diy_program_name_required', { name: ' ', schemaVersion: 1 }],
    ['diy_recipe_schema_unsupported', { schemaVersion: 1, recipeBase64: '' }],
    ['diy_recipe_base64_invalid', { recipeBase64: '==' }],
    ['diy_recipe_base64_invalid', { recipeBase64: 'A' }],
    ['diy_recipe_base64_invalid', { recipeBase64: 'AQ-_' }],
    ['diy_recipe_base64_invalid', { recipeBase64: 'AQ== AQ' }],
    ['Recipe is truncated', { recipeBase64: 'AQ==' }],
  ])('%s: %o', (failure, changes) => {
    expect(() => validateDiyRecipeProgram({ ...program, ...changes })).toThrow(failure)
  })
})
