/*
 * Runs the group store against a small backend held in memory whose faults a test can switch on.
 * startBackend carries out each request id at most once and can refuse a request or lose its
 * answer after the effect; openGroups starts a store on it with a signed-in account and one
 * controller. The tests then compare what the store shows with what the backend really did: after
 * lost answers, overlapping lists, a change of yard and a guest's attempts. The last test mixes
 * such events at random from fixed seeds and checks that each group can still be switched, edited
 * and removed.
 */
import { expect, onTestFinished, test, vi } from 'vitest'
import { createStore } from 'zustand'
import { CorvaneError } from '../../cloud'
import type { MultiChannelController } from '../../cloud-control'
import { controllerId, controllerView, lampIds } from '../../cloud-control/controller/controller.fixture'
import type { ControllerLightReport } from '../../domain'
import { later, signedIn } from '../active-workspace.fixture'
import {
  type AppLightGroup,
  type AppLightGroupDataSource,
  type AppLightGroupRun,
  type AppLightGroupSaveInput,
  appLightGroupPower,
} from './app-light-group'
import { createUnifiedGroupsStore } from './unified-groups-store'

const lost = () => new CorvaneError('runtime_unavailable', 'lost')
const refused = () => new CorvaneError('conflict', 'refused')

const patio: AppLightGroupSaveInput = {
  name: ' Patio ',
  type: 'rgbtw',
  homeVisible: true,
  members: lampIds.map((childDeviceId) => ({ controllerId, childDeviceId })),
  lighting: { mode: 'cct', brightness: 50, kelvin: 4_000, speed: 60 },
}

/** Keeps groups and runs as a backend would: a repeated request happens once. */
function startBackend() {
  const groups = new Map<string, AppLightGroup>()
  const runs: AppLightGroupRun[] = []
  const answers = new Map<string, unknown>()
  const requests: { requestId: string }[] = []
  const backend = { groups, runs, requests, fault: null as 'answer-lost' | 'refused' | null, isSlow: false }

  // The order makes the two faults differ. A refusal comes before the effect, so nothing happened;
  // a lost answer comes after it, so the change is made and its answer kept. A repeat under the
  // same id gets the kept answer without a second effect. An effect that throws leaves no answer,
  // so its repeat runs anew.
  async function once<Answer>(request: { requestId: string }, effect: () => Answer): Promise<Answer> {
    requests.push(request)
    if (backend.fault === 'refused') throw refused()
    if (!answers.has(request.requestId)) answers.set(request.requestId, effect())
    if (backend.fault === 'answer-lost') throw lost()
    return structuredClone(answers.get(request.requestId)) as Answer
  }
  const latest = (groupId: string) => {
    const group = groups.get(groupId)
    if (!group) throw new CorvaneError('not_found', 'gone')
    return group
  }

  const source: AppLightGroupDataSource = {
    list: async () => structuredClone([...groups.values()]),
    save: (request) =>
      once(request, () => {
        const { yardId, expectedRevision, group } = request
        // A missing group counts as revision null, so a create must expect null and an edit the
        // current number. A create gives revision 1, and an edit expecting 1 gives 2.
        if ((groups.get(group.id)?.revision ?? null) !== expectedRevision) throw refused()
        const saved = { ...group, yardId, revision: (expectedRevision ?? 0) + 1 }
        groups.set(group.id, saved)
        return saved
      }),
    remove: (request) => once(request, () => void groups.delete(latest(request.groupId).id)),
    control: (request) =>
      once(request, () => {
        const { yardId, groupId, requestId } = request
        const status = backend.isSlow ? 'pending' : 'executed'
        const items = latest(groupId).members.map((member) => ({ ...member, name: 'Lamp', status }) as const)
        const run: AppLightGroupRun = { yardId, groupId, requestId, dispatchComplete: true, items }
        runs.push(run)
        return run
      }),
    status: async ({ runRequestId }) =>
      structuredClone(runs.findLast(({ requestId }) => requestId === (runRequestId ?? requestId)) ?? null),
  }
  // The kept answers hold these same run objects, so a control repeated after this call also
  // reports its lamps as executed.
  const finishRuns = () => {
    for (const run of runs) run.items = run.items.map((item) => ({ ...item, status: 'executed' }))
  }
  // Object.assign returns the very object that the closures read. With a copy, a fault set by a
  // test would not reach them.
  return Object.assign(backend, { source, finishRuns })
}

function openGroups(dataSource: AppLightGroupDataSource | null, account = signedIn()) {
  const controllers = createStore(() => ({ devices: [controllerView()] as MultiChannelController[] }))
  const store = createUnifiedGroupsStore({ account, controllers })
  const stop = store.start(dataSource)
  // The spread members are those of the moment after start. power and canControl are replaced as
  // the state changes, which is why tests that check such a change read them from the store again.
  return { store, account, controllers, stop, ...store.getState() }
}

test('groups that couldn’t be read come by themselves', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const { source } = startBackend()
  const list = vi.spyOn(source, 'list').mockRejectedValue(refused())
  const { store } = openGroups(source)
  await vi.advanceTimersByTimeAsync(10_000)
  expect(store.getState()).toMatchObject({ error: expect.any(String), loading: false })
  // The test asks for nothing itself from here on, so only the store's own repeated asking can
  // clear the error.
  list.mockRestore()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(store.getState().error).toBeNull()
})

test('without a data source there are no groups', async () => {
  const { store, refresh, save, power, canControl } = openGroups(null)
  await refresh()
  await expect(save(patio)).rejects.toThrow('cloud_feature_unavailable')
  expect([power('any'), canControl('any')]).toEqual(['unknown', false])
  expect(store.getState()).toMatchObject({ groups: [], loading: false })
})

test('a guest looks and changes nothing', async () => {
  const { groups, source } = startBackend()
  groups.set('patio', { ...patio, id: 'patio', yardId: 'yard', revision: 1 })
  // Reading a run is open to a guest and gives null, as none was started. The writes name a
  // missing group but fail with guest_read_only, because the role is checked before the group is
  // looked up.
  const { store, refresh, save, remove, control, refreshRun } = openGroups(
    source,
    signedIn({ role: 'guest' }),
  )
  await refresh()
  expect(store.getState().groups).toHaveLength(1)
  expect(await refreshRun('patio')).toBeNull()
  for (const write of [save(patio), remove('missing'), control('missing', true)]) {
    await expect(write).rejects.toThrow('guest_read_only')
  }
  expect(store.getState().canControl('patio')).toBe(false)
})

test('a new group whose save got no answer is saved once, whatever follows', async () => {
  const backend = startBackend()
  const { store, save, refresh } = openGroups(backend.source)
  backend.fault = 'answer-lost'
  await expect(save(patio)).rejects.toThrow('lost')
  expect([...store.getState().errors.values()]).toEqual(['lost'])
  // The first save is still open and the list has not shown it, so different content has to wait.
  // Nothing is sent, and the backend keeps its one group.
  await expect(save({ ...patio, name: 'Pool' })).rejects.toThrow('group_save_result_unconfirmed')

  backend.fault = null
  // The same content takes up the open save with its request id and group id, so the backend
  // replays its answer. The error was kept under that group id too, which is how it goes away.
  const saved = await save(patio)
  expect(saved).toMatchObject({ name: 'Patio', revision: 1 })
  expect(backend.groups.size).toBe(1)
  expect(store.getState()).toMatchObject({ groups: [saved], errors: new Map(), pendingIds: new Set() })

  // The lost save turns up in the list, so another group need not wait for it.
  backend.fault = 'answer-lost'
  await expect(save({ ...patio, name: 'Pool' })).rejects.toThrow('lost')
  backend.fault = null
  // The list now holds Pool at revision 1, above the 0 that stands for a new group, which proves
  // that the lost save arrived.
  await refresh()
  await save({ ...patio, name: 'Lawn' })
  expect([...backend.groups.values()].map(({ name }) => name)).toEqual(['Patio', 'Pool', 'Lawn'])
})

test('an edit whose answer was lost blocks no later edit once the list shows it', async () => {
  const backend = startBackend()
  const { save, refresh } = openGroups(backend.source)
  const { id } = await save(patio)
  backend.fault = 'answer-lost'
  await expect(save({ ...patio, id, name: 'Pool' })).rejects.toThrow('lost')
  backend.fault = null
  await refresh()
  // The lost edit took the group from revision 1 to 2. The refreshed list shows 2, so this save
  // expects 2 and ends at 3.
  expect(await save({ ...patio, id, name: 'Lawn' })).toMatchObject({ name: 'Lawn', revision: 3 })
})

test('a list that began before a change neither hides nor revives a group', async () => {
  const backend = startBackend()
  const { store, save, remove, refresh } = openGroups(backend.source)
  const { id } = await save(patio)
  // This answer still holds the group that is about to be removed and lacks Lawn, but has a pool
  // that the store hasn't seen yet.
  const old = [...backend.groups.values(), { ...patio, id: 'pool', yardId: 'yard', revision: 1 }]
  const list = later<AppLightGroup[]>()
  // The store holds this same source object, so replacing its method reaches the store as well.
  backend.source.list = list.answer
  const refreshing = refresh()
  await save({ ...patio, name: 'Lawn' })
  await remove(id)
  list.arrive(old)
  await refreshing
  // Of the late answer only the pool is taken: the removed group is filtered out, and Lawn is
  // added after it from the noted changes.
  expect(store.getState()).toMatchObject({ groups: [{ id: 'pool' }, { name: 'Lawn' }], loading: false })
})

test('a switch whose answer was lost is repeated, not doubled, and blocks the other way until it is clear', async () => {
  const backend = startBackend()
  const { store, save, control, retryControl } = openGroups(backend.source)
  const { id } = await save(patio)
  expect(store.getState().canControl(id)).toBe(true)
  backend.fault = 'answer-lost'
  await expect(control(id, true)).rejects.toThrow('lost')
  expect(store.getState()).toMatchObject({ pendingIds: new Set([id]), uncertainIds: new Set([id]) })
  expect(store.getState().canControl(id)).toBe(false)
  // The lamps may already be on. Sending the opposite now would leave open which of the two
  // requests came last.
  await expect(control(id, false)).rejects.toThrow('group_control_result_unconfirmed')

  backend.fault = null
  await retryControl(id)
  // The retry went out under the first request id, so the backend still counts one run; the switch
  // the other way makes the second.
  expect(backend.runs).toHaveLength(1)
  expect(store.getState()).toMatchObject({ pendingIds: new Set(), uncertainIds: new Set() })
  await control(id, false)
  expect(backend.runs).toHaveLength(2)

  backend.fault = 'answer-lost'
  await expect(control(id, true)).rejects.toThrow('lost')
  backend.fault = 'refused'
  await expect(retryControl(id)).rejects.toThrow('refused')
  // A refusal closes the open switch, so the group is free again although the answer before it was
  // lost.
  expect(store.getState().canControl(id)).toBe(true)
})

test('a run under way is read instead of sent again', async () => {
  const backend = startBackend()
  const { store, save, control, refreshRun } = openGroups(backend.source)
  const { id } = await save(patio)
  backend.isSlow = true
  await control(id, true)
  expect(store.getState().pendingIds).toEqual(new Set([id]))
  // The run has been seen, so the second press reads its state through status and sends no
  // control.
  expect(await control(id, true)).toMatchObject({ items: [{ status: 'pending' }, { status: 'pending' }] })
  await expect(control(id, false)).rejects.toThrow('group_control_result_unconfirmed')

  backend.finishRuns()
  await refreshRun(id)
  expect(store.getState().pendingIds).toEqual(new Set())
  await control(id, false)
  expect(backend.runs).toHaveLength(2)
})

test('nothing of one yard reaches the next', async () => {
  const backend = startBackend()
  const { store, account, save, stop } = openGroups(backend.source)
  const answer = later<AppLightGroup>()
  const { save: saveNow } = backend.source
  backend.source.save = answer.answer
  const saving = save(patio)
  // The first save still waits for its answer, so this one is stopped before it can reach the data
  // source.
  await expect(save(patio)).rejects.toThrow('group_mutation_in_progress')
  account.setState({ activeYard: { id: 'yard-2', role: 'owner' } })
  expect(store.getState()).toMatchObject({ pendingIds: new Set(), loading: true })
  // The answer arrives after the yard has changed. The caller gets an error, and the group must
  // not show up in the new yard's list.
  answer.arrive({ ...patio, id: 'patio', yardId: 'yard-1', revision: 1 })
  await expect(saving).rejects.toThrow('workspace_scope_changed')
  expect(store.getState().groups).toEqual([])

  backend.source.save = saveNow
  await save({ ...patio, name: 'Lawn' })
  expect(store.getState().groups).toMatchObject([{ yardId: 'yard-2' }])
  stop()
  // After stop there is no session, and writes fail as they do without a data source.
  await expect(save(patio)).rejects.toThrow('cloud_feature_unavailable')
})

test('a group is as clear as its least known lamp', async () => {
  const never = { value: null, observedAt: null }
  const lightThatIs = (on: boolean | null): ControllerLightReport => ({
    on: { value: on, observedAt: null },
    level: never,
    hue: never,
    saturation: never,
    temperatureMireds: never,
    colorMode: never,
    effect: null,
  })
  function controllerWith(
    first: boolean | null,
    second: boolean | null,
    online: MultiChannelController['online'] = 'online',
  ): MultiChannelController {
    const view = controllerView()
    const endpoints = view.endpoints.map((endpoint) => {
      const light = lightThatIs(endpoint.id === lampIds[0] ? first : second)
      const reported = { stateVersion: 1, outputs: [], light }
      return { ...endpoint, cloud: endpoint.cloud && { ...endpoint.cloud, reported } }
    })
    return { ...view, online, endpoints }
  }
  expect(appLightGroupPower(patio, [controllerWith(true, true)])).toBe('on')
  expect(appLightGroupPower(patio, [controllerWith(false, false)])).toBe('off')
  expect(appLightGroupPower(patio, [controllerWith(true, false)])).toBe('mixed')
  expect(appLightGroupPower(patio, [controllerWith(true, null)])).toBe('unknown')
  // Both lamps last reported on, but reports from an offline controller don't count.
  expect(appLightGroupPower(patio, [controllerWith(true, true, 'offline')])).toBe('unknown')
  // A plain check of every member would hold for an empty group, so this case needs its own
  // answer.
  expect(appLightGroupPower({ members: [] }, [controllerWith(true, true)])).toBe('unknown')

  const { store, controllers, save } = openGroups(startBackend().source)
  const { id } = await save(patio)
  const { power } = store.getState()
  controllers.setState({ devices: [controllerWith(true, true)] })
  // Only the controllers changed, not the groups. A new function is what tells subscribers who
  // picked power to ask again.
  expect(store.getState().power).not.toBe(power)
  expect(store.getState().power(id)).toBe('on')
})

test.each(Array.from({ length: 20 }, (_, seed) => seed))(
  'no order of faults and changes locks a group (%i)',
  async (seed) => {
    const backend = startBackend()
    const { store, refresh, save, remove, control, refreshRun, retryControl } = openGroups(backend.source)
    // A seed of 0 would stay 0 through each multiplication, so the numbers start at 1. The
    // products stay below 2^53 and are therefore exact, which makes a failing seed repeatable.
    // Seed 0 first gives 48271, and its remainder by 4 is 3, so the first step is refused.
    let state = seed + 1
    const roll = (sides: number) => {
      state = (state * 48_271) % 2_147_483_647
      return state % sides
    }
    const someId = () => {
      const { groups } = store.getState()
      // An empty list would mean a remainder by 0, which is NaN. It takes 1 instead, finds nothing
      // and yields an id that no group has.
      return groups[roll(groups.length || 1)]?.id ?? 'none'
    }
    const steps = [
      () => save({ ...patio, name: `New ${roll(3)}` }),
      () => save({ ...patio, id: someId(), name: `Edit ${roll(3)}` }),
      () => remove(someId()),
      () => control(someId(), roll(2) === 0),
      () => retryControl(someId()),
      () => refreshRun(someId()),
      refresh,
      async () => backend.finishRuns(),
      async () => {
        const id = someId()
        const group = backend.groups.get(id)
        // This raises the revision behind the store's back, so an edit based on the older one is
        // refused.
        if (group) backend.groups.set(id, { ...group, name: 'Somebody else', revision: group.revision + 1 })
      },
    ]
    const running: Promise<unknown>[] = []
    for (let step = 0; step < 60; step++) {
      backend.fault = ([null, null, 'answer-lost', 'refused'] as const)[roll(4)] ?? null
      backend.isSlow = roll(2) === 0
      running.push((steps[roll(steps.length)]?.() ?? Promise.resolve()).catch(() => {}))
      // About half the steps start while earlier answers are still on their way, so that writes,
      // lists and reads overlap.
      if (roll(2) === 0) await Promise.all(running)
    }
    await Promise.all(running)

    backend.fault = null
    backend.isSlow = false
    backend.finishRuns()
    await refresh()
    // With the faults gone, one refresh must bring the store level with the backend, whatever was
    // left open.
    expect(store.getState().groups).toEqual([...backend.groups.values()])
    for (const { id } of store.getState().groups) {
      await retryControl(id).catch(() => {})
      await control(id, true)
      await control(id, false)
      // What the random part left open may cost one failed save and one failed removal; a second
      // failure in a row fails the test.
      await save({ ...patio, id, name: 'Last' }).catch(() => refresh())
      await save({ ...patio, id, name: 'Very last' })
      await remove(id).catch(() => remove(id))
    }
    expect(store.getState()).toMatchObject({ groups: [], pendingIds: new Set(), uncertainIds: new Set() })
    expect(backend.groups.size).toBe(0)
  },
)
