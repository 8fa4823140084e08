import { useState } from 'react'

/**
 * A schedule that is saved moves to the front of the stored list. While somebody looks at the list, nothing moves: only
 * what is new comes first.
 */
export function useSteadyOrder<Item extends { id: string }>(items: readonly Item[], visit: object): Item[] {
  const [known, setKnown] = useState<{ visit: object; ids: readonly string[] }>({ visit, ids: [] })
  const ids = known.visit === visit ? known.ids : []
  const newIds = items.map(({ id }) => id).filter((id) => !ids.includes(id))
  const order = [...newIds, ...ids]
  if (known.visit !== visit || newIds.length > 0) setKnown({ visit, ids: order })
  return order.flatMap((id) => items.filter((item) => item.id === id))
}
