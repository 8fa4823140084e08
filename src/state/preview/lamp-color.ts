import { type LampColor, naturalWhite, warmWhite } from './lamp'

export type RgbColor = { red: number; green: number; blue: number }

export function lampColorFromRgb({ red, green, blue }: RgbColor): LampColor {
  const digits = [red, green, blue].map((part) => roundWithin(part, 0, 255).toString(16).padStart(2, '0'))
  return lampColorFromHex(digits.join(''))
}

/** Takes the six digits with or without the hash sign. */
export function lampColorFromHex(text: string): LampColor {
  const hex = text.toUpperCase().replace(/^#?/, '#')
  const white = [warmWhite, naturalWhite].find((color) => color.hex === hex)
  return { hex, preset: white?.preset ?? 'color' }
}

/** A pair that is no number counts as 0. */
export function rgbFromLampColor({ hex }: Pick<LampColor, 'hex'>): RgbColor {
  const digits = hex.replace('#', '')
  const partAt = (start: number) => Number.parseInt(digits.slice(start, start + 2), 16) || 0
  return { red: partAt(0), green: partAt(2), blue: partAt(4) }
}

/** Halves go up. */
export const roundWithin = (value: number, min: number, max: number): number =>
  Math.min(max, Math.max(min, Math.round(value)))
