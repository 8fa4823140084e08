/*
 * Checks how painted segments are joined into ranges and turned into the colours that a strip is
 * sent. The merging tests compare just the borders of the ranges, the others the exact numbers or
 * the error code. Together they fix which values count as equal, how brightness is rounded and
 * which mixtures of channels are refused.
 */
import { expect, test } from 'vitest'
import type { SegmentAssignment } from '../core'
import { mergeAdjacentAssignments, staticRange } from './segment-painting'

const red = { red: 255, green: 0, blue: 0 }
const range = (start: number, end: number, more: Partial<SegmentAssignment> = {}): SegmentAssignment => ({
  start,
  end,
  color: red,
  ...more,
})

// Each second range is compared with a red one from 0 to 2 that has no brightness of its own. That
// counts as 255, so 255 merges and 254 doesn't.
test.each([
  { what: 'one colour', second: range(3, 5, { brightness: 255 }), ranges: [[0, 5]] },
  {
    what: 'two brightnesses',
    second: range(3, 5, { brightness: 254 }),
    ranges: [
      [0, 2],
      [3, 5],
    ],
  },
  {
    what: 'a gap',
    second: range(4, 5),
    ranges: [
      [0, 2],
      [4, 5],
    ],
  },
  {
    what: 'another white',
    second: range(3, 5, { color: { ...red, warmWhite: 1 } }),
    ranges: [
      [0, 2],
      [3, 5],
    ],
  },
])('neighbours with $what become $ranges', ({ second, ranges }) => {
  // The later range is given first, so this also needs the sorting. A white of 0 counts the same
  // as no white.
  const merged = mergeAdjacentAssignments([second, range(0, 2, { color: { ...red, white: 0 } })])
  expect(merged.map(({ start, end }) => [start, end])).toEqual(ranges)
})

test.each([range(5, 4), range(-1, 3), range(0.5, 3), range(0, Number.NaN)])(
  '$start to $end is no range',
  (assignment) => {
    expect(() => mergeAdjacentAssignments([assignment])).toThrow('orvoble_segment_assignment_invalid')
  },
)

// Red 128 at 200 gives 128 × 200 × 254 / 65025, rounded to 100. Cool 200 with warm 50 gives (154 ×
// 200 + 370 × 50) / 250, rounded to 197 mireds.
test.each([
  { color: red, brightness: 255, becomes: ['hsb', 0, 254, 254] },
  { color: { red: 128 }, brightness: 200, becomes: ['hsb', 0, 254, 100] },
  { color: {}, brightness: 255, becomes: ['hsb', 0, 0, 0] },
  { color: { coolWhite: 255 }, brightness: 255, becomes: ['cct', 154, 0, 254] },
  { color: { coolWhite: 200, warmWhite: 50 }, brightness: 255, becomes: ['cct', 197, 0, 199] },
  { color: { coolWhite: 80, warmWhite: 80 }, brightness: 0, becomes: ['cct', 262, 0, 0] },
])('$color at $brightness is sent as $becomes', ({ color, brightness, becomes }) => {
  const sent = staticRange({ start: 2, end: 4, color, brightness })
  // Both ends belong to the range: 2 to 4 are three segments.
  expect([sent.start, sent.count]).toEqual([2, 3])
  expect([sent.color.source, sent.color.value1, sent.color.value2, sent.color.brightness]).toEqual(becomes)
})

// A colour together with a white is refused, and so are the channels that have no counterpart in a
// range.
test.each([
  [{ color: { ...red, warmWhite: 1 } }, 'light_mixed_logical_colors_unsupported'],
  [{ color: { white: 1 } }, 'light_physical_color_channels_unsupported'],
  [{ color: { yellow: 1 } }, 'light_physical_color_channels_unsupported'],
  [{ color: { red: 256 } }, 'light_color_channel_out_of_range'],
  [{ brightness: 256 }, 'light_segment_brightness_invalid'],
  [{ brightness: 0.5 }, 'light_segment_brightness_invalid'],
])('%o is refused with %s', (assignment, code) => {
  expect(() => staticRange(range(0, 1, assignment))).toThrow(code)
})
