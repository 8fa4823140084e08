import { type Rgb8Color, rgbToHex } from '../../light-protocol'
import { type LampColor, naturalWhite, warmWhite } from './lamp'

export const lampColorFromRgb = (color: Rgb8Color): LampColor => lampColorFromHex(rgbToHex(color))

/** Takes the six digits with or without the hash sign. */
export function lampColorFromHex(text: string): LampColor {
  const hex = text.toUpperCase().replace(/^#?/, '#')
  const white = [warmWhite, naturalWhite].find((color) => color.hex === hex)
  return { hex, preset: white?.preset ?? 'color' }
}

/** A pair that is no number counts as 0. */
export function rgbFromLampColor({ hex }: Pick<LampColor, 'hex'>): Rgb8Color {
  const digits = hex.replace('#', '')
  const partAt = (start: number) => Number.parseInt(digits.slice(start, start + 2), 16) || 0
  return { red: partAt(0), green: partAt(2), blue: partAt(4) }
}
