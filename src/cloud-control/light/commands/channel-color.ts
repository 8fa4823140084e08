import type { ChannelColor } from '../../../device-control'
import { rgbHueAndSaturation } from '../../../domain'

/**
 * Where red, green or blue is above 255, the levels count as 16-bit ones. Not rounded; `value` is the share of full
 * brightness, 0 to 1. Null when a white or yellow channel shines.
 */
export function hueSaturationAndValue({
  red,
  green,
  blue,
  ...others
}: ChannelColor): { hueDegrees: number; saturationPercent: number; value: number } | null {
  const { white, coolWhite, warmWhite, yellow } = others
  if ([white, coolWhite, warmWhite, yellow].some((level) => (level ?? 0) > 0)) return null

  const levels = [red ?? 0, green ?? 0, blue ?? 0] as const
  const fullLevel = Math.max(...levels) > 255 ? 65_535 : 255
  const [r, g, b] = levels.map((level) => clamp(level, fullLevel)) as [number, number, number]
  return { ...rgbHueAndSaturation([r, g, b]), value: Math.max(r, g, b) / fullLevel }
}

/** What isn't a finite number counts as 0. */
export const clamp = (value: number, highest: number) =>
  Number.isFinite(value) ? Math.min(Math.max(value, 0), highest) : 0
