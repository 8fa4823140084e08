/*
 * Turns a list of execution issues into counted message keys, ready to be translated and joined by
 * a view. Each issue is tested against every entry of one fixed table, and the order of that table
 * is also the order of the result.
 */
import type { MessageKey } from '../i18n'
import type { ExecutionIssue } from '../state/executions'

type SummaryPart = {
  key: MessageKey
  needsAttention: boolean
  counts(issue: Pick<ExecutionIssue, 'kind' | 'pending'>): boolean
}

/**
 * The conditions don't overlap, so no issue is counted twice: a pending device counts under
 * 'sceneExecution.pending' alone. For a scene `pending` isn't looked at.
 */
const summaryParts: SummaryPart[] = [
  {
    key: 'sceneExecution.attention',
    needsAttention: true,
    counts: ({ kind, pending }) => kind === 'device' && !pending,
  },
  {
    key: 'sceneExecution.pending',
    needsAttention: false,
    counts: ({ kind, pending }) => kind === 'device' && pending,
  },
  { key: 'sceneExecution.sceneAttention', needsAttention: true, counts: ({ kind }) => kind === 'scene' },
  {
    key: 'groupExecution.groupAttention',
    needsAttention: true,
    counts: ({ kind, pending }) => kind === 'group' && !pending,
  },
  {
    key: 'groupExecution.groupPending',
    needsAttention: false,
    counts: ({ kind, pending }) => kind === 'group' && pending,
  },
]

/** How many issues there are of each sort, without the sorts that have none. */
export const executionSummary = (issues: readonly Pick<ExecutionIssue, 'kind' | 'pending'>[]) =>
  summaryParts
    .map(({ key, needsAttention, counts }) => ({ key, needsAttention, count: issues.filter(counts).length }))
    .filter(({ count }) => count > 0)
