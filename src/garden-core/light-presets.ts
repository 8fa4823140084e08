/*
 * Turns the scene catalog and the daily lights of the light protocol into plain lists that a host
 * can show and filter. Both lists are built once, when the module loads. Palettes are named by a
 * translation key, daily lights by both texts at once, and the channels of a daily light become a
 * colour only when one is asked for.
 */
import {
  GardenError,
  type LightStripColor,
  lightStripPresetThemes,
  resolveLightStripPresetColors,
  rgbHueAndSaturation,
} from '../domain'
import { rudidevLight as english } from '../i18n/en/rudidev-light'
import { rudidevLight as chinese } from '../i18n/zh/rudidev-light'
import { DAILY_LIGHT_PRESETS, LIGHT_SCENE_CATALOG, type LightSceneCategory } from '../light-protocol'

export type LightPreset = {
  key: string
  category: LightSceneCategory
  /** A translation key of the group "palettes"; presets of one palette share it. */
  name: string
  /** A sum of `presetEditable` values. */
  editable: number
  speed: number
  intensity: number
  recommended: boolean
}

/**
 * A scene added to the catalog needs a theme under the same key, for its name is read from there:
 * "ocean_waves" becomes "palettes.ocean".
 */
export const lightPresets: readonly LightPreset[] = LIGHT_SCENE_CATALOG.map(
  ({ key, descriptor, recommended }) => ({
    key,
    category: descriptor.category,
    name: `palettes.${lightStripPresetThemes.get(key)?.theme}`,
    editable: descriptor.parameterFlags,
    speed: descriptor.defaultSpeed,
    intensity: descriptor.defaultIntensity,
    recommended,
  }),
)

export const filterPresets = (filter: 'all' | 'recommended' | LightSceneCategory) =>
  lightPresets.filter(
    ({ category, recommended }) =>
      filter === 'all' || (filter === 'recommended' ? recommended : category === filter),
  )

export function resolvePresetColors(key: string, customColor: string | null = null): LightStripColor[] {
  try {
    return resolveLightStripPresetColors(key, customColor)
  } catch {
    // Whatever the domain threw, callers get the one code they can handle.
    throw new GardenError('bad_request')
  }
}

type Channels = readonly [red: number, green: number, blue: number]

export type DailyLight = {
  id: string
  name: readonly [chinese: string, english: string]
  rgb: Channels
  /** Percent. */
  brightness: number
}

export const dailyLightPresets: readonly DailyLight[] = DAILY_LIGHT_PRESETS.map(
  ({ id, color, brightness }) => ({
    id,
    name: [chinese.dailyPresets[id], english.dailyPresets[id]],
    rgb: [color.red, color.green, color.blue],
    brightness,
  }),
)

/** At full brightness unless told otherwise: the preset's own is sent by itself. */
export const dailyLightColor = ({ rgb }: Pick<DailyLight, 'rgb'>, brightnessPercent = 100) =>
  rgbLightColor(rgb, brightnessPercent)

/**
 * How light the channels are is dropped: [255, 0, 0] and [128, 0, 0] both give hue 0 and
 * saturation 100, so brightness comes from the argument alone.
 */
export const rgbLightColor = (rgb: Channels, brightnessPercent: number): LightStripColor => ({
  mode: 'hueSaturation',
  ...rgbHueAndSaturation(rgb),
  brightnessPercent,
})
