// Runs of this garden that didn't fully succeed: each screen tells of those that it starts.

import { mergeExecutionIssues, useGroupExecutions, useSceneExecutions } from '../../state/executions'
import { ExecutionUpdates } from '../../ui'

type Activity = {
  /** Off while the screen is hidden. */
  active?: boolean
}

export const SceneExecutionUpdates = ({ active = true }: Activity) => (
  <ExecutionUpdates updates={useSceneExecutions()} prefix="sceneExecution" active={active} />
)

export const GroupExecutionUpdates = ({ active = true }: Activity) => (
  <ExecutionUpdates updates={useGroupExecutions()} prefix="groupExecution" active={active} />
)

export function HomeExecutionUpdates() {
  const scenes = useSceneExecutions()
  const groups = useGroupExecutions()
  // Joins both kinds of run into the shape of one. Either may make it refreshing, but both must be
  // confirmed. The `refreshUnchanged` numbers are added, so a step in either shows: 2 + 1 becoming
  // 2 + 2 turns 3 into 4. The scope is that of the scenes.
  const updates = {
    scopeKey: scenes.scopeKey,
    issues: mergeExecutionIssues([...scenes.issues, ...groups.issues]),
    refreshing: scenes.refreshing || groups.refreshing,
    isConfirmed: scenes.isConfirmed && groups.isConfirmed,
    refreshUnchanged: scenes.refreshUnchanged + groups.refreshUnchanged,
    async refresh() {
      // Both start at once. If one fails the result rejects, but the other still runs on.
      await Promise.all([scenes.refresh(), groups.refresh()])
    },
  }
  return <ExecutionUpdates updates={updates} prefix="executionUpdates" />
}
