// What each of fourteen cells of a strip looks like in every effect and variant, without a strip.

import type { BuiltInEffect, RecipeColor, RecipeUnit } from '../../light-protocol'
import { rgbToHex, visibleRgb } from './colors'
import { hsvOfColor } from './diy/color-sequence'

/**
 * The middle of 6.5 and the cell ranges in marquee and wipe are written out for this number, so
 * they have to change together with it.
 */
export const previewCellCount = 14

export type PreviewCellAppearance = {
  /** Beyond the unit's last colour it starts again with the first. */
  colorIndex: number
  /**
   * In layout units, within a row that is 20 high. The looks below range from 3 to 13.
   */
  height: number
  opacity: number
}

/**
 * What a look may depend on. It is worked out once for a cell, so the looks themselves hold just
 * their patterns.
 */
type Cell = {
  i: number
  variant: number
  colorCount: number
  /** From the middle of the strip. */
  distance: number
  /** From 0 to 12, scattered but always the same. */
  scatter: number
}

/**
 * Builds the facts about one cell, lets the look of the effect choose, and fills in what the look
 * left out. The result depends on nothing but the arguments, so drawing again gives the same
 * picture.
 */
export function lightDiyPreviewCellAppearance(
  { effect, variant, colors }: Pick<RecipeUnit, 'effect' | 'variant' | 'colors'>,
  i: number,
): PreviewCellAppearance {
  // This also narrows the type: after it the effect is sure to have an entry in the table of
  // looks.
  if (effect === 'doodle') throw new Error('light_doodle_unsupported')
  // For cell 3 in variant 2 the scatter is (21 + 22) % 13 = 4. As 7 and 13 share no factor, the
  // first thirteen cells get thirteen different values, and cell 13 repeats that of cell 0.
  const cell = {
    i,
    variant,
    colorCount: colors.length,
    distance: Math.abs(i - 6.5),
    scatter: (7 * i + 11 * variant) % 13,
  }
  const { color, height = 7, opacity = 1 } = looks[effect](cell)
  return { colorIndex: color, height, opacity }
}

/**
 * With a size of 3, cells 0 to 2 give 0, cells 3 to 5 give 1, and the last group has just cells 12
 * and 13.
 */
const groupOf = (i: number, size: number) => Math.floor(i / size)
const isOdd = (i: number) => i % 2 === 1

/** Taller towards the middle, or towards the ends. */
const middleHill = (distance: number) => 5 + Math.round((7 - distance) / 2)
/**
 * The end cells get 5 + round(3.25) = 8, the two in the middle 5 + round(0.25) = 5.
 */
const middleValley = (distance: number) => 5 + Math.round(distance / 2)

/** Without a height a cell has 7, without an opacity it is fully lit. */
type Look = { color: number; height?: number; opacity?: number }

/**
 * The record type demands a look for each effect but the doodle, so a new effect doesn't compile
 * until it has one. Within a look, variants without a line of their own fall through to the last
 * return.
 */
const looks: Record<Exclude<BuiltInEffect, 'doodle'>, (cell: Cell) => Look> = {
  fade({ i, variant }) {
    if (variant === 0) return { color: 0 }
    // Neighbouring groups of three alternate between heights 5 and 8, so they stay apart even
    // where their colours are alike.
    if (variant === 2) return { color: groupOf(i, 3), height: 5 + 3 * (groupOf(i, 3) % 2) }
    return { color: variant === 3 ? i % 2 : i }
  },

  jump({ i, variant, scatter }) {
    if (variant === 0) return { color: 0 }
    if (variant === 2) return { color: groupOf(i, 2) }
    // Scatter gives heights of 5, 7 or 9 and colour indexes up to 12, which the caller wraps
    // around the unit's colours.
    if (variant === 3) return { color: scatter, height: 5 + 2 * (scatter % 3) }
    return { color: i }
  },

  blink({ i, variant, scatter }) {
    if (variant === 0) return { color: 0 }
    if (variant === 4) return { color: 0, height: 11 }
    // Variant 1 lights every second group of three, variant 2 every second cell, and variant 3 the
    // cells whose scatter is 0, 4, 8 or 12.
    const isLit =
      (variant === 1 && !isOdd(groupOf(i, 3))) ||
      (variant === 2 && !isOdd(i)) ||
      (variant === 3 && scatter % 4 === 0)
    return { color: i, opacity: isLit ? 1 : 0.14 }
  },

  breath({ i, variant }) {
    if (variant === 1) return { color: i, height: 7 + 3 * (i % 2) }
    // Two tall cells, then two short ones: 11, 11, 5, 5 and so on.
    if (variant === 2) return { color: i, height: i % 4 < 2 ? 11 : 5 }
    if (variant === 3) return { color: i, height: i % 3 === 0 ? 12 : 5 }
    return { color: variant === 4 ? groupOf(i, 3) : i }
  },

  flow({ i, variant, distance }) {
    if (variant === 1) return { color: groupOf(i, 3) }
    if (variant === 2) return { color: 0 }
    // Rounding down gives cells 6 and 7 colour 0 and both ends colour 6, so the colours mirror
    // around the middle.
    if (variant === 3) return { color: Math.floor(distance), height: middleHill(distance) }
    // The mirror image of variant 3: the ends have 7 - 6.5 = 0.5 and so colour 0, the middle has
    // colour 6.
    if (variant === 4) return { color: Math.floor(7 - distance), height: middleValley(distance) }
    if (variant === 5) return { color: i % 2, height: isOdd(i) ? 5 : 10, opacity: isOdd(i) ? 0.55 : 1 }
    return { color: i }
  },

  marquee({ i, variant, distance }) {
    // A group as long as the strip leaves cell 0 as the only lit one, and a group of 4 lights
    // cells 0, 4, 8 and 12.
    const groupSize = { 2: 14, 3: 4 }[variant] ?? 3
    // The fallback must be ?? and not ||, because false is an answer here. In variant 5 cell 6 is
    // dark, but || would go on to the group rule and light it, as 6 is a multiple of 3.
    const isLit =
      { 5: i < 6, 6: i < 2 || i > 11, 7: distance < 2 }[variant] ??
      (i % groupSize === 0 || (variant === 4 && i % groupSize === 1))
    return {
      color: variant === 0 ? 0 : i,
      height: variant === 4 && i % 3 === 1 ? 5 : 9,
      opacity: isLit ? 1 : variant === 1 ? 0.28 : 0.1,
    }
  },

  wipe({ i, variant, distance }) {
    if (variant === 1) return { color: 0, opacity: i < 7 ? 0.14 : 1 }
    if (variant === 2) return { color: i % 2, opacity: isOdd(i) ? 0.2 : 1 }
    if (variant === 3) return { color: groupOf(i, 4) }
    if (variant === 4) return { color: 0, height: middleHill(distance) }
    if (variant === 5) return { color: 0, height: middleValley(distance) }
    return { color: 0 }
  },

  wave({ i, variant }) {
    // Between 0 and 1, as the sine loses its sign. In variant 0, cell 0 has a swing of 0 and
    // height 4, while cell 2 has about 0.99 and so height 10.
    const swing = Math.abs(Math.sin((i + 1.7 * variant) * (variant === 1 ? 1.5 : 0.72)))
    return {
      color: variant === 0 ? 0 : i,
      height: 4 + Math.round(swing * (variant === 4 ? 8 : 6)),
      opacity: variant === 2 && isOdd(i) ? 0.45 : 1,
    }
  },

  twinkle({ i, variant, scatter }) {
    const isLit = scatter % ({ 2: 5, 3: 2 }[variant] ?? 3) === 0
    // Colour 0 is a real choice of variant 0, and ?? keeps it where || would replace it with the
    // cell's own index.
    const color = { 0: 0, 4: groupOf(i, 3) }[variant] ?? i
    return isLit ? { color, height: variant === 1 ? 11 : 8 } : { color, height: 4, opacity: 0.12 }
  },

  // Opacity runs from 0.45 to 0.81 in variant 2 and from 0.3 to 0.9 otherwise, so no cell is ever
  // fully lit.
  flicker: ({ i, variant, scatter }) => ({
    color: variant === 0 ? 0 : i,
    height: 4 + (scatter % (variant === 3 ? 9 : 6)),
    opacity: variant === 2 ? 0.45 + 0.12 * (scatter % 4) : 0.3 + 0.12 * (scatter % 6),
  }),

  // Adding the variant moves the borders of the groups: in variant 1 the first group has two
  // cells, and the next begins at cell 2. Odd variants also stand 2 higher.
  cloud: ({ i, variant, distance }) => ({
    color: groupOf(i + variant, variant === 3 ? 2 : 3),
    height: middleHill(distance) + 2 * (variant % 2),
    opacity: 0.42 + 0.12 * ((i + variant) % 5),
  }),

  particle({ i, variant, scatter }) {
    const isLit = scatter % ({ 3: 2, 5: 3 }[variant] ?? 4) === 0
    if (isLit) return { color: i, height: 6 + 2 * (variant % 3) }
    return { color: i, height: 3, opacity: variant === 1 ? 0.3 : 0.08 }
  },

  // A unit with fewer than three colours wraps at its own count. Apart from variant 1 this needs
  // at least one colour, since a remainder by zero is NaN.
  fire: ({ i, variant, colorCount, scatter }) => ({
    color: variant === 1 ? 0 : (i + variant) % Math.min(3, colorCount),
    height: 5 + (scatter % (variant === 2 ? 8 : 6)),
    opacity: variant === 1 ? 0.45 + 0.13 * (scatter % 3) : 0.7 + 0.1 * (scatter % 3),
  }),

  music({ i, variant }) {
    if (variant === 0) return { color: 0, height: i % 3 === 0 ? 12 : 5 }
    if (variant === 1) return { color: i, height: 6 + 6 * (i % 2) }
    // The heights repeat after five cells as 8, 10, 12, 4, 6.
    if (variant === 2) return { color: i, height: 4 + 2 * ((i + 2) % 5) }
    return { color: i, height: 4 + 3 * ((i + 3) % 4) }
  },
}

/**
 * Brightness 0 doesn't end in black: red becomes #5C0000, so the cell can still be seen on the
 * dark frame.
 */
export const previewColor = (color: RecipeColor): string => rgbToHex(visibleRgb(hsvOfColor(color)))
