// Where the lines of a long list stand, block by block.

const blockLength = 8

/** What most lines have. Those that were drawn tell it themselves. */
const usualRowHeight = 58

export const blocksOf = <Item>(items: readonly Item[]): Item[][] =>
  Array.from({ length: Math.ceil(items.length / blockLength) }, (_, place) =>
    items.slice(place * blockLength, (place + 1) * blockLength),
  )

export const heightOf = ({ length }: readonly unknown[], gap: number) => length * (usualRowHeight + gap)

/** The blocks that reach into this stretch of the list: from `first` on, without `end`. */
export function blocksBetween(heights: readonly number[], from: number, to: number) {
  let top = 0
  const isWithin = heights.map((height) => {
    const isBlockWithin = top < to && top + height > from
    top += height
    return isBlockWithin
  })
  const first = isWithin.indexOf(true)
  return first === -1 ? { first: 0, end: 0 } : { first, end: isWithin.lastIndexOf(true) + 1 }
}
