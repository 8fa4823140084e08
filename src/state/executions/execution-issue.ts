// Devices, scenes and groups that didn't do all that was asked of them, as the banner of open runs lists them.

import type { CloudRunItemStatus } from '../../domain'

/** From mild to bad. */
const issueStatuses = ['pending', 'ambiguous', 'failed'] as const

type ExecutionIssueStatus = (typeof issueStatuses)[number]

export type ExecutionIssue = {
  /** Unique in a list. */
  key: string
  name: string
  kind: 'device' | 'scene' | 'group'
  /** Everything that is open may still happen by itself. */
  pending: boolean
  /** The worst among the related actions. */
  status: ExecutionIssueStatus
  related: ExecutionIssueAction[]
}

export type ExecutionIssueAction = {
  key: string
  /** For a group, the key of its run. */
  sceneId: string
  /** The scene's or the group's. */
  name: string
  /** "unavailable" when nothing is known of the run. */
  status: CloudRunItemStatus | 'unavailable'
  /** What the action switches to. */
  on?: boolean
  message?: string
}

/** What the banner of open runs reads. */
export type ExecutionUpdatesSource = {
  /** Names the account, the yard and the role that the runs belong to. */
  scopeKey: string
  issues: readonly ExecutionIssue[]
  /** What an empty list means: all that stood there was done. Else some of it is only gone, such as a deleted scene. */
  isConfirmed: boolean
  refreshing: boolean
  /** Runs that the last refresh could tell nothing new about. */
  refreshUnchanged: number
  refresh(): Promise<void>
}

/** One issue for each key, so that a device with trouble in several runs stands there once. */
export function mergeExecutionIssues(issues: readonly ExecutionIssue[]): ExecutionIssue[] {
  const merged = new Map<string, ExecutionIssue>()
  for (const issue of issues) {
    const known = merged.get(issue.key)
    merged.set(issue.key, known ? joined(known, issue) : issue)
  }
  return [...merged.values()].sort((one, other) => Number(one.pending) - Number(other.pending))
}

const joined = (known: ExecutionIssue, issue: ExecutionIssue): ExecutionIssue => ({
  ...known,
  pending: known.pending && issue.pending,
  status: worse(known.status, issue.status),
  related: [...known.related, ...issue.related],
})

const worse = (one: ExecutionIssueStatus, other: ExecutionIssueStatus) =>
  issueStatuses.indexOf(other) > issueStatuses.indexOf(one) ? other : one

export function issueStatus(status: CloudRunItemStatus): ExecutionIssueStatus {
  switch (status) {
    case 'queued':
    case 'dispatching':
    case 'accepted':
    case 'pending':
      return 'pending'
    case 'ambiguous':
      return 'ambiguous'
    default:
      return 'failed'
  }
}
