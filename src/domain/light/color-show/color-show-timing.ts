// The app doesn't use this yet.

// How many ticks each frame of a colour show lasts.

import { hasOnlyKeys, isOneOf, isWholeNumber, isWholeNumberWithin } from '../../plain-values'
import { type ColorShowRange, type ColorShowTarget, isNextFrame } from './color-show-target'
import { isTicks, type TransitionMode, transitionModes } from './strip-recipe'

/** Member names as the strip's data model writes them; all times in ticks. */
export type ColorShowTimingUnit = {
  /**
   * A built-in effect may not have times of its own; its length comes from the caller.
   */
  TransitionMode?: 'BuiltIn' | TransitionMode
  TransitionTime?: number
  HoldTime?: number
  FadeOutTime?: number
  UnitOptions?: unknown
}

export type ColorShowTimingOptions = {
  /**
   * Decides whether a show without duration can pass: a loop needs at least one tick in each
   * frame.
   */
  loopType: 'Once' | 'Loop'
  /** What every unit has unless it says otherwise. */
  defaults?: Omit<ColorShowTimingUnit, 'FadeOutTime'>
  /** Already checked. */
  target: ColorShowTarget
  /**
   * Used for whole-strip targets, as segment ranges bring their own counts. Left out, it counts as
   * 0, which fails once a built-in effect has to be timed.
   */
  activeSegmentCount?: number
  /** Only the caller knows how long a cycle of a built-in effect takes on so many segments. */
  resolveBuiltInCycleTicks?: (unit: ColorShowTimingUnit, index: number, segmentCount: number) => number
}

/**
 * The position in the list is the frame's number. With an error the list is empty, so no partial
 * result gets out.
 */
export type ColorShowTiming = { frameTicks: number[]; error: ColorShowTimingError | null }

type ColorShowTimingError = 'unit_timing' | 'frame_timing' | 'builtin_cycle_unavailable'

/** `ticks` is null for a built-in effect, whose length depends on the segments that it plays on. */
type TimedUnit = { unit: ColorShowTimingUnit; ticks: number | null }

/**
 * Times the units first, because ranges refer to them by index, then walks the ranges in order and
 * collects the longest duration per frame. The first problem ends the analysis.
 */
export function analyzeColorShowTiming(
  units: readonly ColorShowTimingUnit[],
  options: ColorShowTimingOptions,
): ColorShowTiming {
  const timedUnits = timeUnits(units, options)
  if (!timedUnits) return failure('unit_timing')
  const ranges = rangesOf(options, timedUnits.length)
  if (ranges.length === 0) return failure('frame_timing')

  const frameTicks: number[] = []
  let previousFrame: number | undefined
  for (const range of ranges) {
    const frame = range.frameIndex
    // Frames start at 0 and grow by at most one, so the list of ticks gets no holes. The check of
    // durations below relies on that, since it would skip a hole.
    if (!isNextFrame(frame, previousFrame)) return failure('frame_timing')
    const ticks = rangeTicks(range, timedUnits, options)
    // A string is an error code and a number a duration.
    if (typeof ticks === 'string') return failure(ticks)
    // Ranges of one frame run side by side, so the longest one counts.
    frameTicks[frame] = Math.max(frameTicks[frame] ?? 0, ticks)
    previousFrame = frame
  }

  // One frame of 0 ticks is enough to need the still picture exception. A still range beside a
  // longer one doesn't, because the frame takes the longer time.
  const hasMovement = frameTicks.every((ticks) => ticks > 0)
  return hasMovement || isStillPicture(ranges, timedUnits, options)
    ? { frameTicks, error: null }
    : failure('frame_timing')
}

const failure = (error: ColorShowTimingError): ColorShowTiming => ({ frameTicks: [], error })

/**
 * One unit that can't be timed makes the whole result null, as do a count outside 1 to 255, an
 * unknown loop type and a default that units can't take over.
 */
function timeUnits(
  units: readonly ColorShowTimingUnit[],
  { loopType, defaults = {} }: ColorShowTimingOptions,
): TimedUnit[] | null {
  // The fade-out is missing on purpose: it fits one mode alone, so as a default it would make
  // units of other modes invalid.
  const inheritable = ['TransitionMode', 'UnitOptions', 'TransitionTime', 'HoldTime']
  if (!isWholeNumberWithin(units.length, 1, 255) || !isOneOf(loopType, ['Once', 'Loop'])) return null
  if (!hasOnlyKeys(defaults, inheritable)) return null

  const timedUnits = units.map((unit) => timeUnit(unit, defaults))
  return timedUnits.every((unit) => unit !== null) ? timedUnits : null
}

/**
 * Null when the times don't fit the mode. The unit is returned with its defaults filled in, since
 * the callback and the still picture test read it later.
 */
function timeUnit(own: ColorShowTimingUnit, defaults: ColorShowTimingUnit): TimedUnit | null {
  // Own members win over the defaults, even one that is present but undefined.
  const unit = { ...defaults, ...own }
  if (unit.TransitionMode === 'BuiltIn') {
    // Looks at the unit's own times and not the merged ones, so that default times meant for other
    // units don't rule out a built-in effect.
    const ownTimes = [own.TransitionTime, own.HoldTime, own.FadeOutTime]
    return ownTimes.every((time) => time === undefined) ? { unit, ticks: null } : null
  }

  const { TransitionMode: mode, TransitionTime: transition, HoldTime: hold, FadeOutTime: fadeOut } = unit
  // Without a default either, a missing transition is accepted for a jump; one that is given must
  // still be valid.
  const transitionFits = isTicks(transition) || (mode === 'Jump' && transition === undefined)
  const fadeOutFits = mode === 'AsymBreath' ? isTicks(fadeOut) : fadeOut === undefined
  if (!isOneOf(mode, transitionModes) || !isTicks(hold) || !transitionFits || !fadeOutFits) return null
  // A jump's transition is left out of the sum even when present.
  return { unit, ticks: hold + (mode === 'Jump' ? 0 : (transition ?? 0)) + (fadeOut ?? 0) }
}

/**
 * Turns a whole-strip target into one range in frame 0 that plays the units in list order, so that
 * both kinds of target take the same path afterwards.
 */
function rangesOf({ target, activeSegmentCount = 0 }: ColorShowTimingOptions, unitCount: number) {
  if (target.scope !== 'wholeEndpoint') return target.ranges
  const wholeStrip: ColorShowRange = {
    startIndex: 0,
    segmentCount: activeSegmentCount,
    colorShowSequenceIndex: Array.from({ length: unitCount }, (_, index) => index),
    frameIndex: 0,
  }
  return [wholeStrip]
}

/**
 * Units of a range play one after another, so their ticks add up, and a unit listed twice counts
 * twice.
 */
function rangeTicks(
  { colorShowSequenceIndex, segmentCount }: ColorShowRange,
  timedUnits: TimedUnit[],
  options: ColorShowTimingOptions,
): number | ColorShowTimingError {
  if (colorShowSequenceIndex.length === 0) return 'frame_timing'
  let total = 0
  for (const index of colorShowSequenceIndex) {
    // An index beyond the list finds nothing and is reported as a unit error.
    const timed = timedUnits[index]
    if (!timed) return 'unit_timing'
    // Only null leads to the callback. A unit of 0 ticks has a real duration and must stay 0.
    const ticks = timed.ticks ?? cycleTicks(timed.unit, index, segmentCount, options)
    if (ticks === null) return 'builtin_cycle_unavailable'
    total += ticks
  }
  return isWholeNumber(total) ? total : 'frame_timing'
}

/**
 * The index passed on is the unit's place in the show, not in the range's sequence.
 */
function cycleTicks(
  unit: ColorShowTimingUnit,
  index: number,
  segmentCount: number,
  { resolveBuiltInCycleTicks }: ColorShowTimingOptions,
): number | null {
  // Stops before the callback is asked about a strip of no segments, as happens when the count was
  // left out.
  if (!isPositive(segmentCount)) return null
  const ticks = resolveBuiltInCycleTicks?.(unit, index, segmentCount)
  // Covers a missing callback too, which leaves undefined here. A cycle of 0 ticks is refused, so
  // a built-in effect can't end up as a frame without duration.
  return isPositive(ticks) ? ticks : null
}

const isPositive = (value: unknown): value is number => isWholeNumber(value) && value > 0

/** One colour on each range, shown once and at once: the only show without any duration. */
function isStillPicture(
  ranges: ColorShowRange[],
  timedUnits: TimedUnit[],
  { loopType }: ColorShowTimingOptions,
) {
  // A built-in effect has null ticks and an unknown index has no entry, so neither counts as
  // still.
  const isStillUnit = (index: number) => {
    const timed = timedUnits[index]
    return timed?.unit.TransitionMode === 'Jump' && timed.ticks === 0
  }
  // Several ranges may be still together, provided that they share frame 0 and play one unit each.
  return (
    loopType === 'Once' &&
    ranges.every(
      ({ frameIndex, colorShowSequenceIndex }) =>
        frameIndex === 0 && colorShowSequenceIndex.length === 1 && colorShowSequenceIndex.every(isStillUnit),
    )
  )
}
