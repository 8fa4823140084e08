/*
 * Checks how a target reported with capitalised member names becomes the app's own form, and which
 * code each malformed report is refused with.
 */
import { expect, test } from 'vitest'
import { normalizeStripReportedTarget } from './reported-target'

test('reads a target in the words of the strip', () => {
  // FrameIndex is left out on purpose: the result must carry frame 0.
  const reportedRange = { StartIndex: 2, SegmentCount: 3, ColorShowSequenceIndex: [0] }
  expect(normalizeStripReportedTarget(null, 1)).toEqual({ scope: 'wholeEndpoint' })
  expect(normalizeStripReportedTarget({ Scope: 0, Ranges: [] }, 1)).toEqual({ scope: 'wholeEndpoint' })
  expect(normalizeStripReportedTarget({ Scope: 1, Ranges: [reportedRange] }, 1)).toEqual({
    scope: 'segmentRanges',
    ranges: [{ startIndex: 2, segmentCount: 3, colorShowSequenceIndex: [0], frameIndex: 0 }],
  })
})

test.each([
  [{ Scope: 'WholeEndpoint', Ranges: [{}] }, 'target_shape'],
  [{ Scope: 2 }, 'target_shape'],
  [{ Scope: 1, Ranges: [{ StartIndex: 0, SegmentCount: 1 }] }, 'target_shape'],
  [{ Scope: 1, Ranges: [{ StartIndex: 0, SegmentCount: 9, ColorShowSequenceIndex: [0] }] }, 'range_bounds'],
  [
    { Scope: 1, Ranges: [{ StartIndex: 0, SegmentCount: 1, ColorShowSequenceIndex: [0], FrameIndex: null }] },
    'frame_order',
  ],
])('refuses the reported target %j with %s', (reported, code) => {
  // An Error object makes the whole message count, where a string would also match a part of it.
  // With 8 active segments, a range of 9 from 0 is out of bounds. A FrameIndex of null isn't
  // replaced by 0 and so fails.
  expect(() => normalizeStripReportedTarget(reported, 1, 8)).toThrow(new Error(code))
})
