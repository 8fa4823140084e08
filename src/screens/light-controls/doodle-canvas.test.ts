/*
 * Checks how a painted canvas becomes a recipe: which cells share a unit, how neighbours join into
 * ranges, and how brightness and speed are rounded and limited. The last test covers painting
 * outside the strip.
 */
import { describe, expect, test } from 'vitest'
import {
  black,
  buildDoodleRecipe,
  createDoodleCanvas,
  type DoodleCanvasCell,
  paintDoodleSegment,
} from './doodle-canvas'

const coral = { red: 223, green: 96, blue: 75 }
const blue = { red: 0, green: 0, blue: 255 }

const painted = (color: typeof coral): DoodleCanvasCell => ({ color, brightness: 100, background: false })
const dark: DoodleCanvasCell = { color: black, brightness: 0, background: true }

describe('the recipe of a doodle', () => {
  // The dark cell at index 4 looks like the first two but doesn't touch them, so it gets a range
  // of its own that points back to unit 0. Three looks thus give three units but four ranges.
  test('cells that look alike share a unit, neighbours among them a range', () => {
    const canvas = [dark, dark, painted(coral), painted(coral), dark, painted(blue)]
    const recipe = buildDoodleRecipe({ canvas, effect: 'gradient', speed: 82.6 })
    const unit = (doodleRole: string, value1: number, value2: number, brightness: number) => ({
      effect: 'doodle',
      variant: 1,
      direction: 'forward',
      doodleRole,
      speed: 83,
      intensity: 100,
      paletteId: 0,
      colors: [{ source: 'hsb', value1, value2, brightness }],
    })
    expect(recipe.units).toEqual([
      unit('background', 0, 0, 0),
      unit('fill', 1550, 169, 222),
      unit('fill', 43690, 254, 254),
    ])
    expect(recipe.ranges.map((range) => [range.startIndex, range.segmentCount, range.unitRefs])).toEqual([
      [0, 2, [0]],
      [2, 2, [1]],
      [4, 1, [0]],
      [5, 1, [2]],
    ])
  })

  test('the brightness of a background is part of its colour', () => {
    // Coral's highest channel is 223, so half brightness gives 223 * 254 * 50 / 25500 = 111.06,
    // rounded to 111. The speed of 120 is cut to 100.
    const [unit] = buildDoodleRecipe({
      canvas: createDoodleCanvas(3, coral, 50),
      effect: 'loop',
      speed: 120,
    }).units
    expect(unit).toMatchObject({
      direction: 'pingPong',
      speed: 100,
      colors: [{ value1: 1550, brightness: 111 }],
    })
  })

  test('a strip has 1 to 100 segments', () => {
    // The index serves as the red channel, so no two cells look alike and neighbours can't merge:
    // 100 segments need 100 ranges.
    const rainbow = createDoodleCanvas(100).map((cell, red) => ({ ...cell, color: { ...black, red } }))
    expect(buildDoodleRecipe({ canvas: rainbow, effect: 'flash', speed: 1 }).ranges).toHaveLength(100)
    for (const count of [0, 101]) {
      const canvas = createDoodleCanvas(count)
      expect(() => buildDoodleRecipe({ canvas, effect: 'flash', speed: 1 })).toThrow(
        'light_doodle_segment_count_invalid',
      )
    }
  })
})

test('there is nothing to paint beside the strip', () => {
  const canvas = createDoodleCanvas(3)
  // `toBe` asks for the very same array, not an equal copy.
  for (const index of [-1, 3])
    expect(paintDoodleSegment(canvas, index, 'brush', coral, black, 0)).toBe(canvas)
})
