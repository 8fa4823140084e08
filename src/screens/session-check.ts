import { getCorvaneClient } from '../cloud'
import { useCorvaneStore } from '../state/account'

/** For whoever reads anew by hand: a session that turns out to be over brings the sign-in form by itself. */
export function useSessionCheck(): () => Promise<void> {
  const account = useCorvaneStore()
  return async () => {
    if (account.getState().authStatus !== 'signed-in') return
    // Out of reach, the cloud doesn't tell.
    await getCorvaneClient()
      .auth.getUser()
      .catch(() => {})
  }
}
