import type { CloudRunItemStatus } from '../../../domain'
import { tx } from '../../../i18n'
import type { ToastVariant } from '../../../state/toast'

const openStatuses: readonly CloudRunItemStatus[] = [
  'queued',
  'dispatching',
  'accepted',
  'pending',
  'ambiguous',
]

/** How many strips of a group have done what was asked. */
export function groupRunSummary(items: readonly { status: CloudRunItemStatus }[]): {
  text: string
  variant: ToastVariant
} {
  const total = items.length
  const succeeded = items.filter(({ status }) => status === 'executed').length
  const pending = items.filter(({ status }) => openStatuses.includes(status)).length
  const failed = total - succeeded - pending
  if (succeeded === total) {
    return { text: tx('scenes.allSucceeded', { succeeded, total }), variant: 'success' }
  }
  const parts = [
    tx('scenes.partialPrefix', { succeeded, total }),
    pending > 0 && tx('scenes.pendingPart', { count: pending }),
    failed > 0 && tx('scenes.failedPart', { count: failed }),
  ]
  return { text: parts.filter(Boolean).join(''), variant: failed > 0 ? 'error' : 'warning' }
}
