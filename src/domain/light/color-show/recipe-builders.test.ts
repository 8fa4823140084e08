/*
 * Checks the builders that turn colours, paintings, doodles and catalog entries into light strip
 * recipes. Paintings and doodles go through the real recipe validation, so the failure tests
 * expect its codes as well as those that the builders throw themselves. The paint and cell helpers
 * keep the inputs short. Other tests cover which recipes can be edited as layers and that callers
 * get data of their own.
 */
import { expect, test } from 'vitest'
import type { StripDoodleCell } from '../effect-design'
import type { Rgb } from '../strip-color'
import {
  createStripDoodle,
  defaultStripRecipe,
  editableStripDiy,
  manualStripUnit,
  stripDoodleRecipe,
  stripRgbColor,
  stripSegmentRanges,
  stripSegmentRecipe,
} from './recipe-builders'

const red: Rgb = [255, 0, 0]
const blue: Rgb = [0, 0, 255]

// The expected percentages are whole levels divided by 254. For [200, 100, 0] at the default 100 %
// the level is 200 × 254 / 255 = 199.2, rounded to 199, hence 19,900 / 254. Saturation isn't
// rounded: [255, 128, 128] gives 127 / 255.
test.each<[Rgb, number | undefined, number, number, number]>([
  [red, undefined, 0, 100, 100],
  [red, 50, 0, 100, 50],
  [[200, 100, 0], undefined, 30, 100, 19_900 / 254],
  [[255, 128, 128], 100, 0, 12_700 / 255, 100],
  [[0, 0, 0], undefined, 0, 0, 0],
])('%j at %s %% falls on a brightness level of the strip', (rgb, brightness, hue, saturation, level) => {
  expect(stripRgbColor(rgb, brightness)).toEqual({
    mode: 'hueSaturation',
    hueDegrees: hue,
    saturationPercent: saturation,
    brightnessPercent: level,
  })
})

const paint = (index: number, rgb: Rgb = red, relativeBrightness = 255) => ({
  index,
  rgb,
  relativeBrightness,
})

// Segment 3 is unpainted, so the red at 4 starts a new range although its colour equals that of
// segments 0 to 2. Blue at relative brightness 128 comes to level 127.5, just below the half, so
// it rounds to 127, which is 50 %.
test('a painting becomes one range and one unit for each run of a colour', () => {
  const design = {
    segmentCount: 10,
    assignments: [paint(0), paint(1), paint(2), paint(4), paint(5, blue, 128)],
  }
  const ranges = stripSegmentRanges(design)
  expect(ranges).toMatchObject([
    { startIndex: 0, segmentCount: 3, color: { hueDegrees: 0, brightnessPercent: 100 } },
    { startIndex: 4, segmentCount: 1, color: { hueDegrees: 0, brightnessPercent: 100 } },
    { startIndex: 5, segmentCount: 1, color: { hueDegrees: 240, brightnessPercent: 50 } },
  ])

  const { loopType, units, target } = stripSegmentRecipe(design)
  expect(loopType).toBe('Once')
  expect(units).toEqual(
    ranges.map(({ color }) => ({ kind: 'standard', transitionMode: 'Jump', holdTime: 0, color })),
  )
  // Both red ranges keep a unit of their own; a painting doesn't share units between ranges.
  expect(target.ranges?.map(({ colorShowSequenceIndex }) => colorShowSequenceIndex)).toEqual([[0], [1], [2]])
})

// In order: nothing painted, an index past the last segment 9, the same segment twice, and a
// relative brightness above 255.
test.each([
  ['segment_assignments_empty', []],
  ['segment_assignment_invalid', [paint(10)]],
  ['segment_assignment_invalid', [paint(3), paint(3)]],
  ['segment_assignment_invalid', [paint(3, red, 256)]],
])('a painting fails with %s', (code, assignments) => {
  expect(() => stripSegmentRecipe({ segmentCount: 10, assignments })).toThrow(code)
})

// Alternating colours keep neighbours from merging, so 101 segments give 101 ranges. Finding the
// ranges has no such limit; the recipe check refuses them because each range brings a unit and 100
// is the most.
test('a painting of more than 100 runs is too much for a recipe', () => {
  const assignments = Array.from({ length: 101 }, (_, index) => paint(index, index % 2 ? red : blue))
  expect(stripSegmentRanges({ segmentCount: 101, assignments })).toHaveLength(101)
  expect(() => stripSegmentRecipe({ segmentCount: 101, assignments })).toThrow('recipe_units')
})

// Cell 3 returns to the unit of cells 0 and 1 but needs a range of its own, since blue lies
// between. Cell 4 has the same red in another role, which makes it a third unit.
test('a doodle has one unit for each colour and role, and one range for each run', () => {
  const cell = (rgb: Rgb, role: 'fill' | 'background'): StripDoodleCell => ({ rgb, brightness: 100, role })
  const canvas = [
    cell(red, 'fill'),
    cell(red, 'fill'),
    cell(blue, 'background'),
    cell(red, 'fill'),
    cell(red, 'background'),
  ]
  const { loopType, units, target } = stripDoodleRecipe(canvas, 'flash', 40)
  expect(loopType).toBe('Loop')
  expect(units.map((unit) => unit.kind === 'builtIn' && unit.parameters)).toMatchObject([
    { effect: 'Doodle', variant: 2, direction: 'forward', speed: 40, intensity: 100, role: 'fill' },
    { role: 'background', colors: [{ hueDegrees: 240 }] },
    { role: 'background', colors: [{ hueDegrees: 0 }] },
  ])
  expect(target.ranges).toEqual([
    { startIndex: 0, segmentCount: 2, frameIndex: 0, colorShowSequenceIndex: [0] },
    { startIndex: 2, segmentCount: 1, frameIndex: 0, colorShowSequenceIndex: [1] },
    { startIndex: 3, segmentCount: 1, frameIndex: 0, colorShowSequenceIndex: [0] },
    { startIndex: 4, segmentCount: 1, frameIndex: 0, colorShowSequenceIndex: [2] },
  ])
})

// An empty canvas yields no units. The 101 equal cells share one unit and one range, so only the
// canvas length is at fault. Speed 101 is caught when the unit's parameters are validated.
test.each([
  ['recipe_units', [], 40],
  ['recipe_doodle_layout', Array(101).fill(createStripDoodle(1)[0]), 40],
  ['builtin_parameters', createStripDoodle(5), 101],
])('a doodle fails with %s', (code, canvas, speed) => {
  expect(() => stripDoodleRecipe(canvas, 'loop', speed)).toThrow(code)
})

test('a new canvas is black background, each cell with a colour of its own', () => {
  const canvas = createStripDoodle(3)
  expect(canvas).toEqual(Array(3).fill({ rgb: [0, 0, 0], brightness: 0, role: 'background' }))
  // Equal values aren't enough here: cells that shared one array would all change when one of them
  // is painted in place.
  expect(canvas[0]?.rgb).not.toBe(canvas[1]?.rgb)
  for (const length of [0, 101, 2.5]) expect(() => createStripDoodle(length)).toThrow('doodle_segment_count')
})

test('a new recipe starts from an entry of the catalog and belongs to its caller', () => {
  const recipe = defaultStripRecipe()
  expect(recipe).toMatchObject({ loopType: 'Loop', target: { scope: 'wholeEndpoint' } })
  expect(recipe.units).toEqual([{ kind: 'builtIn', parameters: manualStripUnit('fade-0') }])
  expect(defaultStripRecipe('music-3').loopType).toBe('Once')
  // Ids are matched exactly, capitals included.
  expect(() => defaultStripRecipe('Fade-0')).toThrow('recipe_effect')

  // Removing a colour from one result must not reach the catalog, so the next call still finds all
  // 7.
  manualStripUnit().colors.pop()
  expect(manualStripUnit().colors).toHaveLength(7)
})

// With one unit the loop type doesn't matter; with two it must be Loop. The painting fails for its
// standard units and its ranges. The doodle does consist of built-in effects but plays on segment
// ranges, and null isn't a valid recipe at all.
test('only built-in effects that take turns on the whole strip can be edited as layers', () => {
  const one = defaultStripRecipe()
  const two = { ...one, units: [...one.units, ...defaultStripRecipe('flow-2').units] }
  expect(editableStripDiy({ ...one, loopType: 'Once' })).toBe(true)
  expect(editableStripDiy(two)).toBe(true)
  expect(editableStripDiy({ ...two, loopType: 'Once' })).toBe(false)
  expect(editableStripDiy(stripSegmentRecipe({ segmentCount: 3, assignments: [paint(0)] }))).toBe(false)
  expect(editableStripDiy(stripDoodleRecipe(createStripDoodle(3), 'loop', 1))).toBe(false)
  expect(editableStripDiy(null)).toBe(false)
})
