/*
 * Pins down the slider arithmetic at its edges: touches outside the track, a short last step,
 * equal ends, and step counts that overshoot.
 */
import { expect, test } from 'vitest'
import { shareOfTrack, valueAfterSteps, valueAt, wholeValue } from './slider-values'

const percent = { minimum: 1, maximum: 100, step: 1 }

test('a slider gives the nearest step under the finger', () => {
  // At x 100 of 200 the finger is 0.5 * 99 = 49.5 above the minimum; that rounds to 50 steps, so 1
  // + 50 = 51.
  const under = [-20, 0, 100, 200, 300].map((x) => valueAt(x, 200, percent))
  expect(under).toEqual([1, 1, 51, 100, 100])
  // Steps count from the minimum, and the last one may be shorter.
  expect([60, 99, 100].map((x) => valueAt(x, 100, { minimum: 5, maximum: 30, step: 10 }))).toEqual([
    25, 25, 30,
  ])
})

test('a slider of one value stays there', () => {
  const scale = { minimum: 7, maximum: 7, step: 1 }
  expect([valueAt(0, 200, scale), valueAt(200, 200, scale), shareOfTrack(7, scale)]).toEqual([7, 7, 0])
})

test('steps end at the ends', () => {
  expect(valueAfterSteps(100, 1, percent)).toBe(100)
  expect(valueAfterSteps(50, Number.NEGATIVE_INFINITY, percent)).toBe(1)
  expect([-2.5, 2.5, 2.4].map(wholeValue)).toEqual([-3, 3, 2])
})
