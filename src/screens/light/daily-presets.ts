import { type DailyLightPreset, type RgbColor, rgbToHsv } from '../../light-protocol'
import { isSameTone } from '../light-controls/colors'

export { DAILY_LIGHT_PRESETS, type DailyLightPreset } from '../../light-protocol'

/** The light still looks like the preset, as exactly as lights can tell. */
export const dailyPresetMatchesReported = (
  preset: Pick<DailyLightPreset, 'color' | 'brightness'>,
  color: RgbColor,
  brightness: number,
): boolean =>
  Math.abs(preset.brightness - brightness) <= 1 && isSameTone(rgbToHsv(preset.color), rgbToHsv(color))
