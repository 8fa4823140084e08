/*
 * Checks that a search ignores case, accents, character width, quote style and outer spaces.
 */
import { expect, test } from 'vitest'
import { isFoundBy } from './search'

// The last row fixes the direction: the text must contain the search, so "jardines" doesn't find
// the shorter "Jardín".
test.each([
  { search: '', text: 'Jardín', isFound: true },
  { search: '  ', text: 'Jardín', isFound: true },
  { search: ' jardin ', text: 'Mi Jardín', isFound: true },
  { search: 'JARDÍN', text: 'jardin trasero', isFound: true },
  { search: 'ＲＧＢ', text: 'Luz rgbtw', isFound: true },
  { search: "mum's", text: 'Mum’s garden', isFound: true },
  { search: '泳池', text: '后院泳池灯', isFound: true },
  { search: 'jardines', text: 'Jardín', isFound: false },
])('"$search" in "$text": $isFound', ({ search, text, isFound }) => {
  expect(isFoundBy(search, text)).toBe(isFound)
})
