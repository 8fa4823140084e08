/**
 * Names the kinds of light channel and the colour shapes built from them, with a black for each
 * shape. Comparison walks the keys of the 16-bit black and reads a missing channel as 0, so a
 * sparse colour and a full one can be equal.
 */
export type LightChannelKind = 'red' | 'green' | 'blue' | 'white' | 'coolWhite' | 'warmWhite' | 'yellow'

/** 16-bit levels by channel kind; a missing channel is dark. */
export type SemanticColor16 = Partial<Record<LightChannelKind, number>>

export type Rgb8Color = { red: number; green: number; blue: number }
export type Rgbw8Color = Rgb8Color & { white: number }

export const SEMANTIC_COLOR_16_BLACK: Readonly<Required<SemanticColor16>> = {
  red: 0,
  green: 0,
  blue: 0,
  white: 0,
  coolWhite: 0,
  warmWhite: 0,
  yellow: 0,
}
export const RGB8_BLACK: Readonly<Rgb8Color> = { red: 0, green: 0, blue: 0 }
export const RGBW8_BLACK: Readonly<Rgbw8Color> = { red: 0, green: 0, blue: 0, white: 0 }

const channelKinds = Object.keys(SEMANTIC_COLOR_16_BLACK) as LightChannelKind[]

/**
 * For example, { red: 5 } equals { red: 5, white: 0 }.
 */
export function semanticColorsEqual(a: SemanticColor16, b: SemanticColor16): boolean {
  return channelKinds.every((kind) => semanticColorValue(a, kind) === semanticColorValue(b, kind))
}

export function semanticColorValue(color: SemanticColor16, kind: LightChannelKind): number {
  return color[kind] ?? 0
}
