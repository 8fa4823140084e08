/*
 * Checks rounding, limits and drag distances of the manual duration picker.
 */
import { expect, test } from 'vitest'
import { clampManualDuration, manualDurationFromDrag, manualDurationProgress } from './manual-duration'

test.each([
  [2.5, 5],
  [299.5, 300],
  [601, 600],
])('%d s become %d s', (seconds, clamped) => expect(clampManualDuration(seconds)).toBe(clamped))

// Half the track is 297.5 steps, rounded to 298, hence 598. A track without width ignores the drag
// and only clamps the start.
test.each([
  { start: 300, drag: 100, width: 200, seconds: 598 },
  { start: 300, drag: -200, width: 200, seconds: 5 },
  { start: 700, drag: 50, width: 0, seconds: 600 },
])('a drag by $drag of $width from $start s ends at $seconds s', ({ start, drag, width, seconds }) => {
  expect(manualDurationFromDrag(start, drag, width)).toBe(seconds)
})

test('the track runs from the shortest to the longest duration', () => {
  // 302.5 is first rounded to 303, which lies 298 above the minimum.
  expect([0, 302.5, 600].map(manualDurationProgress)).toEqual([0, 298 / 595, 1])
})
