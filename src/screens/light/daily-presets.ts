import { type HsvColor, type RgbColor, rgbToHsv } from '../light-controls/colors'

export type DailyLightPreset = {
  id: 'warmWhite' | 'welcome' | 'dinner' | 'pathway' | 'twilight' | 'glimmer'
  color: RgbColor
  /** Percent. */
  brightness: number
}

const preset = (
  id: DailyLightPreset['id'],
  [red, green, blue]: readonly [number, number, number],
  brightness: number,
): DailyLightPreset => ({ id, color: { red, green, blue }, brightness })

/** A still colour and a brightness for each usual evening. */
export const DAILY_LIGHT_PRESETS: readonly DailyLightPreset[] = [
  preset('warmWhite', [255, 218, 166], 74),
  preset('welcome', [255, 232, 201], 82),
  preset('dinner', [255, 166, 103], 55),
  preset('pathway', [245, 206, 145], 42),
  preset('twilight', [152, 166, 220], 36),
  preset('glimmer', [255, 193, 130], 16),
]

/** The light still looks like the preset, as exactly as lights can tell. */
export const dailyPresetMatchesReported = (
  preset: Pick<DailyLightPreset, 'color' | 'brightness'>,
  color: RgbColor,
  brightness: number,
): boolean =>
  Math.abs(preset.brightness - brightness) <= 1 && isSameTone(rgbToHsv(preset.color), rgbToHsv(color))

// Lights tell hue and saturation in this many steps.
const deviceSteps = 254

/** The two are one colour to a light, however bright. */
export function isSameTone(a: HsvColor, b: HsvColor): boolean {
  const turn = Math.abs(a.hue - b.hue)
  return (
    Math.min(turn, 360 - turn) <= 360 / deviceSteps &&
    Math.abs(a.saturation - b.saturation) <= 1 / deviceSteps
  )
}
