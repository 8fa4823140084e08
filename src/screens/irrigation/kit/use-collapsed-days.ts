import { useState } from 'react'

/** Every day is open until somebody closes it. */
export function useCollapsedDays() {
  const [collapsedDays, setCollapsedDays] = useState<ReadonlySet<string>>(new Set())

  function toggleDay(dateKey: string) {
    const next = new Set(collapsedDays)
    if (!next.delete(dateKey)) next.add(dateKey)
    setCollapsedDays(next)
  }

  return { collapsedDays, toggleDay }
}
