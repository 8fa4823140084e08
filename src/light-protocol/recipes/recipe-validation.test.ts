/*
 * Checks the rules of a valid recipe mostly at their edges: values that just fit must pass, and
 * their neighbours must fail with the expected message. Recipes are built by small fixtures whose
 * defaults are valid, so a case states just what it changes. Two further groups hold a recipe
 * against a particular strip, by its segment count and by its effects. The last ones pin the
 * directions of effect variants as bit masks, and the lookup of effects by code.
 */
import { describe, expect, test } from 'vitest'
import { doodleUnit, fadeUnit, musicUnit, onRanges, range, red, wholeStrip } from './recipe.fixture'
import { supportsBuiltInDirection } from './recipe-directions'
import { type BuiltInEffect, type BuiltInRecipe, builtInEffectFromProtocol } from './recipe-model'
import {
  validateBuiltInRecipe,
  validateRecipeForActiveSegments,
  validateRecipeForEffectCapabilities,
} from './recipe-validation'

/**
 * Builds the message for a whole number out of bounds, so the cases spell out only the path and
 * its limits.
 */
const wholeNumber = (path: string, minimum: number, maximum: number) =>
  `${path} must be an integer between ${minimum} and ${maximum}`

/**
 * Runs the work twice, once for the error class and once for the message, so the work must be
 * repeatable.
 */
function expectFailure(work: () => void, message: string) {
  expect(work).toThrow(RangeError)
  expect(work).toThrow(message)
}

// Cases on the limit: 65530 + 5 = 65535 still fits 16 bits, frames 0 to 31 make 32, and 64 + 64
// references make 128. Ranges are ordered by frame first, so a range at segment 2 in frame 1 may
// follow one at segment 10 in frame 0.
test.each<[string, BuiltInRecipe]>([
  ['a fade on the whole strip', wholeStrip(fadeUnit())],
  ['the coldest and the warmest white', wholeStrip(fadeUnit({ colors: [cct(154), cct(370)] }))],
  ['the edge of the colour space', wholeStrip(fadeUnit({ colors: [xy(65279)] }))],
  ['a range up to the last segment', onRanges([range(65530, 5)])],
  [
    'side-by-side ranges, then an earlier one in the next frame',
    onRanges([range(0, 10), range(10, 5), range(2, 3, 1)]),
  ],
  ['all 32 frames', onRanges(Array.from({ length: 32 }, (_, frame) => range(0, 1, frame)))],
  ['128 references', onRanges([range(0, 1, 0, Array(64).fill(0)), range(1, 1, 0, Array(64).fill(0))])],
  ['music by itself', wholeStrip(musicUnit({ inputSource: 'phone' }), { loopType: 'once' })],
  ['a doodle over two ranges', onRanges([range(0, 50), range(50, 50)], doodleUnit())],
])('%s is valid', (_, recipe) => {
  expect(() => validateBuiltInRecipe(recipe)).not.toThrow()
})

// The order of the checks is part of what is tested. Variant 4 with speed 101 must report the
// variant, and speed 50.5 with intensity -1 the speed.
describe('the first broken rule is named', () => {
  const musicAlone = 'Music must be the only unit in a Whole/Once Recipe'
  const wrongLayout = 'Recipe scope does not match its range layout'
  const unsupportedDirection = 'Recipe Effect/Variant does not support this direction'

  // Some cases need a second look. `toString` exists on every plain object, so an effect has to be
  // an own key of the table. Palette 256 fails the byte range, while 1 passes that and fails the
  // stricter rule of 0. With one unit the only valid reference is 0, hence the limits 0 and 0.
  // Music by itself still fails while the fixture's default loop is kept, and 65530 + 6 = 65536 is
  // one past the limit.
  test.each<[string, BuiltInRecipe]>([
    [wholeNumber('recipe.units.length', 1, 100), { ...wholeStrip(fadeUnit()), units: [] }],
    [wrongLayout, wholeStrip(fadeUnit(), { ranges: [range(0, 1)] })],
    [wrongLayout, onRanges([])],
    ['Unknown BuiltInEffect: toString', wholeStrip(fadeUnit({ effect: 'toString' as BuiltInEffect }))],
    [wholeNumber('recipe.units[0].variant', 0, 3), wholeStrip(fadeUnit({ variant: 4, speed: 101 }))],
    [wholeNumber('recipe.units[0].speed', 0, 100), wholeStrip(fadeUnit({ speed: 50.5, intensity: -1 }))],
    [wholeNumber('recipe.units[0].paletteId', 0, 255), wholeStrip(fadeUnit({ paletteId: 256 }))],
    ['Recipe ABI v1 requires paletteId 0', wholeStrip(fadeUnit({ paletteId: 1 }))],
    [
      wholeNumber('recipe.units[0].colors.length', 1, 8),
      wholeStrip(fadeUnit({ colors: Array(9).fill(red) })),
    ],
    [unsupportedDirection, wholeStrip(fadeUnit({ direction: 'reverse' }))],
    [unsupportedDirection, wholeStrip(fadeUnit({ direction: 'sideways' as 'forward' }))],
    [
      'Flow SingleColor requires exactly one color',
      wholeStrip(fadeUnit({ effect: 'flow', variant: 2, colors: [red, red] })),
    ],
    [wholeNumber('recipe.units[0].sensitivity', 0, 100), wholeStrip(musicUnit({ sensitivity: undefined }))],
    ['Non-Music units must not include sensitivity', wholeStrip(fadeUnit({ inputSource: 'device' }))],
    ['Doodle requires a Unit role', wholeStrip(doodleUnit({ doodleRole: undefined }))],
    ['Doodle role is only valid for Doodle', wholeStrip(fadeUnit({ doodleRole: 'fill' }))],
    ['HSB saturation must be between 0 and 254', wholeStrip(fadeUnit({ colors: [{ ...red, value2: 255 }] }))],
    [
      'CCT temperature must be 154..370 and value2 must be zero',
      wholeStrip(fadeUnit({ colors: [cct(153)] })),
    ],
    [
      'CCT temperature must be 154..370 and value2 must be zero',
      wholeStrip(fadeUnit({ colors: [{ ...cct(200), value2: 1 }] })),
    ],
    ['XY coordinates must not exceed 65279', wholeStrip(fadeUnit({ colors: [xy(65280)] }))],
    [
      wholeNumber('recipe.units[0].colors[1].value1', 0, 65535),
      wholeStrip(fadeUnit({ colors: [red, xy(65536)] })),
    ],
    [musicAlone, wholeStrip(musicUnit())],
    [musicAlone, wholeStrip(musicUnit(), { loopType: 'once', units: [musicUnit(), fadeUnit()] })],
    [
      'Doodle must be the only WholeEndpoint effect',
      wholeStrip(doodleUnit(), { units: [doodleUnit(), fadeUnit()] }),
    ],
    [
      'Doodle units must not be mixed with other effects',
      { ...onRanges([range(0, 1)]), units: [doodleUnit(), fadeUnit()] },
    ],
    [
      'Doodle segments must share settings and contain one color',
      { ...onRanges([range(0, 1)]), units: [doodleUnit(), doodleUnit({ speed: 51 })] },
    ],
    [
      'Doodle must use contiguous single-frame segment ranges',
      onRanges([range(0, 5), range(6, 5)], doodleUnit()),
    ],
    [
      'Doodle canvas must contain 1..100 logical segments',
      onRanges([range(0, 50), range(50, 51)], doodleUnit()),
    ],
    ['Recipe range end exceeds uint16', onRanges([range(65530, 6)])],
    [wholeNumber('recipe.ranges[1].frameIndex', 0, 31), onRanges([range(0, 1), range(0, 1, 32)])],
    ['Recipe ranges must be ordered by frame and start index', onRanges([range(10, 1), range(5, 1)])],
    ['Recipe ranges must be ordered by frame and start index', onRanges([range(0, 1, 1), range(5, 1, 0)])],
    ['Recipe ranges in the same frame must not overlap', onRanges([range(0, 10), range(5, 1)])],
    [wholeNumber('recipe.ranges[0].unitRef', 0, 0), onRanges([range(0, 1, 0, [0, 1])])],
    [
      'Recipe range reference count exceeds 128',
      onRanges([range(0, 1, 0, Array(65).fill(0)), range(1, 1, 0, Array(64).fill(0))]),
    ],
    ['Recipe frames must be contiguous from zero', onRanges([range(0, 1), range(0, 1, 2)])],
  ])('%s', (message, recipe) => {
    expectFailure(() => validateBuiltInRecipe(recipe), message)
  })
})

test('a recipe must fit the segments of the strip', () => {
  // The doodle covers exactly 100 segments. On 90 it reaches past the end and on 120 it leaves 20
  // uncovered, and both fail; other effects may leave segments free, as the fade on 100 of 120
  // does.
  const doodle = onRanges([range(0, 50), range(50, 50)], doodleUnit())
  expect(() => validateRecipeForActiveSegments(doodle, 100)).not.toThrow()
  expect(() => validateRecipeForActiveSegments(onRanges([range(0, 100)]), 120)).not.toThrow()
  expectFailure(
    () => validateRecipeForActiveSegments(doodle, 90),
    'Recipe range exceeds the active logical segment count',
  )
  expectFailure(
    () => validateRecipeForActiveSegments(doodle, 120),
    'Doodle ranges must cover all active segments',
  )
})

test('a recipe must fit the effects of the strip', () => {
  // This strip knows flow up to variant 3 and nothing else. The recipe format itself allows flow
  // up to 5, so variant 4 is a valid recipe that fails only on this strip.
  const effects = { maximumVariants: { flow: 3 } }
  // The direction has to go with the variant, since flow 3 runs only from the centre and flow 4
  // only towards it. Otherwise the recipe would break a direction rule as well as the one under
  // test.
  const flow = (variant: number, direction: 'fromCenter' | 'toCenter') =>
    wholeStrip(fadeUnit({ effect: 'flow', variant, direction }))

  expect(() => validateRecipeForEffectCapabilities(flow(3, 'fromCenter'), effects)).not.toThrow()
  expectFailure(
    () => validateRecipeForEffectCapabilities(flow(4, 'toCenter'), effects),
    'Recipe variant is not supported: flow/4',
  )
  expectFailure(
    () => validateRecipeForEffectCapabilities(wholeStrip(fadeUnit({ effect: 'wipe' })), effects),
    'Recipe effect is not supported: wipe',
  )
})

/**
 * Masks of directions, where bit n stands for the direction with code n. So `bothWays` is 1 + 2
 * for forward and reverse, and `travelling` adds 4 for back and forth.
 */
const forward = 1
const bothWays = 3
const travelling = 7
const fromCenter = 8
const toCenter = 16
const bidirectional = 32

// The position in a list is the variant, and a list runs up to the effect's highest one. Sums
// combine masks: 35 is 32 + 2 + 1, both ways and bidirectional, and 63 is all six directions.
test.each<[BuiltInEffect, number[]]>([
  ['fade', [forward, forward, forward, forward]],
  ['flow', [travelling, travelling, travelling, fromCenter, toCenter, bidirectional]],
  ['marquee', [travelling, travelling, travelling, travelling, travelling, travelling, 35, fromCenter]],
  ['wipe', [bothWays, bothWays, bothWays, bothWays, fromCenter, toCenter]],
  ['wave', [bothWays, bothWays, bidirectional, fromCenter + toCenter, bothWays]],
  ['particle', [bothWays, forward, forward, forward, forward, forward]],
  ['music', [63, 63, 63, 63]],
  ['doodle', [travelling, forward, forward, forward]],
])('each variant of %s has its directions', (effect, masks) => {
  // Must stay in the order of the direction codes, because the index serves as the bit number.
  const directions = ['forward', 'reverse', 'pingPong', 'fromCenter', 'toCenter', 'bidirectional'] as const
  // Asks for all six directions of a variant and sets a bit for each yes. Flow 3 allows only
  // `fromCenter`, at index 3, so it gives 1 << 3 = 8.
  const found = masks.map((_, variant) =>
    directions.reduce(
      (mask, direction, bit) => mask | (Number(supportsBuiltInDirection(effect, variant, direction)) << bit),
      0,
    ),
  )
  expect(found).toEqual(masks)
})

test('effects are found by their code', () => {
  expect([1, 15].map(builtInEffectFromProtocol)).toEqual(['fade', 'doodle'])
  // The neighbours of the valid codes 1 to 15 on either side.
  for (const code of [0, 16]) {
    expectFailure(() => builtInEffectFromProtocol(code), `Unknown BuiltInEffect: ${code}`)
  }
})

/**
 * Takes values outside 154 to 370 as well, since the failing cases need them. The second value
 * stays 0, as the rule for white demands.
 */
function cct(mireds: number) {
  return { source: 'cct', value1: mireds, value2: 0, brightness: 254 } as const
}

/**
 * Varies the first coordinate and leaves the second at 0, so the limit is tested on the first
 * alone.
 */
function xy(value: number) {
  return { source: 'xy', value1: value, value2: 0, brightness: 254 } as const
}
