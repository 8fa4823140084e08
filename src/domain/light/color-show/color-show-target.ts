// Where a colour show plays: on the whole strip, or frame by frame on ranges of its segments.

import {
  hasOnlyKeys,
  isPlainRecord,
  isWholeNumber,
  isWholeNumberWithin,
  type PlainRecord,
} from '../../plain-values'

export type ColorShowTarget =
  { scope: 'wholeEndpoint'; ranges?: [] | null } | { scope: 'segmentRanges'; ranges: ColorShowRange[] }

export type ColorShowRange = {
  startIndex: number
  segmentCount: number
  /** Positions in the show's list of units, in the order in which they play here. */
  colorShowSequenceIndex: number[]
  frameIndex: number
}

export type ColorShowTargetContext = {
  /** How many units the show has. */
  sequenceLength: number
  /** Needed for segment ranges only. */
  activeSegmentCount?: number
}

export type ColorShowIssue = { code: string; path: string }

export const maxUint16 = 65_535

/** An empty list for a valid target, otherwise the first problem alone. */
export function validateColorShowTarget(target: unknown, context: ColorShowTargetContext): ColorShowIssue[] {
  const issue = findTargetIssue(target, context)
  return issue ? [issue] : []
}

function findTargetIssue(target: unknown, context: ColorShowTargetContext): ColorShowIssue | null {
  const { sequenceLength, activeSegmentCount } = context
  if (!isWholeNumberWithin(sequenceLength, 1, 255)) return { code: 'sequence_length', path: 'sequence' }
  if (!isPlainRecord(target) || !hasOnlyKeys(target, ['scope', 'ranges'])) {
    return { code: 'target_shape', path: 'target' }
  }

  const { scope, ranges } = target
  if (scope === 'wholeEndpoint' && hasNoRanges(ranges)) return null
  if (scope !== 'segmentRanges' || !Array.isArray(ranges) || ranges.length === 0) {
    return { code: 'target_shape', path: 'target.ranges' }
  }
  if (!isWholeNumber(activeSegmentCount) || activeSegmentCount < 1) {
    return { code: 'topology_unavailable', path: 'activeSegmentCount' }
  }
  return findFirstRangeIssue(ranges, sequenceLength, activeSegmentCount)
}

/** A target for the whole strip may leave its ranges out, or hold null or an empty list. */
export function hasNoRanges(ranges: unknown) {
  return ranges === undefined || ranges === null || (Array.isArray(ranges) && ranges.length === 0)
}

function findFirstRangeIssue(
  ranges: unknown[],
  sequenceLength: number,
  activeSegmentCount: number,
): ColorShowIssue | null {
  let previous: ColorShowRange | null = null
  for (const [position, range] of ranges.entries()) {
    const path = `target.ranges[${position}]`
    if (!isPlainRecord(range) || !hasOnlyKeys(range, rangeMembers)) return { code: 'target_shape', path }
    if (!isInsideStrip(range, activeSegmentCount)) return { code: 'range_bounds', path }
    if (!isUnitSequence(range.colorShowSequenceIndex, sequenceLength)) {
      return { code: 'sequence_index', path: `${path}.colorShowSequenceIndex` }
    }
    if (!isNextFrame(range.frameIndex, previous?.frameIndex)) {
      return { code: 'frame_order', path: `${path}.frameIndex` }
    }
    const checked = range as ColorShowRange
    if (previous && overlaps(previous, checked)) return { code: 'range_overlap', path }
    previous = checked
  }
  return null
}

const rangeMembers = ['startIndex', 'segmentCount', 'colorShowSequenceIndex', 'frameIndex']

function isInsideStrip({ startIndex, segmentCount }: PlainRecord, activeSegmentCount: number) {
  return (
    isWholeNumberWithin(startIndex, 0, maxUint16) &&
    isWholeNumberWithin(segmentCount, 1, maxUint16) &&
    startIndex + segmentCount <= activeSegmentCount
  )
}

function isUnitSequence(value: unknown, sequenceLength: number) {
  return (
    Array.isArray(value) &&
    value.length > 0 &&
    value.every((index) => isWholeNumberWithin(index, 0, sequenceLength - 1))
  )
}

/** Ranges run frame by frame, from frame 0 on and without leaving one out. */
export function isNextFrame(frame: unknown, previousFrame: number | undefined): frame is number {
  if (!isWholeNumberWithin(frame, 0, maxUint16)) return false
  return previousFrame === undefined ? frame === 0 : frame === previousFrame || frame === previousFrame + 1
}

function overlaps(previous: ColorShowRange, range: ColorShowRange) {
  const previousEnd = previous.startIndex + previous.segmentCount
  return range.frameIndex === previous.frameIndex && range.startIndex < previousEnd
}
