// A light strip recipe: a colour show as the cloud writes it, of built-in effects and of colours that are
// reached by a transition and then held.

import {
  hasOnlyKeys,
  isOneOf,
  isPlainRecord,
  isWholeNumberWithin,
  type PlainRecord,
} from '../../plain-values'
import { type StripAbiUnit, validateStripAbiUnit } from '../built-in/built-in-parameters'
import { lightStripAbiRevision } from '../revisions'
import { colorModes, isLightStripColor, type LightStripColor } from '../strip-color'
import {
  type ColorShowRange,
  type ColorShowTarget,
  maxUint16,
  validateColorShowTarget,
} from './color-show-target'

export type LightStripRecipe = {
  schemaVersion: 1
  /**
   * The structure check accepts any text but an empty one; the full check wants exactly
   * lightStripAbiRevision.
   */
  abiRevision: string
  loopType: 'Once' | 'Loop'
  /**
   * Between 1 and 100. The target's ranges refer to them by their place in this list.
   */
  units: StripRecipeUnit[]
  target: ColorShowTarget
  defaults?: StripRecipeDefaults
}

export type StripRecipeUnit = StripBuiltInUnit | StripStandardUnit

/**
 * Exactly these two members; a third one makes the unit invalid.
 */
export type StripBuiltInUnit = { kind: 'builtIn'; parameters: StripAbiUnit }

/** Times in ticks; what is left out comes from the recipe's defaults. */
export type StripStandardUnit = {
  kind: 'standard'
  transitionMode: TransitionMode
  color: LightStripColor
  transitionTime?: number
  holdTime?: number
  /** Only AsymBreath has one, and it is never inherited. */
  fadeOutTime?: number
  options?: StripUnitOptions
}

export type TransitionMode = (typeof transitionModes)[number]

export const transitionModes = ['Linear', 'Jump', 'DipToBlack', 'DipToWhite', 'AsymBreath'] as const

/**
 * Whole numbers from 0 to 7.
 */
export type StripUnitOptions = { easing?: number; colorPath?: number }

/**
 * Fills in times and options for standard units. Each of those still has to name its own
 * transitionMode, and only here may the options hold a colorMode.
 */
export type StripRecipeDefaults = {
  transitionMode?: TransitionMode
  transitionTime?: number
  holdTime?: number
  options?: StripUnitOptions & { colorMode?: LightStripColor['mode'] }
}

/**
 * The first problem of shape, version, units or target; the units themselves aren't looked at.
 * Without a segment count the ranges may reach as far as the format goes.
 */
export function validateLightStripRecipeStructure(
  recipe: unknown,
  activeSegmentCount: number = maxUint16,
): string | null {
  if (!isPlainRecord(recipe)) return 'recipe_shape'
  const { schemaVersion, abiRevision, loopType, units, target } = recipe
  const namesRevision = typeof abiRevision === 'string' && abiRevision !== ''
  // Comes before the search for unknown members, so a recipe of a newer version is reported as
  // such and not as misshapen.
  if (schemaVersion !== 1 || !namesRevision || !isOneOf(loopType, ['Once', 'Loop'])) return 'recipe_version'
  if (!Array.isArray(units) || !isWholeNumberWithin(units.length, 1, 100)) return 'recipe_units'
  if (!hasOnlyKeys(recipe, recipeMembers)) return 'recipe_shape'

  // Only the first issue counts. The number of units goes along because the ranges refer to units
  // by index.
  const [issue] = validateColorShowTarget(target, { sequenceLength: units.length, activeSegmentCount })
  // The cast holds because the target had no issue; the limits below read its ranges without
  // checking them again.
  return issue ? issue.code : findRangeLimitIssue(target as ColorShowTarget)
}

/**
 * Returns the first problem as a code, or null. The order matters: structure first, then revision
 * and defaults, then each unit, and last the rules for the recipe as a whole, which rely on every
 * unit being valid. Callers use null as leave to treat the value as a LightStripRecipe.
 */
export function validateLightStripRecipe(value: unknown, activeSegmentCount?: number): string | null {
  const structureIssue = validateLightStripRecipeStructure(value, activeSegmentCount)
  if (structureIssue) return structureIssue

  const recipe = value as LightStripRecipe
  if (recipe.abiRevision !== lightStripAbiRevision) return 'recipe_abi_revision'
  // Must precede the units, since their timing reads the defaults. Null is refused here; in
  // isTimed it would throw, as a default parameter only replaces undefined.
  if (recipe.defaults !== undefined && !isDefaults(recipe.defaults)) return 'recipe_defaults'
  for (const unit of recipe.units) {
    const issue = findUnitIssue(unit, recipe.defaults)
    if (issue) return issue
  }
  // One Music unit is enough to put the whole recipe under the music rules, and the same goes for
  // Doodle below.
  if (holdsEffect(recipe, 'Music') && !isMusicLayout(recipe)) return 'recipe_music_layout'
  const isDoodle = holdsEffect(recipe, 'Doodle')
  return isDoodle && !isDoodleLayout(recipe, activeSegmentCount) ? 'recipe_doodle_layout' : null
}

/**
 * Reads the parameters of built-in units directly, so the units must have been validated before.
 */
export function holdsEffect({ units }: LightStripRecipe, effect: StripAbiUnit['effect']): boolean {
  return units.some((unit) => unit.kind === 'builtIn' && unit.parameters.effect === effect)
}

const recipeMembers = ['schemaVersion', 'abiRevision', 'loopType', 'units', 'target', 'defaults']

/**
 * Limits of a recipe on top of the general target rules: 100 ranges, frames 0 to 31, and 128
 * references. References are summed over all ranges, so a unit that two ranges play counts twice.
 */
function findRangeLimitIssue(target: ColorShowTarget): string | null {
  if (target.scope === 'wholeEndpoint') return null
  const { ranges } = target
  if (ranges.length > 100) return 'recipe_ranges'
  if (ranges.some(({ frameIndex }) => frameIndex > 31)) return 'recipe_frames'
  const references = ranges.reduce(
    (sum, { colorShowSequenceIndex }) => sum + colorShowSequenceIndex.length,
    0,
  )
  return references > 128 ? 'recipe_references' : null
}

function isDefaults(value: unknown): boolean {
  return (
    isPlainRecord(value) &&
    hasOnlyKeys(value, ['transitionMode', 'transitionTime', 'holdTime', 'options']) &&
    isAbsentOr(isTransitionMode, value.transitionMode) &&
    isAbsentOr(isDefaultOptions, value.options) &&
    isAbsentOr(isTicks, value.transitionTime) &&
    isAbsentOr(isTicks, value.holdTime)
  )
}

/**
 * Takes colorMode out and passes the rest to the check for unit options, so both share the same
 * limits.
 */
function isDefaultOptions(value: unknown): boolean {
  if (!isPlainRecord(value)) return false
  const { colorMode, ...unitOptions } = value
  return isAbsentOr((mode) => isOneOf(mode, colorModes), colorMode) && isUnitOptions(unitOptions)
}

function isUnitOptions(value: unknown): boolean {
  const isOption = (option: unknown) => isWholeNumberWithin(option, 0, 7)
  return (
    isPlainRecord(value) &&
    hasOnlyKeys(value, ['easing', 'colorPath']) &&
    isAbsentOr(isOption, value.easing) &&
    isAbsentOr(isOption, value.colorPath)
  )
}

/**
 * Zero is a valid time, so code that reads times must tell it from a missing one.
 */
export const isTicks = (value: unknown): value is number => isWholeNumberWithin(value, 0, maxUint16)

const isTransitionMode = (value: unknown) => isOneOf(value, transitionModes)
/**
 * Only undefined counts as absent; null goes to the check and fails there.
 */
const isAbsentOr = (fits: (value: unknown) => boolean, value: unknown) => value === undefined || fits(value)

function findUnitIssue(unit: unknown, defaults: StripRecipeDefaults | undefined): string | null {
  if (!isPlainRecord(unit)) return 'recipe_unit'
  if (unit.kind === 'builtIn') {
    // Kind is one of the two members. If the other isn't parameters, undefined is passed on and
    // refused with the validator's own code.
    return Object.keys(unit).length === 2 ? validateStripAbiUnit(unit.parameters) : 'recipe_unit'
  }
  // Shape comes before timing: a hold time of null ends here, whereas the ?? in isTimed would
  // quietly take the default instead.
  if (unit.kind !== 'standard' || !isStandardShape(unit)) return 'recipe_unit'
  if (!isTimed(unit, defaults)) return 'recipe_unit_timing'
  return isLightStripColor(unit.color) ? null : 'builtin_color'
}

const standardUnitMembers = [
  'kind',
  'transitionMode',
  'color',
  'transitionTime',
  'holdTime',
  'fadeOutTime',
  'options',
]

function isStandardShape(unit: PlainRecord): boolean {
  return (
    hasOnlyKeys(unit, standardUnitMembers) &&
    isTransitionMode(unit.transitionMode) &&
    isAbsentOr(isTicks, unit.transitionTime) &&
    isAbsentOr(isTicks, unit.holdTime) &&
    isAbsentOr(isTicks, unit.fadeOutTime) &&
    isAbsentOr(isUnitOptions, unit.options)
  )
}

/**
 * Says whether the unit has the times that its mode needs, counting those from the defaults. A
 * linear unit without times passes with defaults of transition 5 and hold 0, but not with the
 * transition alone.
 */
function isTimed(unit: PlainRecord, defaults: StripRecipeDefaults = {}): boolean {
  const hasHold = (unit.holdTime ?? defaults.holdTime) !== undefined
  const hasTransition = (unit.transitionTime ?? defaults.transitionTime) !== undefined
  // Looks at the unit alone. The comparison below works both ways: AsymBreath must have a
  // fade-out, and other modes must not.
  const hasFadeOut = unit.fadeOutTime !== undefined
  return (
    hasHold &&
    (hasTransition || unit.transitionMode === 'Jump') &&
    hasFadeOut === (unit.transitionMode === 'AsymBreath')
  )
}

function isMusicLayout({ units, target, loopType }: LightStripRecipe): boolean {
  return units.length === 1 && target.scope === 'wholeEndpoint' && loopType === 'Once'
}

/** One doodle for the whole strip, or a canvas: runs of one colour each, side by side from segment 0 on. */
function isDoodleLayout({ units, target }: LightStripRecipe, activeSegmentCount?: number): boolean {
  // The ranges of a canvas tell which unit plays where; without them there is room for one doodle
  // only.
  if (target.scope === 'wholeEndpoint') return units.length === 1
  // A null end, or 0 when there are no ranges, falls outside 1 to 100 and fails below.
  const end = canvasEnd(target.ranges)
  return (
    moveTogether(units) &&
    isWholeNumberWithin(end, 1, 100) &&
    (activeSegmentCount === undefined || end === activeSegmentCount)
  )
}

/**
 * All units of a canvas must be doodles of one colour with the same variant, speed, intensity and
 * direction. Colour and role may differ between them.
 */
function moveTogether(units: StripRecipeUnit[]): boolean {
  const movements = units.map((unit) => {
    if (unit.kind !== 'builtIn' || unit.parameters.effect !== 'Doodle') return null
    const { variant, speed, intensity, direction, colors } = unit.parameters
    // Joined into text because two arrays with equal contents aren't equal under ===.
    return colors.length === 1 ? [variant, speed, intensity, direction].join() : null
  })
  // The first must be tested for null, or a list without a single fitting doodle would count as
  // all alike. A null further on differs from the first and fails by itself.
  return movements[0] !== null && movements.every((movement) => movement === movements[0])
}

/** Null when the ranges leave a gap, move on to another frame or play several units in turn. */
function canvasEnd(ranges: ColorShowRange[]): number | null {
  let end = 0
  for (const { startIndex, segmentCount, frameIndex, colorShowSequenceIndex } of ranges) {
    // Each range must start where the one before it ended, which rules out gaps, overlaps and a
    // different order. Ranges of 10 from 0 and 20 from 10 bring the end to 10 and then 30; a
    // second start at 11 gives null.
    if (frameIndex !== 0 || colorShowSequenceIndex.length !== 1 || startIndex !== end) return null
    end += segmentCount
  }
  return end
}
