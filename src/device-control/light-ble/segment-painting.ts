// Still colours on parts of a strip.

import { isWholeNumber, isWholeNumberWithin } from '../../domain'
import type { RecipeColor, StaticColorRange } from '../../light-protocol'
import type { SegmentAssignment } from '../core'
import { rgbw8ToRecipeColor, toDeviceSemanticColor16, toRgbw8 } from './color-conversions'
import { LIGHT_CCT_MAX_MIREDS, LIGHT_CCT_MIN_MIREDS } from './color-temperature'

/** In rising order. Neighbours of one colour become one range. */
export function mergeAdjacentAssignments(assignments: readonly SegmentAssignment[]): SegmentAssignment[] {
  const merged: SegmentAssignment[] = []
  // Sorts a copy, so the caller's list keeps its order. Once sorted, a range has to be compared
  // with just the last one merged.
  for (const assignment of [...assignments].sort((a, b) => a.start - b.start)) {
    const { start, end } = assignment
    // Also refuses NaN, fractions and an end before the start. One bad range fails the whole call.
    if (!isWholeNumber(end) || !isWholeNumberWithin(start, 0, end)) {
      throw new Error('orvoble_segment_assignment_invalid')
    }
    const last = merged.at(-1)
    // Both ends are inclusive, so 0 to 2 and 3 to 5 touch, since 2 + 1 = 3. Changing last.end is
    // allowed because merged holds copies, not the caller's objects.
    if (last && last.end + 1 === start && looksLike(last, assignment)) last.end = end
    else merged.push({ ...assignment })
  }
  return merged
}

/**
 * A channel left out equals 0 and a brightness left out equals 255. A channel missing from this
 * list would let different colours merge.
 */
function looksLike(one: SegmentAssignment, other: SegmentAssignment): boolean {
  const channels = ['red', 'green', 'blue', 'white', 'coolWhite', 'warmWhite', 'yellow'] as const
  return (
    (one.brightness ?? 255) === (other.brightness ?? 255) &&
    channels.every((kind) => (one.color[kind] ?? 0) === (other.color[kind] ?? 0))
  )
}

/** A segment shows either a colour or a white between cool and warm. */
export function staticRange({ start, end, color, brightness = 255 }: SegmentAssignment): StaticColorRange {
  // The result is dropped: the call matters only if it throws.
  toDeviceSemanticColor16(color)
  if (color.white || color.yellow) throw new Error('light_physical_color_channels_unsupported')
  const { red, green, blue } = toRgbw8(color)
  const cool = color.coolWhite ?? 0
  const warm = color.warmWhite ?? 0
  const rgbLevel = Math.max(red, green, blue)
  const isWhite = cool + warm > 0
  if (rgbLevel > 0 && isWhite) throw new Error('light_mixed_logical_colors_unsupported')
  if (!isWholeNumberWithin(brightness, 0, 255)) throw new Error('light_segment_brightness_invalid')

  // The strongest channel gives the level, while hueOrWhite gives the hue or the white. Its own
  // brightness is replaced below.
  const level = isWhite ? Math.max(cool, warm) : rgbLevel
  const hueOrWhite: RecipeColor = isWhite
    ? { source: 'cct', value1: miredsOf(cool, warm), value2: 0, brightness: 0 }
    : rgbw8ToRecipeColor({ red, green, blue })
  // Channel and brightness both run to 255, the strip's level to 254. Rounding once at the end
  // keeps the error small: 128 at 200 gives 100.
  const dimmed = Math.round((level * brightness * 254) / (255 * 255))
  return { start, count: end - start + 1, color: { ...hueOrWhite, brightness: dimmed } }
}

/**
 * The mean of both limits, weighted by the channels: 80 and 80 give the middle, 262. At least one
 * must be above 0, or this divides zero by zero; staticRange asks only for whites.
 */
const miredsOf = (cool: number, warm: number) =>
  Math.round((LIGHT_CCT_MIN_MIREDS * cool + LIGHT_CCT_MAX_MIREDS * warm) / (cool + warm))
