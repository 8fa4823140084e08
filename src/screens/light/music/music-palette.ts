// The colours that a light plays music in, where the user chose them.

import type { LightMusicConfig } from '../music-config'

export type MusicColor = LightMusicConfig['color']

/** How the user sees the palette: one of its colours is always chosen. */
export type PaletteView = { colors: readonly MusicColor[]; index: number }

export const maxMusicColors = 8

export function paletteView({ colors, color }: LightMusicConfig, chosenIndex: number): PaletteView {
  const shown = colors.length > 0 ? colors : [color]
  return { colors: shown, index: Math.min(chosenIndex, shown.length - 1) }
}

export const chosenColor = ({ colors, index }: PaletteView): MusicColor =>
  colors[index] ?? { red: 0, green: 0, blue: 0, white: 0 }

/** A copy of the chosen one at the end, to be changed next. */
export const withAnotherColor = (view: PaletteView): PaletteView => ({
  colors: [...view.colors, chosenColor(view)],
  index: view.colors.length,
})

export const withoutChosenColor = ({ colors, index }: PaletteView): PaletteView => ({
  colors: colors.filter((_, other) => other !== index),
  index: Math.min(index, colors.length - 2),
})

/** One place to the left (-1) or to the right (1). */
export function withChosenColorMoved({ colors, index }: PaletteView, by: -1 | 1): PaletteView {
  const target = index + by
  const sourceOf = (place: number) => (place === target ? index : place === index ? target : place)
  return { colors: colors.flatMap((_, place) => colors[sourceOf(place)] ?? []), index: target }
}

export const withChosenColorChanged = (
  { colors, index }: PaletteView,
  change: Partial<MusicColor>,
): PaletteView => ({
  colors: colors.map((color, place) => (place === index ? { ...color, ...change } : color)),
  index,
})

/** Changing the palette means wanting it. */
export const paletteChange = ({ colors }: PaletteView): Partial<LightMusicConfig> => ({
  colorMode: 'manual',
  colors,
  ...(colors[0] && { color: colors[0] }),
})

export const whitePercent = ({ white }: MusicColor) => Math.round((white / 255) * 100)

export const whiteOfPercent = (percent: number) => Math.round((percent / 100) * 255)
