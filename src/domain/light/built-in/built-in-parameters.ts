// The settings of a built-in effect, played by itself or as one unit of a recipe, which may also be a doodle.

import {
  hasOnlyKeys,
  isOneOf,
  isPlainRecord,
  isWholeNumberWithin,
  type PlainRecord,
} from '../../plain-values'
import { isLightStripColor, type LightStripColor } from '../strip-color'
import {
  type LightStripBuiltInEffect,
  type LightStripDirection,
  lightStripBuiltInEffects,
  lightStripDirections,
  stripAbiDirections,
} from './built-in-effects'

/**
 * `variant` is bounded by the effect's `highestVariant`, `speed` and `intensity` are whole
 * percents, and there are one to eight colours.
 */
type CommonParameters = {
  payloadVersion: 1
  variant: number
  speed: number
  intensity: number
  direction: LightStripDirection
  /** Colours are always given one by one. */
  paletteId: 0
  colors: LightStripColor[]
}

type PlainParameters = CommonParameters & { effect: Exclude<LightStripBuiltInEffect, 'Music'> }
type MusicParameters = CommonParameters & { effect: 'Music'; sensitivity: number }

export type LightStripBuiltIn = PlainParameters | MusicParameters

export type StripAbiUnit =
  | PlainParameters
  | (MusicParameters & { inputSource?: 'device' })
  | (CommonParameters & { effect: 'Doodle'; role: DoodleRole })

export type DoodleRole = (typeof doodleRoles)[number]

export const doodleRoles = ['fill', 'background'] as const

/**
 * Any other key makes the value fail by its shape. `role` and `inputSource` are left out on
 * purpose of the list: the checks of recipe units take them off before they call
 * `validateLightStripBuiltIn`.
 */
const memberNames = [
  'payloadVersion',
  'effect',
  'speed',
  'intensity',
  'direction',
  'variant',
  'paletteId',
  'colors',
  'sensitivity',
]

/**
 * Returns null for a valid value, otherwise the code of the first check that fails, so the order
 * of the checks decides what a value with several mistakes is told. The direction only has to be a
 * known one here; whether the effect can run that way is checked for recipe units alone.
 */
export function validateLightStripBuiltIn(value: unknown): string | null {
  if (!isPlainRecord(value) || !hasOnlyKeys(value, memberNames)) return 'builtin_shape'
  if (value.payloadVersion !== 1) return 'builtin_version'

  const effect = lightStripBuiltInEffects.find(({ name }) => name === value.effect)
  if (!effect) return 'builtin_effect'
  if (!isWholeNumberWithin(value.variant, 0, effect.highestVariant)) return 'builtin_variant'

  // Music must have a sensitivity; for the other effects even null is refused.
  const sensitivityFits =
    effect.name === 'Music' ? isWholePercent(value.sensitivity) : value.sensitivity === undefined
  if (!sensitivityFits) return 'builtin_sensitivity'
  if (!isWholePercent(value.speed) || !isWholePercent(value.intensity)) return 'builtin_parameters'
  if (!isOneOf(value.direction, lightStripDirections)) return 'builtin_direction'
  if (value.paletteId !== 0) return 'builtin_palette'
  if (!Array.isArray(value.colors) || !isWholeNumberWithin(value.colors.length, 1, 8)) return 'builtin_colors'
  return value.colors.every(isLightStripColor) ? null : 'builtin_color'
}

/**
 * Checks the members first and then the rules that join several of them: the direction must suit
 * the effect and variant, and Flow in variant 2 takes exactly one colour.
 */
export function validateStripAbiUnit(value: unknown): string | null {
  if (!isPlainRecord(value)) return 'builtin_shape'
  const issue = value.effect === 'Doodle' ? findDoodleIssue(value) : findEffectIssue(value)
  if (issue) return issue

  // The cast holds only after the checks above have found no issue.
  const { effect, variant, direction, colors } = value as StripAbiUnit
  if (!stripAbiDirections(effect, variant).includes(direction)) return 'builtin_direction'
  if (effect === 'Flow' && variant === 2 && colors.length !== 1) return 'builtin_single_color'
  return null
}

/**
 * Takes off the two members that a built-in effect doesn't know and passes the rest on under the
 * name Breath.
 */
function findDoodleIssue({ role, inputSource, ...parameters }: PlainRecord): string | null {
  if (!isOneOf(role, doodleRoles) || inputSource !== undefined) return 'doodle_role'
  // A doodle takes the parameters of Breath, with one variant fewer.
  const issue = validateLightStripBuiltIn({ ...parameters, effect: 'Breath' })
  // Breath allows variants 0 to 4, so a doodle with variant 4 gets this far and is refused here.
  return issue ?? (isWholeNumberWithin(parameters.variant, 0, 3) ? null : 'builtin_variant')
}

/**
 * The mirror of `findDoodleIssue`: a role is refused, and an input source is accepted only as
 * "device" and only with Music. An `inputSource` that is present but undefined counts as left out.
 */
function findEffectIssue({ role, inputSource, ...parameters }: PlainRecord): string | null {
  if (role !== undefined) return 'doodle_role'
  const inputFits = inputSource === undefined || (parameters.effect === 'Music' && inputSource === 'device')
  return inputFits ? validateLightStripBuiltIn(parameters) : 'music_input_unsupported'
}

export const isWholePercent = (value: unknown) => isWholeNumberWithin(value, 0, 100)
