import { useState } from 'react'
import { useVisit } from '../../visit'

/**
 * While somebody looks at the list, nothing moves under the finger: what is new comes last. With the next visit all of it
 * stands in its own order.
 */
export function useSteadyOrder<Item extends { id: string }>(items: readonly Item[]): Item[] {
  const { signal: visit } = useVisit()
  const [shown, setShown] = useState<{ visit: object; ids: readonly string[] }>({ visit, ids: [] })
  const known = new Set(shown.visit === visit ? shown.ids : [])
  const newIds = items.map(({ id }) => id).filter((id) => !known.has(id))
  const ids = [...known, ...newIds]
  if (shown.visit !== visit || newIds.length > 0) setShown({ visit, ids })

  const byId = new Map(items.map((item) => [item.id, item]))
  return ids.flatMap((id) => byId.get(id) ?? [])
}
