import type { StripSegmentDesign } from '../../../domain'
import { type RgbColor, rgbToHex } from '../colors'

/** Segments that were painted before get the new colour; the others stay as they are. */
export function paintSegments(
  design: StripSegmentDesign,
  segments: ReadonlySet<number>,
  { red, green, blue }: RgbColor,
  brightnessPercent: number,
): StripSegmentDesign {
  const relativeBrightness = Math.round((brightnessPercent * 255) / 100)
  const painted = [...segments].map((index) => ({
    index,
    rgb: [red, green, blue] as [number, number, number],
    relativeBrightness,
  }))
  const others = design.assignments.filter(({ index }) => !segments.has(index))
  return { ...design, assignments: [...others, ...painted].sort((a, b) => a.index - b.index) }
}

/** As the strip on the screen shows them, by segment. */
export const segmentColors = ({ assignments }: StripSegmentDesign) =>
  new Map(assignments.map(({ index, rgb: [red, green, blue] }) => [index, rgbToHex({ red, green, blue })]))

export const segmentPercents = ({ assignments }: StripSegmentDesign) =>
  new Map(
    assignments.map(({ index, relativeBrightness }) => [index, Math.round((relativeBrightness * 100) / 255)]),
  )
