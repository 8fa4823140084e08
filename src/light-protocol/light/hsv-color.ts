// A colour has two forms: the wheel thinks in hue and saturation, lights and stores in red, green and blue.

import { hsvToRgb as channelsOf, clamp, rgbHueAndSaturation } from '../../domain'
import type { Rgb8Color } from './colors'
import type { WhiteEmitterKind } from './screen-capabilities'

/** Hue in degrees, any number of turns; saturation and value from 0 to 1. */
export type HsvColor = { hue: number; saturation: number; value: number }

/** Channels from 0 to 255. Those of a light's white emitters travel with the colour. */
export type RgbColor = Rgb8Color & Partial<Record<WhiteEmitterKind, number>>

export function hsvToRgb({ hue, saturation, value }: HsvColor): RgbColor {
  const turn = ((hue % 360) + 360) % 360
  const [red, green, blue] = channelsOf(turn, clamp(saturation, 0, 1), clamp(value, 0, 1))
  return { red, green, blue }
}

export function rgbToHsv(color: RgbColor): HsvColor {
  const rgb = [clamp(color.red, 0, 255), clamp(color.green, 0, 255), clamp(color.blue, 0, 255)] as const
  const { hueDegrees, saturationPercent } = rgbHueAndSaturation(rgb)
  return { hue: hueDegrees, saturation: saturationPercent / 100, value: Math.max(...rgb) / 255 }
}

/** As #RRGGBB. */
export function rgbToHex({ red, green, blue }: RgbColor): string {
  const hex = (channel: number) =>
    Math.round(clamp(channel, 0, 255))
      .toString(16)
      .padStart(2, '0')
  return `#${hex(red)}${hex(green)}${hex(blue)}`.toUpperCase()
}
