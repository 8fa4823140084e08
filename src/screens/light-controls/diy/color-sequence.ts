// The colours of one unit, and their chips in rows that wrap.

import { lightCodeToHue, lightHueToCode, lightLevelToShare, lightShareToLevel } from '../../../domain'
import type { RecipeColor } from '../../../light-protocol'
import { clamp, type HsvColor, LIGHT_COLOR_PRESETS, type RgbColor, rgbToHsv } from '../colors'

export const maxUnitColors = 8

export const colorFromHsv = ({ hue, saturation, value }: HsvColor): RecipeColor => ({
  source: 'hsb',
  value1: lightHueToCode(hue),
  value2: lightShareToLevel(saturation),
  brightness: lightShareToLevel(value),
})

export const colorFromRgb = (color: RgbColor) => colorFromHsv(rgbToHsv(color))

/** Colours of other sources open as white, and stay what they are until somebody edits them. */
export const hsvOfColor = ({ source, value1, value2, brightness }: RecipeColor): HsvColor =>
  source === 'hsb'
    ? {
        hue: lightCodeToHue(value1),
        saturation: lightLevelToShare(value2),
        value: lightLevelToShare(brightness),
      }
    : { hue: 0, saturation: 0, value: 1 }

/** A new colour differs from the one before it. */
export const nextColor = (colorCount: number): RecipeColor => {
  const { color } = LIGHT_COLOR_PRESETS[colorCount % LIGHT_COLOR_PRESETS.length] ?? LIGHT_COLOR_PRESETS[0]
  return colorFromRgb(color)
}

/** Hues in degrees; 254 is full saturation. */
export const colorSchemes = [
  { id: 'rainbow', hues: [0, 30, 60, 120, 240, 180, 270], saturation: 254 },
  { id: 'sunset', hues: [0, 30, 315], saturation: 220 },
  { id: 'ocean', hues: [180, 210, 240], saturation: 254 },
  { id: 'forest', hues: [90, 120, 150], saturation: 220 },
] as const

export type ColorScheme = (typeof colorSchemes)[number]

export const schemeColors = ({ hues, saturation }: ColorScheme): RecipeColor[] =>
  hues.map((hue) => ({
    source: 'hsb',
    value1: lightHueToCode(hue),
    value2: saturation,
    brightness: 254,
  }))

export const chip = { width: 50, height: 62, gap: 10 }

export const chipColumns = (gridWidth: number) =>
  Math.max(1, Math.floor((gridWidth + chip.gap) / (chip.width + chip.gap)))

/** Where a chip belongs that was dragged so far from its place. */
export function dropIndex(
  index: number,
  drag: { x: number; y: number },
  { columns, count }: { columns: number; count: number },
): number {
  const steps = Math.round(drag.x / (chip.width + chip.gap))
  const rows = Math.round(drag.y / 68)
  return clamp(index + rows * columns + steps, 0, count - 1)
}
