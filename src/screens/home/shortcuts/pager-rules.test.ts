/*
 * Checks how items are cut into pages, how a page number is kept in range and which pages get a
 * dot.
 */
import { expect, test } from 'vitest'
import { dottedPages, pagesOf, pageWithin } from './pager-rules'

// Of ten pages, page 5 starts the dots at 5 - 3 = 2, and page 9 is held at 10 - 7 = 3.
test.each([
  { page: 0, pageCount: 1, dots: [] },
  { page: 0, pageCount: 10, dots: [0, 1, 2, 3, 4, 5, 6] },
  { page: 5, pageCount: 10, dots: [2, 3, 4, 5, 6, 7, 8] },
  { page: 9, pageCount: 10, dots: [3, 4, 5, 6, 7, 8, 9] },
  { page: 1, pageCount: 2, dots: [0, 1] },
])('on page $page of $pageCount the dots stand for $dots', ({ page, pageCount, dots }) => {
  expect(dottedPages(page, pageCount)).toEqual(dots)
})

test('four tiles make a page', () => {
  expect(pagesOf([])).toEqual([])
  expect(pagesOf([1, 2, 3, 4])).toEqual([[1, 2, 3, 4]])
  expect(pagesOf([1, 2, 3, 4, 5])).toEqual([[1, 2, 3, 4], [5]])
  expect([pageWithin(4, 2), pageWithin(-1, 2), pageWithin(3, 0)]).toEqual([1, 0, 0])
})
