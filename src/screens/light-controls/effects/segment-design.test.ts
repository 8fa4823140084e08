/*
 * Checks how edits treat painted and dark segments, starting from one design in which segments 3
 * and 5 of 8 are painted. Edits return a new design, so the tests can share it.
 */
import { expect, test } from 'vitest'
import type { StripSegmentDesign } from '../../../domain'
import { colorSegments, dimSegments, lookOfSegments, segmentColors, segmentPercents } from './segment-design'

const violet: [number, number, number] = [119, 81, 216]
const coral = { red: 223, green: 96, blue: 75 }
const design: StripSegmentDesign = {
  schemaVersion: 1,
  kind: 'segment',
  segmentCount: 8,
  assignments: [
    { index: 3, rgb: [1, 2, 3], relativeBrightness: 255 },
    { index: 5, rgb: violet, relativeBrightness: 64 },
  ],
}

test('a new colour leaves the brightness of painted segments, and a new brightness their colour', () => {
  const chosen = new Set([5, 2])
  // Segment 2 was dark and takes the brush's 50 percent: 127.5 of 255, rounded to 128. Segment 5
  // keeps its 64.
  const colored = colorSegments(design, chosen, { color: coral, brightness: 50 })
  expect(colored.assignments).toEqual([
    { index: 2, rgb: [223, 96, 75], relativeBrightness: 128 },
    { index: 3, rgb: [1, 2, 3], relativeBrightness: 255 },
    { index: 5, rgb: [223, 96, 75], relativeBrightness: 64 },
  ])
  // Starts from the first design again, so 2 is dark, and stays so beside the painted 5.
  const dimmed = dimSegments(design, chosen, { color: coral, brightness: 60 })
  expect(dimmed.assignments).toEqual([
    { index: 3, rgb: [1, 2, 3], relativeBrightness: 255 },
    { index: 5, rgb: violet, relativeBrightness: 153 },
  ])
  expect([...segmentColors(dimmed)]).toEqual([
    [3, '#010203'],
    [5, '#7751D8'],
  ])
  expect(segmentPercents(dimmed).get(5)).toBe(60)
})

test('a brightness lights dark segments only where they are chosen alone', () => {
  // Nothing painted is chosen, so segment 2 is lit in the brush's colour: 60 percent of 255 is
  // 153.
  const dimmed = dimSegments(design, new Set([2]), { color: coral, brightness: 60 })
  expect(dimmed.assignments[0]).toEqual({ index: 2, rgb: [223, 96, 75], relativeBrightness: 153 })
})

test('a new colour shows on a segment that was dimmed to nothing', () => {
  const dark = dimSegments(design, new Set([5]), { color: coral, brightness: 0 })
  // A stored brightness of 0 isn't kept, so the brush's 100 percent applies.
  const colored = colorSegments(dark, new Set([5]), { color: coral, brightness: 100 })
  expect(colored.assignments[1]).toEqual({ index: 5, rgb: [223, 96, 75], relativeBrightness: 255 })
})

test('the tools take over the look of the first painted segment', () => {
  // The order of choosing counts, not the index: 1 has no look, so 5 comes before 3. Its 64 of 255
  // is 25.1 percent, rounded to 25.
  expect(lookOfSegments(design, new Set([1, 5, 3]))).toEqual({
    color: { red: 119, green: 81, blue: 216 },
    brightness: 25,
  })
  expect(lookOfSegments(design, new Set([1]))).toBeNull()
})
