/*
 * Pins down how two planners group segments. The colour planner joins neighbours of equal colour
 * into runs, optionally for changed segments only. The fill planner answers with one range, one
 * mask or several ranges, depending on the gaps and the write limit, and segmentsFromMask must
 * turn its mask back into the same segments.
 */
import { describe, expect, test } from 'vitest'
import { planNativeColorRuns } from './color-runs'
import { planSegmentFill, segmentsFromMask } from './segment-fill'

describe('colour runs', () => {
  const red = { red: 65535 }
  const blue = { blue: 65535 }

  test('adjacent segments of one colour are painted together', () => {
    // A white of 0 counts as the same colour as no white at all, so the first two segments join.
    expect(planNativeColorRuns({ colors: [red, { red: 65535, white: 0 }, blue, blue, red] })).toEqual([
      { start: 0, count: 2, color: red },
      { start: 2, count: 2, color: blue },
      { start: 4, count: 1, color: red },
    ])
  })

  test('only the changed segments are painted', () => {
    const colors = [red, red, red, red]
    // The changed segments come unsorted and with a duplicate. Segment 2 is not among them, so the
    // run breaks there despite the equal colours.
    expect(planNativeColorRuns({ colors, dirtySegments: [3, 1, 0, 1] })).toEqual([
      { start: 0, count: 2, color: red },
      { start: 3, count: 1, color: red },
    ])
    // An empty list means nothing has changed, unlike a list left out, which paints everything.
    expect(planNativeColorRuns({ colors, dirtySegments: [] })).toEqual([])
  })

  test.each([4, -1, 1.5])('segment %s has no colour', (segment) => {
    const plan = () => planNativeColorRuns({ colors: [red, red, red, red], dirtySegments: [segment] })
    expect(plan).toThrow(RangeError)
    expect(plan).toThrow(`Segment ${segment} has no matching color`)
  })
})

describe('segment fill', () => {
  // The default limit of 19 is the 17 bytes of the command plus a mask of two bytes, just enough
  // for ten segments.
  const fill = (selected: number[], maxWriteValueLength = 19, activeSegments = 10) =>
    planSegmentFill({ activeSegments, maxWriteValueLength, selected })

  test('one range stays a range', () => {
    expect(fill([5, 3, 4, 3], 200)).toEqual([{ kind: 'range', start: 3, count: 3 }])
  })

  test('several ranges become a mask that fits into one write', () => {
    const [plan, ...others] = fill([9, 0, 2])
    expect(others).toEqual([])
    // Segments 0 and 2 give 1 + 4 = 0x05, and segment 9 is bit 1 of the second byte, 0x02.
    expect(plan).toEqual({ kind: 'mask', base: 0, bitCount: 10, mask: Uint8Array.of(0x05, 0x02) })
    expect(plan?.kind === 'mask' && segmentsFromMask(plan)).toEqual([0, 2, 9])
    // Counted from base 4, segment 9 is bit 5, so the mask is 1 + 32 = 0x21 and a single byte is
    // enough.
    expect(fill([9, 4], 18)).toEqual([{ kind: 'mask', base: 4, bitCount: 6, mask: Uint8Array.of(0x21) }])
  })

  test('a mask that is too long becomes ranges', () => {
    expect(fill([0, 2, 9], 18)).toEqual([
      { kind: 'range', start: 0, count: 1 },
      { kind: 'range', start: 2, count: 1 },
      { kind: 'range', start: 9, count: 1 },
    ])
  })

  // Each plan is wrapped in a function so that it throws inside the expectation and not while the
  // table is built.
  test.each([
    ['activeSegments must be a positive integer', () => fill([0], 19, 0)],
    ['maxWriteValueLength is too small for an ORVO-BLE segment command', () => fill([0], 16)],
    ['At least one segment must be selected', () => fill([])],
    ['Segment 10 is outside the active topology', () => fill([3, 10])],
  ])('%s', (message, plan) => {
    expect(plan).toThrow(RangeError)
    expect(plan).toThrow(message)
  })
})
