/*
 * Sends recipes, still colours and scene answers through the packers and decoders of the colour
 * show and checks what comes out. Sample recipes built from one shared unit go to TLV bytes and
 * back, so a round trip covers the node layout as well as the byte layout. Other cases feed
 * refusals, values just outside their range and thousands of damaged copies, and expect either an
 * error or a result that still passes validation.
 */
import { expect, test } from 'vitest'
import { readDamaged } from '../random-bytes.fixture'
import {
  type BuiltInRecipe,
  LIGHT_RECIPE_TEMPLATES,
  type RecipeUnit,
  validateBuiltInRecipe,
} from '../recipes'
import { Qel } from './body'
import {
  decodeQelRecipe,
  decodeStaticRanges,
  qelColorShowStart,
  qelColorShowStaticRanges,
  recipeFromNode,
  recipeNode,
} from './color-show'
import { qelInvokeRequest } from './messages'
import { decodeQelScene, decodeQelSceneMembership, QelSceneCommand, qelScene } from './recipe-scenes'
import { QelStatusError, tlv } from './tlv'
import { decodeTlv, encodeTlv } from './tlv-bytes'

const color = { source: 'xy', value1: 65279, value2: 65279, brightness: 254 } as const
const unit: RecipeUnit = {
  effect: 'marquee',
  variant: 7,
  speed: 100,
  intensity: 100,
  direction: 'fromCenter',
  paletteId: 0,
  colors: Array(8).fill(color),
}

/** As many units, ranges and references as a recipe may have. */
const largest: BuiltInRecipe = {
  loopType: 'shuffle',
  scope: 'segmentRanges',
  units: Array(100).fill(unit),
  ranges: Array.from({ length: 100 }, (_, index) => ({
    startIndex: 60_000 + index,
    segmentCount: 1,
    frameIndex: 0,
    unitRefs: index < 28 ? [99, 98] : [index],
  })),
}
/**
 * With the doodle below, this covers the three optional members of a unit: sensitivity and input
 * source here, the role there.
 */
const music: BuiltInRecipe = {
  loopType: 'once',
  scope: 'wholeEndpoint',
  units: [{ ...unit, effect: 'music', variant: 0, sensitivity: 70, inputSource: 'phone' }],
  ranges: [],
}
/**
 * The unit is spread from `unit`, not from the music unit, so it has no sensitivity or input
 * source and tags 6 and 7 stay unwritten.
 */
const doodle: BuiltInRecipe = {
  ...music,
  units: [
    {
      ...unit,
      effect: 'doodle',
      variant: 0,
      direction: 'pingPong',
      doodleRole: 'background',
      colors: [color],
    },
  ],
}

const recipes: { name: string; recipe: BuiltInRecipe }[] = [
  { name: 'the largest recipe', recipe: largest },
  { name: 'music from the phone', recipe: music },
  { name: 'a doodle', recipe: doodle },
  ...LIGHT_RECIPE_TEMPLATES.map(({ id, recipe }) => ({ name: `template ${id}`, recipe })),
]

test.each(recipes)('$name reaches the light unchanged', ({ recipe }) => {
  expect(recipeFromNode(decodeTlv(encodeTlv(recipeNode(recipe))))).toEqual(recipe)
})

test('the largest recipe fits one frame, to be shown and to be stored', () => {
  // 65535 is the largest group id that takes two bytes. The scene request carries the same recipe
  // as the show plus both ids, so it is the longer of the two.
  const scene = qelScene({ command: QelSceneCommand.add, groupId: 65535, sceneId: 253, recipe: largest })
  for (const request of [qelColorShowStart(largest), scene]) {
    expect(qelInvokeRequest(0xffffffff, [request]).length).toBeLessThanOrEqual(8192)
  }
})

test('a show without known units is no recipe, and a refusal stays one', () => {
  const none = tlv.null()
  expect(() => decodeQelRecipe(0, none, none, none)).toThrow('qel_recipe_builtin_required')
  // An empty target passes as "whole light", so this call gets one step further than the one
  // before and fails at the missing palette id.
  expect(() => decodeQelRecipe(3, none, none, tlv.array([]))).toThrow('qel_recipe_builtin_required')
  const refused = { kind: 'status', value: 4 } as const
  expect(() => decodeQelRecipe(0, refused, refused, refused)).toThrow(new QelStatusError(4))
})

test('a damaged recipe is refused or still valid', () => {
  const read = readDamaged(encodeTlv(recipeNode(doodle)), (copy) => recipeFromNode(decodeTlv(copy)))
  // `readDamaged` drops refused copies. Without this line the loop below would pass even if every
  // copy had been refused.
  expect(read).not.toEqual([])
  for (const recipe of read) validateBuiltInRecipe(recipe)
})

// Each case lies one step outside its limit: count 0 below 1, brightness 255 above 254,
// temperature 371 above 370.
test.each([
  ['no segment', { start: 0, count: 0, color }, 'count must be an integer between 1 and 65535'],
  [
    'a level too bright',
    { start: 0, count: 1, color: { ...color, brightness: 255 } },
    'color.brightness must be an integer between 0 and 254',
  ],
  [
    'a white too warm',
    { start: 0, count: 1, color: { ...color, source: 'cct', value1: 371, value2: 0 } },
    'CCT temperature must be 154..370',
  ],
] as const)('still colours with %s are refused', (_, range, message) => {
  expect(() => qelColorShowStaticRanges([range])).toThrow(message)
})

test('damaged still colours are refused or could be sent', () => {
  const still = { start: 0, count: 5, color: { ...color, source: 'hsb', value2: 254 } } as const
  const { fields } = qelColorShowStaticRanges([still])
  const read = readDamaged(encodeTlv(fields ?? expect.unreachable()), (copy) =>
    decodeStaticRanges(decodeTlv(copy)),
  )
  expect(read).not.toEqual([])
  // Packing runs the range checks again, so a decoded range that could not be sent throws here and
  // fails the test.
  for (const ranges of read) qelColorShowStaticRanges(ranges)
})

const response = (...fields: Parameters<typeof tlv.struct>[0]) => ({
  path: { endpoint: Qel.endpoint, cluster: Qel.scenes, item: 1 },
  fields: tlv.struct(fields),
})

test('answers about scenes name a status and ids in their range', () => {
  // Status 23 comes with a group and a scene but no recipe, so the status has to be looked at
  // before the rest.
  const notFound = response(tlv.uint(23, 0), tlv.uint(0, 1), tlv.uint(1, 2))
  expect(() => decodeQelScene(notFound)).toThrow(new QelStatusError(23))
  // The ids go through an arrow function because `map` also passes the index, which `tlv.uint`
  // would take as a tag.
  const scenes = (...ids: number[]) =>
    response(
      tlv.uint(0, 0),
      tlv.uint(77, 1),
      tlv.uint(9, 2),
      tlv.array(
        ids.map((id) => tlv.uint(id)),
        3,
      ),
    )
  expect(decodeQelSceneMembership(scenes(1, 254))).toEqual({ groupId: 9, sceneIds: [1, 254], capacity: 77 })
  expect(() => decodeQelSceneMembership(scenes(255))).toThrow('Invalid GroupID/SceneID')
})
