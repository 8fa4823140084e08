import { CorvaneError, getCorvaneClient } from '../cloud'
import { useCorvaneStore } from '../state/account'
import { useErrorFeedback } from '../ui'

/** For whoever reads anew by hand: once the session is over nothing comes of that, however good the connection. */
export function useSignInReminder(): () => Promise<void> {
  const account = useCorvaneStore()
  const report = useErrorFeedback()

  return async () => {
    const { authStatus, session } = account.getState()
    if (authStatus !== 'signed-in') return
    // Out of reach, the cloud doesn't tell.
    const user = await getCorvaneClient()
      .auth.getUser()
      .catch(() => undefined)
    // A session that turns out to be over brings the sign-in form by itself.
    if (user === null && !session) report(new CorvaneError('unauthenticated', 'nobody is signed in'))
  }
}
