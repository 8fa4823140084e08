/*
 * Checks which status decides the summary of a run: one under way outweighs an ambiguous one, and
 * that outweighs executed and failed ones. A run without items has failed.
 */
import { expect, test } from 'vitest'
import { type CloudRunItemStatus, summarizeLightGroupRun } from './cloud-run'

test.each<[CloudRunItemStatus[], string]>([
  [['executed', 'ambiguous', 'accepted'], 'pending'],
  [['queued'], 'pending'],
  [['dispatching'], 'pending'],
  [['pending'], 'pending'],
  [['executed', 'ambiguous', 'failed'], 'ambiguous'],
  [['executed', 'executed'], 'succeeded'],
  [['executed', 'not_sent'], 'partial'],
  [['failed', 'not_sent'], 'failed'],
  [[], 'failed'],
])('%j comes to %s', (statuses, summary) => {
  expect(summarizeLightGroupRun({ items: statuses.map((status) => ({ status })) })).toBe(summary)
})
