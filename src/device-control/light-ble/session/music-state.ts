// Music mode is a built-in recipe of one unit: its settings travel in that unit, there and back.

import {
  type BuiltInRecipe,
  DEFAULT_MUSIC_RECIPE_COLORS,
  type MusicDirection,
  type MusicEffect,
  musicEffectToProtocol,
  type RecipeColor,
  type RecipeDirection,
} from '../../../light-protocol'
import { recipeColorToRgbw8, rgbw8ToRecipeColor } from '../color-conversions'
import type { LightMusicConfig, LightMusicState, LightRecipeState } from './snapshot'

/**
 * Stands in wherever nothing is known of earlier music settings. The object itself is handed out,
 * not a copy, so nobody may change it in place.
 */
const defaultConfig: LightMusicConfig = {
  effect: 'rhythm',
  sensitivity: 70,
  intensity: 85,
  colorMode: 'automatic',
  direction: 'outward',
  inputSource: 'device',
  colors: DEFAULT_MUSIC_RECIPE_COLORS.map(recipeColorToRgbw8),
  color: { red: 255, green: 0, blue: 0, white: 0 },
}

/**
 * `musicDirection` is the inverse and must change along with this table: 'outward' is sent as
 * 'fromCenter' and read back as 'outward'.
 */
const recipeDirections: Record<MusicDirection, RecipeDirection> = {
  inward: 'toCenter',
  outward: 'fromCenter',
  left: 'reverse',
  right: 'forward',
}

/** By variant. */
const musicEffects: readonly MusicEffect[] = ['rhythm', 'energetic', 'spectrum', 'rolling']

export const inactiveMusicState = (): LightMusicState => ({ active: false, config: defaultConfig })

/**
 * The colour mode has no place of its own in the recipe. Outside manual mode the config's own
 * colours are left out and the default ones sent, by which `musicStateFromRecipeState` later
 * recognises the automatic mode.
 */
export function musicRecipeFromConfig(config: LightMusicConfig): BuiltInRecipe {
  const { effect, intensity, sensitivity, direction, inputSource, colorMode } = config
  return {
    loopType: 'once',
    scope: 'wholeEndpoint',
    units: [
      {
        effect: 'music',
        variant: musicEffectToProtocol(effect),
        speed: 50,
        intensity,
        sensitivity,
        direction: recipeDirections[direction],
        inputSource,
        paletteId: 0,
        colors:
          colorMode === 'manual'
            ? manualMusicColors(config).map(rgbw8ToRecipeColor)
            : DEFAULT_MUSIC_RECIPE_COLORS,
      },
    ],
    ranges: [],
  }
}

/**
 * Never empty: without a list, the single `color` is the list.
 */
export const manualMusicColors = ({ colors, color }: LightMusicConfig) =>
  colors.length > 0 ? colors : [color]

/** The settings last known are kept while no music plays. */
export function musicStateFromRecipeState(
  { running, recipe }: LightRecipeState,
  previous: LightMusicConfig = defaultConfig,
): LightMusicState {
  // A missing recipe, or one without units, gives undefined here and so counts as no music.
  const unit = recipe?.units[0]
  if (!running || unit?.effect !== 'music') return { active: false, config: previous }

  const colors = unit.colors.map(recipeColorToRgbw8)
  // Gaps are filled field by field: an unknown variant becomes 'rhythm', a missing sensitivity 70,
  // and a missing input source stays as it was before. Manual colours that equal the defaults come
  // back as 'automatic'.
  return {
    active: true,
    config: {
      effect: musicEffects[unit.variant] ?? 'rhythm',
      sensitivity: unit.sensitivity ?? defaultConfig.sensitivity,
      intensity: unit.intensity,
      colorMode: areDefaultColors(unit.colors) ? 'automatic' : 'manual',
      direction: musicDirection(unit.direction),
      inputSource: unit.inputSource ?? previous.inputSource,
      colors,
      color: colors[0] ?? defaultConfig.color,
    },
  }
}

function musicDirection(direction: RecipeDirection): MusicDirection {
  switch (direction) {
    case 'toCenter':
      return 'inward'
    case 'fromCenter':
      return 'outward'
    case 'reverse':
      return 'left'
    // Covers 'forward', and keeps the result defined for whatever else the recipe may hold.
    default:
      return 'right'
  }
}

/**
 * Order counts: the default colours in another order are manual. The length is compared first
 * because `every` walks the default list alone, and a longer list that merely starts with the
 * defaults would pass.
 */
function areDefaultColors(colors: readonly RecipeColor[]): boolean {
  return (
    colors.length === DEFAULT_MUSIC_RECIPE_COLORS.length &&
    DEFAULT_MUSIC_RECIPE_COLORS.every(({ source, value1, value2, brightness }, index) => {
      const color = colors[index]
      return (
        color?.source === source &&
        color.value1 === value1 &&
        color.value2 === value2 &&
        color.brightness === brightness
      )
    })
  )
}
