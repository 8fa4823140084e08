import { useToast } from '../../../state/toast'
import { refuseGuest } from '../../refuse-guest'

/** What guests ask for is refused, also by a control that was about to be disabled. */
export function useGuard(mayControl: boolean) {
  const notify = useToast((toasts) => toasts.notify)
  return (command: () => unknown) => {
    if (mayControl) command()
    else refuseGuest(notify)
  }
}
