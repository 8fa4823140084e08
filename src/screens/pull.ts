import { useState } from 'react'
import { useSessionCheck } from './session-check'

/** For a page that is read anew when it's pulled down. `read` keeps its failures to itself. */
export function usePull(read: () => Promise<unknown>) {
  const [refreshing, setRefreshing] = useState(false)
  const checkSession = useSessionCheck()

  async function pull() {
    if (refreshing) return
    setRefreshing(true)
    void checkSession()
    await read()
    setRefreshing(false)
  }
  return { refreshing, pull }
}
