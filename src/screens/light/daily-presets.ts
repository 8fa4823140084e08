import { lightLevelToHue, lightLevelToShare } from '../../domain'
import { type DailyLightPreset, type HsvColor, type RgbColor, rgbToHsv } from '../../light-protocol'

export { DAILY_LIGHT_PRESETS, type DailyLightPreset } from '../../light-protocol'

/** The light still looks like the preset, as exactly as lights can tell. */
export const dailyPresetMatchesReported = (
  preset: Pick<DailyLightPreset, 'color' | 'brightness'>,
  color: RgbColor,
  brightness: number,
): boolean =>
  Math.abs(preset.brightness - brightness) <= 1 && isSameTone(rgbToHsv(preset.color), rgbToHsv(color))

/** The two are one colour to a light, however bright: at most one of its levels lies between them. */
export function isSameTone(a: HsvColor, b: HsvColor): boolean {
  const turn = Math.abs(a.hue - b.hue)
  return (
    Math.min(turn, 360 - turn) <= lightLevelToHue(1) &&
    Math.abs(a.saturation - b.saturation) <= lightLevelToShare(1)
  )
}
