/*
 * Runs the controllers store against the development cloud and compares what screens are shown
 * with what that cloud's world holds afterwards. Each test opens its garden through the fixture,
 * starts the store, presses something through `get()` and then looks at the store, the hub, the
 * phone's records or the lamps. `switches` makes the cloud fail, delay or lose things, and direct
 * calls to `cloud` play the part of somebody else with another phone. Mocked fetches, the network
 * state and removals kept on the phone outlast a single store, so the tests that touch them put
 * them back when they finish.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import type { Backend } from '../../../dev/cloud/http'
import { seeded } from '../../../dev/cloud/seed'
import { createRequestId } from '../../cloud'
import { network } from '../../platform/network.node'
import { forgetLocalDeviceRemoval } from '../../storage/local-device-removals'
import { refreshSwitchableGroups } from './controller-groups'
import { controllerId, groupId, lampGroup, lampIds, openControllers, yardId } from './controllers.fixture'
import { leftOutLamps } from './press'

const [lampId] = lampIds
const command = 'controller-command-v1'

/**
 * Copies the right lamp, so the new one hangs on the same controller. The tests call it before
 * they start the store, and use the device id it returns both as a group member and to look up the
 * lamp's state.
 */
function addThirdLamp({ world }: Pick<Backend, 'world'>): string {
  const right = world.devices.find(({ binding }) => binding?.deviceId === lampIds[1])
  if (!right?.binding) throw new Error('The garden has no right lamp')
  const binding = { ...right.binding, deviceId: createRequestId(), bindingId: createRequestId() }
  // The deep copy gives the third lamp a state object of its own. With a shallow one, switching
  // either lamp would show on both, and the checks on single lamps would mean nothing.
  world.devices.push({ ...structuredClone(right), thingId: 'third', serialNumber: 'third', binding })
  return binding.deviceId
}

test('a controller comes with the device list, then with its details, and is kept on the phone', async () => {
  const { account, get, hub, localDevices, start } = await openControllers()
  await start()
  expect(get().devices).toMatchObject([
    { id: controllerId, online: 'online', endpoints: [{}, {}], groups: [] },
  ])
  expect(get().power(controllerId)).toBe('mixed')
  expect(get().canSetMaster(controllerId)).toBe(true)
  const [stored] = await localDevices.list(account.getState().accountId ?? '', yardId)
  expect(stored?.capabilities).toMatchObject({ routes: ['cloud'], control: { master: true } })

  // The session shows a new list before it stores it, so the controller is gone right after this
  // line, without a wait.
  hub.setState({ cloudDevices: [] })
  expect(get().devices).toEqual([])
  // Nothing can be kept as unread for a controller that isn't in the list, so the failure is
  // expected as the session's own error, and the count of running reads must be back at zero.
  await expect(get().refreshDetail(createRequestId())).rejects.toThrow('controller_not_found')
  expect(get()).toMatchObject({ error: 'controller_not_found', loading: false })
})

test('details that couldn’t be read come by themselves', async () => {
  const { hub, store, switches } = await openControllers()
  // Set before the store starts, so that no detail has been read when the first attempt fails.
  switches.faults.set('controller-query-v1', 'broken')
  // Only the clock and the timeouts are faked. Everything else that the requests depend on runs
  // for real.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  onTestFinished(store.start())
  await hub.getState().refreshHomeDeviceList()
  await expect(store.getState().refreshDetail(controllerId)).rejects.toThrow()
  // Ten seconds with the fault still there: further attempts may run, but the error stays and
  // nothing is left loading.
  await vi.advanceTimersByTimeAsync(10_000)
  expect(store.getState()).toMatchObject({ error: expect.any(String), loading: false })

  switches.faults.clear()
  // Nobody asks for the details here. Only the passing of time may bring them, and with them the
  // error goes.
  await vi.advanceTimersByTimeAsync(10_000)
  await vi.waitFor(() => expect(store.getState().find(controllerId)?.endpoints).not.toEqual([]))
  expect(store.getState().error).toBeNull()
})

test('a controller that the phone knows is there before the cloud tells of it, and switches nothing', async () => {
  const { account, get, hub, localDevices, start } = await openControllers()
  await start()
  const devices = await localDevices.list(account.getState().accountId ?? '', yardId)
  // With both lists empty the controller is gone. Putting back only the phone's records then shows
  // what these give by themselves.
  hub.setState({ cloudDevices: [], devices: [] })

  hub.setState({ devices })
  expect(get().devices).toMatchObject([{ id: controllerId, name: 'Pool lights', online: 'unknown' }])
  expect(get().power(controllerId)).toBe('unknown')
  // Without a control record a controller must be 'online' to be switched, so 'unknown' is enough
  // to refuse.
  expect(get().canSetMaster(controllerId)).toBe(false)

  // The cloud's entry takes the place of the phone's record with the same id, so there is still
  // one controller and not two.
  await hub.getState().refreshHomeDeviceList()
  expect(get().devices).toMatchObject([{ id: controllerId, online: 'online' }])
  expect(get().canSetMaster(controllerId)).toBe(true)
})

test('outputs switch in the order of the presses, and show at once what was asked', async () => {
  const { get, start, stateOf } = await openControllers('member')
  await start()
  // Neither press is awaited before the outputs are looked at, so what is seen are the wishes: all
  // three on, then output 1 off again by the second press.
  const all = get().setMaster(controllerId, true)
  const first = get().setOutput(controllerId, '1', false)
  expect(get().find(controllerId)?.outputs).toMatchObject([
    { on: true },
    { on: true },
    { id: '1', on: false },
  ])
  // A running command doesn't lock the master: it's mutating and may still be pressed.
  expect([get().isMutating(controllerId), get().canSetMaster(controllerId)]).toEqual([true, true])
  expect(await Promise.all([all, first])).toMatchObject([{ status: 'confirmed' }, { status: 'confirmed' }])
  // Output 1 tells the order. Had the master's command come last, it would be on.
  expect(stateOf()).toEqual({ '1': false, '2': true, '3': true })
  expect(get().isMutating(controllerId)).toBe(false)
})

// To the phone both faults look alike, as no answer comes. Output 2 is off at the start and tells
// them apart: it goes on when only the answer was lost, and stays off when the command was
// dropped. The status has to match that.
test.each(['answer-lost', 'dropped'] as const)(
  'a command is looked into when its answer is %s',
  async (fault) => {
    const { befallNextCommand, get, start, stateOf } = await openControllers()
    await start()
    befallNextCommand(fault)
    const { status } = await get().setMaster(controllerId, true)
    expect(status).toBe(fault === 'dropped' ? 'failed' : 'confirmed')
    expect(get().power(controllerId)).toBe(fault === 'dropped' ? 'mixed' : 'on')
    expect(stateOf()).toMatchObject({ '2': fault !== 'dropped' })
  },
)

test.each(['failed', 'cancelled', 'ambiguous'] as const)(
  'outputs are free again after a command that %s',
  async (outcome) => {
    const { get, start, switches, untilIdle } = await openControllers()
    await start()
    switches.outcome = outcome
    const { status } = await get().setOutput(controllerId, '2', true)
    expect(status).toBe('failed')
    // The wish has to be gone first, so that the output's own value is seen and not what was asked
    // for.
    await untilIdle()
    expect(
      get()
        .find(controllerId)
        ?.outputs.find(({ id }) => id === '2')?.on,
    ).toBe(false)
    switches.outcome = 'succeeded'
    // The output is off already, so this changes nothing in the garden. It shows that the failed
    // command before it doesn't stand in the way of the next.
    expect(await get().setOutput(controllerId, '2', false)).toMatchObject({ status: 'confirmed' })
  },
)

test('a controller that turns out to be away is so in the list of devices, and comes back with its lamps', async () => {
  const { get, hub, start, switches } = await openControllers()
  await start()
  switches.offlineDeviceIds.add(controllerId)
  await expect(get().setMaster(controllerId, false)).resolves.toMatchObject({ status: 'failed' })
  // The hub's list isn't refreshed here; the failed command alone has to mark the controller as
  // offline there, and that may come after its own answer.
  await vi.waitFor(() => {
    const listed = hub.getState().cloudDevices.find(({ deviceId }) => deviceId === controllerId)
    expect(listed?.connectionStatus).toBe('offline')
  })
  const lamps = () => get().devices.flatMap(({ endpoints }) => endpoints.map(({ cloud }) => cloud?.online))
  // Only the controller was taken offline. Its lamps are reached through it and so count as
  // offline with it.
  expect(lamps()).toEqual(['offline', 'offline'])

  switches.offlineDeviceIds.clear()
  // The new list tells that the controller is back. The lamps' state follows a little later, which
  // is why it's waited for.
  await hub.getState().refreshHomeDeviceList()
  await vi.waitFor(() => expect(lamps()).toEqual(['online', 'online']))
})

test('a command that stays unclear holds nothing up, and is listed until somebody closes it', async () => {
  const { get, start, stateOf, switches } = await openControllers()
  await start()
  switches.outcome = 'ambiguous'
  expect(await get().setChild(controllerId, lampId, true)).toMatchObject({ status: 'failed' })
  switches.outcome = 'succeeded'
  // The same lamp is switched again while the unclear command is still listed, and that must not
  // hold it up.
  expect(await get().setChild(controllerId, lampId, true)).toMatchObject({ status: 'confirmed' })
  expect(stateOf(lampId)).toMatchObject({ on: true })

  const [{ operationId = '' } = {}] = get().find(controllerId)?.operations ?? []
  await get().closeObservation(controllerId, operationId)
  // An operation can be closed once. The second attempt for the same id is refused.
  const again = get().closeObservation(controllerId, operationId)
  await expect(again).rejects.toThrow('controller_observation_close_unavailable')
})

test('a group is made and switched, also after somebody else has renamed it', async () => {
  const { cloud, get, start, stateOf } = await openControllers()
  await start()
  await get().saveGroup(controllerId, lampGroup, createRequestId())
  expect(get().find(controllerId)?.groups).toMatchObject([{ id: groupId, cloud: { revision: 1 } }])
  expect(await get().setGroup(controllerId, groupId, true)).toMatchObject({ status: 'confirmed' })
  expect(stateOf(lampId)).toMatchObject({ on: true })
  expect(get().find(controllerId)?.endpoints).toMatchObject([{ on: true }, { on: true }])

  // The cloud's form of a group has `kind` where the phone's has `type`, so `type` is taken out
  // before the group is sent directly.
  const { type: _, ...group } = lampGroup
  const identity = { yardId, controllerId, requestId: createRequestId() }
  await cloud.controllerGroups.save({
    ...identity,
    expectedRevision: 1,
    group: { ...group, kind: 'rgbtw-light', name: 'Pair' },
  })
  // The phone still holds revision 1 while the cloud is at 2. The lamps are the same, so the press
  // goes through all the same, and the new name arrives with it.
  expect(await get().setGroup(controllerId, groupId, false)).toMatchObject({ status: 'confirmed' })
  expect(get().find(controllerId)?.groups).toMatchObject([{ name: 'Pair' }])
})

test('a lamp that was dead obeys with its group again as soon as it is back', async () => {
  const { get, start, stateOf, switches } = await openControllers()
  await start()
  await get().saveGroup(controllerId, lampGroup, createRequestId())
  switches.offlineDeviceIds.add(lampId)
  await get().setGroup(controllerId, groupId, true)
  // The dead lamp is left out and the other one obeys.
  expect(lampIds.map(stateOf)).toMatchObject([{ on: false }, { on: true }])

  switches.offlineDeviceIds.clear()
  // Nothing is read anew by the test in between. A lamp last seen dead must therefore not be
  // skipped for good on the strength of old knowledge.
  expect(await get().setGroup(controllerId, groupId, true)).toMatchObject({ status: 'confirmed' })
  expect(lampIds.map(stateOf)).toMatchObject([{ on: true }, { on: true }])
})

/** Two of its three lamps. */
async function openWithDeadLamps(knownCount: number) {
  const garden = await openControllers()
  const { backend, get, start, switches } = garden
  const thirdId = addThirdLamp(backend)
  await start()
  const group = { ...lampGroup, memberIds: [...lampIds, thirdId] }
  await get().saveGroup(controllerId, group, createRequestId())
  // Those that go offline before the details are read are known to be dead. With a count of 1
  // that's the first lamp; with 0 there are none.
  for (const id of lampIds.slice(0, knownCount)) switches.offlineDeviceIds.add(id)
  await get().refreshDetail(controllerId)
  // Whatever goes offline after that reading is still believed to be alive, so a press has to find
  // it out. The third lamp stays able in either case.
  for (const id of lampIds) switches.offlineDeviceIds.add(id)
  return { ...garden, group, thirdId }
}

test.each([0, 1])(
  'a group has obeyed once the lamps have that can (dead ones known before: %i)',
  async (known) => {
    const { get, group, stateOf, thirdId } = await openWithDeadLamps(known)
    expect(await get().setGroup(controllerId, groupId, true)).toMatchObject({ status: 'confirmed' })
    expect(stateOf(thirdId)).toMatchObject({ on: true })
    // The press is confirmed although two lamps didn't obey, so they have to be told of
    // separately.
    expect(leftOutLamps(get().find(controllerId), group)).not.toBeNull()
  },
)

test('whoever pressed a group just before their phone fell asleep switches no lamp when it wakes up', async () => {
  const { get, stateOf, thirdId } = await openWithDeadLamps(0)
  // Only the clock is faked, so that it can jump while requests and timeouts go on as usual.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { fetch } = globalThis
  const asking = vi.spyOn(globalThis, 'fetch')
  onTestFinished(() => asking.mockRestore())
  // The first request is answered normally, but an hour (3,600,000 ms) has passed on the clock by
  // the time its answer is handed over. Whatever the press would still send after that is too
  // late, so the third lamp has to stay off.
  asking.mockImplementationOnce(async (...request) => {
    const answer = await fetch(...request)
    vi.setSystemTime(Date.now() + 3_600_000)
    return answer
  })
  await get().setGroup(controllerId, groupId, true)
  expect(stateOf(thirdId)).toMatchObject({ on: false })
})

test('a light is tried out on the lamps that can, also where one more is found dead', async () => {
  const { get, stateOf, thirdId } = await openWithDeadLamps(1)
  const warm = { mode: 'cct', brightness: 50, kelvin: 3_000, speed: 60 } as const
  const tried = get().previewLighting(controllerId, { kind: 'group', groupId }, warm)
  expect(await tried).toMatchObject({ accepted: true })
  // The second lamp was believed alive and is found dead only now. The third still gets the light:
  // brightness 50 arrives as level 127.
  expect(stateOf(thirdId)).toMatchObject({ level: 127 })
})

test('of many lamps that are told one by one, one whose request gets lost obeys too', async () => {
  const { backend, get, start, stateOf, switches } = await openControllers()
  const thirdId = addThirdLamp(backend)
  await start()
  await get().saveGroup(controllerId, { ...lampGroup, memberIds: [...lampIds, thirdId] }, createRequestId())
  // The first lamp is the dead one; the second and the third are expected to obey.
  const [deadId = '', ...ableIds] = [...lampIds, thirdId]
  switches.offlineDeviceIds.add(deadId)
  // The store has to know of the dead lamp before the press, so that it addresses the able ones
  // singly.
  await get().refreshDetail(controllerId)
  // Set up after the group is saved and the details are read, so that the lost request belongs to
  // the press.
  const sending = vi.spyOn(globalThis, 'fetch')
  onTestFinished(() => sending.mockRestore())

  // Just the next request fails, in the way fetch does without a connection; later ones go
  // through. Both lamps can only be on if the lost one is sent again.
  sending.mockRejectedValueOnce(new TypeError('fetch failed'))
  expect(await get().setGroup(controllerId, groupId, true)).toMatchObject({ status: 'confirmed' })
  expect(ableIds.map(stateOf)).toMatchObject([{ on: true }, { on: true }])

  // The same once more for lighting, which is sent by a path of its own.
  sending.mockRejectedValueOnce(new TypeError('fetch failed'))
  const warm = { mode: 'cct', brightness: 50, kelvin: 3_000, speed: 60 } as const
  await get().previewLighting(controllerId, { kind: 'group', groupId }, warm)
  expect(ableIds.map(stateOf)).toMatchObject([{ level: 127 }, { level: 127 }])
})

test('a group that somebody else has renamed takes its lighting', async () => {
  const { cloud, get, start, stateOf } = await openControllers()
  await start()
  await get().saveGroup(controllerId, lampGroup, createRequestId())
  const { type: _, ...group } = lampGroup
  const rename = (name: string, expectedRevision: number) =>
    cloud.controllerGroups.save({
      ...{ yardId, controllerId, requestId: createRequestId(), expectedRevision },
      group: { ...group, kind: 'rgbtw-light', name },
    })
  const target = { kind: 'group', groupId } as const
  const warm = { mode: 'cct', brightness: 50, kelvin: 3_000, speed: 60 } as const
  // Moves the group from revision 1 to 2 behind the phone's back, so the lighting is tried out
  // with an old revision.
  await rename('Pair', 1)
  expect(await get().previewLighting(controllerId, target, warm)).toMatchObject({ accepted: true })
  expect(stateOf(lampId)).toMatchObject({ level: 127 })
  // A second rename, to revision 3, makes the phone's knowledge old again before the saving is
  // tested as well.
  await rename('Couple', 2)
  // The 0 is the revision of the saved lighting, which is counted apart from the group's. Nothing
  // was saved before, so the first saving gives 1, whatever the group has reached.
  expect(await get().saveLighting(controllerId, target, warm, 0)).toMatchObject({ revision: 1 })
})

test('a group with other lamps by now isn’t switched before somebody has seen them', async () => {
  const { backend, cloud, get, start, stateOf } = await openControllers()
  const thirdId = addThirdLamp(backend)
  await start()
  await get().saveGroup(controllerId, lampGroup, createRequestId())

  const { type: _, ...group } = lampGroup
  // The same group id, but with the third lamp in place of the second. Unlike a new name, this
  // changes what a press would do.
  await cloud.controllerGroups.save({
    ...{ yardId, controllerId, requestId: createRequestId(), expectedRevision: 1 },
    group: { ...group, kind: 'rgbtw-light', memberIds: [lampId, thirdId].sort() },
  })
  const { status, errorCode } = await get().setGroup(controllerId, groupId, true)
  expect([status, errorCode]).toEqual(['failed', 'changed_before_press'])
  // The first lamp belongs to the group before and after, and even so it must not be switched by
  // the refused press.
  expect(stateOf(lampId)).toMatchObject({ on: false })
  // The refusal has brought in the new members, so the same press now goes through.
  expect(await get().setGroup(controllerId, groupId, true)).toMatchObject({ status: 'confirmed' })

  // The members are changed back, so that trying out a light meets the same situation. That one
  // refuses by throwing, where a switch gives a failed status.
  await cloud.controllerGroups.save({
    ...{ yardId, controllerId, requestId: createRequestId(), expectedRevision: 2 },
    group: { ...group, kind: 'rgbtw-light', memberIds: [...lampIds].sort() },
  })
  const warm = { mode: 'cct', brightness: 50, kelvin: 3_000, speed: 60 } as const
  const tryOut = () => get().previewLighting(controllerId, { kind: 'group', groupId }, warm)
  await expect(tryOut()).rejects.toMatchObject({ serverCode: 'changed_before_press' })
  // The groups may be read only after the refusal has been given, so it's tried until the new
  // members are there.
  await vi.waitFor(() => expect(tryOut()).resolves.toMatchObject({ accepted: true }))
})

test('a group that somebody else has dissolved goes from this phone too once it is pressed', async () => {
  const { cloud, get, start } = await openControllers()
  await start()
  await get().saveGroup(controllerId, lampGroup, createRequestId())
  const identity = { yardId, controllerId, requestId: createRequestId() }
  await cloud.controllerGroups.remove({ ...identity, groupId, expectedRevision: 1 })
  const { status, errorCode } = await get().setGroup(controllerId, groupId, true)
  expect([status, errorCode]).toEqual(['failed', 'gone_meanwhile'])
  // The group has gone by the time the press is answered, so nothing is waited for here.
  expect(get().find(controllerId)?.groups).toEqual([])
})

test('so does one whose lighting is saved', async () => {
  const { cloud, get, start } = await openControllers()
  await start()
  await get().saveGroup(controllerId, lampGroup, createRequestId())
  const identity = { yardId, controllerId, requestId: createRequestId() }
  await cloud.controllerGroups.remove({ ...identity, groupId, expectedRevision: 1 })
  // Asking for the saved lighting is enough to find out that the group no longer exists.
  const lighting = get().readSavedLighting(controllerId, { kind: 'group', groupId })
  await expect(lighting).rejects.toMatchObject({ code: 'not_found' })
  // The caller gets the refusal first, and the group may vanish from the list after it.
  await expect.poll(() => get().find(controllerId)?.groups).toEqual([])
})

test('no other change of groups is made until a lost one is answered, but everything is switched', async () => {
  const { backend, get, start, switches } = await openControllers()
  await start()
  // The cloud makes the group and only its answer is lost, so the phone can't tell whether the
  // change was made.
  switches.faults.set('controller-groups-v1', 'answer-lost')
  await expect(get().saveGroup(controllerId, lampGroup, createRequestId())).rejects.toThrow()
  expect([...get().pendingGroupMutationIds]).toEqual([controllerId])
  // Another name makes it another change. It's refused while the first is open, since nobody knows
  // yet which groups it would build on.
  const other = { ...lampGroup, name: 'Others' }
  await expect(get().saveGroup(controllerId, other, createRequestId())).rejects.toThrow(
    'controller_group_request_unconfirmed',
  )
  expect(await get().setMaster(controllerId, true)).toMatchObject({ status: 'confirmed' })
  await expect(get().retryGroupMutation(controllerId)).rejects.toThrow()

  switches.faults.clear()
  // The same change may be tried with another id and an untidy form.
  const same = { ...lampGroup, name: ' Both ', memberIds: [...lampIds].reverse() }
  // The spaces around the name and the order of the lamps don't count, so this is taken as the
  // lost change and settles it.
  await get().saveGroup(controllerId, same, createRequestId())
  expect(get().pendingGroupMutationIds.size).toBe(0)
  // Revision 1 proves that the group was made once. A second change on top would have raised it to
  // 2.
  expect(backend.world.controllers[controllerId]?.groups).toMatchObject([{ revision: 1 }])
})

// With 'unavailable' the rename isn't made and the group keeps the name 'Both'. With 'answer-lost'
// it was made before the answer vanished, so 'Pair' is right. Discarding can't undo that; it only
// rules out another sending.
test.each([
  { fault: 'unavailable', name: 'Both' },
  { fault: 'answer-lost', name: 'Pair' },
] as const)('a discarded change of groups is never sent again ($fault)', async ({ fault, name }) => {
  const { backend, get, start, switches } = await openControllers()
  await start()
  await get().saveGroup(controllerId, lampGroup, createRequestId())
  switches.faults.set('controller-groups-v1', fault)
  const renamed = { ...lampGroup, name: 'Pair' }
  await expect(get().saveGroup(controllerId, renamed, createRequestId())).rejects.toThrow()
  // The change is marked as discarded, but the groups can't be read under the fault, so it's still
  // unknown what became of it and it stays pending.
  await expect(get().discardGroupMutation(controllerId)).rejects.toThrow()
  await expect(get().retryGroupMutation(controllerId)).rejects.toThrow()
  expect([...get().pendingGroupMutationIds]).toEqual([controllerId])

  switches.faults.clear()
  // Reading the groups settles a discarded change, as they show whether it arrived. The phone must
  // then agree with the cloud in both cases.
  await get().readMissingDetails()
  expect(get().pendingGroupMutationIds.size).toBe(0)
  expect(backend.world.controllers[controllerId]?.groups).toMatchObject([{ name }])
  expect(get().find(controllerId)?.groups).toMatchObject([{ name }])
})

test('a look at the groups without news asks for them once, and nothing is drawn anew', async () => {
  const { cloud, get, start, store, untilIdle } = await openControllers()
  await start()
  await get().saveGroup(controllerId, lampGroup, createRequestId())
  // The watching of operations asks for the groups through the same function. A reading still
  // under way would be counted below.
  await untilIdle()
  await get().refreshDetail(controllerId)
  const { devices } = get()
  const list = vi.spyOn(cloud.controllerGroups, 'list')
  await refreshSwitchableGroups(store, controllerId)
  // The groups are read first and the details are then told to leave them out. Without that they
  // would be asked for twice.
  expect(list).toHaveBeenCalledTimes(1)
  // Compared by identity: equal answers have to leave the very same list, or screens would redraw
  // for nothing.
  expect(get().devices).toBe(devices)
})

test('a change for an old set of groups is refused once, and goes through then', async () => {
  const { cloud, get, start } = await openControllers()
  await start()
  const { type: _, ...group } = lampGroup
  const identity = { yardId, controllerId, requestId: createRequestId(), expectedRevision: 0 }
  // Somebody else makes the first group, starting from revision 0. The phone hasn't heard of it
  // and also starts from 0.
  await cloud.controllerGroups.save({ ...identity, group: { ...group, kind: 'rgbtw-light' } })

  const rename = () => get().saveGroup(controllerId, { ...lampGroup, name: 'Pair' }, createRequestId())
  await expect(rename()).rejects.toMatchObject({ serverCode: 'revision_conflict' })
  // A refusal is an answer, so nothing is left open, unlike after a lost one.
  expect(get().pendingGroupMutationIds.size).toBe(0)
  await expect.poll(() => get().find(controllerId)?.groupSnapshot?.revision).toBe(1)
  // By now the phone knows revision 1, so the same change fits. It's sent with a new request id.
  await rename()
  expect(get().find(controllerId)?.groups).toMatchObject([{ name: 'Pair' }])
})

test('a group of lamps that are in another one is refused, and blocks nothing', async () => {
  const { get, start } = await openControllers()
  await start()
  await get().saveGroup(controllerId, lampGroup, createRequestId())
  // Another id with the same lamps, which still belong to the first group.
  const second = { ...lampGroup, id: createRequestId(), name: 'Second' }
  await expect(get().saveGroup(controllerId, second, createRequestId())).rejects.toThrow('in another group')
  expect(get().pendingGroupMutationIds.size).toBe(0)
  expect(get().canSetMaster(controllerId)).toBe(true)
})

test('an accepted change of groups has succeeded, also when the groups cannot be read after it', async () => {
  const { cloud, get, start } = await openControllers()
  await start()
  // Replaced before the group is saved, so the reading that follows the accepted change fails.
  cloud.controllerGroups.list = async () => {
    throw new Error('no network')
  }
  await get().saveGroup(controllerId, lampGroup, createRequestId())
  expect(get()).toMatchObject({ error: 'no network', pendingGroupMutationIds: new Set() })
  // The group comes from the answer to the saving itself, while the failed reading shows only as
  // an error.
  expect(get().find(controllerId)?.groups).toMatchObject([{ id: groupId }])
})

test('lighting is saved once, however often the same is tried', async () => {
  const { get, start, switches } = await openControllers()
  await start()
  const target = { kind: 'child', childDeviceId: lampId } as const
  const warm = { mode: 'cct', brightness: 50, kelvin: 3_000, speed: 60 } as const
  // The lighting is saved in the cloud, but the phone doesn't hear of it.
  switches.faults.set(command, 'answer-lost')
  await expect(get().saveLighting(controllerId, target, warm, 0)).rejects.toThrow()
  switches.faults.clear()
  // The repeat is recognised as the lost saving and gives its revision 1. As a new one it would be
  // refused, because 0 is no longer the current revision.
  expect(await get().saveLighting(controllerId, target, warm, 0)).toMatchObject({ revision: 1 })
  expect(await get().readSavedLighting(controllerId, target)).toMatchObject({ revision: 1, settings: warm })

  // The saving before has been answered, so the same values now make a new write, and its revision
  // 0 is out of date.
  await expect(get().saveLighting(controllerId, target, warm, 0)).rejects.toMatchObject({
    serverCode: 'revision_conflict',
  })
  const cold = { ...warm, kelvin: 6_000 }
  expect(await get().saveLighting(controllerId, target, cold, 1)).toMatchObject({ revision: 2 })
  expect(await get().previewLighting(controllerId, target, warm)).toMatchObject({ accepted: true })
  expect((await get().readLastLighting(controllerId, target)).records).toEqual([])
})

test('a lamp that comes on with the lighting that is tried out is shown on', async () => {
  const { get, start, stateOf, backend } = await openControllers()
  const lamp = backend.world.devices.find(({ binding }) => binding?.deviceId === lampId)
  // Switched off directly in the cloud's world and before the start, so that the store first
  // learns of the lamp as off.
  Object.assign(lamp?.state ?? {}, { on: false })
  await start()
  const isShownOn = () =>
    get()
      .find(controllerId)
      ?.endpoints.find(({ id }) => id === lampId)?.on
  expect(isShownOn()).toBe(false)
  const warm = { mode: 'cct', brightness: 50, kelvin: 3_000, speed: 60 } as const
  await get().previewLighting(controllerId, { kind: 'child', childDeviceId: lampId }, warm)
  // The tried light is accepted first; that the lamp is on may show later.
  await vi.waitFor(() => expect(isShownOn()).toBe(true))
  expect(stateOf(lampId)).toMatchObject({ on: true })
})

test('a lamp that never heard of the lighting that is tried out, for want of a network, stays off', async () => {
  const { get, start, hub, switches, backend } = await openControllers()
  const lamp = backend.world.devices.find(({ binding }) => binding?.deviceId === lampId)
  Object.assign(lamp?.state ?? {}, { on: false })
  await start()
  network.change(false)
  onTestFinished(() => network.change(true))
  // The phone is told that it has no network, and every request is dropped as well, so the lamp
  // can't have heard anything.
  switches.faults.set('*', 'dropped')
  const warm = { mode: 'cct', brightness: 50, kelvin: 3_000, speed: 60 } as const
  const target = { kind: 'child', childDeviceId: lampId } as const
  await expect(get().previewLighting(controllerId, target, warm)).rejects.toThrow()
  // A wish left behind would go on showing the lamp as on, although nothing reached it.
  expect(hub.getState().openWishes).toEqual({})
  expect(
    get()
      .find(controllerId)
      ?.endpoints.find(({ id }) => id === lampId)?.on,
  ).toBe(false)
})

test('a lamp that is on already and refuses what is tried out is told, unless it looks like that', async () => {
  const { get, start, switches } = await openControllers()
  await start()
  const target = { kind: 'child', childDeviceId: lampId } as const
  const warm = { mode: 'cct', brightness: 50, kelvin: 3_000, speed: 60 } as const
  const tryOut = (brightness: number) => get().previewLighting(controllerId, target, { ...warm, brightness })
  await tryOut(50)
  await tryOut(60)
  switches.outcome = 'failed'
  // The lamp shines at 60 and refuses 90, so what was asked for isn't what is seen.
  await expect(tryOut(90)).rejects.toThrow('controller_lighting_refused')
  // The cloud still refuses, but 60 is what the lamp shows already, so the refusal makes no
  // difference and isn't told.
  await tryOut(60)
})

test('a status that is read late does not bring back what has gone', async () => {
  const { cloud, get, hub, start, switches } = await openControllers()
  const { controllerControl } = cloud
  const readRecent = controllerControl.recent
  const isAsked = Promise.withResolvers<void>()
  const answer = Promise.withResolvers<void>()
  let isHeld = false
  controllerControl.recent = async (request) => {
    // The statuses are read first and only then held back, so the answer dates from when the
    // controller was still there.
    const operations = await readRecent(request)
    if (isHeld) {
      isAsked.resolve()
      await answer.promise
    }
    return operations
  }
  await start()
  // The command takes a second, which leaves time for its status to be read while it's still open.
  switches.delayMs = 1_000
  isHeld = true
  void get().setOutput(controllerId, '2', true)
  await isAsked.promise
  // The controller goes while the held answer is on its way.
  hub.setState({ cloudDevices: [] })
  answer.resolve()
  // The answer is in once another question has been asked and answered.
  await cloud.yards.list()
  // Late statuses are laid over the list as it is now, not the one they were asked for, so an
  // empty list stays empty.
  expect(get().devices).toEqual([])
})

test('a controller that is removed on the phone goes, and no list brings it back', async () => {
  const { account, get, hub, localDevices, start } = await openControllers()
  await start()
  const accountId = account.getState().accountId ?? ''
  // The removal is remembered apart from the store, and would hide this controller from the tests
  // after this one.
  onTestFinished(() => forgetLocalDeviceRemoval(accountId, yardId, controllerId))
  // Not awaited, so that the removal falls in the middle of the reading.
  const detail = get().refreshDetail(controllerId)
  await localDevices.removeScoped(accountId, yardId, controllerId)
  expect(get().devices).toEqual([])
  await detail
  // The cloud still lists the controller. It's filtered out by the remembered removal before
  // anything is shown or stored.
  await hub.getState().refreshHomeDeviceList()
  expect(get().devices).toEqual([])
  expect(await localDevices.list(accountId, yardId)).toEqual([])
})

test('nobody asks for details of a controller that has gone while they couldn’t be read', async () => {
  const { account, get, localDevices, start, switches } = await openControllers()
  await start()
  const accountId = account.getState().accountId ?? ''
  onTestFinished(() => forgetLocalDeviceRemoval(accountId, yardId, controllerId))
  switches.faults.set('*', 'unavailable')
  // Both readings are under way when the controller is removed. Their outcome doesn't matter, only
  // that they're over before the missing details are asked for.
  const reading = Promise.allSettled([get().refreshDetail(controllerId), get().refreshGroups(controllerId)])
  await localDevices.removeScoped(accountId, yardId, controllerId)
  await reading
  await get().readMissingDetails()
  // A part still marked as unread would have been asked for again under the same fault, and its
  // failure would show here.
  expect(get()).toMatchObject({ devices: [], error: null })
})

test.each([
  ['controller_owner_required', 'member'],
  ['controller_owner_required', 'guest'],
] as const)('%s for a %s who wants to add or change devices', async (refusal, who) => {
  const { backend, get, start } = await openControllers(who)
  await start()
  const requestId = createRequestId()
  const place = { name: 'Box', areaId: null, requestId }
  const candidate = { thingId: 'x', name: '', kind: 'tw-light' } as const
  // Compared as text at the end, so that any change to any device would be noticed, also a partial
  // one.
  const before = JSON.stringify(backend.world.devices)
  // The list takes in looking up and searching too: these change nothing, but they belong to
  // adding a device and need the owner as well.
  const attempts = [
    get().lookupBySerialNumber('BOX-0002', requestId),
    get().bind({ ...place, thingId: 'x' }),
    get().updateSettings({ ...place, deviceId: controllerId, visible: false }),
    get().discoverAttached(controllerId),
    get().importAttached({ ...place, controllerId, candidate }),
  ]
  for (const attempt of attempts) await expect(attempt).rejects.toThrow(refusal)
  expect(JSON.stringify(backend.world.devices)).toBe(before)
})

test('the owner adds a controller and a lamp, and changes how a controller is shown', async () => {
  const { get, hub, start } = await openControllers()
  await start()
  const { thingId } = await get().lookupBySerialNumber('BOX-0002', createRequestId())
  const place = { name: 'Box', areaId: null, requestId: createRequestId() }
  const { deviceId } = await get().bind({ ...place, thingId })
  // A controller that was once removed on this phone would stay hidden after it's added again, so
  // its removal has to be forgotten.
  expect(hub.getState().forgetRemoval).toHaveBeenCalledWith(deviceId)
  await get().refresh()
  expect(get().find(deviceId)).toMatchObject({ name: 'Box', homeVisible: true })
  // As whoever got no answer does, and chose another name.
  const again = get().bind({ ...place, name: 'Shed', requestId: createRequestId(), thingId })
  // The thing is bound already. Another request id and name must give the same device with the new
  // name, not a second one.
  expect(await again).toMatchObject({ deviceId, name: 'Shed' })

  const [candidate] = await get().discoverAttached(controllerId)
  if (!candidate) throw new Error('no lamp')
  const lamp = { ...place, controllerId, candidate }
  const imported = await get().importAttached({ ...lamp, requestId: createRequestId() })
  const [areaId] = seeded.areaIds
  const moved = get().importAttached({ ...lamp, areaId, requestId: createRequestId() })
  // Importing the same lamp again moves it to the chosen area and leaves the rest of it as it was.
  expect(await moved).toEqual({ ...imported, areaId })
  await get().refreshDetail(controllerId)
  // The garden's two lamps and the new one: importing twice has added it once.
  expect(get().find(controllerId)?.endpoints).toHaveLength(3)
  // As another phone does that has read the list before, and whoever chose the wrong area.
  const elsewhere = { ...place, areaId: seeded.areaIds[0], requestId: createRequestId() }
  const brought = get().importAttached({ ...elsewhere, controllerId, candidate })
  expect(await brought).toMatchObject({ thingId: candidate.thingId, areaId: seeded.areaIds[0] })

  const shown = { name: 'Hidden', areaId: null, visible: false, requestId: createRequestId() }
  await get().updateSettings({ ...shown, deviceId: controllerId })
  expect(get().find(controllerId)).toMatchObject({ name: 'Hidden', homeVisible: false })
})

test('whoever chooses an area that somebody else has just deleted chooses none', async () => {
  const { get, start } = await openControllers()
  await start()
  // Each call gives a random area that the cloud doesn't have, and a request id of its own.
  const place = () => ({ name: 'Box', areaId: crypto.randomUUID(), requestId: createRequestId() })
  const { thingId } = seeded.shelf.controller
  // The unknown area is dropped and the rest is done, so nobody has to start again because of it.
  expect(await get().bind({ ...place(), thingId })).toMatchObject({ areaId: null })
  const [candidate] = await get().discoverAttached(controllerId)
  if (!candidate) throw new Error('no lamp')
  const lamp = get().importAttached({ ...place(), controllerId, candidate })
  expect(await lamp).toMatchObject({ areaId: null })
  await get().updateSettings({ ...place(), deviceId: controllerId, visible: true })
  expect(get().find(controllerId)).toMatchObject({ name: 'Box', areaId: null })
})

test('what arrives after the garden was left changes nothing', async () => {
  const { account, get, start } = await openControllers()
  await start()
  const { activeYard } = account.getState()
  // Three requests start in the yard that is about to be left, and none is awaited yet.
  const lookup = get().lookupBySerialNumber('BOX-0002', createRequestId())
  const detail = get().refreshDetail(controllerId)
  const lighting = get().readSavedLighting(controllerId, { kind: 'child', childDeviceId: lampId })
  // The expectations are attached before the yard changes, so that each rejection finds somebody
  // waiting for it. The detail reading isn't among them: it ends quietly.
  const refusals = Promise.all([
    expect(lookup).rejects.toThrow('active_workspace_changed'),
    expect(lighting).rejects.toThrow('active_workspace_changed'),
  ])
  account.setState({ activeYard: null })
  // The screens' values are empty at once, also `loading`, though the old reading still runs.
  expect(get()).toMatchObject({ devices: [], loading: false })
  // Coming back to the same yard begins a new session. What the old one asked for must not find
  // its way into it.
  account.setState({ activeYard })
  await Promise.all([refusals, detail])
  // The device hub still has its list; the details that were asked for before are gone.
  expect(get().find(controllerId)?.cloud).toBeUndefined()
  await get().refreshDetail(controllerId)
  expect(get().find(controllerId)?.cloud).toBeDefined()
})
