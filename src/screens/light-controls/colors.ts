// A colour has two forms: the wheel thinks in hue and saturation, lights and stores in red, green and blue.

import type { WhiteEmitterKind } from '../../light-protocol'

/** Hue in degrees, any number of turns; saturation and value from 0 to 1. */
export type HsvColor = { hue: number; saturation: number; value: number }

/** Channels from 0 to 255. Those of a light's white emitters travel with the colour. */
export type RgbColor = { red: number; green: number; blue: number } & Partial<
  Record<WhiteEmitterKind, number>
>

export const LIGHT_COLOR_PRESETS = [
  { id: 'coral', color: { red: 223, green: 96, blue: 75 } },
  { id: 'warmGold', color: { red: 229, green: 163, blue: 79 } },
  { id: 'lakeBlue', color: { red: 78, green: 145, blue: 220 } },
  { id: 'violet', color: { red: 119, green: 81, blue: 216 } },
  { id: 'grass', color: { red: 81, green: 184, blue: 129 } },
] as const

export function hsvToRgb(color: HsvColor): RgbColor {
  const hue = positiveDegrees(color.hue)
  const value = clamp(color.value, 0, 1)
  const chroma = value * clamp(color.saturation, 0, 1)
  const between = chroma * (1 - Math.abs(((hue / 60) % 2) - 1))
  const [red, green, blue] = channelsOf(hue, chroma, between)
  const byte = (channel: number) => Math.round((channel + value - chroma) * 255)
  return { red: byte(red), green: byte(green), blue: byte(blue) }
}

function channelsOf(hue: number, chroma: number, between: number): [number, number, number] {
  if (hue < 60) return [chroma, between, 0]
  if (hue < 120) return [between, chroma, 0]
  if (hue < 180) return [0, chroma, between]
  if (hue < 240) return [0, between, chroma]
  if (hue < 300) return [between, 0, chroma]
  return [chroma, 0, between]
}

export function rgbToHsv(color: RgbColor): HsvColor {
  const red = clamp(color.red, 0, 255) / 255
  const green = clamp(color.green, 0, 255) / 255
  const blue = clamp(color.blue, 0, 255) / 255
  const value = Math.max(red, green, blue)
  const spread = value - Math.min(red, green, blue)
  return {
    hue: positiveDegrees(hueOf(red, green, blue, value, spread)),
    saturation: value === 0 ? 0 : spread / value,
    value,
  }
}

function hueOf(red: number, green: number, blue: number, highest: number, spread: number): number {
  if (spread === 0) return 0
  if (highest === red) return 60 * (((green - blue) / spread) % 6)
  if (highest === green) return 60 * ((blue - red) / spread + 2)
  return 60 * ((red - green) / spread + 4)
}

/** As #RRGGBB. */
export function rgbToHex({ red, green, blue }: RgbColor): string {
  const hex = (channel: number) =>
    Math.round(clamp(channel, 0, 255))
      .toString(16)
      .padStart(2, '0')
  return `#${hex(red)}${hex(green)}${hex(blue)}`.toUpperCase()
}

export const isSameRgb = (a: RgbColor, b: RgbColor) =>
  a.red === b.red && a.green === b.green && a.blue === b.blue

const positiveDegrees = (degrees: number) => ((degrees % 360) + 360) % 360

export const clamp = (value: number, lowest: number, highest: number) =>
  Math.min(highest, Math.max(lowest, value))
