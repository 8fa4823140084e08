/*
 * Rejects a malformed built-in recipe by throwing, and returns nothing when it passes. The general
 * check goes from the list sizes to the single units, then to the layouts that music and doodle
 * demand, and last to the ranges. Later steps lean on earlier ones: unit references, for example,
 * are compared with a unit count already known to be at least 1. The checks against a given light
 * run the general one first, then compare ranges with its segment count or variants with its
 * effect limits. No state is kept between calls.
 */
import { assertByte, assertIntegerInRange, assertPercent, assertUint16 } from '../bytes'
import { check } from '../check'
import { supportsBuiltInDirection } from './recipe-directions'
import {
  BUILTIN_EFFECT_PROTOCOL,
  type BuiltInRecipe,
  type EffectCapabilities,
  isBuiltInEffect,
  MAX_RECIPE_COLORS,
  MAX_RECIPE_RANGE_REFERENCES,
  MAX_RECIPE_RANGES,
  MAX_RECIPE_UNITS,
  type RecipeColor,
  type RecipeRange,
  type RecipeUnit,
} from './recipe-model'

/** Throws a range error that names the first broken rule. */
export function validateBuiltInRecipe(recipe: BuiltInRecipe): void {
  const { units, ranges, scope } = recipe
  assertIntegerInRange('recipe.units.length', units.length, 1, MAX_RECIPE_UNITS)
  assertIntegerInRange('recipe.ranges.length', ranges.length, 0, MAX_RECIPE_RANGES)
  // Both sides must agree: a whole-endpoint recipe has no ranges, and the other scope has at least
  // one. With wholeEndpoint and one range this reads true === false and throws.
  check((scope === 'wholeEndpoint') === (ranges.length === 0), 'Recipe scope does not match its range layout')

  for (const [index, unit] of units.entries()) validateUnit(unit, `recipe.units[${index}]`)
  validateMusicLayout(recipe)
  validateDoodleLayout(recipe)
  validateRanges(recipe)
}

/** Also asks whether the ranges fit a light with that many active logical segments. */
export function validateRecipeForActiveSegments(recipe: BuiltInRecipe, activeSegmentCount: number): void {
  validateBuiltInRecipe(recipe)
  assertIntegerInRange('activeSegmentCount', activeSegmentCount, 1, 0xffff)
  // The end is exclusive, so a range from 10 with 5 segments fits a light with 15. A
  // whole-endpoint recipe has no ranges and passes with any valid count.
  check(
    recipe.ranges.every((range) => rangeEnd(range) <= activeSegmentCount),
    'Recipe range exceeds the active logical segment count',
  )

  // Doodle ranges are known by now to start at 0 and leave no gaps, so the end of the last one is
  // the size of the drawing. Ranges 0 to 4 and 4 to 10 pass on 10 segments and throw on 12. A
  // whole-endpoint doodle has no last range and skips this.
  const lastRange = recipe.ranges.at(-1)
  if (lastRange && hasDoodle(recipe)) {
    check(rangeEnd(lastRange) === activeSegmentCount, 'Doodle ranges must cover all active segments')
  }
}

/** Also asks whether the light has every unit's effect in that variant. */
export function validateRecipeForEffectCapabilities(
  recipe: BuiltInRecipe,
  effects: EffectCapabilities,
): void {
  validateBuiltInRecipe(recipe)
  for (const { effect, variant } of recipe.units) {
    const maximumVariant = effects.maximumVariants[effect]
    // Tests for undefined and not for a falsy value, because a maximum of 0 still allows variant
    // 0.
    if (maximumVariant === undefined) throw new RangeError(`Recipe effect is not supported: ${effect}`)
    check(variant <= maximumVariant, `Recipe variant is not supported: ${effect}/${variant}`)
  }
}

function validateUnit(unit: RecipeUnit, path: string): void {
  const { effect, variant, colors } = unit
  // Has to come before the next line, which reads the effect's protocol entry and would find none
  // for an unknown name.
  check(isBuiltInEffect(effect), `Unknown BuiltInEffect: ${effect}`)
  assertIntegerInRange(`${path}.variant`, variant, 0, BUILTIN_EFFECT_PROTOCOL[effect].maximumVariant)
  assertPercent(`${path}.speed`, unit.speed)
  assertPercent(`${path}.intensity`, unit.intensity)
  assertByte(`${path}.paletteId`, unit.paletteId)
  check(unit.paletteId === 0, 'Recipe ABI v1 requires paletteId 0')
  assertIntegerInRange(`${path}.colors.length`, colors.length, 1, MAX_RECIPE_COLORS)
  check(
    supportsBuiltInDirection(effect, variant, unit.direction),
    'Recipe Effect/Variant does not support this direction',
  )
  if (effect === 'flow' && variant === 2) {
    check(colors.length === 1, 'Flow SingleColor requires exactly one color')
  }
  validateMusicSettings(unit, path)
  validateDoodleRole(unit)
  for (const [index, color] of colors.entries()) validateRecipeColor(color, `${path}.colors[${index}]`)
}

function validateMusicSettings({ effect, sensitivity, inputSource }: RecipeUnit, path: string): void {
  if (effect !== 'music') {
    check(
      sensitivity === undefined && inputSource === undefined,
      'Non-Music units must not include sensitivity',
    )
    return
  }
  // A missing sensitivity becomes NaN so that the percent check still judges it. The input source,
  // by contrast, may be left out.
  assertPercent(`${path}.sensitivity`, sensitivity ?? Number.NaN)
  check(
    inputSource === undefined || inputSource === 'device' || inputSource === 'phone',
    'Invalid Music input source',
  )
}

function validateDoodleRole({ effect, doodleRole }: RecipeUnit): void {
  if (effect === 'doodle') {
    check(doodleRole === 'fill' || doodleRole === 'background', 'Doodle requires a Unit role')
  } else {
    check(doodleRole === undefined, 'Doodle role is only valid for Doodle')
  }
}

/**
 * The source decides what the two values may hold; one that is neither hsb nor cct gets the XY
 * limits. Brightness stops at 254, so 255 throws although it fits a byte.
 */
export function validateRecipeColor({ source, value1, value2, brightness }: RecipeColor, path: string): void {
  assertUint16(`${path}.value1`, value1)
  assertUint16(`${path}.value2`, value2)
  assertIntegerInRange(`${path}.brightness`, brightness, 0, 254)
  if (source === 'hsb') {
    check(value2 <= 254, 'HSB saturation must be between 0 and 254')
  } else if (source === 'cct') {
    check(
      value1 >= 154 && value1 <= 370 && value2 === 0,
      'CCT temperature must be 154..370 and value2 must be zero',
    )
  } else {
    check(value1 <= 65279 && value2 <= 65279, 'XY coordinates must not exceed 65279')
  }
}

function validateMusicLayout({ units, scope, loopType }: BuiltInRecipe): void {
  if (!units.some((unit) => unit.effect === 'music')) return
  check(
    units.length === 1 && scope === 'wholeEndpoint' && loopType === 'once',
    'Music must be the only unit in a Whole/Once Recipe',
  )
}

const hasDoodle = ({ units }: BuiltInRecipe) => units.some((unit) => unit.effect === 'doodle')

/** A doodle fills the whole light with one unit, or is a drawing of side-by-side ranges in a single frame. */
export function validateDoodleLayout(recipe: BuiltInRecipe): void {
  if (!hasDoodle(recipe)) return
  const { units, ranges, scope } = recipe
  if (scope === 'wholeEndpoint') {
    check(units.length === 1, 'Doodle must be the only WholeEndpoint effect')
    return
  }

  check(
    units.every((unit) => unit.effect === 'doodle'),
    'Doodle units must not be mixed with other effects',
  )
  // Colours and roles may differ between the segments; only the fields in sharesSettings have to
  // match those of the first unit.
  check(
    units.every((unit) => unit.colors.length === 1 && sharesSettings(unit, units[0])),
    'Doodle segments must share settings and contain one color',
  )

  // Serves as the running total and as the start the next range must have. Counts 3 and 2 need
  // starts 0 and 3 and give 5; a second start of 4 would leave a gap and throw.
  let segmentCount = 0
  for (const range of ranges) {
    check(
      range.frameIndex === 0 && range.unitRefs.length === 1 && range.startIndex === segmentCount,
      'Doodle must use contiguous single-frame segment ranges',
    )
    segmentCount += range.segmentCount
  }
  check(segmentCount >= 1 && segmentCount <= 100, 'Doodle canvas must contain 1..100 logical segments')
}

function sharesSettings(unit: RecipeUnit, first: RecipeUnit | undefined): boolean {
  return (
    unit.variant === first?.variant &&
    unit.speed === first.speed &&
    unit.intensity === first.intensity &&
    unit.direction === first.direction
  )
}

function validateRanges({ units, ranges }: BuiltInRecipe): void {
  let previous: RecipeRange | null = null
  let referenceCount = 0
  for (const [index, range] of ranges.entries()) {
    const path = `recipe.ranges[${index}]`
    assertUint16(`${path}.startIndex`, range.startIndex)
    assertIntegerInRange(`${path}.segmentCount`, range.segmentCount, 1, 0xffff)
    // Start and count can each fit uint16 while their sum does not: 65000 + 1000 is 66000.
    check(rangeEnd(range) <= 0xffff, 'Recipe range end exceeds uint16')
    assertIntegerInRange(`${path}.frameIndex`, range.frameIndex, 0, 31)
    assertIntegerInRange(`${path}.unitRefs.length`, range.unitRefs.length, 1, 255)
    if (previous) validateRangeOrder(previous, range)
    for (const unitRef of range.unitRefs) {
      assertIntegerInRange(`${path}.unitRef`, unitRef, 0, units.length - 1)
    }
    referenceCount += range.unitRefs.length
    previous = range
  }
  check(referenceCount <= MAX_RECIPE_RANGE_REFERENCES, 'Recipe range reference count exceeds 128')

  // The ranges are in frame order here, so the last one holds the highest frame.
  const frames = new Set(ranges.map((range) => range.frameIndex))
  // Frames 0, 0, 1 give two distinct values and 1 + 1, which match. Frames 0, 2 give two against
  // three and throw, as does a lone range in frame 1.
  check(!previous || frames.size === previous.frameIndex + 1, 'Recipe frames must be contiguous from zero')
}

function validateRangeOrder(previous: RecipeRange, range: RecipeRange): void {
  const isSameFrame = range.frameIndex === previous.frameIndex
  check(
    isSameFrame ? range.startIndex >= previous.startIndex : range.frameIndex > previous.frameIndex,
    'Recipe ranges must be ordered by frame and start index',
  )
  // Ranges in a frame are sorted by start, so comparing neighbours is enough to rule out overlap.
  // After a range from 0 with 5 segments, start 5 is accepted and 4 is not; gaps are allowed.
  check(
    !isSameFrame || range.startIndex >= rangeEnd(previous),
    'Recipe ranges in the same frame must not overlap',
  )
}

/**
 * The first index after the range: start 4 with 6 segments gives 10.
 */
const rangeEnd = ({ startIndex, segmentCount }: RecipeRange) => startIndex + segmentCount
