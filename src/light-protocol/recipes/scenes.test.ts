/*
 * Pins down how scene ids, the catalog, recipe templates and the recipe scene store fit together.
 * Scene ids are sorted into kinds at the edges of their ranges, and bitmaps are read against the
 * catalog order. The template tests go from a catalog id to a recipe and back to the id, then show
 * that small changes break that match. Colour conversion is checked with fixed values, which also
 * explain the numbers expected for aurora.
 */
import { describe, expect, test } from 'vitest'
import { rgbwToHsb } from './recipe-color'
import { assertRecipeSceneId, assertRecipeSceneKey, firstAvailableRecipeSceneId } from './recipe-scene-store'
import {
  builtinSceneIdForRecipe,
  LIGHT_RECIPE_MUSIC_TEMPLATES,
  LIGHT_RECIPE_SCENE_TEMPLATES,
  recipeTemplateForBuiltinSceneId,
} from './recipe-templates'
import { validateBuiltInRecipe } from './recipe-validation'
import { isLightSceneSupported, LIGHT_SCENE_CATALOG, supportedLightScenes } from './scene-catalog'
import {
  isBuiltinLightSceneId,
  isCallableLightSceneId,
  isLightSceneStateId,
  isMusicLightSceneId,
  isReservedLightSceneId,
  isUserLightSceneId,
  lightSceneKeyForId,
} from './scene-ids'

// Most ids sit on or next to the edge of a range. 256 and 200.5 belong to no kind, not even
// reserved, which covers whole numbers from 0 to 255 only.
test.each([
  { id: 0, kinds: ['state'], key: null },
  { id: 1, kinds: ['user', 'state'], key: null },
  { id: 199, kinds: ['user', 'state'], key: null },
  { id: 200, kinds: ['builtin', 'callable', 'state'], key: 'aurora' },
  { id: 231, kinds: ['builtin', 'callable', 'state'], key: 'neon_multi_chase' },
  { id: 232, kinds: ['reserved'], key: null },
  { id: 243, kinds: ['reserved'], key: null },
  { id: 245, kinds: ['music', 'state'], key: 'music_energetic' },
  { id: 248, kinds: ['reserved'], key: null },
  { id: 254, kinds: ['callable', 'state'], key: 'system_default' },
  { id: 255, kinds: ['reserved'], key: null },
  { id: 256, kinds: [], key: null },
  { id: 200.5, kinds: [], key: null },
])('scene id $id is $kinds with key $key', ({ id, kinds, key }) => {
  const claims = {
    user: isUserLightSceneId(id),
    builtin: isBuiltinLightSceneId(id),
    music: isMusicLightSceneId(id),
    callable: isCallableLightSceneId(id),
    state: isLightSceneStateId(id),
    reserved: isReservedLightSceneId(id),
  }
  // Collects the names of the claims that hold, so an extra kind fails as well as a missing one.
  // The kinds in the rows have to follow the key order of claims, because the arrays are compared
  // in order.
  expect(Object.entries(claims).flatMap(([kind, holds]) => (holds ? [kind] : []))).toEqual(kinds)
  expect(lightSceneKeyForId(id)).toBe(key)
})

test('a bitmap selects scenes by their place in the catalog', () => {
  const keys = (bitmap: number) => supportedLightScenes(bitmap).map((entry) => entry.key)
  expect(LIGHT_SCENE_CATALOG.map((entry) => entry.descriptor.sceneId)).toEqual(
    Array.from({ length: 32 }, (_, index) => 200 + index),
  )
  expect(keys(0)).toEqual([])
  expect(keys(1)).toEqual(['aurora'])
  expect(keys(2 ** 31)).toEqual(['neon_multi_chase'])
  // Has the same 32-bit pattern as 2 ** 31, so the sign must not change the result.
  expect(keys(-(2 ** 31))).toEqual(['neon_multi_chase'])
  expect(keys(0xffffffff)).toHaveLength(32)
  expect([200, 201, 244].map((id) => isLightSceneSupported(id, 1))).toEqual([true, false, false])
})

test('the recipe scene store hands out the lowest free id', () => {
  const ids = (count: number) => Array.from({ length: count }, (_, index) => index + 1)
  expect(firstAvailableRecipeSceneId({ groupId: 0, sceneIds: [1, 3], capacity: 5 })).toBe(2)
  // Group 0 has no id left once 1 to 239 are taken, while group 3 goes on to 240 and ends after
  // 254. Capacity is not a limit on the ids in use: 5 still yields an id beside 239 taken ones,
  // and 0 yields none.
  expect(firstAvailableRecipeSceneId({ groupId: 0, sceneIds: ids(239), capacity: 5 })).toBeNull()
  expect(firstAvailableRecipeSceneId({ groupId: 3, sceneIds: ids(239), capacity: 5 })).toBe(240)
  expect(firstAvailableRecipeSceneId({ groupId: 3, sceneIds: ids(254), capacity: 5 })).toBeNull()
  expect(firstAvailableRecipeSceneId({ groupId: 3, sceneIds: [], capacity: 0 })).toBeNull()

  expect(() => assertRecipeSceneId(254)).not.toThrow()
  // The second argument lowers the upper bound from 254 to 253.
  expect(() => assertRecipeSceneId(254, false)).toThrow('sceneId must be between 1 and 253')
  expect(() => assertRecipeSceneKey(65535, 0)).not.toThrow()
  expect(() => assertRecipeSceneKey(65536, 1)).toThrow('Invalid GroupID/SceneID')
  expect(() => assertRecipeSceneKey(0, 255)).toThrow('Invalid GroupID/SceneID')
})

// Hue spreads the full circle over 0 to 65535, so yellow at 60 degrees is 65535 / 6, rounded to
// 10923. Saturation and brightness end at 254: grey 128 gives 128 / 255 * 254, rounded to 127.
test.each([
  { rgb: [255, 0, 0], hsb: [0, 254, 254] },
  { rgb: [255, 255, 0], hsb: [10923, 254, 254] },
  { rgb: [255, 0, 255], hsb: [54613, 254, 254] },
  { rgb: [128, 128, 128], hsb: [0, 0, 127] },
  { rgb: [0, 0, 0], hsb: [0, 0, 0] },
  { rgb: [255, 240, 32], hsb: [10188, 222, 254] },
  { rgb: [1, 2, 3], hsb: [38229, 169, 3] },
])('rgb $rgb is hue, saturation and brightness $hsb', ({ rgb, hsb }) => {
  const [red = 0, green = 0, blue = 0] = rgb
  const [value1, value2, brightness] = hsb
  expect(rgbwToHsb({ red, green, blue })).toEqual({ source: 'hsb', value1, value2, brightness })
})

describe('templates', () => {
  test('every built-in scene is recognised by its recipe', () => {
    for (const { descriptor } of LIGHT_SCENE_CATALOG) {
      const template = recipeTemplateForBuiltinSceneId(descriptor.sceneId)
      // A missing template turns into null, which matches no scene, so it fails here too. Two
      // scenes with the same recipe would also fail, as one of them would come back with the
      // other's id.
      expect(builtinSceneIdForRecipe(template?.recipe ?? null)).toBe(descriptor.sceneId)
    }
  })

  test('a changed recipe is no built-in scene', () => {
    const recipe = recipeTemplateForBuiltinSceneId(216)?.recipe
    const [unit] = recipe?.units ?? []
    if (!recipe || !unit) throw new Error('no rainbow flow')
    expect(unit).toMatchObject({ effect: 'flow', variant: 1, speed: 55, intensity: 65 })

    // Each change touches one field of the unit. The colours are copied before reversing, because
    // reverse works in place and would alter the shared template.
    const changes = [{ speed: 56 }, { direction: 'reverse' as const }, { colors: [...unit.colors].reverse() }]
    for (const change of changes) {
      expect(builtinSceneIdForRecipe({ ...recipe, units: [{ ...unit, ...change }] })).toBeNull()
    }
    expect(builtinSceneIdForRecipe(null)).toBeNull()
    expect([199, 232, 244, 254].map(recipeTemplateForBuiltinSceneId)).toEqual([null, null, null, null])
  })

  test('aurora runs its own colours, not those of its picture in the catalog', () => {
    const [aurora] = LIGHT_RECIPE_SCENE_TEMPLATES
    expect(aurora?.thumbnailPalette).toEqual([
      { red: 8, green: 24, blue: 40, white: 0 },
      { red: 160, green: 32, blue: 255, white: 0 },
    ])
    // The outer two colours are the thumbnail's own after conversion: 8, 24, 40 has hue 210
    // degrees, which gives 38229, with saturation 203 and brightness 40. The middle two appear
    // only in the recipe.
    expect(
      aurora?.recipe.units[0]?.colors.map(({ value1, value2, brightness }) => [value1, value2, brightness]),
    ).toEqual([
      [38229, 203, 40],
      [28399, 221, 183],
      [41157, 206, 254],
      [49959, 222, 254],
    ])
  })

  test('music templates are valid and no built-in scene', () => {
    expect(LIGHT_RECIPE_MUSIC_TEMPLATES.map(({ id, name }) => `${id} ${name}`)).toEqual([
      '33 节奏',
      '34 能量',
      '35 频谱',
      '36 滚动',
    ])
    for (const { recipe } of LIGHT_RECIPE_MUSIC_TEMPLATES) {
      // Throws on a broken rule, so the bare call is an assertion. It holds the templates to the
      // music layout: one unit on the whole endpoint, played once.
      validateBuiltInRecipe(recipe)
      expect(builtinSceneIdForRecipe(recipe)).toBeNull()
    }
  })
})
