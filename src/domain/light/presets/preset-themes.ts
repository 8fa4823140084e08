// The app doesn't use this yet.

// The colours of presets: a theme for each of them, or the user's own colour where the preset takes one.

import { deepFreeze } from '../deep-freeze'
import { lightStripPresetCatalogRevision, lightStripReferenceRevision } from '../revisions'
import type { HueSaturationColor, LightStripColor } from '../strip-color'
import { lightStripReferenceCatalog, presetEditable } from './preset-catalog'

/**
 * Taken from the table's keys, so a preset that names a theme without colours fails to compile.
 */
type LightStripTheme = keyof typeof themeColors

/** `customColorSlots`: how many colours one custom colour becomes; with 0 the preset takes none. */
export type LightStripPresetTheme = { theme: LightStripTheme; customColorSlots: 0 | 1 | 2 }

/**
 * `satisfies` checks every list but keeps the literal names, which `LightStripTheme` needs; a
 * plain `Record<string, ...>` annotation would widen them to any string. `warmWhite` holds a
 * colour temperature, so code that reads a theme can't assume hue and saturation.
 */
const themeColors = {
  music: [hsb(0, 100, 100), hsb(120, 100, 100), hsb(240, 100, 100)],
  aurora: [hsb(160, 85, 80), hsb(195, 90, 90), hsb(275, 80, 85)],
  ocean: [hsb(215, 95, 55), hsb(195, 85, 90), hsb(180, 40, 100)],
  sunrise: [hsb(10, 95, 5), hsb(25, 85, 45), hsb(40, 35, 100)],
  sunset: [hsb(40, 65, 85), hsb(20, 90, 70), hsb(330, 75, 30)],
  fire: [hsb(0, 100, 35), hsb(20, 100, 90), hsb(45, 85, 100)],
  candle: [hsb(35, 65, 65)],
  snow: [hsb(210, 10, 100), hsb(195, 30, 90)],
  spring: [hsb(100, 65, 85), hsb(155, 60, 90), hsb(320, 35, 95)],
  dream: [hsb(275, 60, 90), hsb(315, 55, 85), hsb(205, 50, 95)],
  starlight: [hsb(220, 15, 100), hsb(45, 15, 85)],
  firefly: [hsb(80, 80, 85), hsb(120, 60, 70)],
  moonlight: [hsb(220, 15, 65), hsb(200, 25, 80)],
  romance: [hsb(335, 65, 85), hsb(285, 45, 75)],
  pastelCloud: [hsb(320, 25, 95), hsb(260, 25, 90), hsb(190, 25, 95)],
  rainbow: [
    hsb(0, 100, 100),
    hsb(30, 100, 100),
    hsb(60, 100, 100),
    hsb(120, 100, 100),
    hsb(180, 100, 100),
    hsb(240, 100, 100),
    hsb(280, 100, 100),
  ],
  neonParty: [hsb(300, 100, 100), hsb(185, 100, 100), hsb(265, 100, 100)],
  newYear: [hsb(0, 100, 100), hsb(45, 90, 100)],
  christmas: [hsb(0, 100, 100), hsb(120, 100, 85), hsb(0, 0, 100)],
  halloween: [hsb(25, 100, 100), hsb(280, 100, 80)],
  celebration: [hsb(0, 90, 100), hsb(50, 90, 100), hsb(150, 85, 100), hsb(220, 90, 100), hsb(300, 85, 100)],
  ice: [hsb(190, 50, 95), hsb(220, 20, 100)],
  autumn: [hsb(15, 90, 85), hsb(35, 85, 95), hsb(55, 70, 75)],
  warmWhite: [{ mode: 'colorTemperature', kelvin: 2700, brightnessPercent: 70 }],
} satisfies Record<string, LightStripColor[]>

/**
 * Every preset with the same theme reads the same list here, so callers get copies and never these
 * objects.
 */
export const lightStripThemeColors: Readonly<Record<LightStripTheme, readonly LightStripColor[]>> =
  deepFreeze(themeColors)

/**
 * The slots belong to the preset, not to the theme: of the presets with the `dream` theme,
 * `dream_breathe` takes 1, `dream_crossfade` 0 and `dream_wipe` 2. The count must be above 0
 * exactly where the preset's `editable` has the colour bit, or the two tables contradict each
 * other. `ReadonlyMap` forbids `set` only at compile time.
 */
export const lightStripPresetThemes: ReadonlyMap<string, LightStripPresetTheme> = new Map(
  deepFreeze<[string, LightStripPresetTheme][]>([
    ['music_rhythm', { theme: 'music', customColorSlots: 0 }],
    ['music_energetic', { theme: 'music', customColorSlots: 0 }],
    ['music_spectrum', { theme: 'music', customColorSlots: 0 }],
    ['music_rolling', { theme: 'music', customColorSlots: 0 }],
    ['aurora', { theme: 'aurora', customColorSlots: 0 }],
    ['ocean_waves', { theme: 'ocean', customColorSlots: 0 }],
    ['sunrise', { theme: 'sunrise', customColorSlots: 0 }],
    ['sunset', { theme: 'sunset', customColorSlots: 0 }],
    ['fire', { theme: 'fire', customColorSlots: 0 }],
    ['candle', { theme: 'candle', customColorSlots: 0 }],
    ['snowfall', { theme: 'snow', customColorSlots: 0 }],
    ['spring_flow', { theme: 'spring', customColorSlots: 0 }],
    ['dream_breathe', { theme: 'dream', customColorSlots: 1 }],
    ['dream_crossfade', { theme: 'dream', customColorSlots: 0 }],
    ['starlight_twinkle', { theme: 'starlight', customColorSlots: 0 }],
    ['firefly', { theme: 'firefly', customColorSlots: 0 }],
    ['warm_white_breathe', { theme: 'warmWhite', customColorSlots: 0 }],
    ['moonlight_wave', { theme: 'moonlight', customColorSlots: 0 }],
    ['romance_pulse', { theme: 'romance', customColorSlots: 2 }],
    ['pastel_cloud', { theme: 'pastelCloud', customColorSlots: 0 }],
    ['rainbow_cycle', { theme: 'rainbow', customColorSlots: 0 }],
    ['rainbow_chase', { theme: 'rainbow', customColorSlots: 2 }],
    ['starlight_comet', { theme: 'starlight', customColorSlots: 0 }],
    ['neon_dual_comet', { theme: 'neonParty', customColorSlots: 0 }],
    ['neon_scanner', { theme: 'neonParty', customColorSlots: 0 }],
    ['dream_wipe', { theme: 'dream', customColorSlots: 2 }],
    ['rainbow_marquee', { theme: 'rainbow', customColorSlots: 2 }],
    ['new_year_fireworks', { theme: 'newYear', customColorSlots: 0 }],
    ['christmas_marquee', { theme: 'christmas', customColorSlots: 0 }],
    ['halloween_twinkle', { theme: 'halloween', customColorSlots: 0 }],
    ['new_year_fireworks_plus', { theme: 'newYear', customColorSlots: 0 }],
    ['romance_breathe', { theme: 'romance', customColorSlots: 0 }],
    ['celebration_confetti', { theme: 'celebration', customColorSlots: 0 }],
    ['ice_snowfall', { theme: 'ice', customColorSlots: 0 }],
    ['autumn_flow', { theme: 'autumn', customColorSlots: 0 }],
    ['neon_multi_chase', { theme: 'neonParty', customColorSlots: 0 }],
  ]),
)

/**
 * Has to stay a function declaration: `themeColors` calls it while the module loads, before this
 * point is reached, and a `const` would not be ready then.
 */
function hsb(hueDegrees: number, saturationPercent: number, brightnessPercent: number): HueSaturationColor {
  return { mode: 'hueSaturation', hueDegrees, saturationPercent, brightnessPercent }
}

/**
 * Gives either the theme's colours in their order or the custom colour once per slot, never a
 * mixture. `romance_pulse` with "#FF00FF" gives hue 300 at full saturation and brightness twice.
 */
export function resolveLightStripPresetColors(
  presetKey: string,
  customColor: string | null = null,
): LightStripColor[] {
  const preset = lightStripPresetThemes.get(presetKey)
  // The key is checked before the colour, so an unknown key with a malformed colour still fails
  // with `preset_key`.
  if (!preset) throw new Error('preset_key')
  // Only null selects the theme; an empty string goes on to the parser and is refused. A shallow
  // copy is enough because a colour has no nested members.
  if (customColor === null) return lightStripThemeColors[preset.theme].map((color) => ({ ...color }))

  const color = parseCustomColor(customColor)
  // One code stands for two refusals: text that isn't a colour, and a good colour for a preset
  // without slots, such as `aurora` with "#ff0000".
  if (!color || preset.customColorSlots === 0) throw new Error('preset_color')
  // The callback builds a new object for each slot. With `fill`, both slots would share one object
  // and a change to one would show in the other.
  return Array.from({ length: preset.customColorSlots }, () => ({ ...color }))
}

/**
 * Chooses the table by revision. The app's revision goes straight to the themes, while the
 * reference revision uses the colours stored with each reference preset. No other revision is
 * accepted, not even the one for theme colours.
 */
export function presetColorsForRevision(
  presetKey: string,
  customColor: string | null,
  catalogRevision: string,
): LightStripColor[] {
  if (catalogRevision === lightStripPresetCatalogRevision) {
    return resolveLightStripPresetColors(presetKey, customColor)
  }
  const preset =
    catalogRevision === lightStripReferenceRevision ? lightStripReferenceCatalog.get(presetKey) : undefined
  // An unknown revision and a key that the reference catalogue lacks both end as undefined and
  // share this code. So `music_rhythm` fails here under the reference revision, though the app's
  // revision knows it.
  if (!preset) throw new Error('preset_catalog_revision')
  if (customColor === null) return preset.colors.map((color) => ({ ...color }))
  // The parentheses matter: `!` binds tighter than `&` and would otherwise negate the whole set of
  // bits before the mask.
  if (!(preset.editable & presetEditable.colors)) throw new Error('preset_color')
  // The number of copies comes from the theme table for this revision too, so a reference preset
  // with editable colours needs an entry there with at least one slot.
  return resolveLightStripPresetColors(presetKey, customColor)
}

function parseCustomColor(text: string): HueSaturationColor | null {
  // Exactly six digits in either case. Without the `m` flag `$` matches only at the very end, so a
  // trailing line break is refused.
  if (!/^#[\da-f]{6}$/i.test(text)) return null
  const channel = (start: number) => Number.parseInt(text.slice(start, start + 2), 16) / 255
  const [red, green, blue] = [channel(1), channel(3), channel(5)]
  const max = Math.max(red, green, blue)
  const delta = max - Math.min(red, green, blue)
  // Black has a maximum of 0, and 0 / 0 would give NaN.
  const saturationPercent = max === 0 ? 0 : (delta / max) * 100
  // Greys have no hue, and the divisions below would divide by 0. "#808080" leaves here with hue
  // 0, saturation 0 and brightness 128 / 255, or 50.2 %.
  if (delta === 0) return hsb(0, saturationPercent, max * 100)

  // Keep these steps apart from `rgbHueAndSaturation`: the results differ in their last digits.
  const sixth =
    max === red
      ? (green - blue) / delta
      : max === green
        ? (blue - red) / delta + 2
        : (red - green) / delta + 4
  // `sixth` lies between -1 and 5, so adding 360 before the remainder lifts negative hues. For
  // "#ff0080" it is -128 / 255, which gives -30.12 and then 329.88 degrees.
  return hsb((60 * sixth + 360) % 360, saturationPercent, max * 100)
}
