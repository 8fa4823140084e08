import { createStore, type StoreApi } from 'zustand'
import { type CloudSceneRun, userErrorMessage } from '../../cloud'
import { GardenError } from '../../domain'
import { tx } from '../../i18n'
import type { Readable, WorkspaceAccount } from '../active-workspace'
import type { SceneExecutionsState } from './contract'
import { RunTracker } from './run-tracker'
import { sceneExecutionIssues, unresolvedSceneExecution } from './scene-issues'
import { trackedValues } from './tracked-values'

export type SceneRunner = {
  executeCloudScene(sceneId: string): Promise<CloudSceneRun>
  getCloudSceneStatus(sceneId: string, runRequestId: string): Promise<CloudSceneRun | null>
}

export type SceneExecutionsStore = StoreApi<SceneExecutionsState> & {
  /** Follows the account from here on. Gives the function that ends it. */
  start(): () => void
}

export function createSceneExecutionsStore({
  account,
  devices,
}: {
  account: Readable<WorkspaceAccount>
  devices: Readable<SceneRunner>
}): SceneExecutionsStore {
  const tracker = new RunTracker<{ name: string }, CloudSceneRun>({
    account,
    busyCode: 'cloud_previous_command_unresolved',
    isComplete: (run) => !unresolvedSceneExecution(run),
    messageOf: (failure) => userErrorMessage(failure, tx('scenes.sceneRunFailed')),
  })
  const values = trackedValues(
    tracker,
    ({ key, subject, version, outcome, message }) => ({
      sceneId: key,
      name: subject.name,
      version,
      run: outcome,
      message,
    }),
    sceneExecutionIssues,
  )

  const store = createStore<SceneExecutionsState>()(() => ({
    ...values(),
    refresh: () => tracker.refresh(),
    execute: ({ id: sceneId, name, yardId }) =>
      tracker.run({
        key: sceneId,
        yardId,
        subject: { name },
        async send() {
          const run = await devices.getState().executeCloudScene(sceneId)
          if (run.yardId !== yardId || run.sceneId !== sceneId) {
            throw new GardenError('scene_result_scope_mismatch')
          }
          return { outcome: run, readBack: () => readStatus(run) }
        },
      }),
  }))

  async function readStatus({ sceneId, yardId, requestId }: CloudSceneRun): Promise<CloudSceneRun | null> {
    const run = await devices.getState().getCloudSceneStatus(sceneId, requestId)
    const isSameRun = run?.yardId === yardId && run.sceneId === sceneId && run.requestId === requestId
    return isSameRun ? run : null
  }

  return Object.assign(store, { start: () => tracker.start(() => store.setState(values())) })
}
