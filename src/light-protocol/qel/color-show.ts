// The colour show of a light, as its attributes, its commands and its stored scenes carry it: the loop type,
// the sequence of units, what they have in common, and the target ranges (none for the whole light).
//
// A recipe of the largest size has to fit one body, so colours and ranges are packed into octets.

import { assertIntegerInRange, assertUint16, packUint16LE } from '../bytes'
import { check } from '../check'
import { codeName } from '../messages/code-names'
import { musicInputSourceFromProtocol, musicInputSourceToProtocol } from '../messages/music-codes'
import { decodeRecipeColor, encodeRecipeColor, RecipeReader } from '../recipes/recipe-bytes'
import {
  BUILTIN_EFFECT_PROTOCOL,
  type BuiltInRecipe,
  builtInEffectFromProtocol,
  DOODLE_ROLE_CODES,
  directionToProtocol,
  loopTypeToProtocol,
  RECIPE_DIRECTION_CODES,
  RECIPE_LOOP_TYPE_CODES,
  type RecipeColor,
  type RecipeRange,
  type RecipeUnit,
} from '../recipes/recipe-model'
import { validateBuiltInRecipe, validateRecipeColor } from '../recipes/recipe-validation'
import { Qel } from './body'
import type { QelRequest } from './messages'
import { children, field, octets, QelStatusError, type QelValue, type TlvNode, tlv, uint } from './tlv'

/** One colour on a row of logical segments. */
export type StaticColorRange = { start: number; count: number; color: RecipeColor }

/**
 * `recipeNode` validates, so an invalid recipe throws here, before there is a request. No endpoint
 * is named, which lets `qelInvokeRequest` fill in `Qel.endpoint`.
 */
export const qelColorShowStart = (recipe: BuiltInRecipe): QelRequest => ({
  cluster: Qel.color,
  command: Qel.showStart,
  fields: recipeNode(recipe),
})

/**
 * Makes one octet string for each range, in the order given: start and count as two bytes each,
 * low byte first, then the colour. Start 300 and count 5 become 2C 01 05 00.
 */
export function qelColorShowStaticRanges(ranges: readonly StaticColorRange[]): QelRequest {
  const packed = ranges.map((range) => {
    // Has to come before packing: `Uint8Array.of` keeps the low eight bits of a larger number
    // without an error.
    validateStaticRange(range)
    const { start, count, color } = range
    return tlv.bytes(
      Uint8Array.of(...packUint16LE(start), ...packUint16LE(count), ...encodeRecipeColor(color)),
    )
  })
  const fields = tlv.struct([tlv.array(packed, 0)])
  return { cluster: Qel.color, command: Qel.showStaticRanges, fields }
}

export const qelColorShowStop = (): QelRequest => ({ cluster: Qel.color, command: Qel.showStop })

/** The ranges of a static show request. */
export function decodeStaticRanges(fields: QelValue | null): StaticColorRange[] {
  return children(field(fields, 0), 'array').map((node) => {
    const reader = new RecipeReader(octets(node))
    // The members are evaluated from left to right, and that is the order in which the bytes are
    // consumed. Reordering them changes what is read.
    const range = { start: reader.uint16(), count: reader.uint16(), color: decodeRecipeColor(reader) }
    check(reader.remaining === 0, 'Static range contains trailing bytes')
    // The bytes can hold values that no range may have, such as a count of 0, so a decoded range
    // passes the same check as one to be sent.
    validateStaticRange(range)
    return range
  })
}

function validateStaticRange({ start, count, color }: StaticColorRange): void {
  assertUint16('start', start)
  assertIntegerInRange('count', count, 1, 0xffff)
  validateRecipeColor(color, 'color')
}

/** A valid recipe as a struct with the loop type, sequence, defaults and target at tags 0 to 3. */
export function recipeNode(recipe: BuiltInRecipe, tag: number | null = null): TlvNode {
  validateBuiltInRecipe(recipe)
  // The palette id is written once, under the defaults, and taken from the first unit; `unitNode`
  // leaves it out. `unitFromNode` gives that id to each unit, so it survives a round trip when all
  // units share it. Without units it is 0.
  const [{ paletteId } = { paletteId: 0 }] = recipe.units
  // The scope isn't written. `decodeQelRecipe` derives it from the ranges, which is why their
  // array is present even when empty.
  return tlv.struct(
    [
      tlv.uint(loopTypeToProtocol(recipe.loopType), 0),
      tlv.array(recipe.units.map(unitNode), 1),
      tlv.struct([tlv.uint(paletteId, 0)], 2),
      tlv.array(recipe.ranges.map(packRange), 3),
    ],
    tag,
  )
}

/**
 * The loop type is read before `decodeQelRecipe` starts, so a missing one fails with
 * "qel_value_invalid:uint" and not with the error of that method.
 */
export function recipeFromNode(node: QelValue | null): BuiltInRecipe {
  return decodeQelRecipe(uint(field(node, 0)), field(node, 1), field(node, 2), field(node, 3))
}

/** Fails with "qel_recipe_builtin_required" when the light shows anything but a recipe that we know. */
export function decodeQelRecipe(
  loop: number,
  sequence: QelValue | null,
  defaults: QelValue | null,
  target: QelValue | null,
): BuiltInRecipe {
  try {
    // The ranges come first because the scope depends on them: none means "wholeEndpoint", one or
    // more means "segmentRanges".
    const ranges = children(target, 'array').map(unpackRange)
    const paletteId = uint(field(defaults, 0))
    const recipe: BuiltInRecipe = {
      loopType: codeName(RECIPE_LOOP_TYPE_CODES, loop, 'loop type'),
      scope: ranges.length === 0 ? 'wholeEndpoint' : 'segmentRanges',
      units: children(sequence, 'array').map((unit) => unitFromNode(unit, paletteId)),
      ranges,
    }
    // The steps above check kinds and codes one by one. This checks the recipe as a whole, by the
    // same rules as `recipeNode` before sending.
    validateBuiltInRecipe(recipe)
    return recipe
  } catch (error) {
    // A refusal by the light must stay recognisable to the caller. Other errors become the one
    // below, with the first error kept as its cause.
    if (error instanceof QelStatusError) throw error
    throw new Error('qel_recipe_builtin_required', { cause: error })
  }
}

/**
 * Optional members are left out when undefined, not written as null, since the reader takes a
 * missing tag as "not set". A sensitivity of 0 is written.
 */
function unitNode(unit: RecipeUnit): TlvNode {
  const { sensitivity, inputSource, doodleRole } = unit
  return tlv.struct([
    tlv.uint(BUILTIN_EFFECT_PROTOCOL[unit.effect].value, 0),
    tlv.uint(unit.variant, 1),
    tlv.uint(unit.speed, 2),
    tlv.uint(unit.intensity, 3),
    tlv.uint(directionToProtocol(unit.direction), 4),
    tlv.bytes(Uint8Array.from(unit.colors.flatMap(encodeRecipeColor)), 5),
    ...(sensitivity === undefined ? [] : [tlv.uint(sensitivity, 6)]),
    ...(inputSource === undefined ? [] : [tlv.uint(musicInputSourceToProtocol(inputSource), 7)]),
    ...(doodleRole === undefined ? [] : [tlv.uint(DOODLE_ROLE_CODES[doodleRole], 8)]),
  ])
}

function unitFromNode(node: TlvNode, paletteId: number): RecipeUnit {
  // These are nodes or null, not numbers. A node is truthy even when its value is 0, so the
  // spreads below keep a sensitivity of 0 and add no key for a missing tag.
  const sensitivity = field(node, 6)
  const inputSource = field(node, 7)
  const doodleRole = field(node, 8)
  return {
    effect: builtInEffectFromProtocol(uint(field(node, 0))),
    variant: uint(field(node, 1)),
    speed: uint(field(node, 2)),
    intensity: uint(field(node, 3)),
    direction: codeName(RECIPE_DIRECTION_CODES, uint(field(node, 4)), 'direction'),
    paletteId,
    colors: unpackColors(octets(field(node, 5))),
    ...(sensitivity && { sensitivity: uint(sensitivity) }),
    ...(inputSource && { inputSource: musicInputSourceFromProtocol(uint(inputSource)) }),
    ...(doodleRole && { doodleRole: codeName(DOODLE_ROLE_CODES, uint(doodleRole), 'doodle role') }),
  }
}

/**
 * No count is stored with the colours: they follow one another until the octets end. Empty octets
 * give an empty list.
 */
function unpackColors(bytes: Uint8Array): RecipeColor[] {
  const reader = new RecipeReader(bytes)
  const colors: RecipeColor[] = []
  while (reader.remaining > 0) colors.push(decodeRecipeColor(reader))
  return colors
}

/**
 * Two bytes for the start, two for the count, one for the frame, then one for each unit reference.
 * Start 60000, count 1, frame 0 and references 99 and 98 become 60 EA 01 00 00 63 62.
 */
function packRange({ startIndex, segmentCount, frameIndex, unitRefs }: RecipeRange): TlvNode {
  return tlv.bytes(
    Uint8Array.of(...packUint16LE(startIndex), ...packUint16LE(segmentCount), frameIndex, ...unitRefs),
  )
}

/**
 * The references have no length of their own: whatever follows the first five bytes belongs to
 * them, so they must be read last.
 */
function unpackRange(node: TlvNode): RecipeRange {
  const reader = new RecipeReader(octets(node))
  return {
    startIndex: reader.uint16(),
    segmentCount: reader.uint16(),
    frameIndex: reader.byte(),
    unitRefs: [...reader.bytes(reader.remaining)],
  }
}
