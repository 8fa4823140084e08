/*
 * Checks that toggling everything shown adds or removes only the candidates that fit, and leaves
 * the other chosen ids alone.
 */
import { expect, test } from 'vitest'
import { withAllToggled } from './member-selection'

const left = { id: 'left' }
const right = { id: 'right' }
const unfit = { id: 'unfit', isUnfit: true }

// `toEqual` compares order as well: ids already chosen keep their place, and new ones follow.
test.each([
  { name: 'all that fit join', chosen: ['left'], shown: [left, right, unfit], after: ['left', 'right'] },
  { name: 'and leave together', chosen: ['left', 'right'], shown: [left, right, unfit], after: [] },
  { name: 'what the search hides stays', chosen: ['hidden', 'left'], shown: [left], after: ['hidden'] },
  { name: 'where nothing fits, nothing changes', chosen: ['hidden'], shown: [unfit], after: ['hidden'] },
])('$name', ({ chosen, shown, after }) => {
  expect(withAllToggled(chosen, shown)).toEqual(after)
})
