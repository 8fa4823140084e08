import { type LampColor, lampColorFromRgb, rgbFromLampColor } from '../../../state/lamps'
import { type HsvColor, hsvToRgb, LIGHT_COLOR_PRESETS, rgbToHsv } from '../colors'

/** Turns of this much hardly ever meet a hue again. */
const goldenAngle = 137.5

/** A colour that the palette lacks, as near to the wheel's as can be; null when it has them all. */
export function nextUniqueEffectColor(
  palette: readonly Pick<LampColor, 'hex'>[],
  { hue, saturation, value }: HsvColor,
): LampColor | null {
  const taken = new Set(palette.map(({ hex }) => hex.trim().toUpperCase()))
  const vivid = { saturation: Math.max(saturation, 0.85), value: Math.max(value, 0.85) }
  const candidates = [
    hsvToRgb({ hue, saturation, value }),
    ...LIGHT_COLOR_PRESETS.map(({ color }) => color),
    ...Array.from({ length: 360 }, (_, turn) => hsvToRgb({ hue: hue + (turn + 1) * goldenAngle, ...vivid })),
  ]
  return candidates.map(lampColorFromRgb).find(({ hex }) => !taken.has(hex)) ?? null
}

/** How controllers keep a colour: they know its hue and saturation only. */
export const asFullColor = ({ hue, saturation }: Pick<HsvColor, 'hue' | 'saturation'>): LampColor =>
  lampColorFromRgb(hsvToRgb({ hue, saturation, value: 1 }))

/** The same for a palette that keeps no brightness: two colours that differ in nothing else are one. */
export function nextControllerColor(palette: readonly LampColor[], wheel: HsvColor): HsvColor | null {
  const refused = [...palette]
  for (let attempt = 0; attempt < 20; attempt++) {
    const candidate = nextUniqueEffectColor(refused, { ...wheel, value: 1 })
    if (!candidate) return null
    const color = rgbToHsv(rgbFromLampColor(candidate))
    const full = asFullColor(color)
    if (palette.every(({ hex }) => hex !== full.hex)) return color
    refused.push(candidate, full)
  }
  return null
}
