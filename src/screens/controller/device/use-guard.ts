import { useTx } from '../../../i18n'
import { useToast } from '../../../state/toast'

/** What guests ask for is refused, also by a control that was about to be disabled. */
export function useGuard(mayControl: boolean) {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  return (command: () => unknown) => {
    if (mayControl) command()
    else notify(t('home.guestViewOnly'), { variant: 'info' })
  }
}
