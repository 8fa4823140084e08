/*
 * Feeds hand-made targets to the validator and compares the complete list of issues, which is
 * empty or holds a single code and path. Accepted cases sit right on the limits, and refused ones
 * go just past them or break the shape. The surroundings are tested apart from the targets, since
 * problems with them hide those in the ranges.
 */
import { expect, test } from 'vitest'
import { validateColorShowTarget } from './color-show-target'

/**
 * The sequence is typed as unknown so that rows can pass broken ones; left out, it plays the first
 * unit.
 */
const range = (startIndex: number, segmentCount: number, frameIndex: number, sequence: unknown = [0]) => ({
  startIndex,
  segmentCount,
  colorShowSequenceIndex: sequence,
  frameIndex,
})
const segments = (...ranges: unknown[]) => ({ scope: 'segmentRanges', ranges })

test.each([
  { scope: 'wholeEndpoint' },
  { scope: 'wholeEndpoint', ranges: null },
  { scope: 'wholeEndpoint', ranges: [] },
])('the whole strip needs no segment count: %o', (target) => {
  // No segment count is given, which works because a whole-strip target is accepted before the
  // count is looked at.
  expect(validateColorShowTarget(target, { sequenceLength: 1 })).toEqual([])
})

// With 10 segments, start 7 and count 3 end exactly at the limit. Overlap is judged within a
// frame, so frame 1 may cover segments that frame 0 used.
test.each([
  ['reaching the last segment', segments(range(7, 3, 0))],
  ['side by side, then anew in the next frame', segments(range(0, 4, 0), range(4, 2, 0), range(0, 10, 1))],
  ['frames 0, 0, 1, 2', segments(range(0, 1, 0), range(1, 1, 0), range(0, 1, 1), range(0, 1, 2))],
  ['several units in turn', segments(range(0, 1, 0, [2, 0, 2]))],
])('accepts ranges %s', (_, target) => {
  expect(validateColorShowTarget(target, { sequenceLength: 3, activeSegmentCount: 10 })).toEqual([])
})

// The show has 3 units and the strip 10 segments. Start 7 with count 4 would need 11 segments, and
// unit 3 is one past the last index, 2. In the last row the first range ends before segment 4, so
// starting at 3 overlaps it. An unknown scope is reported at the ranges, not at the scope.
test.each([
  [null, 'target_shape', 'target'],
  [{ scope: 'wholeEndpoint', color: 1 }, 'target_shape', 'target'],
  [{ scope: 'wholeEndpoint', ranges: [range(0, 1, 0)] }, 'target_shape', 'target.ranges'],
  [{ scope: 'everywhere' }, 'target_shape', 'target.ranges'],
  [segments(), 'target_shape', 'target.ranges'],
  [segments(range(0, 1, 0), null), 'target_shape', 'target.ranges[1]'],
  [segments({ ...range(0, 1, 0), color: 1 }), 'target_shape', 'target.ranges[0]'],
  [segments(range(7, 4, 0)), 'range_bounds', 'target.ranges[0]'],
  [segments(range(10, 1, 0)), 'range_bounds', 'target.ranges[0]'],
  [segments(range(0, 0, 0)), 'range_bounds', 'target.ranges[0]'],
  [segments(range(0, 1, 0, [])), 'sequence_index', 'target.ranges[0].colorShowSequenceIndex'],
  [segments(range(0, 1, 0, [3])), 'sequence_index', 'target.ranges[0].colorShowSequenceIndex'],
  [segments(range(0, 1, 0, [1.5])), 'sequence_index', 'target.ranges[0].colorShowSequenceIndex'],
  [segments(range(0, 1, 1)), 'frame_order', 'target.ranges[0].frameIndex'],
  [segments(range(0, 1, 0), range(1, 1, 2)), 'frame_order', 'target.ranges[1].frameIndex'],
  [segments(range(0, 1, 0), range(0, 1, 1), range(1, 1, 0)), 'frame_order', 'target.ranges[2].frameIndex'],
  [segments(range(0, 4, 0), range(3, 1, 0)), 'range_overlap', 'target.ranges[1]'],
])('refuses %j with %s at %s', (target, code, path) => {
  const issues = validateColorShowTarget(target, { sequenceLength: 3, activeSegmentCount: 10 })
  expect(issues).toEqual([{ code, path }])
})

test('unknown surroundings are reported before the ranges are looked at', () => {
  // The null range would give a shape error at the first range, so any other code proves that the
  // search stopped earlier.
  const broken = segments(null)
  expect(validateColorShowTarget(broken, { sequenceLength: 3 })).toEqual([
    { code: 'topology_unavailable', path: 'activeSegmentCount' },
  ])
  // The segment count is present this time, which leaves the length of 256, one above the limit,
  // as the reason.
  expect(validateColorShowTarget(broken, { sequenceLength: 256, activeSegmentCount: 10 })).toEqual([
    { code: 'sequence_length', path: 'sequence' },
  ])
})
