/*
 * Runs the controller source against the fixture's garden and checks three results: the state the
 * lamps and outputs end up in, the sentences the user is told, and what the source answers
 * afterwards. `openSource` opens a garden of its own for a test and returns `api`, which builds a
 * source from the store's present state. A source holds one reading of the controller, so the
 * tests call `api()` again after a change instead of keeping the old one. Trouble is set through
 * `switches` or `befallNextCommand` before the press it should meet.
 */
import { beforeAll, expect, onTestFinished, test, vi } from 'vitest'
import { createIdempotentRequestTracker, createRequestId } from '../../../cloud'
import { initI18nForTests, tx } from '../../../i18n'
import {
  controllerId,
  groupId,
  lampGroup,
  lampIds,
  openControllers,
  yardId,
} from '../../../state/controllers/controllers.fixture'
import { reportError } from '../../../state/error-feedback'
import { createCloudSource } from './cloud-source'

// The expected sentences are written out in English, so the language has to be set before the
// first test runs.
beforeAll(() => initI18nForTests('en'))

/**
 * The cast lets an id and a name pass for a whole area. The id has to be the one the fixture's
 * controller is bound to, or the device's area would not read 'Pool'.
 */
const areas = [{ id: '00000000-0000-4000-8000-000000000012', name: 'Pool' }] as never

async function openSource(who?: Parameters<typeof openControllers>[0]) {
  const garden = await openControllers(who)
  await garden.start()
  const said: string[] = []
  // Made once per garden and not per `api()` call: a retry goes through a newly built source, and
  // it can only find the earlier request id if both sources share these trackers.
  const requests = { settings: createIdempotentRequestTracker(), groups: createIdempotentRequestTracker() }
  const api = () => {
    const controller = garden.get().find(controllerId)
    if (!controller) throw new Error('the garden lacks its controller')
    return createCloudSource({
      controller,
      controllers: garden.get(),
      accountId: 'account',
      yardId,
      role: garden.account.getState().activeYard?.role ?? 'guest',
      areas,
      t: tx,
      // Refusals and reported failures land in the same list, so a test sees every sentence in the
      // order it was said, and an unexpected one fails the comparison.
      notify: (text) => said.push(text),
      reportError: (error, options = {}) => reportError(error, options, (text) => void said.push(text)),
      requests,
    })
  }
  return { ...garden, api, said }
}

test('what is partly on goes off as a whole, and what is unknown is left alone', async () => {
  const { api, stateOf, said, store } = await openSource()
  expect(api().device).toMatchObject({ masterPower: 'mixed', area: 'Pool' })
  // 'mixed' is not 'off', so the master is sent false and all three outputs end up off.
  await api().toggleDevicePower()
  await vi.waitFor(() => expect(stateOf()).toEqual({ '1': false, '2': false, '3': false }))

  // Replaces the store's answers with a controller whose outputs all have an unknown power. There
  // is nothing to turn round then, so both toggles must return undefined at once and not a
  // promise.
  const controller = store.getState().find(controllerId)
  const outputs = controller?.outputs.map((output) => ({ ...output, on: null })) ?? []
  store.setState({
    find: () => (controller ? { ...controller, outputs } : null),
    power: () => 'unknown',
  })
  expect(api().toggleDevicePower()).toBeUndefined()
  expect(api().toggleChannelPower(1)).toBeUndefined()
  expect(new Set(said)).toEqual(new Set([tx('controllerCloud.unsupportedPhaseOne')]))
})

test('whether it is online is unknown from the first question that gets no answer to the next answer', async () => {
  const { api, get, switches } = await openSource()
  expect(api().online).toBe('online')
  // The refresh that fails leaves the details unread, and that outranks the last stored `online`
  // value. The next refresh that succeeds makes the stored value count again.
  switches.faults.set('*', 'dropped')
  await expect(get().refreshDetail(controllerId)).rejects.toThrow()
  expect(api().online).toBe('unknown')
  switches.faults.clear()
  await get().refreshDetail(controllerId)
  expect(api().online).toBe('online')
})

test('an output is told to be switching until it is known what became of the press', async () => {
  const { api, untilIdle } = await openSource()
  // Not awaited, because the question is what is told while the command is still under way. Output
  // 2 shows that the mark belongs to one output and not to the controller.
  void api().toggleChannelPower(1)
  expect([1, 2].map((output) => api().isSwitching(output))).toEqual([true, false])
  await untilIdle()
  expect(api().isSwitching(1)).toBe(false)
})

test('only a change of the power alone switches a lamp', async () => {
  const { api, stateOf, untilIdle } = await openSource()
  const [lampId] = lampIds
  // With a brightness beside it, `on` no longer counts as a power command. The whole patch goes
  // out as a preview, here with brightness 40.
  const operation = await api().patchDeviceLamp(lampId, { on: true, brightness: 40 })
  expect(operation).toMatchObject({ action: { kind: 'preview', settings: { brightness: 40 } } })
  await untilIdle()

  expect(await api().patchDeviceLamp(lampId, { on: true })).toMatchObject({ action: { kind: 'power' } })
  await vi.waitFor(() => expect(stateOf(lampId)).toMatchObject({ on: true }))
})

test('what stands in the way is said, and nothing is sent', async () => {
  const guest = await openSource('guest')
  guest.api().patchDeviceLamp(lampIds[0], { on: true })
  // No lamp has this id, so the message can't name one and falls back to the general “Child
  // light”.
  guest.api().patchDeviceLamp('gone', { on: true })
  guest.api().patchDeviceGroup(groupId, { on: true })
  expect(guest.said).toEqual([
    'Guests can view only',
    expect.stringContaining('“Child light”'),
    'Guests can view only',
  ])
  // The refusals must come before sending: a sentence alone would not prove that the command
  // stayed here.
  expect(guest.backend.world.commands).toEqual([])
  expect(guest.api().capabilities).toMatchObject({ master: false, childPower: false, groups: false })
})

// With 'not-ok' the press gets by without a message, while a dropped request is told as a failed
// connection.
test.each([
  { fault: 'not-ok', words: [] },
  { fault: 'dropped', words: ['Could not connect. Check your network and try again.'] },
] as const)(
  'after an answer that is $fault, only what wasn’t carried out is told',
  async ({ fault, words }) => {
    const { api, befallNextCommand, said } = await openSource()
    befallNextCommand(fault)
    await api().setChannelPower?.(2, true)
    expect(said).toEqual(words)
  },
)

// `next` is given where the failure leaves a device known to be offline. The second press is then
// refused from what is stored, with another sentence than the first.
test.each<{
  what: string
  befall: (garden: Awaited<ReturnType<typeof openSource>>) => unknown
  words: string
  /** What the next press is told at once. */
  next?: string
}>([
  {
    what: 'a lamp that fails',
    befall: ({ switches }) => Object.assign(switches, { outcome: 'failed' }),
    words: "Couldn't control “Left lamp”. Try again.",
  },
  {
    what: 'a cloud that breaks down',
    befall: ({ befallNextCommand }) => befallNextCommand('broken'),
    words: "Couldn't control “Left lamp”. Try again.",
  },
  {
    what: 'a dead lamp',
    befall: ({ switches }) => switches.offlineDeviceIds.add(lampIds[0]),
    words: "“Left lamp” didn't respond. Check its power and connection, then try again.",
    next: '“Left lamp” is offline. Restore its connection and try again.',
  },
  {
    what: 'a silent controller',
    befall: ({ switches }) => switches.offlineDeviceIds.add(controllerId),
    words: "“Pool lights” didn't respond. Check its power and connection, then try again.",
    next: 'The controller is offline. Restore its connection and try again.',
  },
])('$what is told by its name, and known from then on', async ({ befall, words, next }) => {
  const garden = await openSource()
  const { api, said, switches } = garden
  befall(garden)
  await api().patchDeviceLamp(lampIds[0], { on: true })
  expect(said).toEqual([words])
  const { offlineDeviceIds } = switches
  // Only the controller's own silence changes `online`; a dead lamp leaves it 'online'. Control of
  // the lamp is lost in both cases, which is why the next check looks at whether the set is empty.
  expect(api().online).toBe(offlineDeviceIds.has(controllerId) ? 'offline' : 'online')
  expect(api().canControlLamp(lampIds[0], 'power')).toBe(offlineDeviceIds.size === 0)
  // Needs no await: a refusal is said synchronously, before the call returns.
  if (next) api().patchDeviceLamp(lampIds[0], { on: true })
  expect(said.slice(1)).toEqual(next ? [next] : [])
})

test('of a press whose answer is lost, nobody says that it failed', async () => {
  const { api, said, switches, untilIdle, stateOf } = await openSource()
  // Fakes just the two timeout functions, so the waiting for an answer can be skipped through.
  // `vi.waitFor` moves faked timers on by itself, so it still works below.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  // Restored even when an expectation fails, or the tests after this one would wait on timers that
  // never fire.
  onTestFinished(() => void vi.useRealTimers())
  switches.faults.set('*', 'answer-lost')
  void api().patchDeviceLamp(lampIds[0], { on: true })
  await vi.waitFor(() => expect(stateOf(lampIds[0])).toMatchObject({ on: true }))
  // The lamp is already on by now, but its answer never came. The message may therefore only say
  // that the lamp may still switch.
  await vi.advanceTimersByTimeAsync(4_000)
  expect(said).toEqual(['No answer from the cloud yet. “Left lamp” may still switch.'])
  switches.faults.clear()
  await vi.advanceTimersByTimeAsync(10_000)
  await untilIdle()
  expect(api().device.attachedLamps).toMatchObject([{ on: true }, {}])
})

test.each(['known', 'just gone', 'dead before the group was made'])(
  'a dead lamp (%s) keeps no other from its group',
  async (since) => {
    const { api, get, said, stateOf, switches } = await openSource()
    const die = () => switches.offlineDeviceIds.add(lampIds[1])
    // The three cases differ in what is known at the press. 'known' dies after the save and is
    // read again, 'just gone' dies without a new reading, so the store still counts on it, and the
    // last is dead before the save.
    if (since.startsWith('dead')) die()
    await get().saveGroup(controllerId, lampGroup, createRequestId())
    die()
    if (since !== 'just gone') await get().refreshDetail(controllerId)
    expect(api().canControlGroup(groupId, 'power')).toBe(true)
    await api().patchDeviceGroup(groupId, { on: true })
    expect(lampIds.map(stateOf)).toMatchObject([{ on: true }, { on: false }])
    expect(said).toEqual(["“Right lamp” didn't respond. The other lights did."])

    // A preview follows the same rule as the power: the living lamp takes on the light, the dead
    // one stays as it was.
    const target = { kind: 'group', groupId } as const
    const warm = { mode: 'cct', brightness: 30, kelvin: 3_000, speed: 60 } as const
    await get().previewLighting(controllerId, target, warm)
    expect(lampIds.map(stateOf)).toMatchObject([{ colorMode: 'cct', level: 76 }, { on: false }])
  },
)

test('a group that failed to be saved is tried again as the same request', async () => {
  const { api, switches, store, untilIdle } = await openSource()
  const requestIds: string[] = []
  const { saveGroup } = store.getState()
  store.setState({
    // Notes each request id and passes the call on to the real `saveGroup`.
    saveGroup: (id, group, requestId) => {
      requestIds.push(requestId)
      return saveGroup(id, group, requestId)
    },
  })
  const save = (name: string) => api().upsertDeviceGroup({ ...lampGroup, type: 'rgbtw', name })

  // The failed save leaves its id in the tracker, so the second save repeats it. Success clears
  // the tracker, so the third save, though its content is the same, gets a new id.
  switches.faults.set('*', 'dropped')
  await expect(save('Both')).rejects.toThrow()
  switches.faults.clear()
  await save('Both')
  await untilIdle()
  await save('Both')
  expect(requestIds[1]).toBe(requestIds[0])
  expect(requestIds[2]).not.toBe(requestIds[0])
  await expect(api().upsertDeviceGroup({ ...lampGroup, type: 'light-strip' })).rejects.toThrow(
    'controller_group_mutation_unavailable',
  )
})

test('a group can be saved again after its lost change was sent once more from elsewhere', async () => {
  const { api, switches, store, backend } = await openSource()
  const save = () => api().upsertDeviceGroup({ ...lampGroup, type: 'rgbtw', name: 'Both' })
  switches.faults.set('controller-groups-v1', 'answer-lost')
  await expect(save()).rejects.toThrow()
  switches.faults.clear()
  // The first save's id is still in the tracker. Sending the lost change again from the store
  // moves the groups' revision on, so the save after it counts as a new request.
  await store.getState().retryGroupMutation(controllerId)
  await save()
  expect(backend.world.controllers[controllerId]?.groups).toMatchObject([{ name: 'Both' }])
})

test('a new name leaves the area as it is, also where its name is not known', async () => {
  const { api, backend, said } = await openSource()
  const binding = () =>
    backend.world.devices.find((device) => device.binding?.deviceId === controllerId)?.binding
  const areaId = binding()?.areaId
  // A patch without an area sends the stored area id on. 'Unassigned' below matches the name of no
  // area and so becomes null.
  await api().patchDeviceMeta({ name: 'Pond' })
  expect(binding()).toMatchObject({ name: 'Pond', areaId })
  await api().patchDeviceMeta({ area: 'Unassigned' })
  expect(binding()).toMatchObject({ areaId: null })

  const member = await openSource('member')
  expect(member.api().patchDeviceMeta({ name: 'Mine' })).toBeUndefined()
  expect(member.said).toEqual([tx('controllerCloud.unsupportedPhaseOne')])
  expect(said).toEqual([])
})
