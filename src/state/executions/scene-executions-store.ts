/*
 * Executes scenes through the devices store and publishes what the tracker knows of their runs as
 * records and issues. `execute` hands the tracker one object per run, whose functions share a
 * request id and what the answer has shown about the run. The tracker decides what stays open;
 * each change it reports is copied into the store's state. Changes in the devices store flow back
 * through `heed`, but only between `start` and the end of it.
 */
import { createStore, type StoreApi } from 'zustand'
import { type CloudSceneRun, createRequestId, failureMessage } from '../../cloud'
import { GardenError, statusAfterExpiry } from '../../domain'
import { tx } from '../../i18n'
import type { Readable, WorkspaceAccount } from '../active-workspace'
import { silentStrips } from '../silent-strip'
import type { SceneExecutionsState } from './contract'
import { listenToStrips, type StripNews, watchDeletion } from './device-news'
import { RunTracker } from './run-tracker'
import { sceneExecutionIssues } from './scene-issues'
import { trackedValues } from './tracked-values'

export type SceneRunner = StripNews & {
  cloudScenes: readonly { id: string }[]
  executeCloudScene(sceneId: string, runRequestId: string): Promise<CloudSceneRun>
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
  // Runs are keyed by scene id, so one scene can't overlap with itself while different scenes can.
  const tracker = new RunTracker<{ name: string }, CloudSceneRun>({
    account,
    busyCode: 'cloud_previous_command_unresolved',
    deviceOf: ({ deviceId }) => deviceId,
    messageOf: (failure) =>
      silentStrips(failure)?.message ?? failureMessage(failure, tx('scenes.sceneRunFailed')),
  })
  const values = trackedValues(
    tracker,
    ({ key, subject, version, outcome, message, isUnknown }) => ({
      sceneId: key,
      name: subject.name,
      version,
      run: outcome,
      message,
      isUnknown,
    }),
    sceneExecutionIssues,
  )

  const store = createStore<SceneExecutionsState>()(() => ({
    ...values(),
    refresh: () => tracker.refresh(),

    async execute({ id: sceneId, name, yardId }) {
      // Made once per run and used for sending and asking alike, so a run whose answer got lost
      // can still be found.
      const requestId = createRequestId()
      const stripStatus = listenToStrips(devices)
      // Throws for a run of another yard or scene: `execute` then fails, whereas a later question
      // merely counts as unanswered.
      const checked = (run: CloudSceneRun) => {
        if (run.yardId !== yardId || run.sceneId !== sceneId) {
          throw new GardenError('scene_result_scope_mismatch')
        }
        if (!run.expired) return run
        return {
          ...run,
          items: run.items.map((item) => ({ ...item, status: statusAfterExpiry(item.status) })),
        }
      }
      // True until an answer says otherwise, so after a lost answer the cloud is still asked.
      let isInCloud = true

      return tracker.run({
        key: sceneId,
        yardId,
        subject: { name },
        async send() {
          const run = checked(await devices.getState().executeCloudScene(sceneId, requestId))
          // Over Bluetooth it has an id of its own.
          isInCloud = run.requestId === requestId
          return run
        },
        async ask() {
          // Fails instead of giving null, which would mean that the cloud has never heard of the
          // run.
          if (!isInCloud) throw new Error('scene_result_unavailable')
          const run = await devices.getState().getCloudSceneStatus(sceneId, requestId)
          return run && checked(run)
        },
        statusOf: ({ deviceId: cloudDeviceId, on, status }) =>
          stripStatus({ cloudDeviceId, on, status, isInCloud }),
        isDeleted: watchDeletion(() => devices.getState().cloudScenes, sceneId),
      })
    },
  }))

  return Object.assign(store, {
    start() {
      // `setState` merges, so `execute` and `refresh` survive each update.
      const ends = [tracker.start(() => store.setState(values())), devices.subscribe(() => tracker.heed())]
      return () => {
        for (const end of ends) end()
      }
    },
  })
}
