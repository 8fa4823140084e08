// What a saved effect of the library holds: a recipe, a painting of single segments, or a doodle that moves.

import {
  hasExactKeys,
  isNumberWithin,
  isOneOf,
  isPlainRecord,
  isWholeNumberWithin,
  type PlainRecord,
} from '../plain-values'
import type { LightStripDirection } from './built-in/built-in-effects'
import { type DoodleRole, doodleRoles, isWholePercent } from './built-in/built-in-parameters'
import { maxUint16 } from './color-show/color-show-target'
import { holdsEffect, type LightStripRecipe, validateLightStripRecipe } from './color-show/strip-recipe'
import { deepFreeze } from './deep-freeze'
import { isRgb, type Rgb } from './strip-color'

/**
 * `kind` tells the three apart, and checking it narrows the type. A value from outside counts as a
 * design once `validateStripEffectDesign` has returned null for it.
 */
export type StripEffectDesign = StripRecipeDesign | StripSegmentDesign | StripDoodleDesign

export type StripRecipeDesign = {
  schemaVersion: 1
  kind: 'recipe'
  /** A snapshot was read back from a strip and is kept as it was. */
  mode: 'simple' | 'mixed' | 'snapshot'
  recipe: LightStripRecipe
}

/**
 * Valid with 1 to `segmentCount` assignments. Segments may be missing, and `withDarkRest` fills
 * them in.
 */
export type StripSegmentDesign = {
  schemaVersion: 1
  kind: 'segment'
  segmentCount: number
  /** In ascending order of their index. */
  assignments: StripSegmentAssignment[]
}

/** `relativeBrightness` is 255 for the full brightness of the colour. */
export type StripSegmentAssignment = { index: number; rgb: Rgb; relativeBrightness: number }

/**
 * Narrower than a painting: at most 100 segments, and `speed` is a whole percent.
 */
export type StripDoodleDesign = {
  schemaVersion: 1
  kind: 'doodle'
  segmentCount: number
  /** One cell for each segment. */
  canvas: StripDoodleCell[]
  effect: StripDoodleEffect
  speed: number
}

/** `brightness` in percent. */
export type StripDoodleCell = { rgb: Rgb; brightness: number; role: DoodleRole }

/**
 * Taken from the table's keys, which the validator reads too, so a movement added there is known
 * to both.
 */
export type StripDoodleEffect = keyof typeof doodleMovements

/**
 * The first three share variant 0 and differ in direction alone, so a movement is told by the
 * pair. `satisfies` checks the entries but keeps their exact keys, which `StripDoodleEffect`
 * needs.
 */
export const doodleMovements = deepFreeze({
  clockwise: { variant: 0, direction: 'forward' },
  counterClockwise: { variant: 0, direction: 'reverse' },
  loop: { variant: 0, direction: 'ping-pong' },
  gradient: { variant: 1, direction: 'forward' },
  flash: { variant: 2, direction: 'forward' },
  breathe: { variant: 3, direction: 'forward' },
} satisfies Record<string, { variant: number; direction: LightStripDirection }>)

/**
 * As a strip is to be told it. Segments that nobody painted are dark: left out, they would go on with whatever they
 * showed before.
 */
export function withDarkRest(design: StripEffectDesign): StripEffectDesign {
  // The other kinds come back as the same object; a doodle already has a cell for each segment.
  if (design.kind !== 'segment') return design
  // With 3 segments and assignments on 0 and 2, index 1 is not in the map and gets black at
  // brightness 0. The result has one assignment for each segment, in ascending order.
  const painted = new Map(design.assignments.map((assignment) => [assignment.index, assignment]))
  const assignments = Array.from(
    { length: design.segmentCount },
    (_, index) => painted.get(index) ?? { index, rgb: black, relativeBrightness: 0 },
  )
  // The design passed in stays as it was, but the painted assignments are shared with it, not
  // copied.
  return { ...design, assignments }
}

/**
 * One array serves all the filled-in segments, so writing into one of their colours would change
 * the others.
 */
const black: Rgb = [0, 0, 0]

/** Nobody has put any colour on it yet. */
export function isUnpainted(design: StripEffectDesign): boolean {
  // An empty painting can be held while editing, although the validator refuses it with
  // 'effect_segment_shape'.
  if (design.kind === 'segment') return design.assignments.length === 0
  return design.kind === 'doodle' && design.canvas.every(isDarkBackground)
}

/**
 * Either brightness 0 or a black colour is dark enough. A dark cell with another role still counts
 * as painted.
 */
const isDarkBackground = ({ rgb, brightness, role }: StripDoodleCell) =>
  role === 'background' && (brightness === 0 || Math.max(...rgb) === 0)

/**
 * Gives the code of the first problem found, or null for a valid design. Recipes branch off before
 * the segment count is read, since they have none.
 */
export function validateStripEffectDesign(value: unknown): string | null {
  if (!isPlainRecord(value) || value.schemaVersion !== 1) return 'effect_schema'
  if (value.kind === 'recipe') return findRecipeDesignIssue(value)

  const { segmentCount } = value
  // Also narrows the count to a number for the two calls below.
  if (!isWholeNumberWithin(segmentCount, 1, maxUint16)) return 'effect_segment_count'
  if (value.kind === 'doodle') return findDoodleDesignIssue(value, segmentCount)
  if (value.kind === 'segment') return findSegmentDesignIssue(value, segmentCount)
  return 'effect_kind'
}

function findRecipeDesignIssue(design: PlainRecord): string | null {
  const { mode, recipe } = design
  // Four members leave room for just one beside `schemaVersion`, `kind` and `mode`. If that one
  // isn't `recipe`, the recipe is undefined and its own validator refuses it.
  if (Object.keys(design).length !== 4 || !isOneOf(mode, ['simple', 'mixed', 'snapshot'])) {
    return 'effect_recipe_shape'
  }
  const issue = validateLightStripRecipe(recipe)
  // The mode is looked at only after the recipe has passed its validator; the cast relies on that.
  return issue ?? (fitsMode(recipe as LightStripRecipe, mode) ? null : 'effect_recipe_mode')
}

function fitsMode(recipe: LightStripRecipe, mode: StripRecipeDesign['mode']): boolean {
  switch (mode) {
    case 'simple':
      return recipe.units.length === 1
    case 'mixed':
      return recipe.loopType === 'Loop' && !holdsEffect(recipe, 'Music') && !holdsEffect(recipe, 'Doodle')
    case 'snapshot':
      return true
  }
}

function findDoodleDesignIssue(design: PlainRecord, segmentCount: number): string | null {
  const { canvas, effect, speed } = design
  // Comparing with the table's own keys keeps out inherited names such as 'toString'. The limit of
  // 100 comes on top of the wider one already checked.
  const hasShape =
    hasExactKeys(design, ['schemaVersion', 'kind', 'segmentCount', 'canvas', 'effect', 'speed']) &&
    segmentCount <= 100 &&
    isOneOf(effect, Object.keys(doodleMovements)) &&
    isWholePercent(speed)
  if (!hasShape || !Array.isArray(canvas) || canvas.length !== segmentCount) return 'effect_doodle_shape'
  return canvas.every(isDoodleCell) ? null : 'effect_doodle_cell'
}

function isDoodleCell(value: unknown): boolean {
  return (
    isPlainRecord(value) &&
    hasExactKeys(value, ['rgb', 'brightness', 'role']) &&
    isRgb(value.rgb) &&
    isNumberWithin(value.brightness, 0, 100) &&
    isOneOf(value.role, doodleRoles)
  )
}

function findSegmentDesignIssue(design: PlainRecord, segmentCount: number): string | null {
  const { assignments } = design
  const hasShape = hasExactKeys(design, ['schemaVersion', 'kind', 'segmentCount', 'assignments'])
  // No segment may be painted twice, so more assignments than segments can't be right.
  if (!hasShape || !Array.isArray(assignments) || !isWholeNumberWithin(assignments.length, 1, segmentCount)) {
    return 'effect_segment_shape'
  }
  // `areAssignments` reads three members and lets others pass, so extra ones have to be caught
  // here.
  const areExact = assignments.every(
    (assignment) =>
      isPlainRecord(assignment) && hasExactKeys(assignment, ['index', 'rgb', 'relativeBrightness']),
  )
  return areExact && areAssignments(assignments, segmentCount) ? null : 'effect_segment_assignment'
}

/** Each on a segment of the strip, none twice, in ascending order. */
export function areAssignments(assignments: readonly unknown[], segmentCount: number): boolean {
  // The lowest index that the next assignment may have. For indexes 0 and 2 on 3 segments it goes
  // from 0 to 1 to 3. For 1 and 1 it is 2 after the first, so the second is refused; one check
  // thus covers order, duplicates and range.
  let firstFree = 0
  return assignments.every((assignment) => {
    if (!isPlainRecord(assignment)) return false
    const { index, rgb, relativeBrightness } = assignment
    if (!isWholeNumberWithin(index, firstFree, segmentCount - 1)) return false
    firstFree = index + 1
    return isRgb(rgb) && isWholeNumberWithin(relativeBrightness, 0, 255)
  })
}
