/*
 * Runs the strip screens' cloud against a local garden with a signed-in member, and the scene
 * queries alone against a stubbed light client. `startCloud` wires up the first kind: it hands out
 * the switches that make the garden fail, a spy that counts list reads, and `enter`, which changes
 * yard or role while calls are running. `queriesAnswering` serves the second kind, where one fixed
 * answer is enough. Many cases hinge on timing, so a promise is often started first and awaited
 * only after the scope, signal or clock has changed.
 */
import { expect, test, vi } from 'vitest'
import { passTime, startGarden } from '../../../dev/cloud/garden.fixture'
import { seeded } from '../../../dev/cloud/seed'
import type { StripEffectSaveRequest } from '../../cloud'
import { WorkspaceScopeGeneration } from '../../device-control'
import { defaultStripRecipe } from '../../domain'
import { randomUuid } from '../../platform/random'
import { createMobileStripCloud } from './mobile-strip-cloud'
import { binding, localDeviceId } from './strip.fixture'
import { createStripSceneQueries, type StripQueryApi } from './strip-scene-queries'

/**
 * Nothing keeps the controller, so this signal never aborts.
 */
const { signal } = new AbortController()

/**
 * Null for both id and expected revision asks for a new effect. Each call draws its own request
 * id, so two saves aren't taken for one repeated.
 */
const effect = (name: string): StripEffectSaveRequest => ({
  id: null,
  expectedRevision: null,
  name,
  content: { schemaVersion: 1, kind: 'recipe', mode: 'simple', recipe: defaultStripRecipe() },
  profileRevision: null,
  activeSegmentCount: null,
  requestId: randomUuid(),
})

async function startCloud() {
  const { switches, signIn } = await startGarden()
  const { light, stripEffects } = await signIn('member')
  // The spy still calls the garden, so answers are real while reads are counted.
  const list = vi.fn(stripEffects.list)
  const scopes = new WorkspaceScopeGeneration()
  const enter = (yardId: string, role: 'user' | 'guest' = 'user') =>
    scopes.update({ accountId: seeded.member.id, yardId, role })
  enter(seeded.yardId)
  const cloud = createMobileStripCloud({
    client: () => ({ light, stripEffects: { ...stripEffects, list } }),
    capture: () => scopes.capture(),
    confirm: (scope) => scopes.confirm(scope),
    binding: async (deviceId) => (deviceId === localDeviceId ? binding : null),
    requestId: randomUuid,
  })
  return { cloud, switches, list, enter, light }
}

test('the list of effects is read once for half a minute, and follows the changes made here', async () => {
  const { cloud, list } = await startCloud()
  expect(cloud.getCachedEffects()).toBeNull()
  // Two lists asked for at the same moment must share one read.
  const both = await Promise.all([cloud.listEffects(signal), cloud.listEffects(signal)])
  expect(both).toEqual([[], []])
  const first = await cloud.saveEffect(effect('First'), signal)
  const second = await cloud.saveEffect(effect('Second'), signal)
  // Spreading a new effect and setting the id turns it into a change of the first one, whose
  // revision after a single save is 1. The changed effect then moves behind the second in the
  // list.
  const renamed = { ...effect('1st'), id: first.id, expectedRevision: 1 }
  const changed = await cloud.saveEffect(renamed, signal)
  expect(await cloud.listEffects(signal)).toEqual([second, changed])
  expect(await cloud.getEffect(first.id, signal)).toEqual(changed)
  await cloud.removeEffect(changed, randomUuid(), signal)
  expect(cloud.getCachedEffects()).toEqual([second])
  // The pair at the start made the only read. The saves, the rename and the removal were worked
  // into the cached list.
  expect(list).toHaveBeenCalledTimes(1)

  await cloud.listEffects(signal, { refresh: true })
  // The refresh was the second read. At exactly 30,000 ms its result no longer counts as fresh,
  // which makes the third.
  passTime(30_000)
  await cloud.listEffects(signal)
  expect(list).toHaveBeenCalledTimes(3)
})

test('a list read before a change gives way to it', async () => {
  const { cloud, list } = await startCloud()
  const readEarly = cloud.listEffects(signal)
  const answer = await list.mock.results[0]?.value
  // Saves an effect in the middle of the read, then returns the answer from before it. 'Meanwhile'
  // can therefore only come from the change itself, not from the list that was read.
  list.mockImplementationOnce(async () => {
    await cloud.saveEffect(effect('Meanwhile'), signal)
    return answer
  })
  await readEarly
  expect(await cloud.listEffects(signal, { refresh: true })).toMatchObject([{ name: 'Meanwhile' }])
})

test('an effect whose saving seemed to fail is in the list all the same', async () => {
  const { cloud, switches, list } = await startCloud()
  await cloud.listEffects(signal)
  switches.faults.set('light-effects-v1', 'answer-lost')
  await expect(cloud.saveEffect(effect('Pond'), signal)).rejects.toThrow()
  switches.faults.clear()
  expect(await cloud.listEffects(signal)).toMatchObject([{ name: 'Pond' }])
  await cloud.listEffects(signal)
  // One read at the start and one after the failed save, whose outcome wasn't known. The last list
  // comes from the cache again.
  expect(list).toHaveBeenCalledTimes(2)
})

test('a change counts also when the screen that made it has gone meanwhile', async () => {
  const { cloud } = await startCloud()
  await cloud.listEffects(signal)
  const editor = new AbortController()
  const saving = cloud.saveEffect(effect('Late'), editor.signal)
  // Aborted while the save is under way: the screen gets its rejection, yet the effect must turn
  // up in the list.
  editor.abort(new Error('gone'))
  await expect(saving).rejects.toThrow('gone')
  const [saved] = await cloud.listEffects(signal)
  if (!saved) throw new Error('The saved effect is missing')

  const screen = new AbortController()
  const removing = cloud.removeEffect(saved, randomUuid(), screen.signal)
  screen.abort(new Error('gone'))
  await expect(removing).rejects.toThrow('gone')
  expect(await cloud.listEffects(signal)).toEqual([])
})

test('effects stay in their garden, and guests only look', async () => {
  const { cloud, enter } = await startCloud()
  const saved = await cloud.saveEffect(effect('Ours'), signal)
  await cloud.listEffects(signal)
  const late = cloud.getEffect(saved.id, signal)
  // The yard changes while `late` is still being read, so its answer must not reach the new yard.
  enter('another-yard')
  await expect(late).rejects.toThrow('workspace_scope_changed')
  expect(cloud.getCachedEffects()).toBeNull()
  await expect(cloud.removeEffect(saved, randomUuid(), signal)).rejects.toThrow('workspace_mismatch')
  // The strip is bound to the first yard, so from here it counts as not bound at all.
  await expect(cloud.refreshRecipe(localDeviceId, signal)).rejects.toThrow('cloud_binding_missing')

  enter(seeded.yardId, 'guest')
  expect(await cloud.listEffects(signal)).toHaveLength(1)
  await expect(cloud.saveEffect(effect('Mine'), signal)).rejects.toThrow('forbidden')
  await expect(cloud.removeEffect(saved, randomUuid(), signal)).rejects.toThrow('forbidden')
  await expect(cloud.listEffects(AbortSignal.abort(new Error('gone')))).rejects.toThrow('gone')
})

test('a strip tells which scenes it has stored and what it plays', async () => {
  const { cloud, switches } = await startCloud()
  const scenes = await cloud.sceneMembers(localDeviceId, signal)
  expect(scenes).toEqual([
    { groupId: 0, sceneId: 1 },
    { groupId: 0, sceneId: 2 },
  ])
  const ref = { groupId: 0, sceneId: 2 }
  expect(await cloud.sceneSource(localDeviceId, ref, signal)).toMatchObject({
    ref,
    source: { hash: expect.any(String) },
  })
  // Group 5 isn't among the strip's readable groups, so this is refused before the scene is asked
  // for.
  const elsewhere = { groupId: 5, sceneId: 2 }
  await expect(cloud.sceneSource(localDeviceId, elsewhere, signal)).rejects.toThrow(
    'cloud_feature_unavailable',
  )
  expect(await cloud.refreshRecipe(localDeviceId, signal)).toMatchObject({ status: 'unavailable' })
  switches.outcome = 'failed'
  await expect(cloud.refreshRecipe(localDeviceId, signal)).rejects.toMatchObject({
    name: 'GardenError',
    code: 'cloud_control_unavailable',
  })
})

const accept = async () => ({ commandExecutionId: 'query', status: 'accepted' as const })

/**
 * Only membership can be asked and only one result comes back, always under the execution id that
 * `accept` gave. The fields of `result` override the defaults.
 */
function queriesAnswering(result: object) {
  const getStripQueryResult = vi.fn(async () => ({ commandExecutionId: 'query', kind: null, ...result }))
  const light = { querySceneMembership: accept, getStripQueryResult } as unknown as StripQueryApi
  return { queries: createStripSceneQueries(light, randomUuid), getStripQueryResult }
}

test('a strip that does not answer is asked for five seconds, or until nobody waits any more', async () => {
  vi.useFakeTimers()
  try {
    const { queries, getStripQueryResult } = queriesAnswering({ status: 'pending' })
    // The expectation is attached before the clock moves; otherwise the rejection would come while
    // nobody handles it.
    const unanswered = expect(queries.members('yard', 'strip', [0], signal)).rejects.toThrow(
      'command_ambiguous',
    )
    await vi.advanceTimersByTimeAsync(5_000)
    await unanswered
    // Twenty looks in 5,000 ms make one every 250 ms.
    expect(getStripQueryResult).toHaveBeenCalledTimes(20)

    const screen = new AbortController()
    const cancelled = expect(queries.members('yard', 'strip', [0], screen.signal)).rejects.toThrow(
      'command_cancelled',
    )
    // After 100 ms the query is between two looks. Aborting there must also clear the waiting
    // timer, hence the count of 0 below.
    await vi.advanceTimersByTimeAsync(100)
    screen.abort()
    await cancelled
    expect(vi.getTimerCount()).toBe(0)
  } finally {
    vi.useRealTimers()
  }
})

test.each([
  { result: { status: 'failed', errorCode: 'strip_busy' }, code: 'strip_busy' },
  { result: { status: 'unknown' }, code: 'cloud_control_unavailable' },
  {
    result: { status: 'succeeded', membership: { groupId: 3, sceneIds: [1] } },
    code: 'cloud_invalid_response',
  },
])('$result ends a query with $code', async ({ result, code }) => {
  const { queries } = queriesAnswering(result)
  // In the last row group 0 is asked for but the answer speaks of group 3, so it's refused.
  await expect(queries.members('yard', 'strip', [0], signal)).rejects.toMatchObject({ code })
  // The stub has no call for reading the recipe, so this fails whatever the result is.
  await expect(queries.refresh('yard', 'strip', signal)).rejects.toThrow('cloud_feature_unavailable')
})

test('scene 0 is no scene', async () => {
  // Of the ids 0 and 9, only 9 may come through.
  const { queries } = queriesAnswering({ status: 'succeeded', membership: { groupId: 4, sceneIds: [0, 9] } })
  expect(await queries.members('yard', 'strip', [4], signal)).toEqual([{ groupId: 4, sceneId: 9 }])
})
