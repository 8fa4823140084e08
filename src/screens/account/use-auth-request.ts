import { Keyboard } from 'react-native'
import { isSupabaseConfigured } from '../../cloud'
import { useTx } from '../../i18n'
import { useToast } from '../../state/toast'
import { useErrorFeedback } from '../../ui'
import { useOneAction, useRunning } from '../one-action'
import { useStillHere } from '../still-here'
import { authErrorMessage } from './auth-rules'

/** Runs one request of a sign-in form at a time and tells the user when it fails. */
export function useAuthRequest(failureTitle: string) {
  const t = useTx()
  const report = useErrorFeedback()
  const clearToast = useToast((toasts) => toasts.clearToast)
  const action = useOneAction(useStillHere('account'))
  const isBusy = useRunning(action, Boolean)

  /** `isStillHere` tells whether the form is still open for what follows the answer. */
  function run(request: (isStillHere: () => boolean) => Promise<void>) {
    if (!isSupabaseConfigured) {
      const message = t('feedback.networkUnavailable')
      return report(new Error('auth_service_unavailable'), { message, authForm: true })
    }
    Keyboard.dismiss()
    // What the last attempt came to is no longer true.
    clearToast()
    void action.run(true, async (isStillHere) => {
      try {
        await request(isStillHere)
      } catch (error) {
        if (!isStillHere()) return
        report(error, { title: failureTitle, message: authErrorMessage(error), authForm: true })
      }
    })
  }

  return { isBusy, run }
}
