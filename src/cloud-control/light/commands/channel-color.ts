import { rgbHueAndSaturation } from '../../../domain/light/strip-color'
import type { LightChannelKind } from '../../../light-protocol'

/** Levels of 0 to 255, or of 0 to 65535 when one of red, green and blue is above 255. A missing one is dark. */
export type ChannelColor = Partial<Record<LightChannelKind, number | null>>

/** Not rounded; `value` is the share of full brightness, 0 to 1. Null when a white or yellow channel shines. */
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
