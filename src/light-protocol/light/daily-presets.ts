/*
 * Offers a fixed list of named light settings, each an 8-bit colour with a brightness in percent.
 * A small helper turns the compact rows of the table into preset objects.
 */
import type { Rgb8Color } from './colors'

export type DailyLightPreset = {
  id: 'warmWhite' | 'welcome' | 'dinner' | 'pathway' | 'twilight' | 'glimmer'
  color: Rgb8Color
  /** Percent. */
  brightness: number
}

/**
 * The id type comes from the preset type, so a misspelt id in the table fails to compile.
 */
const preset = (
  id: DailyLightPreset['id'],
  [red, green, blue]: readonly [number, number, number],
  brightness: number,
): DailyLightPreset => ({ id, color: { red, green, blue }, brightness })

/** A still colour and a brightness for each usual evening. */
export const DAILY_LIGHT_PRESETS: readonly DailyLightPreset[] = [
  preset('warmWhite', [255, 218, 166], 74),
  preset('welcome', [255, 232, 201], 82),
  preset('dinner', [255, 166, 103], 55),
  preset('pathway', [245, 206, 145], 42),
  preset('twilight', [152, 166, 220], 36),
  preset('glimmer', [255, 193, 130], 16),
]
