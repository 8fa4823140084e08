/*
 * Tests copies of effects, their list, a strip's scenes and the state of its last command, mostly
 * against a simulated cloud whose faults are switched on and off. Where a state in between
 * matters, a test holds the promise, looks at the store and only then waits for the end. The last
 * test does without the cloud and answers the strip's questions itself.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { seeded } from '../../../../dev/cloud/seed'
import { defaultStripRecipe } from '../../../domain'
import { createKeyValueStorage } from '../../../platform/key-value.node'
import { finished, hubGarden } from '../../../simulator/hub-garden.fixture'
import { createKeptEffects } from '../../../state/kept-effects'
import { createCloudStrip } from './cloud-strip'
import { createEffectList } from './effect-list'
import { createEffectRequests } from './effect-requests'
import { createStripSourceReader, defaultStripScene, type StripSourceSelection } from './strip-source-reader'

/**
 * The key for faults of the effects library; the test without a network uses '*' instead.
 */
const effects = 'light-effects-v1'
const [lightId] = seeded.stripIds

async function openLibrary() {
  const garden = await hubGarden()
  const { hub } = await garden.openApp()
  const { accountId } = garden
  // One object serves both copying and removing throughout a test, so what it remembers of an
  // unanswered copy is there at the next try.
  const requests = createEffectRequests(() => crypto.randomUUID())
  const { signal } = new AbortController()
  const compatibility = { profileRevision: 'profile', activeSegmentCount: 20 }
  const saveCopy = () =>
    finished(requests.saveCopy(hub.stripCloud, 'Copy', defaultStripRecipe(), compatibility, signal))
  const source = { library: hub.stripCloud, scopeKey: 'here', accountId, yardId: seeded.yardId, signal }
  return { ...garden, hub, source, library: hub.stripCloud, requests, signal, saveCopy }
}

test('a copy whose answer was lost is there once; a later copy is another effect, also after a deletion', async () => {
  const { backend, switches, library, requests, signal, saveCopy } = await openLibrary()
  // The effect is stored but its answer is lost, so the caller sees a failure. Trying again must
  // lead to the same effect, which is why the world holds just one afterwards.
  switches.faults.set(effects, 'answer-lost')
  await expect(saveCopy()).rejects.toThrow()
  switches.faults.clear()
  const first = await saveCopy()
  expect(backend.world.effects).toHaveLength(1)

  // The same name and recipe must make a new effect after this. If the first request were simply
  // repeated, its old id could come back.
  await finished(requests.remove(library, first, signal))
  const second = await saveCopy()
  expect(second.id).not.toBe(first.id)
  expect(backend.world.effects.map(({ id }) => id)).toEqual([second.id])

  // Its answer never came, and whoever saw it in the list deleted it.
  switches.faults.set(effects, 'answer-lost')
  await expect(saveCopy()).rejects.toThrow()
  switches.faults.clear()
  const [unheard] = await finished(library.listEffects(signal, { refresh: true }))
  // It goes through the same requests object, which has to let go of the unanswered copy here, or
  // the next saveCopy would count as another try of it.
  if (unheard) await finished(requests.remove(library, unheard, signal))
  const last = await saveCopy()
  expect(last.id).not.toBe(unheard?.id)
})

test('the list shows what it knows at once, keeps it when reading fails, and forgets it in another garden', async () => {
  const { switches, source, saveCopy } = await openLibrary()
  const list = createEffectList()
  const { id } = await saveCopy()
  await finished(list.open(source))
  expect(list.store.getState()).toMatchObject({ records: [{ id }], isLoaded: true, isLoading: false })

  switches.faults.set(effects, 'unavailable')
  list.distrust()
  // Held back, so the store can be seen in the middle of reading: the known record stays while
  // isLoading is true.
  const reading = finished(list.reload())
  expect(list.store.getState()).toMatchObject({ records: [{ id }], isLoading: true })
  await reading
  expect(list.store.getState()).toMatchObject({ records: [{ id }], hasFailed: true, isLoading: false })

  // The fault is still on, so hasFailed being false also shows that nothing is asked of the
  // library without a yard. The records and the failure of the garden before are gone.
  await finished(list.open({ ...source, scopeKey: 'nowhere', yardId: null }))
  expect(list.store.getState()).toMatchObject({ records: [], isLoaded: true, hasFailed: false })
})

test('the list is there after a start without a network, until the cloud tells a newer one', async () => {
  const { backend, switches, openApp, source, saveCopy } = await openLibrary()
  const storage = createKeyValueStorage()
  const { id } = await saveCopy()
  // This first list leaves what it read in the storage. The list made below shares nothing with it
  // but that storage, as after a restart.
  await finished(createEffectList(createKeptEffects(storage)).open(source))

  const { hub } = await openApp()
  const list = createEffectList(createKeptEffects(storage))
  // Set only after the app was opened, so it is the list's reading that fails. Kept records then
  // count as loaded and failed at once.
  switches.faults.set('*', 'dropped')
  await finished(list.open({ ...source, library: hub.stripCloud }))
  expect(list.store.getState()).toMatchObject({ records: [{ id }], isLoaded: true, hasFailed: true })

  switches.faults.clear()
  // An empty list is an answer as well, and unlike a failure it has to replace the kept record.
  backend.world.effects = []
  await finished(list.reload())
  expect(list.store.getState()).toMatchObject({ records: [], isLoaded: true, hasFailed: false })
})

test("a strip's own scenes are read one at a time, and none is chosen for somebody who has left", async () => {
  const { library } = await openLibrary()
  const reader = createStripSourceReader(() => library)
  const leaving = new AbortController()
  const chosen: StripSourceSelection[] = []
  await finished(reader.open(leaving.signal, true))
  // Not awaited, so this reading is still under way when readScenes is called, which must then
  // leave the scenes empty.
  const reading = reader.readScene(lightId, defaultStripScene, (source) => chosen.push(source))
  await reader.readScenes(lightId)
  expect(reader.store.getState().scenes).toEqual([])
  await finished(reading)
  expect(chosen).toMatchObject([{ kind: 'device-scene', source: { hash: expect.any(String) } }])

  // The signal is aborted after the reading has begun. Its answer must not reach the callback, so
  // chosen stays at one entry.
  const late = reader.readScene(lightId, defaultStripScene, (source) => chosen.push(source))
  leaving.abort()
  await finished(late)
  expect(chosen).toHaveLength(1)
})

test('what became of the last command blocks the next one until it is known', async () => {
  const { hub } = await openLibrary()
  // The answers to the command queries, taken from the front: first a failure, then 'executed'.
  // Once the list is empty the answer is 'none'.
  const statuses: Promise<'pending' | 'executed'>[] = [
    Promise.reject(new Error('network_error')),
    Promise.resolve('executed'),
  ]
  const strip = createCloudStrip(() => ({
    getLightCloudControlState: hub.getLightCloudControlState,
    queryPendingStripCommand: async () => statuses.shift() ?? 'none',
  }))
  const context = new AbortController()
  strip.open(lightId, true, context.signal)
  // Before any answer the status is 'pending' rather than 'none', since an earlier command may
  // still be under way.
  expect(strip.store.getState()).toMatchObject({ commandStatus: 'pending', loading: true, state: null })
  await finished(hub.getLightCloudControlState(lightId))
  await finished(Promise.resolve())
  expect(strip.store.getState()).toMatchObject({ commandStatus: 'ambiguous', loading: false, error: false })
  // Put before the 'executed' that is left. The direct query takes this one, and the strip then
  // asks again by itself within 3000 ms and gets the other.
  statuses.unshift(Promise.resolve('pending'))
  await strip.queryCommand(lightId, context.signal)
  expect(strip.store.getState().commandStatus).toBe('pending')
  await vi.advanceTimersByTimeAsync(3_000)
  expect(strip.store.getState().commandStatus).toBe('executed')

  // Opened with false, the strip starts over: neither the status nor the state of the last opening
  // is carried along.
  strip.open(lightId, false, context.signal)
  expect(strip.store.getState()).toMatchObject({ commandStatus: 'none', loading: false, state: null })
})

test('whoever tries one effect after another never waits long for the next', async () => {
  // There is no garden in this test, so it sets up fake timers itself and gives the real ones back
  // at its end.
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let status: 'pending' | 'executed' = 'executed'
  const strip = createCloudStrip(() => ({
    getLightCloudControlState: async () => null,
    queryPendingStripCommand: async () => status,
  }))
  const { signal } = new AbortController()
  strip.open(lightId, true, signal)
  // Each of the ten rounds has to be settled within 1000 ms. If the waits grew from one command to
  // the next, a later round would still be pending.
  for (let effect = 0; effect < 10; effect += 1) {
    status = 'pending'
    await strip.queryCommand(lightId, signal)
    status = 'executed'
    await vi.advanceTimersByTimeAsync(1_000)
    expect(strip.store.getState().commandStatus).toBe('executed')
  }
})
