// Ready-made selections of segments.

export const segmentPatterns = {
  all: 'light.selectAll',
  first: 'light.firstHalf',
  second: 'light.secondHalf',
  odd: 'light.odd',
  even: 'light.even',
  invert: 'light.invert',
  clear: 'light.clearSelection',
} as const

export type SegmentPattern = keyof typeof segmentPatterns

/** "Odd" and "even" are the numbers that people see, which start at 1. */
export function segmentsOfPattern(
  pattern: SegmentPattern,
  segmentCount: number,
  active: ReadonlySet<number>,
): Set<number> {
  // Rounded up, so the middle one of an odd count goes to the first half: five segments split into
  // 0 to 2 and 3 to 4.
  const half = Math.ceil(segmentCount / 2)
  const holds: Record<SegmentPattern, (index: number) => boolean> = {
    all: () => true,
    first: (index) => index < half,
    second: (index) => index >= half,
    odd: (index) => index % 2 === 0,
    even: (index) => index % 2 === 1,
    invert: (index) => !active.has(index),
    clear: () => false,
  }
  // A new set in rising order; `active` stays as it is, and indexes in it beyond the count never
  // get through.
  return new Set(Array.from({ length: segmentCount }, (_, index) => index).filter(holds[pattern]))
}
