import type { StripSegmentDesign } from '../../../domain'
import { type RgbColor, rgbToHex } from '../colors'

/** The look that segments get where they have none of their own. */
export type SegmentBrush = { color: RgbColor; brightness: number }

type Assignment = StripSegmentDesign['assignments'][number]

/** Segments that were painted before keep their brightness, unless that would hide the colour. */
export const colorSegments = (
  design: StripSegmentDesign,
  segments: ReadonlySet<number>,
  brush: SegmentBrush,
): StripSegmentDesign => repainted(design, segments, brush, 'relativeBrightness')

/** Segments that were painted before keep their colour, and those that are dark beside them stay dark. */
export function dimSegments(
  design: StripSegmentDesign,
  segments: ReadonlySet<number>,
  brush: SegmentBrush,
): StripSegmentDesign {
  const painted = design.assignments.map(({ index }) => index).filter((index) => segments.has(index))
  return repainted(design, painted.length > 0 ? new Set(painted) : segments, brush, 'rgb')
}

function repainted(
  design: StripSegmentDesign,
  segments: ReadonlySet<number>,
  { color: { red, green, blue }, brightness }: SegmentBrush,
  kept: 'rgb' | 'relativeBrightness',
): StripSegmentDesign {
  const relativeBrightness = Math.round((brightness * 255) / 100)
  const assignments = new Map(design.assignments.map((assignment) => [assignment.index, assignment]))
  for (const index of segments) {
    const before = assignments.get(index)
    const painted: Assignment = { index, rgb: [red, green, blue], relativeBrightness }
    assignments.set(index, before ? { ...painted, [kept]: before[kept] || painted[kept] } : painted)
  }
  return { ...design, assignments: [...assignments.values()].sort((a, b) => a.index - b.index) }
}

/** What the brush takes over when segments are chosen: the look of the first one that has any. */
export function lookOfSegments(
  { assignments }: StripSegmentDesign,
  segments: ReadonlySet<number>,
): SegmentBrush | null {
  const first = [...segments].map((index) => assignments.find((other) => other.index === index)).find(Boolean)
  if (!first) return null
  const [red, green, blue] = first.rgb
  return { color: { red, green, blue }, brightness: percentOf(first) }
}

/** As the strip on the screen shows them, by segment. */
export const segmentColors = ({ assignments }: StripSegmentDesign) =>
  new Map(assignments.map(({ index, rgb: [red, green, blue] }) => [index, rgbToHex({ red, green, blue })]))

export const segmentPercents = ({ assignments }: StripSegmentDesign) =>
  new Map(assignments.map((assignment) => [assignment.index, percentOf(assignment)]))

const percentOf = ({ relativeBrightness }: Assignment) => Math.round((relativeBrightness * 100) / 255)
