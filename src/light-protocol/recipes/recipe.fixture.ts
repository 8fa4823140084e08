// Small valid recipes for tests, which break one thing at a time.

import type { BuiltInRecipe, RecipeColor, RecipeRange, RecipeUnit } from './recipe-model'

export const red: RecipeColor = { source: 'hsb', value1: 0, value2: 254, brightness: 254 }

/**
 * The changes are spread last, so they win over the defaults, even where they set a field to
 * undefined.
 */
export function fadeUnit(changes: Partial<RecipeUnit> = {}): RecipeUnit {
  return {
    effect: 'fade',
    variant: 0,
    speed: 50,
    intensity: 50,
    direction: 'forward',
    paletteId: 0,
    colors: [red],
    ...changes,
  }
}

/**
 * Needs loopType 'once' as well to form a valid recipe, since wholeStrip sets 'loop' by default.
 */
export const musicUnit = (changes: Partial<RecipeUnit> = {}) =>
  fadeUnit({ effect: 'music', sensitivity: 70, ...changes })
export const doodleUnit = (changes: Partial<RecipeUnit> = {}) =>
  fadeUnit({ effect: 'doodle', doodleRole: 'fill', ...changes })

export function wholeStrip(unit: RecipeUnit, changes: Partial<BuiltInRecipe> = {}): BuiltInRecipe {
  return { loopType: 'loop', scope: 'wholeEndpoint', units: [unit], ranges: [], ...changes }
}

/**
 * Holds a single unit, so ranges may refer only to unit 0, which is what range() does by default.
 */
export function onRanges(ranges: readonly RecipeRange[], unit = fadeUnit()): BuiltInRecipe {
  return wholeStrip(unit, { scope: 'segmentRanges', ranges })
}

export function range(startIndex: number, segmentCount: number, frameIndex = 0, unitRefs = [0]): RecipeRange {
  return { startIndex, segmentCount, frameIndex, unitRefs }
}
