import { useState } from 'react'

/** For a page that is read anew when it's pulled down. `read` keeps its failures to itself. */
export function usePull(read: () => Promise<unknown>) {
  const [refreshing, setRefreshing] = useState(false)

  async function pull() {
    if (refreshing) return
    setRefreshing(true)
    await read()
    setRefreshing(false)
  }
  return { refreshing, pull }
}
