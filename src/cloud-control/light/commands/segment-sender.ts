// Still colours on parts of a strip.

import type { CloudColorMode, LightControlState } from '../../../cloud'
import type { ChannelColor, CommandParameters, SegmentAssignment } from '../../../device-control'
import {
  type HueSaturationColor,
  isWholeNumberWithin,
  lightLevelToPercent,
  type StripPaintRange,
  sameSegmentPaintColor,
} from '../../../domain'
import { clamp, hueSaturationAndValue } from './channel-color'
import { demand, type StripSender, stripRequest, unavailable, write } from './strip-command'

/**
 * A bad range or an unsupported colour throws before write is reached, so a refused painting
 * leaves the strip as it was and the command not started.
 */
export const paintSegments: StripSender<'light.color.paintSegments'> = async (run) => {
  const state = await run.light.getControlState(stripRequest(run))
  const ranges = cloudSegmentRanges(run.command.parameters, state)
  return write(run, (strip) => run.light.paintSegments({ ...strip, ranges }), {
    resultMetadata: { segmentRangeCount: ranges.length, segmentReportedReadback: 'unavailable' },
  })
}

/** In rising order. Neighbours of one colour become one range. */
export function cloudSegmentRanges(
  { assignments }: Pick<CommandParameters['light.color.paintSegments'], 'assignments'>,
  state: LightControlState,
): StripPaintRange[] {
  const { available, activeSegmentCount, unavailableReason } = state.segmentControl
  if (!available) throw unavailable(unavailableReason)
  demand(Array.isArray(assignments) && assignments.length > 0, 'light_segment_parameters_invalid')

  // Copied first, because sort works in place and the command's own list must not change.
  // mergeNeighbours relies on this order to find overlaps by looking at the last range alone.
  const inOrder = [...assignments].sort((a, b) => a.start - b.start)
  return mergeNeighbours(inOrder.map((assignment) => paintRange(assignment, activeSegmentCount, state)))
}

function paintRange(
  { start, end, color, brightness }: SegmentAssignment,
  activeSegmentCount: number,
  state: LightControlState,
): StripPaintRange {
  // Both ends belong to the range, so the highest end on 60 segments is 59. The end is checked
  // first and then limits the start, which also refuses a start that lies after its end.
  const isOnStrip = isWholeNumberWithin(end, 0, activeSegmentCount - 1) && isWholeNumberWithin(start, 0, end)
  demand(isOnStrip, 'light_segment_range_invalid')
  const cloudColor = cloudHueSaturationColor(color, brightness)
  demand(supportsCloudColorMode(state, cloudColor.mode), 'light_cloud_color_mode_unsupported')
  // Segments 4 to 7 become start 4 with a count of 4.
  return { startIndex: start, segmentCount: end - start + 1, color: cloudColor }
}

function mergeNeighbours(ranges: StripPaintRange[]): StripPaintRange[] {
  const merged: StripPaintRange[] = []
  for (const range of ranges) {
    const last = merged.at(-1)
    // The first segment after the last range, or 0 at the beginning. After 0 to 3 it is 4: a range
    // from 3 overlaps and is refused, one from 4 touches and may be joined, and one from 8 leaves
    // a gap.
    const firstFree = last ? last.startIndex + last.segmentCount : 0
    demand(range.startIndex >= firstFree, 'light_segment_range_invalid')
    if (last && range.startIndex === firstFree && sameSegmentPaintColor(last.color, range.color)) {
      // Changing the range in place is fine here, as paintRange made it for this list and the
      // caller's assignments don't share it.
      last.segmentCount += range.segmentCount
    } else {
      merged.push(range)
    }
  }
  return merged
}

/**
 * In whole numbers for the strip as a whole. With a segment's brightness, 0 to 255, the hue stays exact and the
 * brightness lands on one of the strip's 255 levels.
 */
export function cloudHueSaturationColor(color: ChannelColor, brightness?: number | null): HueSaturationColor {
  const parts = hueSaturationAndValue(color)
  if (!parts) throw unavailable('light_cloud_color_temperature_requires_kelvin')
  const { hueDegrees, saturationPercent, value } = parts
  // Both null and undefined mean that the segment has no brightness of its own, whereas 0 is a
  // brightness and goes on below.
  if (brightness == null) {
    return {
      mode: 'hueSaturation',
      hueDegrees: Math.round(hueDegrees),
      saturationPercent: Math.round(saturationPercent),
      brightnessPercent: Math.round(value * 100),
    }
  }
  // For a colour of full value and brightness 100 this is 100 × 254 / 255 = 99.6, so level 100,
  // which is sent as about 39.37 percent. Rounding that percentage would miss the level.
  const level = Math.round((value * clamp(brightness, 255) * 254) / 255)
  const brightnessPercent = lightLevelToPercent(level)
  return { mode: 'hueSaturation', hueDegrees, saturationPercent, brightnessPercent }
}

/** A strip that lists no modes isn't asked for any. */
export const supportsCloudColorMode = (
  { supportedColorModes }: Pick<LightControlState, 'supportedColorModes'>,
  mode: CloudColorMode,
) => supportedColorModes.length === 0 || supportedColorModes.includes(mode)
