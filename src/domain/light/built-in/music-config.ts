// How a strip follows the music that its own controller hears.

import { hasExactKeys, isOneOf, isPlainRecord, isWholeNumberWithin } from '../../plain-values'
import { deepFreeze } from '../deep-freeze'
import { isRgb, type Rgb, rgbHueAndSaturation } from '../strip-color'
import { isWholePercent, type LightStripBuiltIn } from './built-in-parameters'

/**
 * The six members are all required and no others are accepted, so stored configurations stop
 * passing the check when a member is added here and in the validator.
 */
export type StripMusicConfig = {
  effect: StripMusicEffect
  /**
   * Sensitivity and intensity are whole percentages and pass unchanged into the effect.
   */
  sensitivity: number
  intensity: number
  direction: (typeof musicDirections)[number]
  inputSource: 'device'
  colors: Rgb[]
}

/**
 * Derived from the list of styles, so a style added there is accepted by type and validator alike.
 */
type StripMusicEffect = (typeof stripMusicEffects)[number]

/** A style's position is its variant of the Music effect. */
export const stripMusicEffects = deepFreeze(['rhythm', 'energetic', 'spectrum', 'rolling'] as const)

/**
 * Frozen down to the single colours, so it can be shared; code that needs a list to edit takes the
 * copy in the default configuration.
 */
export const stripMusicDefaultColors: readonly Rgb[] = deepFreeze<Rgb[]>([
  [255, 0, 0],
  [255, 128, 0],
  [255, 255, 0],
  [0, 255, 0],
  [0, 255, 255],
  [0, 0, 255],
  [160, 0, 255],
])

const musicDirections = ['forward', 'reverse', 'from-center', 'to-center'] as const

/**
 * Builds new colour arrays on each call, so that editing one configuration affects neither the
 * next one nor the shared defaults.
 */
export function defaultStripMusicConfig(): StripMusicConfig {
  return {
    effect: 'rhythm',
    sensitivity: 70,
    intensity: 85,
    direction: 'from-center',
    inputSource: 'device',
    colors: stripMusicDefaultColors.map(([red, green, blue]) => [red, green, blue]),
  }
}

/**
 * The record check comes first because the later ones read members of the value. The length of 1
 * to 8 needs its own check, since an empty list would pass the test of its colours.
 */
export function validateStripMusicConfig(value: unknown): value is StripMusicConfig {
  return (
    isPlainRecord(value) &&
    hasExactKeys(value, ['effect', 'sensitivity', 'intensity', 'direction', 'inputSource', 'colors']) &&
    isOneOf(value.effect, stripMusicEffects) &&
    value.inputSource === 'device' &&
    isOneOf(value.direction, musicDirections) &&
    isWholePercent(value.sensitivity) &&
    isWholePercent(value.intensity) &&
    Array.isArray(value.colors) &&
    isWholeNumberWithin(value.colors.length, 1, 8) &&
    value.colors.every(isRgb)
  )
}

/** The settings of the Music effect that the configuration stands for. */
export function musicBuiltIn(config: StripMusicConfig): LightStripBuiltIn {
  // Checked again despite the type, as a cast can bring in anything. After this the style is known
  // to be in the list, so its index cannot be -1: rolling gives variant 3.
  if (!validateStripMusicConfig(config)) throw new Error('music_configuration_invalid')
  return {
    payloadVersion: 1,
    effect: 'Music',
    variant: stripMusicEffects.indexOf(config.effect),
    speed: 50,
    intensity: config.intensity,
    direction: config.direction,
    paletteId: 0,
    sensitivity: config.sensitivity,
    colors: config.colors.map((rgb) => ({
      mode: 'hueSaturation',
      ...rgbHueAndSaturation(rgb),
      brightnessPercent: (Math.max(...rgb) * 100) / 255,
    })),
  }
}
