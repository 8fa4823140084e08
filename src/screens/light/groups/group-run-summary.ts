/*
 * Brings the results of a group command up to date and sums them up for a toast. newestResults
 * asks again about the runs that the results name and puts what it hears in place of what was
 * known. groupRunSummary sorts strips by status into done, open and failed, and makes the text,
 * its tone and the ids of the failed ones from that.
 */
import type { DeviceHub, LightGroupMemberResult } from '../../../device-hub'
import type { CloudRunItemStatus } from '../../../domain'
import { tx } from '../../../i18n'
import type { ToastVariant } from '../../../state/toast'

/**
 * A status that is neither here nor 'executed' counts as failed, so a new waiting status has to be
 * added to this list.
 */
const openStatuses: readonly CloudRunItemStatus[] = [
  'queued',
  'dispatching',
  'accepted',
  'pending',
  'ambiguous',
]

export type GroupRunSummary = {
  text: string
  variant: ToastVariant
  /** The strips that didn't obey. */
  failedIds: readonly string[]
}

type GroupRunItem = Pick<LightGroupMemberResult, 'deviceId' | 'name' | 'status'>

/** How the strips stand by now with a command that went so far. What the cloud knows of other commands is no answer. */
export async function newestResults(
  readRun: DeviceHub['getLightGroupStatus'],
  groupId: string,
  known: readonly LightGroupMemberResult[],
): Promise<LightGroupMemberResult[]> {
  // Strips that share a run have it read once; a result without a run id asks for nothing.
  const runIds = new Set(known.flatMap(({ runRequestId = [] }) => runRequestId))
  const runs = await Promise.all([...runIds].map((runId) => readRun(groupId, runId)))
  const news = runs.flatMap((run) => run ?? [])
  const isAbout = (one: LightGroupMemberResult, other: LightGroupMemberResult) =>
    one.deviceId === other.deviceId && one.runRequestId === other.runRequestId
  // Order and length stay as they were: a strip on which its run gives no news keeps its known
  // result.
  return known.map((result) => news.find((newer) => isAbout(newer, result)) ?? result)
}

/** How many strips of a group have done what was asked, and which haven't. */
export function groupRunSummary(items: readonly GroupRunItem[]): GroupRunSummary {
  const total = items.length
  const succeeded = items.filter(({ status }) => status === 'executed').length
  const pending = items.filter(({ status }) => openStatuses.includes(status)).length
  const failed = items.filter(({ status }) => status !== 'executed' && !openStatuses.includes(status))
  // An empty list is no success: it falls through to the partial text with 0 of 0 and a warning.
  if (total > 0 && succeeded === total) {
    return { text: tx('scenes.allSucceeded', { succeeded, total }), variant: 'success', failedIds: [] }
  }
  const names = failed.map(({ name }) => name).join(tx('schedule.listJoin'))
  // With five strips, three executed, one queued and one failed, all three parts are joined: 3 of
  // 5, one pending, and the name of the failed one. The failure then decides the variant, even
  // while another strip is pending.
  const parts = [
    tx('scenes.partialPrefix', { succeeded, total }),
    pending > 0 && tx('scenes.pendingPart', { count: pending }),
    failed.length > 0 && tx('scenes.failedPart', { names }),
  ]
  return {
    text: parts.filter(Boolean).join(''),
    variant: failed.length > 0 ? 'error' : 'warning',
    failedIds: failed.map(({ deviceId }) => deviceId),
  }
}
