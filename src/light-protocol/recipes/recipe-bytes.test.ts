/*
 * Pins the byte form of recipes in both directions, with hex text as the reference. Known recipes
 * must encode to exact bytes and decode back, and malformed bytes must fail with the message of
 * the check that catches them. Seeded noise then looks for bytes that decode but would be written
 * back differently. The last group covers the six-byte state prefix that stands before a running
 * recipe.
 */
import { describe, expect, test } from 'vitest'
import { damaged, seededRandom } from '../random-bytes.fixture'
import { doodleUnit, fadeUnit, musicUnit, onRanges, range, red, wholeStrip } from './recipe.fixture'
import { decodeBuiltInRecipe, encodeBuiltInRecipe } from './recipe-bytes'
import type { BuiltInRecipe } from './recipe-model'
import { decodeRecipeState } from './recipe-state'
import { LIGHT_RECIPE_TEMPLATES } from './recipe-templates'
import { validateBuiltInRecipe } from './recipe-validation'

const hex = (bytes: Uint8Array) => Buffer.from(bytes).toString('hex')
/**
 * Spaces in the hex texts only group the bytes into header, unit, colours and ranges; they are
 * dropped before parsing.
 */
const bytesOf = (text: string) => new Uint8Array(Buffer.from(text.replaceAll(' ', ''), 'hex'))

/**
 * Header: schema 1, loop, whole light, one unit, no ranges. Unit: effect 1, variant 0, speed and
 * intensity 0x32 = 50, then zeros for direction, flags, sensitivity and palette, and one colour.
 * The colour is hsb with hue 0, saturation 254 and brightness 254. That makes 5 + 9 + 6 = 20
 * bytes.
 */
const fade = '01 01 00 01 00  01 00 32 32 00 00 00 00 01  01 00 00 fe 00 fe'
/**
 * The two halves of 0x1234 differ, so swapped bytes would show: it must appear as 34 12.
 */
const farOrange = { source: 'hsb', value1: 0x1234, value2: 254, brightness: 254 } as const

test.each<[string, BuiltInRecipe, string]>([
  ['a fade', wholeStrip(fadeUnit()), fade],
  [
    'music with its sensitivity',
    wholeStrip(musicUnit(), { loopType: 'once' }),
    '01 00 00 01 00  0e 00 32 32 00 01 46 00 01  01 00 00 fe 00 fe',
  ],
  [
    'a doodle with its role, on a range',
    onRanges([range(0, 100)], doodleUnit({ doodleRole: 'background' })),
    '01 01 01 01 01  0f 00 32 32 00 02 00 01 00 01  01 00 00 fe 00 fe  00 00 64 00 00 01 00',
  ],
  [
    'little-endian fields',
    onRanges([range(300, 20)], fadeUnit({ colors: [farOrange] })),
    '01 01 01 01 01  01 00 32 32 00 00 00 00 01  01 34 12 fe 00 fe  2c 01 14 00 00 01 00',
  ],
])('%s has its bytes', (_, recipe, text) => {
  expect(hex(encodeBuiltInRecipe(recipe))).toBe(hex(bytesOf(text)))
  expect(decodeBuiltInRecipe(bytesOf(text))).toEqual(recipe)
})

test('the largest recipe fits into one message', () => {
  // A unit with eight colours takes 9 + 8 × 6 = 57 bytes and a range with one reference 7, so this
  // recipe has 5 + 5700 + 700 = 6405 bytes.
  const units = Array(100).fill(fadeUnit({ colors: Array(8).fill(red) }))
  const ranges = Array.from({ length: 100 }, (_, index) => range(index, 1))
  const recipe = { ...onRanges(ranges), units }
  expect(decodeBuiltInRecipe(encodeBuiltInRecipe(recipe))).toEqual(recipe)
})

describe('malformed recipes', () => {
  // Most texts stop right after the offending byte, so the named check has to fire before the
  // reader runs out. A colour is judged after all six of its bytes, which is why those cases are
  // complete.
  test.each([
    ['Recipe is truncated', ''],
    ['Recipe is truncated', '01 01 00 01 00'],
    ['Unsupported Recipe schema', '02'],
    ['Unknown Recipe LoopType: 3', '01 03'],
    ['Unknown Recipe Scope: 2', '01 01 02'],
    ['Invalid Recipe unit/range count', '01 01 00 00 00'],
    ['Invalid Recipe unit/range count', '01 01 01 01 65'],
    ['Unknown BuiltInEffect: 16', '01 01 00 01 00  10'],
    ['Unknown Recipe Direction: 6', '01 01 00 01 00  01 00 32 32 06'],
    ['Recipe unit contains reserved flags', '01 01 00 01 00  01 00 32 32 00 04'],
    ['Omitted Recipe sensitivity must be zero', '01 01 00 01 00  01 00 32 32 00 00 05'],
    ['Invalid Doodle Unit role', '01 01 00 01 00  0f 00 32 32 00 02 00 02'],
    ['Invalid Recipe color count', '01 01 00 01 00  01 00 32 32 00 00 00 00 09'],
    ['Invalid Recipe color encoding', '01 01 00 01 00  01 00 32 32 00 00 00 00 01  02 c8 00 01 00 fe'],
    ['Invalid Recipe color encoding', '01 01 00 01 00  01 00 32 32 00 00 00 00 01  04 00 00 00 00 fe'],
    [
      'HSB saturation must be between 0 and 254',
      '01 01 00 01 00  01 00 32 32 00 00 00 00 01  01 00 00 ff 00 fe',
    ],
    [
      'Recipe range references must not be empty',
      `${fade.replace('01 01 00 01 00', '01 01 01 01 01')} 00 00 01 00 00 00`,
    ],
    ['Recipe contains trailing bytes', `${fade} 00`],
  ])('%s: %s', (message, text) => {
    // One assertion pins the error class and the other the message, as a single toThrow checks
    // just one of them.
    expect(() => decodeBuiltInRecipe(bytesOf(text))).toThrow(RangeError)
    expect(() => decodeBuiltInRecipe(bytesOf(text))).toThrow(message)
  })

  test('noise never decodes to anything but a valid recipe with these bytes', () => {
    const random = seededRandom(7)
    const originals = [
      ...LIGHT_RECIPE_TEMPLATES.map((template) => template.recipe),
      onRanges([range(0, 10), range(10, 5), range(2, 3, 1)]),
      onRanges([range(0, 50), range(50, 50)], doodleUnit()),
    ].map(encodeBuiltInRecipe)
    // Counts the survivors: if all the noise were rejected, the loop would pass without comparing
    // anything.
    let decodedCount = 0

    for (let round = 0; round < 5_000; round += 1) {
      const noisy = damaged(random, originals[random(originals.length)] ?? new Uint8Array())
      const recipe = decodeOrNull(noisy)
      if (!recipe) continue
      decodedCount += 1
      validateBuiltInRecipe(recipe)
      // The comparison is with the noisy bytes, not the original, because damage may yield another
      // valid recipe. It fails if the decoder ignores a bit that the encoder can't restore.
      expect(hex(encodeBuiltInRecipe(recipe))).toBe(hex(noisy))
    }
    expect(decodedCount).toBeGreaterThan(100)
  })
})

describe('recipe state', () => {
  const stopped = { running: false, sourceSceneId: 0, currentUnit: 0, currentFrame: 0 }
  const running = { running: true, sourceSceneId: 254, currentUnit: 1, currentFrame: 2 }

  test('stopped and running', () => {
    expect(decodeRecipeState(bytesOf('00 00 00 00 00 00'))).toEqual(stopped)
    // The prefix reads running, scene 0xfe = 254, unit 1, frame 2 and length 0x0014 = 20, which is
    // the size of the fade.
    expect(decodeRecipeState(bytesOf(`01 fe 01 02 14 00 ${fade}`))).toEqual({
      ...running,
      recipe: wholeStrip(fadeUnit()),
    })
  })

  // Scene 255 is refused, and length 0x13 = 19 disagrees with the 20 bytes that follow. In the
  // last case length 0 matches the empty rest, so the prefix passes and the recipe decoder is what
  // fails.
  test.each([
    ['Recipe is truncated', '00 00 00 00 00'],
    ['Stopped RecipeState must be empty', '00 00 00 00 00 00 00'],
    ['Stopped RecipeState must be empty', '00 00 01 00 00 00'],
    ['Invalid RecipeState prefix', '02 00 00 00 00 00'],
    ['Invalid RecipeState prefix', `01 ff 00 00 14 00 ${fade}`],
    ['Invalid RecipeState prefix', `01 00 00 00 13 00 ${fade}`],
    ['Recipe is truncated', '01 00 00 00 00 00'],
  ])('%s: %s', (message, text) => {
    expect(() => decodeRecipeState(bytesOf(text))).toThrow(message)
  })
})

function decodeOrNull(bytes: Uint8Array): BuiltInRecipe | null {
  try {
    return decodeBuiltInRecipe(bytes)
  } catch (error) {
    // Anything but a range error fails the test here instead of counting as a rejection.
    expect(error).toBeInstanceOf(RangeError)
    return null
  }
}
