/*
 * Works out by hand how many ticks small shows last and compares that with the analysis. Single
 * units come first, then sums over a sequence, then frames in which ranges run side by side. The
 * remaining tests cover shows of no duration, built-in effects timed by a callback, and units
 * whose times don't fit their mode. Failures are expected to carry an error and no ticks at all.
 */
import { expect, test } from 'vitest'
import {
  analyzeColorShowTiming,
  type ColorShowTimingOptions,
  type ColorShowTimingUnit,
} from './color-show-timing'

/**
 * Leaving out the segment count does no harm as long as no built-in effect is played.
 */
const wholeStrip: ColorShowTimingOptions = { loopType: 'Loop', target: { scope: 'wholeEndpoint' } }
/**
 * With no transition the unit lasts exactly its hold time, which keeps the sums below easy to
 * follow.
 */
const linear = (HoldTime: number): ColorShowTimingUnit => ({
  TransitionMode: 'Linear',
  TransitionTime: 0,
  HoldTime,
})

// A jump may carry a transition time, but it isn't counted: 10 and 20 give 20. An asymmetric
// breath adds its fade-out: 10 + 20 + 5 is 35.
test.each<[ColorShowTimingUnit, number]>([
  [{ TransitionMode: 'Linear', TransitionTime: 10, HoldTime: 20 }, 30],
  [{ TransitionMode: 'Jump', TransitionTime: 10, HoldTime: 20 }, 20],
  [{ TransitionMode: 'Jump', HoldTime: 20 }, 20],
  [{ TransitionMode: 'AsymBreath', TransitionTime: 10, HoldTime: 20, FadeOutTime: 5 }, 35],
])('%o lasts %i ticks', (unit, ticks) => {
  // The unit is played twice to show that units in a sequence add up within one frame.
  expect(analyzeColorShowTiming([unit, unit], wholeStrip)).toEqual({ frameTicks: [2 * ticks], error: null })
})

test('a unit takes from the defaults what it lacks', () => {
  const defaults = { TransitionMode: 'DipToBlack', TransitionTime: 7, HoldTime: 1 } as const
  // The first unit takes over both times, 7 + 1. The second keeps its own hold time and takes over
  // the transition, 7 + 3.
  const timing = analyzeColorShowTiming([{}, { HoldTime: 3 }], { ...wholeStrip, defaults })
  expect(timing.frameTicks).toEqual([8 + 10])
})

test('a frame lasts as long as its longest range', () => {
  const range = (startIndex: number, frameIndex: number, unit: number) => ({
    startIndex,
    segmentCount: 5,
    frameIndex,
    colorShowSequenceIndex: [unit],
  })
  // Frame 0 has ranges of 30 and 50 ticks side by side and so lasts 50; frame 1 has one range of
  // 10.
  const timing = analyzeColorShowTiming([linear(30), linear(50), linear(10)], {
    loopType: 'Once',
    target: { scope: 'segmentRanges', ranges: [range(0, 0, 0), range(5, 0, 1), range(0, 1, 2)] },
  })
  expect(timing).toEqual({ frameTicks: [50, 10], error: null })
})

test('only a still picture may last no time at all', () => {
  // A single jump without hold passes when shown once. Looping it, or following it with a second
  // one, would make a show that moves in no time.
  const still: ColorShowTimingUnit = { TransitionMode: 'Jump', HoldTime: 0 }
  expect(analyzeColorShowTiming([still], { ...wholeStrip, loopType: 'Once' }).frameTicks).toEqual([0])
  expect(analyzeColorShowTiming([still], wholeStrip).error).toBe('frame_timing')
  expect(analyzeColorShowTiming([still, still], { ...wholeStrip, loopType: 'Once' }).error).toBe(
    'frame_timing',
  )
})

test('the caller tells how long a built-in effect takes on the segments of the range', () => {
  // The whole strip has 12 segments, so the callback answers 120, and the linear unit before it
  // adds 1.
  const options = { ...wholeStrip, activeSegmentCount: 12, resolveBuiltInCycleTicks: ticksBySegment }
  const builtIn: ColorShowTimingUnit = { TransitionMode: 'BuiltIn' }
  expect(analyzeColorShowTiming([linear(1), builtIn], options).frameTicks).toEqual([1 + 120])

  // Three causes lead to the same result: no segment count, no callback, and a callback whose
  // answer isn't a whole number.
  const unavailable = { frameTicks: [], error: 'builtin_cycle_unavailable' }
  expect(analyzeColorShowTiming([builtIn], { ...options, activeSegmentCount: undefined })).toEqual(
    unavailable,
  )
  expect(analyzeColorShowTiming([builtIn], { ...wholeStrip, activeSegmentCount: 12 })).toEqual(unavailable)
  expect(analyzeColorShowTiming([builtIn], { ...options, resolveBuiltInCycleTicks: () => 1.5 })).toEqual(
    unavailable,
  )
})

function ticksBySegment(_unit: ColorShowTimingUnit, _index: number, segmentCount: number) {
  return segmentCount * 10
}

// A fade-out is required for an asymmetric breath and refused for other modes, and a transition
// may be missing for a jump alone.
test.each<[string, ColorShowTimingUnit[]]>([
  ['no units', []],
  ['a fade-out where none belongs', [{ ...linear(1), FadeOutTime: 5 }]],
  ['a missing fade-out', [{ ...linear(1), TransitionMode: 'AsymBreath' }]],
  ['a missing transition', [{ TransitionMode: 'Linear', HoldTime: 1 }]],
  ['a built-in effect with times', [{ TransitionMode: 'BuiltIn', HoldTime: 1 }]],
])('%s is a unit timing error', (_, units) => {
  expect(analyzeColorShowTiming(units, wholeStrip)).toEqual({ frameTicks: [], error: 'unit_timing' })
})
