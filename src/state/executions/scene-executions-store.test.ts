/*
 * Checks which scene runs stay open, which are refused and what settles them. A store is opened
 * over a runner with scripted cloud answers, a scene is executed, and records and issues are read
 * from the store's state; one test goes through the local backend instead, and another hands
 * records straight to `sceneExecutionIssues`. Answers held back with `later` let a test step in
 * while something is under way. A run is dropped once all its devices have executed it, so a test
 * that wants to see a record afterwards leaves some device short of that.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { createStore } from 'zustand'
import { ask, passTime, startGarden } from '../../../dev/cloud/garden.fixture'
import { seeded } from '../../../dev/cloud/seed'
import type { CloudSceneRun } from '../../cloud'
import { createRequestId } from '../../cloud'
import type { CloudRunItemStatus } from '../../domain'
import { initI18nForTests } from '../../i18n'
import { later, signedIn } from '../active-workspace.fixture'
import { createSceneExecutionsStore, type SceneRunner } from './scene-executions-store'
import { type SceneRunRecord, sceneExecutionIssues } from './scene-issues'
import { silentStrips } from './silent-strips.fixture'

beforeAll(() => initI18nForTests('en'))

const { yardId, stripIds } = seeded
const evening = { id: 'evening', name: 'Evening', yardId }

/**
 * Device ids come from the position: the second status is that of `strip-1` in whatever run, so
 * two runs built here share their devices. `changes` goes in last and replaces whole fields.
 */
const runOf = (statuses: CloudRunItemStatus[], changes: Partial<CloudSceneRun> = {}): CloudSceneRun => ({
  requestId: 'run-1',
  yardId,
  sceneId: evening.id,
  revision: 1,
  dispatchComplete: true,
  expired: false,
  items: statuses.map((status, index) => ({
    deviceId: `strip-${index}`,
    name: `Strip ${index}`,
    requestId: `command-${index}`,
    commandExecutionId: null,
    status,
    errorCode: null,
    actionIndex: index,
    on: true,
  })),
  ...changes,
})

/** In the cloud, a run goes by the id that it was asked for with. */
const inCloud =
  (...statuses: CloudRunItemStatus[]) =>
  async (_: string, requestId: string) =>
    runOf(statuses, { requestId })

/**
 * Puts the given functions over defaults under which a run succeeds at once, and starts the store.
 * The state is spread in only once, for `execute` and `refresh`; records and issues go stale there
 * and have to be read from `scenes.getState()`.
 */
function openScenes(runner: Partial<SceneRunner>, account = signedIn()) {
  const devices = createStore<SceneRunner>(() => ({
    ...silentStrips,
    executeCloudScene: inCloud('executed'),
    getCloudSceneStatus: async () => null,
    ...runner,
  }))
  const scenes = createSceneExecutionsStore({ account, devices })
  const stop = scenes.start()
  return { scenes, account, stop, ...scenes.getState() }
}

test('a scene of the local backend is followed until its last light has answered', async () => {
  const { switches, signIn } = await startGarden()
  const { appScenes } = await signIn()
  const id = createRequestId()
  const actions = stripIds.map((deviceId) => ({ deviceId, targetKind: 'device', on: true }) as const)
  const draft = { id, name: 'Night', icon: '☾', actions } as const
  const scene = await appScenes.save(
    ask({ expectedRevision: null, scene: { ...draft, actions: [...actions] } }),
  )
  const { scenes, execute, refresh } = openScenes({
    executeCloudScene: (sceneId, requestId) =>
      appScenes.execute({ ...ask({ sceneId, expectedRevision: 1 }), requestId }),
    getCloudSceneStatus: (sceneId, runRequestId) => appScenes.status(ask({ sceneId, runRequestId })),
  })

  // Set before the run, so that it comes back with both lights still on their way.
  switches.delayMs = 5_000
  await execute(scene)
  expect(scenes.getState().issues).toMatchObject([{ pending: true }, { pending: true }])
  await refresh()
  // Still two open lights, yet nothing counts as unchanged: the cloud did answer, and that is what
  // `refreshUnchanged` goes by.
  expect(scenes.getState()).toMatchObject({ issues: [{}, {}], refreshUnchanged: 0 })
  passTime(5_000)
  await refresh()
  expect(scenes.getState()).toMatchObject({ issues: [], records: [], refreshing: false })
})

test('a scene runs once at a time, and a look at the run before tells nothing of the new one', async () => {
  const status = later<void>()
  const second = later<CloudSceneRun>()
  // The first call gets an answer at once, the second one waits for `second.arrive`, and a third
  // would fail with an error of its own.
  const runs = [inCloud('accepted'), second.answer]
  const { scenes, execute, refresh } = openScenes({
    executeCloudScene: (...run) => runs.shift()?.(...run) ?? Promise.reject(new Error('too many runs')),
    getCloudSceneStatus: (...run) => status.answer().then(() => inCloud('executed')(...run)),
  })
  await execute(evening)
  // Not awaited: the question about run 1 has to hang until run 2 has begun.
  const refreshing = refresh()
  const running = execute(evening)
  await expect(execute(evening)).rejects.toThrow('cloud_previous_command_unresolved')
  expect(scenes.getState().runningIds).toEqual(new Set(['evening']))

  // This says `executed`, which would close run 1. It is thrown away because another run is under
  // way under the same key, and the record of version 1 stays until run 2 has its answer.
  status.arrive()
  await refreshing
  expect(scenes.getState().records).toMatchObject([{ version: 1, run: { items: [{ status: 'accepted' }] } }])
  second.arrive(runOf(['failed'], { requestId: 'run-2' }))
  await running
  expect(scenes.getState().records).toMatchObject([{ version: 2, run: { requestId: 'run-2' } }])
})

// The mismatch makes `ask` fail, which the tracker takes as nothing learned: the run stays as it
// was and is counted once in `refreshUnchanged`.
test.each<{ change: Partial<CloudSceneRun> }>([
  { change: { sceneId: 'morning' } },
  { change: { yardId: 'yard-2' } },
])('a status that is not about the run changes nothing: $change', async ({ change }) => {
  const { scenes, execute, refresh } = openScenes({
    executeCloudScene: inCloud('pending'),
    // With the right yard and scene, `executed` would have closed the run.
    getCloudSceneStatus: async () => runOf(['executed'], change),
  })
  await execute(evening)
  await refresh()
  expect(scenes.getState()).toMatchObject({
    records: [{ version: 1 }],
    refreshUnchanged: 1,
    refreshing: false,
  })
})

test('what belongs to another yard, role or scene is refused or dropped', async () => {
  const guest = openScenes({}, signedIn({ role: 'guest' }))
  await expect(guest.execute(evening)).rejects.toThrow('forbidden')

  const answer = later<CloudSceneRun>()
  const { scenes, account, execute, stop } = openScenes({ executeCloudScene: answer.answer })
  await expect(execute({ ...evening, yardId: 'yard-2' })).rejects.toThrow('forbidden')
  const running = execute(evening)
  // Switching the yard in the middle of a run gives the tracker an empty scope, so `runningIds` is
  // empty although the answer is still to come.
  account.setState({ activeYard: { id: 'yard-2', role: 'owner' } })
  expect(scenes.getState()).toMatchObject({ scopeKey: '["ana","yard-2","owner"]', runningIds: new Set() })
  // A failed run would normally stay open. This one lands in the scope that was left, so its
  // caller gets the outcome but the store shows no record.
  answer.arrive(runOf(['failed']))
  await running
  expect(scenes.getState().records).toEqual([])
  stop()
  // `yard-2` is the active yard by now and its role is owner, so it is the stop alone that refuses
  // this.
  await expect(execute({ ...evening, yardId: 'yard-2' })).rejects.toThrow('forbidden')

  const mixedUp = openScenes({ executeCloudScene: async () => runOf(['executed'], { sceneId: 'morning' }) })
  await expect(mixedUp.execute(evening)).rejects.toThrow('scene_result_scope_mismatch')
})

// Evening leaves `strip-1` as `not_sent`. Night has it executed, which marks it as done in
// evening's run too, and with nothing left to do both runs are dropped.
test('what a light missed no longer matters once it has obeyed a later scene', async () => {
  const { scenes, execute } = openScenes({
    executeCloudScene: async (sceneId, requestId) =>
      runOf(['executed', sceneId === evening.id ? 'not_sent' : 'executed'], { sceneId, requestId }),
  })
  await execute(evening)
  expect(scenes.getState().issues).toMatchObject([{ key: 'device:strip-1' }])
  await execute({ ...evening, id: 'night' })
  expect(scenes.getState().issues).toEqual([])
})

// Expiry turns `accepted` into `ambiguous`, which is no longer pending, while `failed` stays as it
// is. The executed light raises no issue.
test('nobody waits for lights of a run that the cloud has given up', async () => {
  const { scenes, execute } = openScenes({
    executeCloudScene: async (_, requestId) =>
      runOf(['executed', 'accepted', 'failed'], { requestId, expired: true }),
  })
  await execute(evening)
  expect(scenes.getState().issues).toMatchObject([
    { key: 'device:strip-1', status: 'ambiguous', pending: false },
    { key: 'device:strip-2', status: 'failed' },
  ])
})

// `strip-1` is `accepted` in one scene and `not_sent` in the other: the trouble wins, and the
// issue is failed rather than pending. `strip-0` stays pending although night has executed it,
// since clearing earlier runs is up to the tracker and not to this function. A record without a
// run has no devices to name, so its issue goes by the scene.
test('a light with trouble in two scenes stands there once, and what is only late comes last', () => {
  const record = (sceneId: string, run: CloudSceneRun | null): SceneRunRecord => ({
    sceneId,
    name: sceneId,
    version: 1,
    run,
    message: run ? null : 'Offline',
    isUnknown: false,
  })
  const issues = sceneExecutionIssues([
    record('evening', runOf(['accepted', 'accepted', 'executed'])),
    record('night', runOf(['executed', 'not_sent'])),
    record('morning', null),
  ])
  expect(issues).toMatchObject([
    {
      key: 'device:strip-1',
      status: 'failed',
      pending: false,
      related: [{ status: 'accepted' }, { status: 'not_sent', name: 'night' }],
    },
    { key: 'scene:morning', status: 'ambiguous', related: [{ status: 'unavailable', message: 'Offline' }] },
    { key: 'device:strip-0', status: 'pending', pending: true },
  ])
})

// Nobody calls `refresh` here: a pending run makes the tracker ask again on a timer. The fake
// timers must be in place before the store is opened.
test('a scene whose lights answer late is settled by itself', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { scenes, execute } = openScenes({
    executeCloudScene: inCloud('accepted'),
    getCloudSceneStatus: inCloud('executed'),
  })
  await execute(evening)
  expect(scenes.getState().issues).toMatchObject([{ pending: true }])
  await vi.advanceTimersByTimeAsync(5_000)
  expect(scenes.getState().issues).toEqual([])
})
