// Over which way a strip's segments are painted, and with what.

import type { LightControlState } from '../../cloud'
import type { CommandParameters } from '../../device-control'
import type { LightChannelColor } from './segment-colors'

type Paint = CommandParameters['light.color.paintSegments']

/**
 * One assignment covers the whole strip, and its end is inclusive: 30 segments give 0 to 29. A bad
 * count or revision throws before anything is built.
 */
export function wholeStripPaintParameters(
  segmentCount: number,
  topologyRevision: number,
  color: LightChannelColor,
): Paint {
  if (!isPositive(segmentCount)) throw new Error('light_segment_count_invalid')
  if (!Number.isSafeInteger(topologyRevision) || topologyRevision < 0) {
    throw new Error('light_topology_revision_invalid')
  }
  return { topologyRevision, assignments: [{ start: 0, end: segmentCount - 1, color }] }
}

/** The cloud knows no topology revisions. */
export function cloudWholeStripPaintParameters(segmentCount: number, color: LightChannelColor): Paint {
  // Checked here first so that the error names the cloud; the shared check below would give the
  // other code.
  if (!isPositive(segmentCount)) throw new Error('light_cloud_segment_count_invalid')
  return wholeStripPaintParameters(segmentCount, 0, color)
}

/**
 * Turns away 0, negative numbers, fractions and NaN.
 */
const isPositive = (count: number) => Number.isSafeInteger(count) && count > 0

/**
 * `source` is null exactly when `available` is false.
 */
export type SegmentControl = {
  available: boolean
  segmentCount: number
  source: 'ble' | 'cloud' | null
}

type SegmentControlInput = {
  bleReady: boolean
  bleAvailable: boolean
  bleSegmentCount: number
  cloudState: Pick<LightControlState, 'segmentControl' | 'supportedColorModes'> | null
}

/**
 * Bluetooth wins whenever it is ready and can paint; the cloud is looked at only after that.
 */
export function effectiveLightSegmentControl(input: SegmentControlInput): SegmentControl {
  const { bleReady, bleAvailable, bleSegmentCount, cloudState } = input
  // A strip that reports 0 segments counts as one, also when no way is open.
  const segmentCount = Math.max(1, bleSegmentCount)
  if (bleReady && bleAvailable) return { available: true, segmentCount, source: 'ble' }

  const { segmentControl, supportedColorModes = [] } = cloudState ?? {}
  // An empty or absent list of modes sets no limit; a list that is there must name hue and
  // saturation.
  const takesColors = supportedColorModes.length === 0 || supportedColorModes.includes('hueSaturation')
  // The cloud's count is used as it is, so it must be a positive whole number.
  if (segmentControl?.available === true && isPositive(segmentControl.activeSegmentCount) && takesColors) {
    return { available: true, segmentCount: segmentControl.activeSegmentCount, source: 'cloud' }
  }
  return { available: false, segmentCount, source: null }
}

/** Paints through the cloud carry no white. */
export const segmentPaintColorForSource = (
  source: SegmentControl['source'],
  cloudColor: LightChannelColor,
  bleColor: LightChannelColor,
): LightChannelColor => (source === 'cloud' ? cloudColor : bleColor)
