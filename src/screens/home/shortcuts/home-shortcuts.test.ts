import { expect, test } from 'vitest'
import { selectHomeShortcuts } from './home-shortcuts'

test.each([
  { names: 'G1 S1 G2 S2 G3 S3', order: 'G1 G2 S1 S2 G3 S3' },
  { names: 'S1 S2 S3 S4 G1 S5', order: 'G1 S1 S2 S3 S4 S5' },
  { names: 'G1 G2 G3', order: 'G1 G2 G3' },
])('tiles $names stand as $order', ({ names, order }) => {
  const shortcuts = names
    .split(' ')
    .map((name) => ({ name, kind: name.startsWith('S') ? ('scene' as const) : ('app-group' as const) }))
  expect(
    selectHomeShortcuts(shortcuts)
      .map(({ name }) => name)
      .join(' '),
  ).toBe(order)
})
