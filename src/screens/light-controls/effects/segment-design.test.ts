import { expect, test } from 'vitest'
import type { StripSegmentDesign } from '../../../domain'
import { paintSegments, segmentColors, segmentPercents } from './segment-design'

test('painting replaces the colours of the chosen segments, and keeps their order', () => {
  const design: StripSegmentDesign = {
    schemaVersion: 1,
    kind: 'segment',
    segmentCount: 8,
    assignments: [
      { index: 3, rgb: [1, 2, 3], relativeBrightness: 255 },
      { index: 5, rgb: [9, 9, 9], relativeBrightness: 255 },
    ],
  }
  const painted = paintSegments(design, new Set([5, 2]), { red: 223, green: 96, blue: 75 }, 50)
  expect(painted.assignments).toEqual([
    { index: 2, rgb: [223, 96, 75], relativeBrightness: 128 },
    { index: 3, rgb: [1, 2, 3], relativeBrightness: 255 },
    { index: 5, rgb: [223, 96, 75], relativeBrightness: 128 },
  ])
  expect([...segmentColors(painted)]).toEqual([
    [2, '#DF604B'],
    [3, '#010203'],
    [5, '#DF604B'],
  ])
  expect(segmentPercents(painted).get(2)).toBe(50)
})
