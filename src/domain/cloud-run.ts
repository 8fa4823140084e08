// How far the commands of one scene or light group have got, device by device.

export type CloudRunItemStatus =
  'queued' | 'dispatching' | 'accepted' | 'pending' | 'executed' | 'failed' | 'ambiguous' | 'not_sent'

export type CloudRunSummary = 'pending' | 'ambiguous' | 'succeeded' | 'partial' | 'failed'

export function summarizeLightGroupRun(run: {
  items: readonly { status: CloudRunItemStatus }[]
}): CloudRunSummary {
  const statuses = run.items.map(({ status }) => status)
  if (statuses.some(isUnderWay)) return 'pending'
  if (statuses.includes('ambiguous')) return 'ambiguous'
  if (!statuses.includes('executed')) return 'failed'
  return statuses.every((status) => status === 'executed') ? 'succeeded' : 'partial'
}

/**
 * What is known of a device once the cloud has given up on its run: nothing more will come of that, and nobody can tell
 * whether a command that was under way has arrived.
 */
export const statusAfterExpiry = (status: CloudRunItemStatus): CloudRunItemStatus =>
  isUnderWay(status) ? 'ambiguous' : status

function isUnderWay(status: CloudRunItemStatus): boolean {
  return status === 'queued' || status === 'dispatching' || status === 'accepted' || status === 'pending'
}
