/*
 * Checks that repeated or already known names get the next free number, while order and ids stay.
 */
import { expect, test } from 'vitest'
import { withNamesOfTheirOwn } from './lamp-names'

// In the last case 2 is free for the first lamp; the second finds 2 and 3 taken and gets 4.
test.each([
  { found: ['Porch', 'Steps'], taken: [], names: ['Porch', 'Steps'] },
  {
    found: ['GL-12C', 'GL-12W', 'GL-12C ', 'GL-12C'],
    taken: [],
    names: ['GL-12C', 'GL-12W', 'GL-12C 2', 'GL-12C 3'],
  },
  { found: ['GL-12C', 'GL-12C'], taken: ['GL-12C', 'GL-12C 3'], names: ['GL-12C 2', 'GL-12C 4'] },
])('lamps called $found become $names', ({ found, taken, names }) => {
  const lampsCalled = (all: string[]) => all.map((name, index) => ({ thingId: `thing-${index}`, name }))
  expect(withNamesOfTheirOwn(lampsCalled(found), lampsCalled(taken))).toEqual(lampsCalled(names))
})
