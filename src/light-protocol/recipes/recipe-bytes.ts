// The byte form of a recipe: a header, the units, the ranges. Built-in scenes are recognised by it, and
// stored programs keep it. 16-bit fields are little-endian.

import { packUint16LE, readUint16LE } from '../bytes'
import { check } from '../check'
import { ORVO_BLE_MAX_LOGICAL_PAYLOAD_LENGTH } from '../constants'
import { codeName, findCodeName } from '../messages/code-names'
import {
  BUILTIN_EFFECT_PROTOCOL,
  BUILTIN_RECIPE_SCHEMA_VERSION,
  type BuiltInRecipe,
  builtInEffectFromProtocol,
  colorSourceToProtocol,
  DOODLE_ROLE_CODES,
  directionToProtocol,
  loopTypeToProtocol,
  MAX_RECIPE_COLORS,
  MAX_RECIPE_RANGES,
  MAX_RECIPE_UNITS,
  RECIPE_COLOR_SOURCE_CODES,
  RECIPE_DIRECTION_CODES,
  RECIPE_LOOP_TYPE_CODES,
  RECIPE_SCOPE_CODES,
  type RecipeColor,
  type RecipeRange,
  type RecipeUnit,
  scopeToProtocol,
} from './recipe-model'
import { validateBuiltInRecipe } from './recipe-validation'

/**
 * Bits of a unit's flags byte. They tell an omitted field from one whose value is 0, such as
 * sensitivity 0 or the role `fill`.
 */
const hasSensitivity = 1
const hasDoodleRole = 2

/**
 * Validation comes first because Uint8Array.from wraps numbers silently: 256 would be stored as 0.
 * The music `inputSource` has no byte, so recipes that differ only there encode alike and decoding
 * doesn't bring it back.
 */
export function encodeBuiltInRecipe(recipe: BuiltInRecipe): Uint8Array {
  validateBuiltInRecipe(recipe)
  const bytes = Uint8Array.from([
    BUILTIN_RECIPE_SCHEMA_VERSION,
    loopTypeToProtocol(recipe.loopType),
    scopeToProtocol(recipe.scope),
    recipe.units.length,
    recipe.ranges.length,
    ...recipe.units.flatMap(encodeUnit),
    ...recipe.ranges.flatMap(encodeRange),
  ])
  if (bytes.length > ORVO_BLE_MAX_LOGICAL_PAYLOAD_LENGTH) {
    throw new RangeError('Recipe encoding exceeds the ORVO-BLE logical payload limit')
  }
  return bytes
}

/**
 * Nine bytes, one more with a doodle role, and six per colour. The order must mirror decodeUnit,
 * and changing it would alter the bytes by which scenes are recognised.
 */
function encodeUnit(unit: RecipeUnit): number[] {
  const { sensitivity, doodleRole } = unit
  return [
    BUILTIN_EFFECT_PROTOCOL[unit.effect].value,
    unit.variant,
    unit.speed,
    unit.intensity,
    directionToProtocol(unit.direction),
    (sensitivity === undefined ? 0 : hasSensitivity) | (doodleRole === undefined ? 0 : hasDoodleRole),
    sensitivity ?? 0,
    ...(doodleRole === undefined ? [] : [DOODLE_ROLE_CODES[doodleRole]]),
    unit.paletteId,
    unit.colors.length,
    ...unit.colors.flatMap(encodeRecipeColor),
  ]
}

/**
 * Six bytes: hue 0x1234 at saturation and brightness 254 becomes 01 34 12 fe 00 fe. The second
 * value takes two bytes even where it fits into one.
 */
export function encodeRecipeColor({ source, value1, value2, brightness }: RecipeColor): number[] {
  return [colorSourceToProtocol(source), ...packUint16LE(value1), ...packUint16LE(value2), brightness]
}

/**
 * Six bytes and one per reference: start 300, 20 segments, frame 0 and the single unit 0 give 2c
 * 01 14 00 00 01 00.
 */
function encodeRange({ startIndex, segmentCount, frameIndex, unitRefs }: RecipeRange): number[] {
  return [
    ...packUint16LE(startIndex),
    ...packUint16LE(segmentCount),
    frameIndex,
    unitRefs.length,
    ...unitRefs,
  ]
}

/**
 * All the helpers share one reader and move its offset, so the calls must run in the order of the
 * bytes. A bad code fails as soon as it is read.
 */
export function decodeBuiltInRecipe(bytes: Uint8Array): BuiltInRecipe {
  const reader = new RecipeReader(bytes)
  check(reader.byte() === BUILTIN_RECIPE_SCHEMA_VERSION, 'Unsupported Recipe schema')
  const loopType = codeName(RECIPE_LOOP_TYPE_CODES, reader.byte(), 'Recipe LoopType')
  const scope = codeName(RECIPE_SCOPE_CODES, reader.byte(), 'Recipe Scope')
  const unitCount = reader.byte()
  const rangeCount = reader.byte()
  // Zero ranges pass here, since a recipe for the whole light has none; whether the count suits
  // the scope is left to the validation below.
  check(
    unitCount >= 1 && unitCount <= MAX_RECIPE_UNITS && rangeCount <= MAX_RECIPE_RANGES,
    'Invalid Recipe unit/range count',
  )
  const units = Array.from({ length: unitCount }, () => decodeUnit(reader))
  const ranges = Array.from({ length: rangeCount }, () => decodeRange(reader))
  check(reader.remaining === 0, 'Recipe contains trailing bytes')

  const recipe = { loopType, scope, units, ranges }
  // The steps above settle only the shape. Rules on values and between fields, such as saturation
  // 255 or overlapping ranges, are caught here.
  validateBuiltInRecipe(recipe)
  return recipe
}

function decodeUnit(reader: RecipeReader): RecipeUnit {
  const effect = builtInEffectFromProtocol(reader.byte())
  const variant = reader.byte()
  const speed = reader.byte()
  const intensity = reader.byte()
  const direction = codeName(RECIPE_DIRECTION_CODES, reader.byte(), 'Recipe Direction')
  const flags = reader.byte()
  // Flags 4 would leave 4 after masking out the known bits 1 and 2, and fails. Dropping an unknown
  // bit instead would make the recipe encode to other bytes.
  check((flags & ~(hasSensitivity | hasDoodleRole)) === 0, 'Recipe unit contains reserved flags')
  const sensitivity = reader.byte()
  // The sensitivity byte is there even without its flag. A value other than 0 would be lost on
  // decoding, so it is refused.
  check((flags & hasSensitivity) !== 0 || sensitivity === 0, 'Omitted Recipe sensitivity must be zero')
  // The role byte exists only when its flag is set; reading it regardless would shift the palette
  // and everything after it by one.
  const doodleRole = (flags & hasDoodleRole) === 0 ? null : decodeDoodleRole(reader)
  const paletteId = reader.byte()
  const colorCount = reader.byte()
  check(colorCount >= 1 && colorCount <= MAX_RECIPE_COLORS, 'Invalid Recipe color count')
  const colors = Array.from({ length: colorCount }, () => decodeRecipeColor(reader))

  // Omitted fields get no key at all, as spreading false or null adds nothing. Sensitivity depends
  // on the flag, not on its value, so a stated 0 survives.
  return {
    effect,
    variant,
    speed,
    intensity,
    direction,
    ...((flags & hasSensitivity) !== 0 && { sensitivity }),
    ...(doodleRole && { doodleRole }),
    paletteId,
    colors,
  }
}

function decodeDoodleRole(reader: RecipeReader) {
  const role = findCodeName(DOODLE_ROLE_CODES, reader.byte())
  // The test is on the name, so code 0, which is `fill`, passes.
  if (!role) throw new RangeError('Invalid Doodle Unit role')
  return role
}

/**
 * Reads the whole colour before judging it, so a short one is reported as truncated. Limits of hsb
 * and xy values aren't checked here; decodeBuiltInRecipe validates them afterwards.
 */
export function decodeRecipeColor(reader: RecipeReader): RecipeColor {
  const code = reader.byte()
  const value1 = reader.uint16()
  const value2 = reader.uint16()
  const brightness = reader.byte()
  const source = findCodeName(RECIPE_COLOR_SOURCE_CODES, code)
  if (!source || (source === 'cct' && value2 !== 0)) throw new RangeError('Invalid Recipe color encoding')
  return { source, value1, value2, brightness }
}

function decodeRange(reader: RecipeReader): RecipeRange {
  const startIndex = reader.uint16()
  const segmentCount = reader.uint16()
  const frameIndex = reader.byte()
  const referenceCount = reader.byte()
  check(referenceCount > 0, 'Recipe range references must not be empty')
  return { startIndex, segmentCount, frameIndex, unitRefs: [...reader.bytes(referenceCount)] }
}

/** Reads front to back; whatever reaches past the end fails as truncated. */
export class RecipeReader {
  readonly #bytes: Uint8Array
  #offset = 0

  constructor(bytes: Uint8Array) {
    this.#bytes = bytes
  }

  get remaining(): number {
    return this.#bytes.length - this.#offset
  }

  /**
   * An empty rest has already thrown in `bytes`, so the default 0 only satisfies the type.
   */
  byte(): number {
    const [value = 0] = this.bytes(1)
    return value
  }

  uint16(): number {
    return readUint16LE(this.bytes(2), 0)
  }

  /**
   * The length is checked before the offset moves, so a failed read consumes nothing. The result
   * is a view on the same memory, not a copy; callers that keep the bytes must copy them, as
   * decodeRange does by spreading.
   */
  bytes(length: number): Uint8Array {
    check(length <= this.remaining, 'Recipe is truncated')
    const start = this.#offset
    this.#offset += length
    return this.#bytes.subarray(start, this.#offset)
  }
}
