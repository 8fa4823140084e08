/** A record that tells nothing new stays the one that was known, and so does their list: nothing is drawn again for it. */
export function keepKnown<Item extends { id: string }>(
  known: readonly Item[],
  read: readonly Item[],
  textOf: (item: Item) => string = JSON.stringify,
): readonly Item[] {
  const knownById = new Map(known.map((item) => [item.id, item]))
  const items = read.map((item) => {
    const before = knownById.get(item.id)
    return before && (before === item || textOf(before) === textOf(item)) ? before : item
  })
  const isSameList = items.length === known.length && items.every((item, at) => item === known[at])
  return isSameList ? known : items
}
