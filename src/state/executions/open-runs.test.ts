// Scenes and groups of strips on the real device hub, with everything that can happen on the way to the lights.

import { expect, onTestFinished, test, vi } from 'vitest'
import { createStore } from 'zustand'
import { ask } from '../../../dev/cloud/garden.fixture'
import { seeded } from '../../../dev/cloud/seed'
import { network } from '../../platform/network.node'
import { finished, hubGarden } from '../../simulator/hub-garden.fixture'
import { SimulatedLightStrip } from '../../simulator/light-strip/light-strip'
import { forgetLocalDeviceRemoval } from '../../storage/local-device-removals'
import { createGroupExecutionsStore } from './group-executions-store'
import { createSceneExecutionsStore } from './scene-executions-store'

const { yardId, stripIds } = seeded
const [patioStrip, fenceStrip] = stripIds
const neverAsked = () => Promise.reject(new Error('nobody should ask'))

type Kind = 'scene' | 'group'
const kinds: Kind[] = ['scene', 'group']

/** With a scene, or a group, that switches both strips on. */
async function openRuns(kind: Kind) {
  const garden = await hubGarden()
  const { hub, get, subscribe, account } = await garden.openApp()
  const devices = { getState: get, subscribe }
  const name = 'Evening'
  const group = { name, areaId: null, homeVisible: true, memberIds: [...stripIds] }
  const actions = stripIds.map((deviceId) => ({ deviceId, targetKind: 'device' as const, on: true }))

  const scenes = createSceneExecutionsStore({ account, devices })
  const groups = createGroupExecutionsStore({
    account,
    devices,
    unifiedGroups: createStore(() => ({ control: neverAsked, refreshRun: neverAsked })),
    controllers: createStore(() => ({
      find: () => null,
      isMutating: () => false,
      refreshDetail: neverAsked,
      setGroup: neverAsked,
    })),
  })
  // Without the start, news from the hub would never reach the stores, and the tests that wait for
  // a run to settle by itself would wait in vain.
  for (const store of [scenes, groups]) onTestFinished(store.start())

  const isScene = kind === 'scene'
  const id = await finished(
    isScene ? hub.saveCloudScene({ name, icon: '☾', actions }) : hub.saveLightGroup(group),
  )
  const store = isScene ? scenes : groups
  return {
    ...garden,
    hub,
    id,
    faultyService: isScene ? 'app-scenes-v1' : 'light-groups-v1',
    run: (): Promise<{ items: readonly { status: string }[] }> =>
      isScene
        ? scenes.getState().execute({ id, name, yardId })
        : groups.getState().strip({ id, name, yardId }, true),
    issues: () => store.getState().issues,
    isConfirmed: () => store.getState().isConfirmed,
    refresh: () => finished(store.getState().refresh()),
  }
}

/**
 * Moves the fake clock and lets promises go on in between, so timers set by an answer run as well.
 */
const pass = (ms: number) => vi.advanceTimersByTimeAsync(ms)

test.each(kinds)('a %s whose lights answer late is settled by itself', async (kind) => {
  const { switches, run, issues } = await openRuns(kind)
  switches.delayMs = 18_000
  await finished(run())
  expect(issues()).toMatchObject([{ status: 'pending' }, { status: 'pending' }])
  // Nobody calls `refresh` here. The late answer has to find its way into the issues on its own.
  await pass(10_000)
  await vi.waitFor(() => expect(issues()).toEqual([]))
})

test.each(kinds)('a %s whose lights fail only minutes later is told as failed by itself', async (kind) => {
  const { switches, run, issues } = await openRuns(kind)
  switches.delayMs = 120_000
  switches.outcome = 'failed'
  await finished(run())
  // The lights need 120 seconds. A minute after the press has ended they are still open, and the
  // further 100 seconds make 160, well past the moment when they fail.
  await pass(60_000)
  expect(issues()).toMatchObject([{ status: 'pending' }, { status: 'pending' }])
  await pass(100_000)
  await vi.waitFor(() => expect(issues()).toMatchObject([{ status: 'failed' }, { status: 'failed' }]))
})

test.each(kinds)('a %s whose answer gets lost is found again by its own request', async (kind) => {
  const { switches, backend, faultyService, run, issues } = await openRuns(kind)
  switches.faults.set(faultyService, 'answer-lost')
  const running = run()
  // The fault may end only once the backend has the run. Cleared earlier, it would let the answer
  // through; left on, it would swallow the readback too.
  await vi.waitFor(() => expect(backend.world.runs).toHaveLength(1))
  switches.faults.clear()
  expect((await finished(running)).items).toMatchObject([{ status: 'executed' }, { status: 'executed' }])
  expect(issues()).toEqual([])
})

test.each(
  kinds.flatMap((kind) => [
    { kind, fault: 'answer-lost' as const },
    { kind, fault: 'dropped' as const },
  ]),
)('a $kind in a network that is gone ($fault) stays open until it runs', async ({ kind, fault }) => {
  const { switches, run, issues, isConfirmed, refresh } = await openRuns(kind)
  // The star stands for all services, so the app can't read anything back either and has to leave
  // the run open.
  switches.faults.set('*', fault)
  // The second press fails like the first and takes its place under the same key, so there's still
  // one issue and not two.
  for (const _ of ['pressed', 'pressed again']) {
    await expect(finished(run())).rejects.toThrow()
    expect(issues()).toMatchObject([
      { kind, status: 'ambiguous', related: [{ message: /Could not connect/ }] },
    ])
  }
  await refresh()
  expect(issues()).toHaveLength(1)
  await pass(120_000)

  switches.faults.clear()
  // Once the cloud can be reached again, it's asked without anybody pressing. It has never heard
  // of the run, which turns `ambiguous` into `not_sent`, told as `failed`. A refresh afterwards
  // mustn't make that unclear again.
  await pass(45_000)
  const undone = [{ kind, status: 'failed', related: [{ status: 'not_sent' }] }]
  await vi.waitFor(() => expect(issues()).toMatchObject(undone))
  await refresh()
  expect(issues()).toMatchObject(undone)
  // This time the list is empty because everything was done, hence `isConfirmed` is true. After a
  // deletion it would be false.
  await finished(run())
  expect([issues(), isConfirmed()]).toEqual([[], true])
})

test.each(kinds)('a %s that never ran is forgotten once somebody deletes it', async (kind) => {
  const { client, hub, switches, run, issues, isConfirmed, id } = await openRuns(kind)
  switches.faults.set('*', 'dropped')
  await expect(finished(run())).rejects.toThrow()
  switches.faults.clear()
  expect(issues()).toHaveLength(1)
  const removal = ask({ expectedRevision: 1 })
  // Removed through the client and so behind the hub's back, as from another phone. The hub still
  // lists it until it refreshes, and only then can `watchDeletion` tell that it's gone.
  await (kind === 'scene'
    ? client.appScenes?.remove({ ...removal, sceneId: id })
    : client.lightGroups?.remove({ ...removal, groupId: id }))
  await finished(hub.refreshDevices())
  expect([issues(), isConfirmed()]).toEqual([[], false])
})

test.each(kinds)('a %s that is turned down leaves open what was open before', async (kind) => {
  const { switches, faultyService, run, issues } = await openRuns(kind)
  switches.offlineDeviceIds.add(fenceStrip)
  await finished(run())
  const missing = [{ key: `device:${fenceStrip}`, status: 'failed' }]
  expect(issues()).toMatchObject(missing)
  // A refused command switched nothing, so it mustn't replace the record of the run before, whose
  // strip still hasn't done its part.
  switches.faults.set(faultyService, 'refused')
  await expect(finished(run())).rejects.toThrow()
  expect(issues()).toMatchObject(missing)
})

test.each(kinds)('of a %s whose service was down for minutes it’s told that it never ran', async (kind) => {
  const { client, switches, faultyService, run, issues } = await openRuns(kind)
  // Goes in steps of five seconds, so 180 seconds are 36 of them, each with a call that does get
  // through. The app is therefore online all along, and just the one service is down.
  const passInSteps = async (seconds: number) => {
    for (let passed = 0; passed < seconds; passed += 5) {
      await pass(5_000)
      await finished(client.yards.list())
    }
  }
  switches.faults.set(faultyService, 'dropped')
  await expect(finished(run())).rejects.toThrow()
  await passInSteps(180)
  // That other services answer says nothing about this run. It stays unclear until its own service
  // can be asked.
  expect(issues()).toMatchObject([{ kind, status: 'ambiguous' }])

  switches.faults.clear()
  await passInSteps(45)
  expect(issues()).toMatchObject([{ kind, status: 'failed' }])
})

test.each(kinds)('a %s that was turned down leaves nothing to look after', async (kind) => {
  const { client, run, issues, id } = await openRuns(kind)
  const removal = ask({ expectedRevision: 1 })
  await (kind === 'scene'
    ? client.appScenes?.remove({ ...removal, sceneId: id })
    : client.lightGroups?.remove({ ...removal, groupId: id }))
  // The hub hasn't refreshed since the removal, so it sends the command all the same and the
  // backend turns it down. That is a clear answer, with nothing left to wait for.
  await expect(finished(run())).rejects.toMatchObject({ code: 'not_found' })
  expect(issues()).toEqual([])
})

test.each(kinds)('a light that missed a %s is fine once it was switched otherwise', async (kind) => {
  const { switches, hub, run, issues } = await openRuns(kind)
  switches.offlineDeviceIds.add(fenceStrip)
  await finished(run())
  switches.offlineDeviceIds.clear()
  // Not awaited yet, so that the next line sees the time between the press and its effect. The
  // wish alone settles nothing. Once the strip reports that it's off, it has done what was asked
  // last, and the run's `on` no longer counts.
  const press = hub.execute({ deviceId: fenceStrip }, 'light.power.set', { on: false })
  expect(issues()).toMatchObject([{ key: `device:${fenceStrip}`, status: 'failed' }])
  await finished(press)
  expect(issues()).toEqual([])
})

test.each(kinds)('a light that missed a %s is fine once it does the same, whoever asks', async (kind) => {
  const { switches, client, hub, run, issues } = await openRuns(kind)
  switches.offlineDeviceIds.add(fenceStrip)
  await finished(run())
  expect(issues()).toMatchObject([{ key: `device:${fenceStrip}`, status: 'failed' }])

  switches.offlineDeviceIds.clear()
  // Goes past the hub, which therefore has no wish of its own and learns of the change only from
  // the refresh.
  async function somebodySwitches(deviceId: string, on: boolean) {
    await client.light.setPower({ ...ask({ deviceId }), on })
    await pass(1_000)
    await finished(hub.refreshDevices())
  }
  // Neither of these two helps: the first is the other strip, and the second switches the right
  // one off while the run still wants it on. Only the third brings a newer report of the wanted
  // state.
  await somebodySwitches(patioStrip, true)
  await somebodySwitches(fenceStrip, false)
  expect(issues()).toHaveLength(1)
  await somebodySwitches(fenceStrip, true)
  expect(issues()).toEqual([])
})

test.each(kinds)('nobody minds what a light missed of a %s once it has left the garden', async (kind) => {
  const { accountId, backend, switches, hub, run, issues, isConfirmed } = await openRuns(kind)
  // The removal is remembered on the device under ids that both kinds of this test share, so it
  // has to be forgotten before the next one begins.
  onTestFinished(() => forgetLocalDeviceRemoval(accountId, yardId, fenceStrip))
  switches.offlineDeviceIds.add(fenceStrip)
  await finished(run())
  expect(issues()).toMatchObject([{ key: `device:${fenceStrip}`, status: 'failed' }])

  const fence = backend.world.devices.find(({ binding }) => binding?.deviceId === fenceStrip)
  // The strip leaves the garden in the backend alone. After the refresh it's no longer among the
  // devices though it was there before the run, so its item is dropped. Nothing was done, hence
  // `isConfirmed` is false.
  if (fence) fence.binding = null
  await finished(hub.refreshDevices())
  expect([issues(), isConfirmed()]).toEqual([[], false])
})

test.each(kinds)('what a %s left unclear while the cloud was out is told by the lights', async (kind) => {
  const garden = await openRuns(kind)
  const { hub, client, switches, run, issues } = garden
  const patio = bringPatioStripNearby(garden)
  // Two rounds that differ in what the fence strip did meanwhile. In the first it stayed dark, so
  // its first reading after the run says `failed`. In the second somebody has switched it on, so
  // the same refresh clears the issue.
  for (const isFirst of [true, false]) {
    // Switched off before each press, so that being on afterwards proves the command came over
    // Bluetooth.
    patio.state.isOn = false
    switches.faults.set('*', 'dropped')
    await finished(run())
    // The round is compared with itself only so that a failing test names it.
    expect([isFirst, patio.state.isOn]).toEqual([isFirst, true])
    expect(issues()).toMatchObject([{ key: `device:${fenceStrip}`, status: 'ambiguous' }])
    switches.faults.clear()
    if (!isFirst) await client.light.setPower({ ...ask({ deviceId: fenceStrip }), on: true })
    await finished(hub.refreshDevices())
    const dark = [{ key: `device:${fenceStrip}`, status: 'failed' }]
    expect(issues()).toMatchObject(isFirst ? dark : [])
  }
})

test.each(kinds)(
  'a light that a %s never reached for want of a network is missing until it obeys',
  async (kind) => {
    const garden = await openRuns(kind)
    const { hub, switches, run, issues } = garden
    bringPatioStripNearby(garden)
    const missing = [{ key: `device:${fenceStrip}`, status: 'failed' }]
    // Changes both sides at once: what the app believes about its network, and whether requests
    // get through. Here the app knows that it's offline, so the strip is told as `failed` at once
    // and not as `ambiguous`.
    const changeNetwork = (isThere: boolean) => {
      network.change(isThere)
      if (isThere) switches.faults.clear()
      else switches.faults.set('*', 'dropped')
    }
    // `network` is shared by the tests here, so it has to be back even when this one fails
    // halfway.
    onTestFinished(() => network.change(true))

    changeNetwork(false)
    await finished(run())
    expect(issues()).toMatchObject(missing)
    changeNetwork(true)
    await finished(hub.refreshDevices())
    // Being online again doesn't send the command after all. The strip stays on the list until
    // another run reaches it.
    expect(issues()).toMatchObject(missing)

    await finished(run())
    expect(issues()).toEqual([])
  },
)

test.each(kinds)('a light that has only been told of a %s hasn’t done it yet', async (kind) => {
  const garden = await openRuns(kind)
  const { hub, switches, run, issues } = garden
  bringPatioStripNearby(garden)
  // So the lights are switched one by one, this one over Bluetooth.
  switches.offlineDeviceIds.add(patioStrip)
  await finished(hub.refreshDevices())
  switches.delayMs = 30_000
  switches.outcome = 'failed'
  // `accepted` means only that the cloud took the command for the fence strip, whereas the patio
  // strip has already obeyed over Bluetooth.
  expect(await finished(run())).toMatchObject({ items: [{ status: 'executed' }, { status: 'accepted' }] })
  expect(issues()).toMatchObject([{ key: `device:${fenceStrip}`, pending: true }])
  // There's no run in the cloud to ask about, so the strip itself has to tell. While the wish is
  // open, `accepted` stands; once it has closed, the outcome is unclear, and a new reading that
  // shows the strip dark makes it `failed`.
  await pass(120_000)
  expect(issues()).toMatchObject([{ key: `device:${fenceStrip}`, status: 'failed' }])
})

/** Over Bluetooth, beside what the cloud knows of it. */
function bringPatioStripNearby({ backend, radio }: Awaited<ReturnType<typeof openRuns>>) {
  // The address comes from the backend's own record, so the strip on the radio and the one in the
  // cloud are the same.
  const { macAddress = '' } =
    backend.world.devices.find(({ binding }) => binding?.deviceId === patioStrip) ?? {}
  // Each pair of hex digits becomes a number, so `0a:ff` would give 10 and 255.
  const mac = macAddress.split(':').map((byte) => Number.parseInt(byte, 16))
  const patio = new SimulatedLightStrip({ id: macAddress, mac })
  radio.add(patio)
  return patio
}
