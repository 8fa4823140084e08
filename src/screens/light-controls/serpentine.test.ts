/*
 * Checks the geometry of a folded strip and of a plain grid, and the strokes that run over them.
 * Points go in and segment indexes come out, with null for a miss; the drawn pieces are checked
 * against the same measures. Most strips here are 306 wide, which leaves 300 between the sides:
 * five cells of 60, beginning at 3.
 */
import { describe, expect, test } from 'vitest'
import { SegmentStroke } from './segment-stroke'
import {
  type SerpentineVariant,
  segmentAt,
  segmentIndexesBetween,
  segmentInGrid,
  shouldCapturePaintSwipe,
  shouldCaptureSegmentSwipe,
} from './serpentine'
import { isLightColor, piecesOfRow } from './serpentine-shape'

/** What lies in the middle of every place of a row, 60 wide and so many below the row's top. */
function rowOf(count: number, row: number, below = 30, variant: SerpentineVariant = 'selection') {
  // Written out here and not imported, so a change of the real measures shows up as a failing
  // test.
  const { rowHeight, padding } = {
    selection: { rowHeight: 62, padding: 4 },
    paint: { rowHeight: 42, padding: 6 },
  }[variant]
  const y = padding + row * rowHeight + below
  return [33, 93, 153, 213, 273].map((x) => segmentAt({ x, y }, { count, width: 306, variant }))
}

describe('the segment under a finger', () => {
  test('rows run back and forth', () => {
    // Twelve segments fill two rows and begin a third. The odd row counts from right to left, so 5
    // lies right below 4.
    expect([0, 1, 2, 3].map((row) => rowOf(12, row))).toEqual([
      [0, 1, 2, 3, 4],
      [9, 8, 7, 6, 5],
      [10, 11, null, null, null],
      [null, null, null, null, null],
    ])
    // A short row that runs back leaves its gap at the left.
    expect(rowOf(7, 1)).toEqual([null, null, null, 6, 5])
  })

  test('few segments share one row', () => {
    // Three segments get 100 each, so the middles at 33 and 93 both fall into the first.
    expect(rowOf(3, 0)).toEqual([0, 0, 1, 2, 2])
    expect(rowOf(0, 0)).toEqual([null, null, null, null, null])
  })

  test('markers belong to their segment, what stands below the track does not', () => {
    const first = (below: number, variant: SerpentineVariant) => rowOf(5, 0, below, variant)[0]
    expect([0, 40, 48, 50].map((below) => first(below, 'selection'))).toEqual([0, 0, 0, null])
    expect([0, 37, 38].map((below) => first(below, 'paint'))).toEqual([0, 0, null])
  })

  test('nothing is hit beside the strip or before it has its width', () => {
    const at = (x: number, width: number) =>
      segmentAt({ x, y: 30 }, { count: 5, width, variant: 'selection' })
    // The left edge at 3 still belongs to the strip, the right one at 303 no longer does.
    expect([at(2, 306), at(3, 306), at(302, 306), at(303, 306), at(3, 0)]).toEqual([null, 0, 4, null, null])
  })
})

describe('a stroke', () => {
  function stroke(selected: number[], places: (number | null)[], fillsGaps = true) {
    const reports: string[] = []
    const finger = new SegmentStroke({
      fillsGaps,
      // The selection stays as it was at the start, whatever is reported. The stroke has to
      // remember by itself which state it gives and what it has passed.
      isSelected: (index) => selected.includes(index),
      onStroke: (index, isSelected) => reports.push(`${isSelected ? '+' : '-'}${index}`),
    })
    // In the second case below, null leaves the last place at 4: going back to 3 adds nothing, and
    // going on to 5 adds only 5.
    for (const place of places) finger.reach(place)
    return reports.join(' ')
  }

  test.each([
    ['fills what a quick finger skips', [], [2, 7], '+2 +3 +4 +5 +6 +7'],
    ['reports each segment once', [], [2, 4, null, 3, 5], '+2 +3 +4 +5'],
    ['gives all the state that the first one changes to', [2, 4], [2, 3, 4], '-2 -3 -4'],
  ])('%s', (_, selected, places, reports) => {
    expect(stroke(selected, places)).toBe(reports)
  })

  test('skips what it does not touch in a grid', () => {
    expect(stroke([], [2, 7, 2], false)).toBe('+2 +7')
  })
})

test('up and down scrolls the page where segments are selected, and paints where they are painted', () => {
  // Sideways has to outweigh up and down, in either direction, and 6 alone is still too little.
  expect(shouldCaptureSegmentSwipe(7, 10)).toBe(false)
  expect(shouldCaptureSegmentSwipe(-13, 10)).toBe(true)
  expect(shouldCaptureSegmentSwipe(6, 0)).toBe(false)
  // For painting, a move straight up is enough.
  expect(shouldCapturePaintSwipe(0, -7)).toBe(true)
  expect(shouldCapturePaintSwipe(4, 4)).toBe(false)
})

test('a range has both its ends', () => {
  expect(segmentIndexesBetween(7, 3)).toEqual([3, 4, 5, 6, 7])
  expect(segmentIndexesBetween(4, 4)).toEqual([4])
})

test('a plain grid wraps where no further cell fits', () => {
  // Three columns: 3 cells of 38 and 2 gaps of 7 are 128 wide.
  const at = (x: number, y: number) => segmentInGrid({ x, y }, { count: 8, width: 128 })
  // Cells repeat every 45. The point 50, 50 is in the second column and row, so 3 + 1 = 4; 100,
  // 100 would be index 8, one past the last. A point just before the grid counts as the first
  // cell.
  expect([at(0, 0), at(127, 0), at(140, 0), at(50, 50), at(100, 100), at(-5, -5)]).toEqual([
    0,
    2,
    null,
    4,
    null,
    0,
  ])
})

test('the drawn strip hangs together', () => {
  const shape = { count: 7, width: 306, variant: 'selection' } as const
  const drawn = [...piecesOfRow(0, shape), ...piecesOfRow(1, shape)]
  // The fifth segment ends in the upper half of a turn, the sixth begins with its lower half.
  expect(drawn[4]?.path).toMatch(/A28 31 0 0 1 293 65v0.5$/)
  // Both halves meet at the same spot: 65 below the first row's top is 3 below the second's, as
  // rows are 62 high.
  expect(drawn[5]?.path).toMatch(/^M293 3A28 31 0 0 1 265 34/)
  // Only the strip's two ends are round, each 10 inside its cell: 3 + 10 at the start, and 183 +
  // 10 at the end, where the row runs back.
  expect(drawn.map(({ caps }) => caps)).toEqual([[13], [], [], [], [], [], [193]])
  // The first piece of each row has no seam, as its neighbour lies in another row or there is
  // none.
  expect(drawn.map(({ seam }) => seam)).toEqual([null, 63, 123, 183, 243, null, 243])
})

test.each([
  ['#E5A34F', true],
  [' #ffffff ', true],
  ['#4E91DC', false],
  ['rgb(255, 255, 255)', false],
])('figures on %s are dark: %s', (color, isLight) => {
  // The limit is 165: the amber comes to about 173, the blue to about 134. White written as rgb()
  // isn't judged and so counts as dark.
  expect(isLightColor(color)).toBe(isLight)
})
