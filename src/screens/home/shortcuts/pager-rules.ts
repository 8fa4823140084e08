// The pages of favourites and the dots below them. Pages count from 0.

const tilesPerPage = 4
const mostDots = 7

export const pagesOf = <Item>(items: readonly Item[]): Item[][] =>
  Array.from({ length: Math.ceil(items.length / tilesPerPage) }, (_, page) =>
    items.slice(page * tilesPerPage, (page + 1) * tilesPerPage),
  )

export const pageWithin = (page: number, pageCount: number): number =>
  Math.max(0, Math.min(page, pageCount - 1))

/**
 * The pages that the dots stand for: as many as find room, with the page shown in their middle where it can be. One page
 * needs none.
 */
export function dottedPages(page: number, pageCount: number): number[] {
  if (pageCount === 1) return []
  const first = Math.max(0, Math.min(page - 3, pageCount - mostDots))
  return Array.from({ length: Math.min(pageCount, mostDots) }, (_, dot) => first + dot)
}
