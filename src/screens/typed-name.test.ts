/*
 * Holds isTypedName to its rule: outer blanks and the shape of quotes don't matter, while case,
 * missing words and missing apostrophes do.
 */
import { expect, test } from 'vitest'
import { isTypedName } from './typed-name'

test.each([
  [' Linden Garden ', 'Linden Garden', true],
  ['linden garden', 'Linden Garden', false],
  ['Linden', 'Linden Garden', false],
  ['Mum’s “jungle”', 'Mum\'s "jungle"', true],
  ["Mum's garden", 'Mum’s garden', true],
  ['Mums garden', 'Mum’s garden', false],
])('%j typed for %j counts: %j', (typed, name, counts) => {
  expect(isTypedName(typed, name)).toBe(counts)
})
