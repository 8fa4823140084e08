// A doodle is a strip painted segment by segment, and one motion for all of it.

import {
  type BuiltInRecipe,
  type RecipeColor,
  type RecipeDirection,
  type RecipeRange,
  type RecipeUnit,
  rgbwToHsb,
  validateRecipeForActiveSegments,
} from '../../light-protocol'
import { clamp, type RgbColor, rgbToHsv, visibleRgb } from './colors'

export type DoodleCanvasCell = {
  color: RgbColor
  /** In percent; painted cells always have all of it. */
  brightness: number
  /**
   * Decides the cell's role in the recipe, and tells an erased cell from one that was painted in
   * the same colour.
   */
  background: boolean
}

/**
 * Painting and filling return a new array and leave the old one alone, so an earlier canvas can be
 * kept for undoing.
 */
export type DoodleCanvas = readonly DoodleCanvasCell[]

export type DoodleTool = 'brush' | 'eraser'

export type DoodleDesign = { canvas: DoodleCanvas; effect: DoodleEffect; speed: number }

/** In the order in which they are offered. */
export const doodleEffects = {
  clockwise: { variant: 0, direction: 'forward' },
  counterClockwise: { variant: 0, direction: 'reverse' },
  loop: { variant: 0, direction: 'pingPong' },
  gradient: { variant: 1, direction: 'forward' },
  flash: { variant: 2, direction: 'forward' },
  breathe: { variant: 3, direction: 'forward' },
} as const satisfies Record<string, { variant: number; direction: RecipeDirection }>

export type DoodleEffect = keyof typeof doodleEffects

export const black: RgbColor = { red: 0, green: 0, blue: 0 }

/**
 * A count of 0 gives an empty canvas without complaint; `buildDoodleRecipe` is where the length is
 * checked.
 */
export function createDoodleCanvas(count: number, color: RgbColor = black, brightness = 100): DoodleCanvas {
  return Array.from({ length: count }, () => backgroundCell(color, brightness))
}

export const clearDoodleCanvas = (canvas: DoodleCanvas, color: RgbColor = black, brightness = 100) =>
  createDoodleCanvas(canvas.length, color, brightness)

/** Painted cells become background too. */
export const fillDoodleBackground = clearDoodleCanvas

export function paintDoodleSegment(
  canvas: DoodleCanvas,
  index: number,
  tool: DoodleTool,
  brushColor: RgbColor,
  backgroundColor: RgbColor,
  backgroundBrightness: number,
): DoodleCanvas {
  // `in` asks whether the array has such a place, so -1, the length itself and 1.5 are all turned
  // away.
  if (!(index in canvas)) return canvas
  const painted =
    tool === 'brush'
      ? { color: brushColor, brightness: 100, background: false }
      : backgroundCell(backgroundColor, backgroundBrightness)
  // The other cells stay the same objects; just the painted place is replaced.
  return canvas.map((cell, place) => (place === index ? painted : cell))
}

const backgroundCell = (color: RgbColor, brightness: number): DoodleCanvasCell => ({
  color,
  brightness: clamp(brightness, 0, 100),
  background: true,
})

export const doodleCanvasColors = (canvas: DoodleCanvas): ReadonlyMap<number, string> =>
  new Map(canvas.map(({ color }, index) => [index, `rgb(${color.red}, ${color.green}, ${color.blue})`]))

/** The same, as bright as they shine. */
export const doodleLights = (canvas: DoodleCanvas) =>
  doodleCanvasColors(canvas.map((cell) => ({ ...cell, color: lightOf(cell) })))

/**
 * Scales the HSV value by the cell's percentage and keeps hue and saturation: at 40 percent, two
 * fifths of the value remain. A result of zero skips `visibleRgb` and gives plain black.
 */
function lightOf({ color, brightness }: DoodleCanvasCell): RgbColor {
  const hsv = rgbToHsv(color)
  const value = (hsv.value * brightness) / 100
  return value > 0 ? visibleRgb({ ...hsv, value }) : black
}

export const doodleBackgroundSegments = (canvas: DoodleCanvas): ReadonlySet<number> =>
  new Set([...canvas.keys()].filter((index) => canvas[index]?.background))

/** What a strip plays. Cells that look alike share one unit. */
export function buildDoodleRecipe({ canvas, effect, speed }: DoodleDesign): BuiltInRecipe {
  if (canvas.length < 1 || canvas.length > 100) throw new RangeError('light_doodle_segment_count_invalid')

  const units: RecipeUnit[] = []
  // From a look to the index of its unit in `units`.
  const unitByLook = new Map<string, number>()
  const ranges: RecipeRange[] = []

  for (const [index, cell] of canvas.entries()) {
    const color = recipeColor(cell)
    // Made from the converted values, so two RGB colours that round to the same recipe colour
    // share a unit. `background` belongs to it because a black painted cell must keep the role
    // `fill` beside a dark background.
    const look = [color.value1, color.value2, color.brightness, cell.background].join()
    // An unknown look gets the index that its unit is about to have, so equality with
    // `units.length` means that the unit must still be added.
    const unit = unitByLook.get(look) ?? units.length
    if (unit === units.length) {
      unitByLook.set(look, unit)
      units.push({
        effect: 'doodle',
        ...doodleEffects[effect],
        doodleRole: cell.background ? 'background' : 'fill',
        speed: clamp(Math.round(speed), 0, 100),
        intensity: 100,
        paletteId: 0,
        colors: [color],
      })
    }

    const last = ranges.at(-1)
    // Cells come in order, so comparing with the last range is enough to join neighbours. Looks A,
    // A, B, A give ranges of 2, 1 and 1, the first and third both with unit 0.
    if (last?.unitRefs[0] === unit) last.segmentCount += 1
    else ranges.push({ startIndex: index, segmentCount: 1, frameIndex: 0, unitRefs: [unit] })
  }

  const recipe: BuiltInRecipe = { loopType: 'loop', scope: 'segmentRanges', units, ranges }
  // By now the ranges cover the strip without gaps or overlaps. What this check throws goes to the
  // caller, as the length error does.
  validateRecipeForActiveSegments(recipe, canvas.length)
  return recipe
}

/** The colour's own brightness and the cell's become one. */
function recipeColor({ color, brightness }: DoodleCanvasCell): RecipeColor {
  const byte = (channel: number) => clamp(Math.round(channel), 0, 255)
  const rgb = { red: byte(color.red), green: byte(color.green), blue: byte(color.blue) }
  // The brightness comes from the strongest channel: 229 at 40 percent gives 229 * 254 * 40 /
  // 25500 = 91.2, so 91. A full 255 at 100 percent gives 254, the top of the range. It stands
  // after the spread so that it wins over a brightness from `rgbwToHsb`.
  const highest = Math.max(rgb.red, rgb.green, rgb.blue)
  return {
    ...rgbwToHsb(rgb),
    brightness: Math.round((highest * 254 * clamp(brightness, 0, 100)) / 25500),
  }
}
