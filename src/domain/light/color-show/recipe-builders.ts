// Turns paintings, doodles and entries of the effect catalog into recipes. Whatever is built here belongs to
// the caller and may be changed.

import { isWholeNumberWithin } from '../../plain-values'
import type { StripAbiUnit } from '../built-in/built-in-parameters'
import { stripManualEffects } from '../built-in/manual-effects'
import {
  areAssignments,
  doodleMovements,
  type StripDoodleCell,
  type StripDoodleEffect,
  type StripSegmentDesign,
} from '../effect-design'
import { lightLevelToPercent } from '../level-units'
import { lightStripAbiRevision } from '../revisions'
import { type HueSaturationColor, type Rgb, rgbHueAndSaturation, sameSegmentPaintColor } from '../strip-color'
import type { ColorShowRange } from './color-show-target'
import { type LightStripRecipe, type StripBuiltInUnit, validateLightStripRecipe } from './strip-recipe'

/**
 * A run of segmentCount neighbouring segments from startIndex on, all in one colour.
 */
export type StripPaintRange = { startIndex: number; segmentCount: number; color: HueSaturationColor }

/** The brightness falls on one of the strip's 254 levels. */
export function stripRgbColor(rgb: Rgb, brightnessPercent = 100): HueSaturationColor {
  // Hue and saturation don't tell how bright the RGB value is, so its strongest channel is
  // multiplied into the level. The divisor is 255 × 100, for the channel and the percentage: 255
  // at 50 % gives 255 × 254 × 50 / 25,500 = 127.
  return colorAtLevel(rgb, Math.round((Math.max(...rgb) * 254 * brightnessPercent) / 25_500))
}

/**
 * Takes a level that is already rounded, so both ways of computing brightness end in the same
 * percentages.
 */
function colorAtLevel(rgb: Rgb, level: number): HueSaturationColor {
  return { mode: 'hueSaturation', ...rgbHueAndSaturation(rgb), brightnessPercent: lightLevelToPercent(level) }
}

/** Neighbouring segments of one colour become one range; segments without a colour stay out. */
export function stripSegmentRanges({
  assignments,
  segmentCount,
}: Pick<StripSegmentDesign, 'assignments' | 'segmentCount'>): StripPaintRange[] {
  // Tested first so that an empty painting gets a code of its own.
  if (assignments.length === 0) throw new Error('segment_assignments_empty')
  if (!areAssignments(assignments, segmentCount)) throw new Error('segment_assignment_invalid')

  const ranges: StripPaintRange[] = []
  for (const { index, rgb, relativeBrightness } of assignments) {
    // Channel and relative brightness both run to 255, hence the divisor 255 × 255. Full red at
    // 128 gives 127.5 before rounding, a little under the half, and so level 127.
    const level = Math.round((Math.max(...rgb) * relativeBrightness * 254) / 65_025)
    const color = colorAtLevel(rgb, level)
    const last = ranges.at(-1)
    // Only the latest range can grow, and only by the segment right after its end. Colours are
    // compared after rounding to levels, so paints that differ by less than a level can still
    // merge.
    if (last && last.startIndex + last.segmentCount === index && sameSegmentPaintColor(last.color, color)) {
      last.segmentCount += 1
    } else {
      ranges.push({ startIndex: index, segmentCount: 1, color })
    }
  }
  return ranges
}

/**
 * Gives each range a standard unit that jumps to its colour with hold time 0. Units and ranges
 * come from the same list, so range n refers to unit n. More than 100 runs therefore fail with
 * recipe_units.
 */
export function stripSegmentRecipe(
  design: Pick<StripSegmentDesign, 'assignments' | 'segmentCount'>,
): LightStripRecipe {
  const ranges = stripSegmentRanges(design)
  const recipe: LightStripRecipe = {
    schemaVersion: 1,
    abiRevision: lightStripAbiRevision,
    loopType: 'Once',
    units: ranges.map(({ color }) => ({ kind: 'standard', transitionMode: 'Jump', holdTime: 0, color })),
    target: {
      scope: 'segmentRanges',
      ranges: ranges.map(({ startIndex, segmentCount }, unit) => rangeOf(startIndex, segmentCount, unit)),
    },
  }
  return checked(recipe, design.segmentCount)
}

/**
 * Cells that look alike share a unit, and neighbouring cells of the same unit share a range. Every
 * cell is covered, so the ranges run without a gap from segment 0 to the canvas length, as the
 * doodle layout demands.
 */
export function stripDoodleRecipe(
  canvas: readonly StripDoodleCell[],
  effect: StripDoodleEffect,
  speed: number,
): LightStripRecipe {
  const units: StripBuiltInUnit[] = []
  const unitIndexes = new Map<string, number>()
  const ranges: ColorShowRange[] = []
  for (const [segment, cell] of canvas.entries()) {
    const unit = doodleUnit(cell, effect, speed)
    // The text serves as the unit's identity: doodleUnit writes its members in a fixed order, and
    // effect and speed are the same for all cells, so keys differ by colour and role alone.
    const key = JSON.stringify(unit)
    // push returns the new length, so the first unit gets 1 - 1 = 0. The ?? matters because 0 is a
    // valid index that || would treat as missing.
    const index = unitIndexes.get(key) ?? units.push(unit) - 1
    unitIndexes.set(key, index)

    const last = ranges.at(-1)
    // Cells come in order without gaps, so the same unit as in the last range means a direct
    // neighbour. On the first cell there is no last range, and undefined never equals an index.
    if (last?.colorShowSequenceIndex[0] === index) last.segmentCount += 1
    else ranges.push(rangeOf(segment, 1, index))
  }
  const recipe: LightStripRecipe = {
    schemaVersion: 1,
    abiRevision: lightStripAbiRevision,
    loopType: 'Loop',
    units,
    target: { scope: 'segmentRanges', ranges },
  }
  // The canvas length counts as the strip's segment count. An empty canvas fails with
  // recipe_units, one of more than 100 cells with recipe_doodle_layout.
  return checked(recipe, canvas.length)
}

/**
 * Variant, speed, intensity and direction are equal for all cells of a canvas, and each unit has
 * one colour; the layout check in strip-recipe.ts refuses anything else.
 */
function doodleUnit(cell: StripDoodleCell, effect: StripDoodleEffect, speed: number): StripBuiltInUnit {
  const { variant, direction } = doodleMovements[effect]
  return {
    kind: 'builtIn',
    parameters: {
      payloadVersion: 1,
      effect: 'Doodle',
      variant,
      speed,
      intensity: 100,
      direction,
      paletteId: 0,
      colors: [stripRgbColor(cell.rgb, cell.brightness)],
      role: cell.role,
    },
  }
}

/**
 * Refers to a single unit in frame 0, the only form that a doodle canvas accepts.
 */
const rangeOf = (startIndex: number, segmentCount: number, unit: number): ColorShowRange => ({
  startIndex,
  segmentCount,
  frameIndex: 0,
  colorShowSequenceIndex: [unit],
})

/**
 * Turns the validator's code into an exception with that code as its message, and otherwise hands
 * back the same object.
 */
function checked(recipe: LightStripRecipe, activeSegmentCount: number): LightStripRecipe {
  const issue = validateLightStripRecipe(recipe, activeSegmentCount)
  if (issue) throw new Error(issue)
  return recipe
}

/** An empty canvas: every segment black, unless told otherwise, and part of the background. */
export function createStripDoodle(
  segmentCount: number,
  rgb: Rgb = [0, 0, 0],
  brightness = 0,
): StripDoodleCell[] {
  if (!isWholeNumberWithin(segmentCount, 1, 100)) throw new Error('doodle_segment_count')
  // The channels are taken apart so that each cell gets a new array and shares none with the
  // caller or its neighbours.
  const [red, green, blue] = rgb
  return Array.from({ length: segmentCount }, () => ({
    rgb: [red, green, blue],
    brightness,
    role: 'background',
  }))
}

/**
 * Music has to play once or validation refuses it; other effects loop. Without an id,
 * manualStripUnit picks its own default.
 */
export function defaultStripRecipe(manualEffectId?: string): LightStripRecipe {
  const parameters = manualStripUnit(manualEffectId)
  return {
    schemaVersion: 1,
    abiRevision: lightStripAbiRevision,
    loopType: parameters.effect === 'Music' ? 'Once' : 'Loop',
    units: [{ kind: 'builtIn', parameters }],
    target: { scope: 'wholeEndpoint' },
  }
}

export function manualStripUnit(manualEffectId = 'fade-0'): StripAbiUnit {
  const effect = stripManualEffects.find(({ id }) => id === manualEffectId)
  if (!effect) throw new Error('recipe_effect')
  // The catalog entry is shared by all callers, so they get a copy that they can change.
  return cloneStrip(effect.parameters)
}

/** Whether the recipe can be taken apart into layers: built-in effects that take turns on the whole strip. */
export function editableStripDiy(value: unknown): boolean {
  // Any input is allowed, null included, since the cast below is reached only by a valid recipe.
  // No segment count is given, so the answer doesn't depend on a particular strip.
  if (validateLightStripRecipe(value) !== null) return false
  const { units, loopType, target } = value as LightStripRecipe
  return (
    (units.length === 1 || loopType === 'Loop') &&
    target.scope === 'wholeEndpoint' &&
    units.every(({ kind }) => kind === 'builtIn')
  )
}

/** A deep copy of plain data. */
export const cloneStrip = <Value>(value: Value): Value => JSON.parse(JSON.stringify(value))
