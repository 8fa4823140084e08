/*
 * Checks what a person entered for a stretch of segments and turns it into an intent to paint
 * them, or throws before anything is built.
 */
import { GardenError, isNumberWithin, isWholeNumberWithin } from '../domain'
import { rgbToHsv } from '../light-protocol'
import type { LightIntent } from './light-command'

/** One colour, "#rrggbb", on neighbouring segments, which people count from one. */
export function simpleDiyIntent(
  first: number,
  last: number,
  segmentCount: number,
  color: string,
  brightnessPercent: number,
): Extract<LightIntent, { operation: 'paintSegments' }> {
  // The order matters: the segment count is checked first because it bounds the first segment,
  // which in turn bounds the last.
  const isValid =
    isWholeNumberWithin(segmentCount, 1, Number.MAX_SAFE_INTEGER) &&
    isWholeNumberWithin(first, 1, segmentCount) &&
    isWholeNumberWithin(last, first, segmentCount) &&
    /^#[\da-f]{6}$/i.test(color) &&
    isNumberWithin(brightnessPercent, 0, 100)
  if (!isValid) throw new GardenError('bad_request')

  const channel = (start: number) => Number.parseInt(color.slice(start, start + 2), 16)
  const { hue, saturation, value } = rgbToHsv({ red: channel(1), green: channel(3), blue: channel(5) })
  // A dark colour lowers the brightness: #800000 at 50 percent has the value 128 / 255 and gives
  // about 25.
  const painted = {
    mode: 'hueSaturation' as const,
    hueDegrees: hue,
    saturationPercent: saturation * 100,
    brightnessPercent: value * brightnessPercent,
  }
  // Segments 3 to 5 become start index 2 and a count of 3.
  const range = { startIndex: first - 1, segmentCount: last - first + 1, color: painted }
  return { operation: 'paintSegments', ranges: [range] }
}
