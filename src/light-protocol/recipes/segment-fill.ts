// The app doesn't use this yet.

// Filling a choice of segments: as one bit mask when that fits into a single write, else range by range.

export type SegmentRangePlan = { kind: 'range'; start: number; count: number }

/** Bit 0 of the first byte is segment `base`. */
export type SegmentMaskPlan = { kind: 'mask'; base: number; bitCount: number; mask: Uint8Array }

export type SegmentFillPlan = SegmentRangePlan | SegmentMaskPlan

/** What a mask command carries besides the mask. */
const commandLength = 17

/**
 * Checks the limits first, then the selection, and only then weighs a mask against ranges. Order
 * and duplicates in `selected` don't matter, but an empty selection throws.
 */
export function planSegmentFill(options: {
  activeSegments: number
  maxWriteValueLength: number
  selected: readonly number[]
}): SegmentFillPlan[] {
  const { activeSegments, maxWriteValueLength } = options
  if (!Number.isInteger(activeSegments) || activeSegments <= 0) {
    throw new RangeError('activeSegments must be a positive integer')
  }
  if (!Number.isInteger(maxWriteValueLength) || maxWriteValueLength < commandLength) {
    throw new RangeError('maxWriteValueLength is too small for an ORVO-BLE segment command')
  }
  // The comparator is needed because a plain sort compares numbers as text and puts 10 before 9.
  // planRanges and the span below rely on this rising order without duplicates.
  const segments = [...new Set(options.selected)].sort((a, b) => a - b)
  const outside = segments.find(
    (segment) => !Number.isInteger(segment) || segment < 0 || segment >= activeSegments,
  )
  if (outside !== undefined) throw new RangeError(`Segment ${outside} is outside the active topology`)

  const ranges = planRanges(segments)
  const [first] = ranges
  const last = ranges.at(-1)
  if (!first || !last) throw new RangeError('At least one segment must be selected')
  // One object at both ends means a single range, which is returned even if a mask would fit.
  if (first === last) return ranges

  // The span counts the gaps too: 0, 2 and 9 need 9 + 1 - 0 = 10 bits, so 2 bytes. With the
  // command that makes 19, which fits a limit of 19 but not 18.
  const bitCount = last.start + last.count - first.start
  const maskLength = Math.ceil(bitCount / 8)
  if (commandLength + maskLength > maxWriteValueLength) return ranges
  return [{ kind: 'mask', base: first.start, bitCount, mask: maskOf(segments, first.start, maskLength) }]
}

/** The segments whose bits are set, rising. */
export function segmentsFromMask({ base, bitCount, mask }: SegmentMaskPlan): number[] {
  const segments: number[] = []
  for (let bit = 0; bit < bitCount; bit += 1) {
    // Base 4 with mask 0x21 has bits 0 and 5 set, which gives segments 4 and 9.
    if (((mask[bit >> 3] ?? 0) >> (bit & 7)) & 1) segments.push(base + bit)
  }
  return segments
}

function planRanges(segments: readonly number[]): SegmentRangePlan[] {
  const ranges: SegmentRangePlan[] = []
  for (const segment of segments) {
    const range = ranges.at(-1)
    // Only the newest range can grow, so a repeated or falling segment would start a range of its
    // own.
    if (range && segment === range.start + range.count) range.count += 1
    else ranges.push({ kind: 'range', start: segment, count: 1 })
  }
  return ranges
}

/**
 * `length` must reach the highest segment, since a write past the end of a Uint8Array is silently
 * dropped.
 */
function maskOf(segments: readonly number[], base: number, length: number): Uint8Array {
  const mask = new Uint8Array(length)
  for (const segment of segments) {
    const bit = segment - base
    mask[bit >> 3] = (mask[bit >> 3] ?? 0) | (1 << (bit & 7))
  }
  return mask
}
