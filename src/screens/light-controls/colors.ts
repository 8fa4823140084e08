import { lightLevelToHue, lightLevelToShare } from '../../domain'
import type { RgbColor } from '../../light-protocol'
import { type HsvColor, hsvToRgb, rgbToHsv } from '../../light-protocol/light/hsv-color'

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

/** All that most lights keep of a colour: their brightness stands apart. */
export type Tone = Pick<HsvColor, 'hue' | 'saturation'>

/** The wheel chooses a tone, whatever was chosen before: its middle is white, not grey. */
export const atFullValue = (color: HsvColor): HsvColor => ({ ...color, value: 1 })

/** Never darker than what can still be seen: 18 per cent between black and white. */
export const visibleRgb = ({ hue, saturation, value }: HsvColor): RgbColor =>
  hsvToRgb({ hue, saturation, value: Math.max(value, 0.18 / (1 - saturation / 2)) })

export const isSameRgb = (a: RgbColor, b: RgbColor) =>
  a.red === b.red && a.green === b.green && a.blue === b.blue

/** The two are one colour to a light, however bright: at most one of its levels lies between them, or as many as are given. */
export function isSameTone(a: Tone, b: Tone, levels = 1): boolean {
  const turn = Math.abs(a.hue - b.hue)
  return (
    Math.min(turn, 360 - turn) <= lightLevelToHue(levels) &&
    Math.abs(a.saturation - b.saturation) <= lightLevelToShare(levels)
  )
}

/** What a light, or the cloud for it, tells of its colour. A preset is recognised, which may be darker than its tone. */
export function rgbOfTone(tone: Tone): RgbColor {
  const isPreset = (preset: Tone) => isSameTone(preset, tone) || isSameTone(asSent(preset), tone)
  const preset = LIGHT_COLOR_PRESETS.find(({ color }) => isPreset(rgbToHsv(color)))
  return preset?.color ?? hsvToRgb({ ...tone, value: 1 })
}

/** The cloud passes colours on in whole degrees and percents. */
const asSent = ({ hue, saturation }: Tone): Tone => ({
  hue: Math.round(hue),
  saturation: Math.round(saturation * 100) / 100,
})

/**
 * Lights whose brightness stands apart take only the tone of a colour. Numbers darker than the ones shown dim such a light
 * by as much: this is its brightness then, in percent. Black leaves none. Without a colour to show, the numbers begin with white.
 */
export function brightnessOfNumbers(wanted: RgbColor, shown: RgbColor | null, brightness: number): number {
  const { value } = rgbToHsv(wanted)
  if (value === 0) return 0
  return Math.round(clampPercent((brightness * value) / ((shown && rgbToHsv(shown).value) || 1)))
}

const clampPercent = (percent: number) => Math.min(100, Math.max(1, percent))
