// Presets are ready-made colour shows, chosen by key. Two revisions of the catalog are in use: the reference,
// whose presets have colours of their own, and the app's, which takes its colours from themes and adds music.

import {
  type LightStripBuiltInEffect,
  type LightStripDirection,
  stripAbiDirections,
} from '../built-in/built-in-effects'
import { deepFreeze } from '../deep-freeze'
import { lightStripPresetCatalogRevision, lightStripReferenceRevision } from '../revisions'
import type { LightStripColor, Rgb } from '../strip-color'
import { referencePresetColors } from './reference-preset-colors'

/**
 * Shared by both catalogs. `direction` is where a preset starts and `directions` what it can be
 * given; `colors` is filled in by the reference only.
 */
export type LightStripPreset = {
  /** Only the app's sunrise has neither effect nor variant. */
  effect: LightStripBuiltInEffect | null
  variant: number | null
  speed: number
  intensity: number
  direction: LightStripDirection
  directions: readonly LightStripDirection[]
  /** A sum of `presetEditable` values. */
  editable: number
  loopType: 'Loop' | 'Once'
  colors?: readonly LightStripColor[]
  /** Music presets only. */
  sensitivity?: number
}

/**
 * Makes effect, variant and colours certain, so code that reads the reference catalog needs no
 * checks for null.
 */
export type LightStripReferencePreset = LightStripPreset & {
  effect: LightStripBuiltInEffect
  variant: number
  colors: readonly LightStripColor[]
}

/**
 * The settings a preset starts with, as `presetParametersForRevision` builds them. `customColor`
 * is null there.
 */
export type LightStripPresetParameters = {
  speed: number
  intensity: number
  direction: LightStripDirection
  /** "#rrggbb" */
  customColor: string | null
  /** Music presets only. */
  sensitivity?: number
}

export type LightStripRecommendedColor = { id: string; name: string; rgb: Rgb }

/** What the user may change in a preset. */
export const presetEditable = deepFreeze({ speed: 1, intensity: 2, direction: 4, colors: 8 })

/**
 * The part of a reference preset that the table below spells out. `referencePreset` adds the rest.
 */
type PresetSettings = Pick<
  LightStripReferencePreset,
  'effect' | 'variant' | 'speed' | 'intensity' | 'editable'
>

/**
 * The colour table decides which presets exist. As `referenceSettings` is a record over these
 * keys, a preset with colours but no settings, or the reverse, doesn't compile.
 */
type PresetKey = keyof typeof referencePresetColors

/**
 * The order of the colour table becomes the order of both catalogs. `Object.keys` returns plain
 * strings by type, hence the cast.
 */
const presetKeys = Object.keys(referencePresetColors) as PresetKey[]

/**
 * Both catalogs start from these values, so a change here reaches the app's presets too unless
 * `appDifferences` overrides it. `editable` adds up flags: 11 is 1 + 2 + 8, for speed, intensity
 * and colours, and 7 is 1 + 2 + 4, with direction in place of colours.
 */
const referenceSettings: Record<PresetKey, PresetSettings> = {
  aurora: { effect: 'Cloud', variant: 1, speed: 35, intensity: 65, editable: 3 },
  ocean_waves: { effect: 'Wave', variant: 4, speed: 30, intensity: 55, editable: 3 },
  sunrise: { effect: 'Fade', variant: 2, speed: 20, intensity: 50, editable: 1 },
  sunset: { effect: 'Fade', variant: 1, speed: 25, intensity: 50, editable: 1 },
  fire: { effect: 'Fire', variant: 0, speed: 55, intensity: 70, editable: 3 },
  candle: { effect: 'Flicker', variant: 0, speed: 25, intensity: 45, editable: 3 },
  snowfall: { effect: 'Particle', variant: 0, speed: 35, intensity: 55, editable: 7 },
  spring_flow: { effect: 'Flow', variant: 0, speed: 25, intensity: 40, editable: 7 },
  dream_breathe: { effect: 'Breath', variant: 0, speed: 30, intensity: 60, editable: 11 },
  dream_crossfade: { effect: 'Fade', variant: 1, speed: 20, intensity: 50, editable: 1 },
  starlight_twinkle: { effect: 'Twinkle', variant: 0, speed: 30, intensity: 45, editable: 3 },
  firefly: { effect: 'Particle', variant: 1, speed: 25, intensity: 40, editable: 3 },
  warm_white_breathe: { effect: 'Breath', variant: 0, speed: 20, intensity: 25, editable: 3 },
  moonlight_wave: { effect: 'Wave', variant: 0, speed: 25, intensity: 45, editable: 3 },
  romance_pulse: { effect: 'Breath', variant: 2, speed: 35, intensity: 65, editable: 11 },
  pastel_cloud: { effect: 'Cloud', variant: 0, speed: 25, intensity: 50, editable: 3 },
  rainbow_cycle: { effect: 'Flow', variant: 1, speed: 55, intensity: 65, editable: 7 },
  rainbow_chase: { effect: 'Marquee', variant: 1, speed: 65, intensity: 65, editable: 15 },
  starlight_comet: { effect: 'Marquee', variant: 4, speed: 65, intensity: 70, editable: 7 },
  neon_dual_comet: { effect: 'Marquee', variant: 6, speed: 60, intensity: 65, editable: 3 },
  neon_scanner: { effect: 'Marquee', variant: 5, speed: 70, intensity: 60, editable: 3 },
  dream_wipe: { effect: 'Wipe', variant: 0, speed: 55, intensity: 60, editable: 15 },
  rainbow_marquee: { effect: 'Marquee', variant: 0, speed: 60, intensity: 60, editable: 15 },
  new_year_fireworks: { effect: 'Particle', variant: 3, speed: 60, intensity: 75, editable: 3 },
  christmas_marquee: { effect: 'Marquee', variant: 0, speed: 55, intensity: 60, editable: 7 },
  halloween_twinkle: { effect: 'Twinkle', variant: 0, speed: 40, intensity: 65, editable: 3 },
  new_year_fireworks_plus: { effect: 'Particle', variant: 3, speed: 65, intensity: 85, editable: 3 },
  romance_breathe: { effect: 'Breath', variant: 2, speed: 40, intensity: 70, editable: 3 },
  celebration_confetti: { effect: 'Particle', variant: 4, speed: 65, intensity: 75, editable: 3 },
  ice_snowfall: { effect: 'Particle', variant: 0, speed: 35, intensity: 60, editable: 7 },
  autumn_flow: { effect: 'Flow', variant: 0, speed: 25, intensity: 45, editable: 7 },
  neon_multi_chase: { effect: 'Marquee', variant: 3, speed: 75, intensity: 75, editable: 7 },
}

/** Where the app's catalog departs from the reference. */
const appDifferences: Record<
  string,
  Partial<Pick<LightStripPreset, 'effect' | 'variant' | 'direction' | 'loopType'>>
> = {
  sunrise: { effect: null, variant: null, loopType: 'Once' },
  candle: { variant: 2 },
  rainbow_cycle: { variant: 0 },
  neon_dual_comet: { direction: 'bidirectional' },
  neon_scanner: { direction: 'ping-pong' },
  dream_wipe: { variant: 2 },
}

/**
 * The position is the variant: 'music_rhythm' is 0 and 'music_rolling' is 3. Reordering the list
 * would change what each key plays, so order it by variant.
 */
export const lightStripMusicPresetKeys = deepFreeze([
  'music_rhythm',
  'music_energetic',
  'music_spectrum',
  'music_rolling',
] as const)

/**
 * Built once, while the module loads, so the tables it reads must stand above it; the functions
 * may follow below. Freezing a preset also freezes its colours, which are the very arrays of
 * `referencePresetColors`.
 */
export const lightStripReferenceCatalog: ReadonlyMap<string, LightStripReferencePreset> = new Map(
  presetKeys.map((key) => [key, deepFreeze(referencePreset(key))]),
)

/** The reference's keys in the same order, then the music presets. */
export const lightStripPresetCatalog: ReadonlyMap<string, LightStripPreset> = new Map([
  ...presetKeys.map((key) => [key, deepFreeze(appPreset(key))] as const),
  ...lightStripMusicPresetKeys.map((key, variant) => [key, deepFreeze(musicPreset(variant))] as const),
])

/**
 * Each reference preset starts forward and loops. The directions on offer follow from effect and
 * variant, whatever `editable` says.
 */
function referencePreset(key: PresetKey): LightStripReferencePreset {
  const { effect, variant, speed, intensity, editable } = referenceSettings[key]
  return {
    effect,
    variant,
    speed,
    intensity,
    direction: 'forward',
    directions: stripAbiDirections(effect, variant),
    editable,
    loopType: 'Loop',
    colors: referencePresetColors[key],
  }
}

/**
 * Takes the reference settings and lays the app's differences over them. It sets no colours, and
 * its directions follow from `editable`, unlike those of the reference.
 */
function appPreset(key: PresetKey): LightStripPreset {
  const { effect, variant, speed, intensity, editable } = referenceSettings[key]
  // `direction` is taken out of the differences because it is needed twice: as the start and, for
  // a preset that can't be turned, as the only choice. Presets without an entry start forward.
  const { direction = 'forward', ...differences } = appDifferences[key] ?? {}
  // Picks the flag for direction out of the sum: 7 & 4 is 4, so 'snowfall' can be turned, while 11
  // & 4 is 0, so 'dream_breathe' can't.
  const isTurnable = (editable & presetEditable.direction) !== 0
  // The differences have to come last to win. For 'sunrise' they replace 'Fade', 2 and 'Loop' with
  // null, null and 'Once'. 'neon_scanner' has `editable` 3 and starts with 'ping-pong', so that is
  // also its whole list of directions.
  return {
    effect,
    variant,
    speed,
    intensity,
    direction,
    directions: isTurnable ? ['forward', 'reverse', 'ping-pong'] : [direction],
    editable,
    loopType: 'Loop',
    ...differences,
  }
}

/**
 * The four music presets differ in their variant alone. With `editable` at 0, none of the flags in
 * `presetEditable` is set.
 */
function musicPreset(variant: number): LightStripPreset {
  return {
    effect: 'Music',
    variant,
    speed: 50,
    intensity: 80,
    direction: 'forward',
    directions: ['forward'],
    editable: 0,
    loopType: 'Once',
    sensitivity: 50,
  }
}

/**
 * Some ids, such as 'aurora' and 'candle', are also preset keys, but these colours are set here
 * and aren't taken from the presets.
 */
export const lightStripRecommendedColors: readonly LightStripRecommendedColor[] = deepFreeze<
  LightStripRecommendedColor[]
>([
  { id: 'warm-sun', name: '暖阳', rgb: [255, 120, 32] },
  { id: 'ocean', name: '海洋', rgb: [0, 120, 255] },
  { id: 'aurora', name: '极光', rgb: [48, 96, 255] },
  { id: 'sunset', name: '晚霞', rgb: [255, 64, 128] },
  { id: 'forest', name: '森林', rgb: [24, 160, 72] },
  { id: 'neon', name: '霓虹', rgb: [240, 0, 255] },
  { id: 'candle', name: '烛光', rgb: [255, 80, 16] },
  { id: 'ice', name: '冰雪', rgb: [96, 208, 255] },
])

/** Null for an unknown key or revision. */
export function presetDefinition(
  presetKey: string,
  catalogRevision: string = lightStripPresetCatalogRevision,
): LightStripPreset | null {
  // The revision picks the catalog, so one key can give two answers: 'candle' has variant 2 in the
  // app's and 0 in the reference. As the catalogs are maps, a name like 'constructor' finds
  // nothing.
  switch (catalogRevision) {
    case lightStripPresetCatalogRevision:
      return lightStripPresetCatalog.get(presetKey) ?? null
    case lightStripReferenceRevision:
      return lightStripReferenceCatalog.get(presetKey) ?? null
    default:
      return null
  }
}

/**
 * Throws where `presetDefinition` gives null, with the same message for an unknown key and an
 * unknown revision. Leaving the revision out selects the app's catalog, because undefined sets off
 * the default there.
 */
export function presetParametersForRevision(
  presetKey: string,
  catalogRevision?: string,
): LightStripPresetParameters {
  const preset = presetDefinition(presetKey, catalogRevision)
  if (!preset) throw new Error('preset_catalog_revision')
  const { effect, speed, intensity, direction, sensitivity } = preset
  const parameters = { speed, intensity, direction, customColor: null }
  // Other presets get no `sensitivity` member at all, not even an undefined one, which matters to
  // strict comparisons.
  return effect === 'Music' ? { ...parameters, sensitivity } : parameters
}

/**
 * Takes the key alone and so stays with the app's catalog. Passed to `map`, it also keeps the
 * index from being taken for a revision.
 */
export const defaultLightStripPresetParameters = (presetKey: string) => presetParametersForRevision(presetKey)
