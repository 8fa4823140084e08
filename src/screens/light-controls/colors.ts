import type { RgbColor } from '../../light-protocol'
import { rgbToHsv } from '../../light-protocol/light/hsv-color'

export { clamp } from '../../domain'
export {
  type HsvColor,
  hsvToRgb,
  type RgbColor,
  rgbToHex,
  rgbToHsv,
} from '../../light-protocol/light/hsv-color'

export const LIGHT_COLOR_PRESETS = [
  { id: 'coral', color: { red: 223, green: 96, blue: 75 } },
  { id: 'warmGold', color: { red: 229, green: 163, blue: 79 } },
  { id: 'lakeBlue', color: { red: 78, green: 145, blue: 220 } },
  { id: 'violet', color: { red: 119, green: 81, blue: 216 } },
  { id: 'grass', color: { red: 81, green: 184, blue: 129 } },
] as const

export const isSameRgb = (a: RgbColor, b: RgbColor) =>
  a.red === b.red && a.green === b.green && a.blue === b.blue

/**
 * Lights whose brightness stands apart take only the tone of a colour. Numbers darker than the ones shown dim such a light
 * by as much: this is its brightness then, in percent. Black leaves none.
 */
export function brightnessOfNumbers(wanted: RgbColor, shown: RgbColor, brightness: number): number {
  const { value } = rgbToHsv(wanted)
  if (value === 0) return 0
  return Math.round(clampPercent((brightness * value) / (rgbToHsv(shown).value || 1)))
}

const clampPercent = (percent: number) => Math.min(100, Math.max(1, percent))
