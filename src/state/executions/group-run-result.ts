// Three kinds of light groups answer in three ways; here their answers become one.

import type { MultiChannelController } from '../../cloud-control'
import type { CommandReceipt, CommandStatus } from '../../device-control'
import type { LightGroupMemberResult } from '../../device-hub'
import {
  type CloudRunItemStatus,
  type ControllerOperation,
  statusAfterExpiry,
  summarizeLightGroupRun,
} from '../../domain'
import type { MessageKey } from '../../i18n'
import type { ToastVariant } from '../toast'
import type { AppLightGroupRun } from '../unified-groups'
import { type ExecutionIssue, issueStatus, mergeExecutionIssues } from './execution-issue'

type GroupRunItem = {
  id: string
  name: string
  kind: 'device' | 'group'
  status: CloudRunItemStatus
}

export type GroupRunResult = { items: GroupRunItem[] }

/** A run of a light group that didn't fully succeed. */
export type GroupRunRecord = {
  key: string
  /** The group's. */
  name: string
  /** Counts the runs under the key. */
  version: number
  on: boolean
  /** Null when the run failed before anything was known of it; `message` then says why. */
  result: GroupRunResult | null
  message?: string
  /** The cloud has never heard of it. */
  isUnknown: boolean
}

export const stripGroupResult = (
  members: readonly Pick<LightGroupMemberResult, 'deviceId' | 'name' | 'status' | 'isExpired'>[],
): GroupRunResult => ({
  items: members.map(({ deviceId, name, status, isExpired }) => ({
    id: `device:${deviceId}`,
    name,
    kind: 'device',
    status: isExpired ? statusAfterExpiry(status) : status,
  })),
})

export const appGroupResult = ({ items }: Pick<AppLightGroupRun, 'items'>): GroupRunResult => ({
  items: items.map(({ controllerId, childDeviceId, name, status }) => ({
    id: `child:${controllerId}:${childDeviceId}`,
    name,
    kind: 'device',
    status,
  })),
})

export const controllerGroupResult = (
  controller: Pick<MultiChannelController, 'id'>,
  group: { id: string; name: string },
  { status }: Pick<CommandReceipt, 'status'>,
): GroupRunResult => ({
  items: [
    {
      id: `controller:${controller.id}:group:${group.id}`,
      name: group.name,
      kind: 'group',
      status: status === 'confirmed' ? 'executed' : status,
    },
  ],
})

/** The status that the command's receipt would have by now. */
export function controllerGroupReadback({
  dispatchStatus,
  executionStatus,
}: Pick<ControllerOperation, 'dispatchStatus' | 'executionStatus'>): CommandStatus {
  if (executionStatus === 'failed' || executionStatus === 'cancelled') return 'failed'
  if (executionStatus === 'succeeded') return 'confirmed'
  return executionStatus === 'ambiguous' || dispatchStatus === 'ambiguous' ? 'ambiguous' : 'accepted'
}

/** A group that told nothing of its members hasn't succeeded. */
export const groupExecutionSucceeded = (result: GroupRunResult): boolean =>
  summarizeLightGroupRun(result) === 'succeeded'

/** The toast after a run. */
export function groupExecutionFeedback(result: GroupRunResult): { key: MessageKey; variant: ToastVariant } {
  if (groupExecutionSucceeded(result)) return { key: 'groupExecution.succeeded', variant: 'success' }
  const open = result.items.filter(({ status }) => status !== 'executed')
  const statuses = open.map(({ status }) => issueStatus(status))
  const variant = statuses.includes('failed') ? 'error' : statuses.includes('pending') ? 'info' : 'warning'
  return { key: 'groupExecution.incomplete', variant }
}

export const groupExecutionIssues = (records: readonly GroupRunRecord[]): ExecutionIssue[] =>
  mergeExecutionIssues(records.flatMap(recordIssues))

function recordIssues({ key, name, on, result, message, isUnknown }: GroupRunRecord): ExecutionIssue[] {
  const unknown: GroupRunItem = {
    id: key,
    name,
    kind: 'group',
    status: isUnknown ? 'not_sent' : 'ambiguous',
  }
  const items = result?.items.length ? result.items : [unknown]
  return items.flatMap((item, index) => {
    if (item.status === 'executed') return []
    const status = issueStatus(item.status)
    const action = { key: `${key}:${index}`, sceneId: key, name, on, status: item.status }
    return {
      key: item.id,
      name: item.name,
      kind: item.kind,
      pending: status === 'pending',
      status,
      related: [message === undefined ? action : { ...action, message }],
    }
  })
}
