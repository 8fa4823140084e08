/*
 * Lists, saves, removes and runs a yard's scenes through one edge function, with `action` in the
 * body naming the operation. Each call goes through `checkedCall` with a callback that reads the
 * answer and demands that it belongs to what was asked, so a reply about another yard, scene or
 * run is refused instead of returned. Changes and runs carry the revision the caller last saw.
 */
import { validateAppSceneActions } from '../../domain'
import { asRecord, asRevision, asText, asYardRecords, demand, oneOf, recordOf } from '../requests/answer'
import { checkedCall } from '../requests/checked-call'
import type { EdgeInvoker } from '../requests/edge'
import { asSceneRun, type CloudSceneRun } from './runs'

/**
 * Checks the answer at run time and also gives `CloudScene` its type, so a field added here
 * appears in both.
 */
const asScene = recordOf({
  id: asText,
  yardId: asText,
  name: asText,
  /** Sun, moon, star and power. */
  icon: oneOf('☀', '☾', '✧', '⏻'),
  revision: asRevision,
  actions: validateAppSceneActions,
})
/** Switches devices and light groups of a yard on or off in one step. */
export type CloudScene = ReturnType<typeof asScene>
export type CloudSceneIcon = CloudScene['icon']

export type SceneSaveRequest = {
  yardId: string
  requestId: string
  /** Null for a new scene, which comes with an id made by the app. */
  expectedRevision: number | null
  scene: Pick<CloudScene, 'id' | 'name' | 'icon' | 'actions'>
}

export type SceneRequest = { yardId: string; sceneId: string; requestId: string; expectedRevision: number }

export type SceneStatusRequest = {
  yardId: string
  /** Null for whichever scene ran. */
  sceneId: string | null
  requestId: string
  /** The request id that started the run; null for the latest run. */
  runRequestId: string | null
}

export function createAppScenesApi(invoke: EdgeInvoker) {
  const call = checkedCall(invoke, 'Invalid App scene response')

  return {
    list: ({ yardId, requestId }: { yardId: string; requestId: string }): Promise<CloudScene[]> =>
      call({ action: 'list', yardId, requestId }, (answer) => asYardRecords(answer, yardId, asScene)),

    async save({ yardId, requestId, expectedRevision, scene }: SceneSaveRequest): Promise<CloudScene> {
      // Picks the fields one by one, because a whole `CloudScene` also fits the parameter's type
      // and would bring its `yardId` and `revision` along.
      const { id, name, icon } = scene
      // Runs before `call`, so bad actions, such as one device named twice, reject the promise and
      // nothing is sent.
      const actions = validateAppSceneActions(scene.actions)
      const body = {
        action: 'save',
        yardId,
        requestId,
        expectedRevision,
        scene: { id, name, icon, actions },
      }
      return call(body, (answer) => {
        const saved = asScene(answer)
        // The revision isn't compared, as the caller takes the new one from the result.
        demand(saved.id === id && saved.yardId === yardId)
        return saved
      })
    },

    remove: ({ yardId, sceneId, requestId, expectedRevision }: SceneRequest): Promise<void> =>
      call({ action: 'remove', yardId, sceneId, requestId, expectedRevision }, (answer) => {
        const { id, deleted } = asRecord(answer)
        // Only a literal `true` for this very scene proves the removal; `deleted: 1` fails.
        demand(id === sceneId && deleted === true)
      }),

    execute: ({ yardId, sceneId, requestId, expectedRevision }: SceneRequest): Promise<CloudSceneRun> =>
      call({ action: 'execute', yardId, sceneId, requestId, expectedRevision }, (answer) => {
        const run = asSceneRun(answer)
        // The run must be of the revision the user saw: if 3 was asked for, an answer with 4 is
        // refused.
        demand(run.requestId === requestId && run.revision === expectedRevision)
        demand(run.sceneId === sceneId && run.yardId === yardId)
        return run
      }),

    /** Null when there was no such run. */
    status: ({
      yardId,
      sceneId,
      requestId,
      runRequestId,
    }: SceneStatusRequest): Promise<CloudSceneRun | null> =>
      call({ action: 'status', yardId, sceneId, requestId, runRequestId }, (answer) => {
        // Has to come before `asSceneRun`, since null is a proper answer here and not a broken
        // run.
        if (answer === null) return null
        const run = asSceneRun(answer)
        // A null in the request leaves that point open, but the yard has to match in every case.
        demand(run.yardId === yardId && (sceneId === null || run.sceneId === sceneId))
        // Compares with `runRequestId`, not with `requestId`, which only identifies this question.
        demand(runRequestId === null || run.requestId === runRequestId)
        return run
      }),
  }
}
