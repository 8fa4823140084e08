import { useState } from 'react'
import { useSignInReminder } from './sign-in-reminder'

/** For a page that is read anew when it's pulled down. `read` keeps its failures to itself. */
export function usePull(read: () => Promise<unknown>) {
  const [refreshing, setRefreshing] = useState(false)
  const remindToSignIn = useSignInReminder()

  async function pull() {
    if (refreshing) return
    setRefreshing(true)
    void remindToSignIn()
    await read()
    setRefreshing(false)
  }
  return { refreshing, pull }
}
