/*
 * Runs the scenes API against a cloud that gives a prepared answer, and checks both what was sent
 * and what is made of the reply. The fixtures describe one valid scene, one valid run and the
 * request that fits them. Most refusals are tested by spreading a fixture and spoiling one thing,
 * so a fixture that stopped being valid would let those tests pass for the wrong reason.
 */
import { expect, test } from 'vitest'
import { cloudAnswering } from '../cloud-answering.fixture'
import type { CloudScene } from './app-scenes'

/**
 * The letters matter: the test for duplicates writes this id in upper case, and an id of digits
 * alone would stay the same.
 */
const deviceId = 'abcdef01-0000-4000-8000-000000000000'
const scene: CloudScene = {
  id: 'scene-1',
  yardId: 'yard-1',
  name: 'Evening',
  icon: '☾',
  revision: 3,
  actions: [{ deviceId, targetKind: 'device', on: true }],
}
const runItem = {
  deviceId,
  name: 'Fence',
  requestId: 'command-1',
  commandExecutionId: 'execution-1',
  status: 'executed',
  errorCode: null,
  actionIndex: 0,
  on: true,
}
const run = {
  requestId: 'r',
  sceneId: 'scene-1',
  yardId: 'yard-1',
  revision: 3,
  dispatchComplete: true,
  expired: false,
  items: [runItem],
}
/**
 * What an unacceptable answer becomes, whichever check it failed. The message is the one that
 * `createAppScenesApi` hands to `checkedCall`.
 */
const invalid = { code: 'internal_error', message: 'Invalid App scene response', retryable: false }
/**
 * Agrees with `run` in yard, scene, request id and revision. The removal test uses it too, as both
 * calls take the same fields.
 */
const execution = { yardId: 'yard-1', sceneId: 'scene-1', requestId: 'r', expectedRevision: 3 }

test('a scene is saved with nothing but what belongs to it', async () => {
  // `owner` is a field the app doesn't know; it must not reach the result.
  const { appScenes, requests } = await cloudAnswering({ ...scene, owner: 'ana' })
  const { id, name, icon, actions } = scene
  const saved = await appScenes.save({ yardId: 'yard-1', requestId: 'r', expectedRevision: null, scene })

  expect(saved).toEqual(scene)
  expect(requests).toMatchObject([{ path: '/functions/v1/app-scenes-v1' }])
  // `toEqual` also fails on additional keys, so this proves that the scene's `yardId` and
  // `revision` stay out of the nested `scene`.
  expect(requests[0]?.body).toEqual({
    action: 'save',
    yardId: 'yard-1',
    requestId: 'r',
    expectedRevision: null,
    scene: { id, name, icon, actions },
  })
})

test('a scene that switches one device twice is never sent', async () => {
  const { appScenes, requests } = await cloudAnswering(scene)
  // One device in two spellings, once on and once off. The ids differ only in case and must still
  // count as the same.
  const twice = [
    ...scene.actions,
    { deviceId: deviceId.toUpperCase(), targetKind: 'device', on: false } as const,
  ]
  const saving = appScenes.save({
    yardId: 'yard-1',
    requestId: 'r',
    expectedRevision: 3,
    scene: { ...scene, actions: twice },
  })
  await expect(saving).rejects.toThrow('scene_actions_duplicate')
  expect(requests).toEqual([])
})

// In turn: no array, an icon outside the four, a revision below 1, no actions, a scene of another
// yard, and the same scene twice.
test.each([
  { data: scene },
  { data: [{ ...scene, icon: '★' }] },
  { data: [{ ...scene, revision: 0 }] },
  { data: [{ ...scene, actions: [] }] },
  { data: [scene, { ...scene, id: 'scene-2', yardId: 'yard-2' }] },
  { data: [scene, scene] },
])('one bad scene spoils the list: %j', async ({ data }) => {
  const { appScenes } = await cloudAnswering(data)
  await expect(appScenes.list({ yardId: 'yard-1', requestId: 'r' })).rejects.toMatchObject(invalid)
})

// First the id of another scene, then a `deleted` that is truthy but not `true`.
test.each([
  { id: 'scene-2', deleted: true },
  { id: 'scene-1', deleted: 1 },
])('a removal without proof is a failure: %j', async (data) => {
  const { appScenes } = await cloudAnswering(data)
  await expect(appScenes.remove(execution)).rejects.toMatchObject(invalid)
})

test('a run is told device by device', async () => {
  const waiting = { ...runItem, requestId: 'command-2', status: 'queued', actionIndex: 1 }
  // Takes two fields out, so the answer lacks them altogether. The result must show them as null,
  // and a queued item may do without an execution id.
  const { commandExecutionId, errorCode, ...bare } = waiting
  const { appScenes, requests } = await cloudAnswering({ ...run, items: [runItem, bare] })

  expect(await appScenes.execute(execution)).toEqual({
    ...run,
    items: [runItem, { ...waiting, commandExecutionId: null, errorCode: null }],
  })
  expect(requests[0]?.body).toEqual({ action: 'execute', ...execution })
})

// A run must match the request, be well formed and have its items in order. In the last case the
// action indexes go 1, 0 while the request ids differ, so only the order is at fault.
test.each([
  { change: { revision: 4 } },
  { change: { requestId: 'other' } },
  { change: { sceneId: 'scene-2' } },
  { change: { expired: null } },
  { change: { items: [] } },
  { change: { items: [runItem, runItem] } },
  { change: { items: [{ ...runItem, commandExecutionId: null }] } },
  { change: { items: [{ ...runItem, status: 'done' }] } },
  {
    change: {
      items: [
        { ...runItem, actionIndex: 1 },
        { ...runItem, requestId: 'command-2' },
      ],
    },
  },
])('a run with $change is not the one that was started', async ({ change }) => {
  const { appScenes } = await cloudAnswering({ ...run, ...change })
  await expect(appScenes.execute(execution)).rejects.toMatchObject(invalid)
})

test('a status may be asked without knowing the scene or the run', async () => {
  // Each call sets up its own cloud, because every question here needs its own answer.
  const status = async (data: unknown, asked: { sceneId: string | null; runRequestId: string | null }) =>
    (await cloudAnswering(data)).appScenes.status({ yardId: 'yard-1', requestId: 'read', ...asked })

  expect(await status(null, { sceneId: 'scene-1', runRequestId: 'r' })).toBeNull()
  expect(await status(run, { sceneId: null, runRequestId: null })).toEqual(run)
  // `read` is the id of the question itself, whereas the run was started by `r`. Mixing up the two
  // ids would let this pass.
  await expect(status(run, { sceneId: null, runRequestId: 'read' })).rejects.toMatchObject(invalid)
  await expect(status(run, { sceneId: 'scene-2', runRequestId: null })).rejects.toMatchObject(invalid)
})
