/*
 * Checks which code the recipe validators return for each kind of problem, with null for a valid
 * recipe. Small builders make valid parts, and each takes extra members that override or spoil one
 * detail. The tables go from the outer shape and its limits to single units, defaults and finally
 * the layouts of music and doodles. Since the validators stop at the first problem, a case also
 * shows which check comes first when two things are wrong.
 */
import { expect, test } from 'vitest'
import { lightStripAbiRevision } from '../revisions'
import { validateLightStripRecipe, validateLightStripRecipeStructure } from './strip-recipe'

const green = {
  mode: 'hueSaturation',
  hueDegrees: 120,
  saturationPercent: 100,
  brightnessPercent: 50,
} as const
/**
 * The extra members come last, so they can replace a valid setting as well as add one.
 */
const builtIn = (effect: string, more = {}) => ({
  kind: 'builtIn',
  parameters: {
    payloadVersion: 1,
    effect,
    variant: 0,
    speed: 50,
    intensity: 70,
    direction: 'forward',
    paletteId: 0,
    colors: [green],
    ...more,
  },
})
const standard = (transitionMode: string, more = {}) => ({
  kind: 'standard',
  transitionMode,
  color: green,
  ...more,
})
/**
 * Refers to one unit by its index in the recipe.
 */
const range = (startIndex: number, segmentCount: number, unit: number, frameIndex = 0) => ({
  startIndex,
  segmentCount,
  frameIndex,
  colorShowSequenceIndex: [unit],
})
const recipe = (units: unknown[], more = {}) => ({
  schemaVersion: 1,
  abiRevision: lightStripAbiRevision,
  loopType: 'Loop',
  units,
  target: { scope: 'wholeEndpoint' },
  ...more,
})
/**
 * Spread into a recipe, this replaces the default target of the whole strip.
 */
const onSegments = (...ranges: unknown[]) => ({ target: { scope: 'segmentRanges', ranges } })

const fade = builtIn('Fade')
const hold = { holdTime: 1 }

// The limits are tried one step beyond: 101 units, 101 ranges, frame index 32 where 31 is the
// last, and 129 references in a single range. The newer version also has an unknown member, and
// the version must be what is reported.
test.each([
  ['100 units', recipe(Array(100).fill(fade)), null],
  ['no units', recipe([]), 'recipe_units'],
  ['101 units', recipe(Array(101).fill(fade)), 'recipe_units'],
  ['an unknown member', recipe([fade], { name: 'x' }), 'recipe_shape'],
  [
    'a newer version with an unknown member',
    recipe([fade], { name: 'x', schemaVersion: 2 }),
    'recipe_version',
  ],
  ['another revision', recipe([fade], { abiRevision: 'x' }), 'recipe_abi_revision'],
  ['no target', recipe([fade], { target: undefined }), 'target_shape'],
  [
    '101 ranges',
    recipe([fade], onSegments(...Array.from({ length: 101 }, (_, i) => range(i, 1, 0)))),
    'recipe_ranges',
  ],
  [
    '33 frames',
    recipe([fade], onSegments(...Array.from({ length: 33 }, (_, i) => range(0, 1, 0, i)))),
    'recipe_frames',
  ],
  [
    '129 references',
    recipe([fade], onSegments({ ...range(0, 1, 0), colorShowSequenceIndex: Array(129).fill(0) })),
    'recipe_references',
  ],
])('a recipe with %s', (_, value, code) => {
  expect(validateLightStripRecipe(value)).toBe(code)
})

// A unit of null and a foreign revision both pass, because only the full check looks at them.
test('the structure check leaves the revision and the units alone', () => {
  expect(validateLightStripRecipeStructure(recipe([null], { abiRevision: 'x' }))).toBeNull()
})

// The fade in front is valid, so the code must come from the second unit. A jump needs a hold time
// only, other modes a transition time too, and AsymBreath also a fade-out that no other mode may
// have. The unit with settings has the right number of members, so it gets as far as the parameter
// check, while the extra name is refused before that.
test.each([
  [standard('Jump', hold), null],
  [standard('Jump'), 'recipe_unit_timing'],
  [standard('Linear', hold), 'recipe_unit_timing'],
  [standard('Linear', { ...hold, transitionTime: 0 }), null],
  [standard('Jump', { ...hold, fadeOutTime: 1 }), 'recipe_unit_timing'],
  [standard('AsymBreath', { ...hold, transitionTime: 1 }), 'recipe_unit_timing'],
  [standard('AsymBreath', { ...hold, transitionTime: 1, fadeOutTime: 1 }), null],
  [standard('Jump', { holdTime: null }), 'recipe_unit'],
  [standard('Jump', { ...hold, options: { colorMode: 'xy' } }), 'recipe_unit'],
  [standard('Slide', hold), 'recipe_unit'],
  [standard('Jump', { ...hold, color: [255, 0, 0] }), 'builtin_color'],
  [{ kind: 'builtIn', settings: {} }, 'builtin_shape'],
  [{ ...fade, name: 'x' }, 'recipe_unit'],
  [builtIn('Fade', { speed: 101 }), 'builtin_parameters'],
  [{ kind: 'other' }, 'recipe_unit'],
])('unit %j gives %s', (unit, code) => {
  expect(validateLightStripRecipe(recipe([fade, unit]))).toBe(code)
})

// The linear unit has no times of its own, so it is valid only if the defaults supply both. Unlike
// a unit, defaults may name a colour mode, but not a fade-out time. Easing ends at 7.
test.each([
  [{ transitionTime: 5, holdTime: 0 }, null],
  [{ transitionTime: 5, holdTime: 0, options: { colorMode: 'xy', easing: 3 } }, null],
  [{ transitionTime: 5 }, 'recipe_unit_timing'],
  [null, 'recipe_defaults'],
  [{ fadeOutTime: 5 }, 'recipe_defaults'],
  [{ options: { easing: 8 } }, 'recipe_defaults'],
  [{ transitionMode: 'Slide' }, 'recipe_defaults'],
])('defaults %j gives %s', (defaults, code) => {
  expect(validateLightStripRecipe(recipe([standard('Linear')], { defaults }))).toBe(code)
})

// The first recipe is valid; each of the others breaks one condition: it loops, has a second unit,
// or plays on a range.
test('music plays alone, once and on the whole strip', () => {
  const music = builtIn('Music', { sensitivity: 50, inputSource: 'device' })
  const once = { loopType: 'Once' }
  expect(validateLightStripRecipe(recipe([music], once))).toBeNull()
  expect(validateLightStripRecipe(recipe([music]))).toBe('recipe_music_layout')
  expect(validateLightStripRecipe(recipe([music, fade], once))).toBe('recipe_music_layout')
  expect(validateLightStripRecipe(recipe([music], { ...once, ...onSegments(range(0, 9, 0)) }))).toBe(
    'recipe_music_layout',
  )
})

const fill = builtIn('Doodle', { role: 'fill' })
const background = builtIn('Doodle', { role: 'background' })
/**
 * Segments 0 to 9 play the first unit and 10 to 29 the second, so this canvas ends at 30.
 */
const canvas = onSegments(range(0, 10, 0), range(10, 20, 1))

// Without a segment count the canvas may have any length up to 100; with one it must end exactly
// there, so 30 fits and 31 doesn't. In the gap case the second range starts at 11 where 10 is
// expected. Two speeds, a fade among the units and a unit of two colours fail although each unit
// is valid by itself.
test.each([
  ['one doodle everywhere', recipe([fill]), undefined, null],
  ['two doodles everywhere', recipe([fill, background]), undefined, 'recipe_doodle_layout'],
  ['a canvas for any strip', recipe([fill, background], canvas), undefined, null],
  ['a canvas for this strip', recipe([fill, background], canvas), 30, null],
  ['a canvas for a shorter strip', recipe([fill, background], canvas), 31, 'recipe_doodle_layout'],
  [
    'a gap',
    recipe([fill, background], onSegments(range(0, 10, 0), range(11, 2, 1))),
    undefined,
    'recipe_doodle_layout',
  ],
  [
    'two speeds',
    recipe([fill, builtIn('Doodle', { role: 'fill', speed: 9 })], canvas),
    undefined,
    'recipe_doodle_layout',
  ],
  ['another effect between', recipe([fade, fill], canvas), undefined, 'recipe_doodle_layout'],
  [
    'a unit of two colours',
    recipe([fill, builtIn('Doodle', { role: 'fill', colors: [green, green] })], canvas),
    undefined,
    'recipe_doodle_layout',
  ],
  ['101 segments', recipe([fill], onSegments(range(0, 101, 0))), undefined, 'recipe_doodle_layout'],
])('doodle layout: %s', (_, value, activeSegmentCount, code) => {
  expect(validateLightStripRecipe(value, activeSegmentCount)).toBe(code)
})
