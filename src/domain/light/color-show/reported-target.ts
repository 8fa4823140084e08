// The app doesn't use this yet.

// A strip reports where its show plays in the words of its own data model.

import { hasOnlyKeys, isPlainRecord, type PlainRecord } from '../../plain-values'
import { type ColorShowTarget, hasNoRanges, maxUint16, validateColorShowTarget } from './color-show-target'

/**
 * Checks the outer shape here, renames the members through readRange and leaves the numbers to
 * validateColorShowTarget. Problems are thrown as codes. Without a segment count, ranges are
 * bounded by maxUint16.
 */
export function normalizeStripReportedTarget(
  reported: unknown,
  sequenceLength: number,
  activeSegmentCount: number = maxUint16,
): ColorShowTarget {
  if (reported === undefined || reported === null) return { scope: 'wholeEndpoint' }
  if (!isPlainRecord(reported) || !hasOnlyKeys(reported, ['Scope', 'Ranges'])) throw new Error('target_shape')

  const { Scope: scope, Ranges: ranges } = reported
  // The scope is accepted as a number or as its name, here and for segment ranges below.
  if (scope === 0 || scope === 'WholeEndpoint') {
    if (!hasNoRanges(ranges)) throw new Error('target_shape')
    return { scope: 'wholeEndpoint' }
  }
  if ((scope !== 1 && scope !== 'SegmentRanges') || !Array.isArray(ranges)) throw new Error('target_shape')

  // The values are still unchecked at this point; the cast at the end relies on validation finding
  // no issue.
  const target = { scope: 'segmentRanges', ranges: ranges.map(readRange) }
  const [issue] = validateColorShowTarget(target, { sequenceLength, activeSegmentCount })
  if (issue) throw new Error(issue.code)
  return target as ColorShowTarget
}

function readRange(range: unknown): PlainRecord {
  const members = ['StartIndex', 'SegmentCount', 'ColorShowSequenceIndex', 'FrameIndex']
  // The index list must be an array before it is spread below.
  if (!isPlainRecord(range) || !hasOnlyKeys(range, members) || !Array.isArray(range.ColorShowSequenceIndex)) {
    throw new Error('target_shape')
  }
  // The index list is copied, so the result doesn't share it with the report. Only a missing
  // FrameIndex becomes 0; null is passed on for validation to judge.
  return {
    startIndex: range.StartIndex,
    segmentCount: range.SegmentCount,
    colorShowSequenceIndex: [...range.ColorShowSequenceIndex],
    frameIndex: range.FrameIndex === undefined ? 0 : range.FrameIndex,
  }
}
