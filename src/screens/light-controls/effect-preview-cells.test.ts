/*
 * Checks the still picture of a strip preview, cell by cell, without drawing anything. The helper
 * cellsOf asks for all cells of one unit, and the helpers for heights and lit cells reduce that
 * answer to short lists that can be compared. A wide test holds the bounds for each variant, while
 * the others pin exact patterns, the limit of fire's colours, the refusal of doodles and the final
 * hex colours.
 */
import { expect, test } from 'vitest'
import { BUILTIN_EFFECT_PROTOCOL, type BuiltInEffect, type RecipeColor } from '../../light-protocol'
import { lightDiyPreviewCellAppearance, previewCellCount, previewColor } from './effect-preview-cells'

const color: RecipeColor = { source: 'hsb', value1: 0, value2: 254, brightness: 254 }

function cellsOf(effect: BuiltInEffect, variant: number, colorCount = 5) {
  const unit = { effect, variant, colors: Array(colorCount).fill(color) }
  return Array.from({ length: previewCellCount }, (_, cell) => lightDiyPreviewCellAppearance(unit, cell))
}

const heights = (effect: BuiltInEffect, variant: number) =>
  cellsOf(effect, variant).map(({ height }) => height)
/**
 * Lit means an opacity of exactly 1, so dimmed cells drop out and the indexes of the bright ones
 * remain.
 */
const litCells = (effect: BuiltInEffect, variant: number) =>
  cellsOf(effect, variant).flatMap(({ opacity }, cell) => (opacity === 1 ? [cell] : []))

test('every variant of every effect shows within the frame', () => {
  for (const [effect, { maximumVariant }] of Object.entries(BUILTIN_EFFECT_PROTOCOL)) {
    // Doodles have no look and would throw here; their refusal has its own test below.
    if (effect === 'doodle') continue
    for (let variant = 0; variant <= maximumVariant; variant++) {
      for (const { colorIndex, height, opacity } of cellsOf(effect as BuiltInEffect, variant)) {
        expect(Number.isInteger(colorIndex) && colorIndex >= 0).toBe(true)
        expect(height >= 3 && height <= 16).toBe(true)
        expect(opacity > 0 && opacity <= 1).toBe(true)
      }
    }
  }
})

test('cells tell the variants apart', () => {
  // The end cell is 6.5 from the middle and gets 5 + round(0.25) = 5, while cell 6 is 0.5 away and
  // gets 5 + round(3.25) = 8.
  expect(heights('flow', 3)).toEqual([5, 6, 6, 7, 7, 8, 8, 8, 8, 7, 7, 6, 6, 5])
  expect(litCells('marquee', 2)).toEqual([0])
  expect(litCells('marquee', 4)).toEqual([0, 1, 3, 4, 6, 7, 9, 10, 12, 13])
  expect(litCells('marquee', 6)).toEqual([0, 1, 12, 13])
  expect(litCells('blink', 1)).toEqual([0, 1, 2, 6, 7, 8, 12, 13])
  // Variant 4 swings by up to 8 above the base of 4, other variants by up to 6, so only variant 4
  // can pass 10.
  expect(Math.max(...heights('wave', 4))).toBeGreaterThan(10)
  expect(Math.max(...heights('wave', 3))).toBeLessThanOrEqual(10)
})

test('fire burns in three colours at most', () => {
  const colorsOf = (count: number) => cellsOf('fire', 0, count).map(({ colorIndex }) => colorIndex)
  expect(colorsOf(2).slice(0, 4)).toEqual([0, 1, 0, 1])
  expect(new Set(colorsOf(5))).toEqual(new Set([0, 1, 2]))
})

test('doodles have no preview', () => {
  expect(() => cellsOf('doodle', 0)).toThrow('light_doodle_unsupported')
})

test.each([
  { name: 'blue', change: { value1: 43690 }, shown: '#0000FF' },
  { name: 'white', change: { value2: 0 }, shown: '#FFFFFF' },
  { name: 'a pastel', change: { value2: 127 }, shown: '#FF8080' },
  { name: 'dimmed red', change: { brightness: 127 }, shown: '#800000' },
  { name: 'red at its darkest', change: { brightness: 0 }, shown: '#5C0000' },
  { name: 'white at its darkest', change: { brightness: 0, value2: 0 }, shown: '#2E2E2E' },
  { name: 'a colour of another source', change: { source: 'cct' }, shown: '#FFFFFF' },
] as const)('$name looks as it shines, and stays visible', ({ change, shown }) => {
  expect(previewColor({ ...color, ...change })).toBe(shown)
})
