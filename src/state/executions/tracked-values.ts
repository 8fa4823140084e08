/*
 * Turns a run tracker's scope into the snapshot that a store shows. Records are made from the open
 * runs and issues from the records, both again only when `openRuns` is another object. The ids of
 * the running ones and the flags are read afresh with each call.
 */
import type { ExecutionIssue, ExecutionUpdatesSource } from './execution-issue'
import type { OpenRun, RunOutcome, RunTracker } from './run-tracker'

type TrackedValues<RunRecord> = Omit<ExecutionUpdatesSource, 'refresh'> & {
  records: readonly RunRecord[]
  runningIds: ReadonlySet<string>
}

/** Gives what a store shows of a tracker. Records and issues stay the same objects until one of them changes. */
export function trackedValues<Subject, Outcome extends RunOutcome, RunRecord>(
  tracker: RunTracker<Subject, Outcome>,
  recordOf: (run: OpenRun<Subject, Outcome>) => RunRecord,
  issuesOf: (records: readonly RunRecord[]) => ExecutionIssue[],
): () => TrackedValues<RunRecord> {
  let shown = tracker.scope.openRuns
  let records = [...shown.values()].map(recordOf)
  let issues = issuesOf(records)

  return () => {
    const { key, openRuns, running, isConfirmed, refreshing, refreshUnchanged } = tracker.scope
    // Compared by identity: a new run shows only if the tracker replaces the map instead of
    // changing it in place.
    if (openRuns !== shown) {
      shown = openRuns
      records = [...openRuns.values()].map(recordOf)
      issues = issuesOf(records)
    }
    // A new set with each call, even when nothing has changed.
    const runningIds = new Set(running)
    return { scopeKey: key, records, issues, isConfirmed, runningIds, refreshing, refreshUnchanged }
  }
}
