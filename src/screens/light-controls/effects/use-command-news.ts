import type { PendingStripCommandStatus } from '../../../cloud-control'
import { useTx } from '../../../i18n'
import { useToast } from '../../../state/toast'

/** Gives the function that tells what became of a strip's last command. */
export function useCommandNews() {
  const t = useTx()
  const notify = useToast((toasts) => toasts.notify)
  return (status: PendingStripCommandStatus) =>
    notify(t(`stripCloud.commandNews.${status}`), { variant: variants[status] })
}

const variants = {
  none: 'info',
  executed: 'success',
  failed: 'warning',
  pending: 'info',
  ambiguous: 'info',
} as const
