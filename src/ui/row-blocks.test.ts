/*
 * Checks how a list is cut into blocks of eight and which blocks a stretch of it touches.
 */
import { expect, test } from 'vitest'
import { blocksBetween, blocksOf } from './row-blocks'

test('a list is cut into blocks, the last one with what is left', () => {
  const rows = Array.from({ length: 20 }, (_, row) => row)
  expect(blocksOf(rows).map(({ length }) => length)).toEqual([8, 8, 4])
  expect(blocksOf(rows).flat()).toEqual(rows)
  expect(blocksOf([])).toEqual([])
})

// The blocks end at 100, 200 and 300. Merely touching an edge doesn't count: 100 to 200 draws the
// middle one alone, while 99 to 201 draws all three.
test.each([
  { name: 'the list is above the screen', from: 300, to: 900, near: [] },
  { name: 'the list is below the screen', from: -900, to: 0, near: [] },
  { name: 'its end is seen', from: 250, to: 900, near: [2] },
  { name: 'its middle is seen', from: 99, to: 201, near: [0, 1, 2] },
  { name: 'the screen ends between two blocks', from: 100, to: 200, near: [1] },
])('$name: blocks $near are drawn', ({ from, to, near }) => {
  const { first, end } = blocksBetween([100, 100, 100], from, to)
  expect([0, 1, 2].slice(first, end)).toEqual(near)
})
