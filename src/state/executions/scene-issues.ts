import type { CloudSceneRun } from '../../cloud'
import { summarizeLightGroupRun } from '../../domain'
import { type ExecutionIssue, issueStatus, mergeExecutionIssues } from './execution-issue'

/** A run of a scene that didn't fully succeed. */
export type SceneRunRecord = {
  sceneId: string
  /** The scene's name when the run began. */
  name: string
  /** Counts the runs of the scene. */
  version: number
  /** Null when the run failed before anything was known of it; `message` then says why. */
  run: CloudSceneRun | null
  message: string | null
  /** The cloud has never heard of it. */
  isUnknown: boolean
}

export const unresolvedSceneExecution = (run: Pick<CloudSceneRun, 'items'>): boolean =>
  summarizeLightGroupRun(run) !== 'succeeded'

export const sceneExecutionIssues = (records: readonly SceneRunRecord[]): ExecutionIssue[] =>
  mergeExecutionIssues(records.flatMap(recordIssues))

function recordIssues({ sceneId, name, run, message, isUnknown }: SceneRunRecord): ExecutionIssue[] {
  if (!run?.items.length) {
    const action = {
      key: sceneId,
      sceneId,
      name,
      status: isUnknown ? 'not_sent' : 'unavailable',
      ...(message && { message }),
    } as const
    return [
      {
        key: `scene:${sceneId}`,
        name,
        kind: 'scene',
        pending: false,
        status: isUnknown ? 'failed' : 'ambiguous',
        related: [action],
      },
    ]
  }
  return run.items.flatMap((item, index) => {
    if (item.status === 'executed') return []
    const status = issueStatus(item.status)
    const key = `${sceneId}:${item.requestId}:${index}`
    return {
      key: `device:${item.deviceId}`,
      name: item.name,
      kind: 'device',
      pending: status === 'pending',
      status,
      related: [{ key, sceneId, name, status: item.status, on: item.on }],
    }
  })
}
