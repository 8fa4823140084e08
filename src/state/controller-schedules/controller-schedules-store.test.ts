/*
 * Runs the schedules store against a simulated cloud whose faults can be switched on for one API,
 * and compares what the store shows with what that cloud has stored. openGarden signs somebody in,
 * starts the store on small account and controllers stores and waits for the first read. Calls
 * made directly on controllerSchedules bypass the store and so stand for somebody else's changes.
 * The last three tests use hand-written answers instead, as they are about when the cloud is
 * asked.
 */
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { createStore, type StoreApi } from 'zustand'
import { ask, passTime, startGarden } from '../../../dev/cloud/garden.fixture'
import { seeded } from '../../../dev/cloud/seed'
import type { CorvaneClient } from '../../cloud'
import type { MultiChannelController } from '../../cloud-control'
import { controllerView, id } from '../../cloud-control/controller/controller.fixture'
import type { ScheduleDefinition } from '../../domain'
import type { AppPhase } from '../../platform/app-state'
import { wait } from '../../platform/wait'
import type { WorkspaceAccount } from '../active-workspace'
import { createControllerSchedulesStore } from './controller-schedules-store'

const { controllerId, yardId } = seeded
/**
 * The keys pick a seeded account, the values are the role it gets in the yard: the member is a
 * 'user' there.
 */
const roles = { owner: 'owner', member: 'user', guest: 'guest' } as const

/**
 * It has no revision, so it can be saved as new but neither switched nor removed. The target is
 * the whole device and the output is named by the action; once stored, it comes back aimed at
 * endpoint '2'.
 */
const draft: ScheduleDefinition = {
  id: 'draft',
  kind: 'fixed-time',
  name: 'Evening',
  enabled: true,
  target: { kind: 'device', id: controllerId },
  targetName: '',
  targetDetail: '',
  repeatRule: { kind: 'daily', excludedDates: [] },
  actions: [{ id: 'on', kind: 'power-on', time: { kind: 'clock', hour: 20, minute: 0 }, outputIds: ['2'] }],
}

function startSchedules(api: CorvaneClient['controllerSchedules'], who: keyof typeof roles = 'owner') {
  const account = createStore<WorkspaceAccount>(() => ({
    accountId: seeded[who].id,
    activeYard: { id: yardId, role: roles[who] },
  }))
  const controllers: StoreApi<{ devices: MultiChannelController[]; refresh(): Promise<void> }> = createStore(
    () => ({
      devices: [{ ...controllerView(), id: controllerId }],
      // Emptying the list leaves a visible trace when the schedules store asks for the controllers
      // to be read again.
      refresh: async () => controllers.setState({ devices: [] }),
    }),
  )
  let phase: AppPhase = 'active'
  const phases = createStore(() => ({}))
  const store = createControllerSchedulesStore({
    account,
    controllers,
    cloud: { client: () => ({ controllerSchedules: api }) as CorvaneClient },
    phases: { current: () => phase, subscribe: (listener) => phases.subscribe(() => listener(phase)) },
  })
  // start() gives the function that ends the store, which thus runs when the test is over.
  onTestFinished(store.start())
  return {
    account,
    controllers,
    get: store.getState,
    // The phase is set before the listeners hear of it, because they read it through current().
    // The store behind it holds nothing: a new empty object is enough to notify them.
    turn(next: AppPhase) {
      phase = next
      phases.setState({}, true)
    },
    untilRead: () => vi.waitFor(() => expect(store.getState().snapshots.size).toBe(1)),
    // Looks into the store at each call, so what it gives carries the latest revision that the
    // store knows.
    firstSchedule() {
      const [schedule] = store.getState().schedules
      if (!schedule) throw new Error('no schedule')
      return schedule
    },
  }
}

async function openGarden(who: keyof typeof roles = 'owner') {
  const { backend, switches, signIn } = await startGarden()
  const { controllerSchedules } = await signIn(who)
  const garden = startSchedules(controllerSchedules, who)
  await garden.untilRead()
  // Read from the simulated cloud itself, not from what the store believes.
  const stored = () => backend.world.controllers[controllerId]?.schedules ?? []
  return { ...garden, controllerSchedules, stored, switches, world: backend.world }
}

const api = 'controller-schedule-v1'

test('schedules that couldn’t be read come by themselves, and a refused change is still told', async () => {
  const { get, switches } = await openGarden()
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  switches.faults.set(api, 'broken')
  await expect(get().refresh()).rejects.toThrow()
  expect(get().errors.size).toBe(1)
  switches.faults.clear()
  // The failed read left the controller among unreadIds, and the store asks again for those
  // without anybody's doing.
  await vi.advanceTimersByTimeAsync(5_000)
  await vi.waitFor(() => expect(get().errors.size).toBe(0))

  switches.faults.set(api, 'token-expired')
  await expect(get().save(draft)).rejects.toThrow()
  switches.faults.clear()
  // A refused change isn't repeated like a failed read: after a whole minute its sentence still
  // stands.
  await vi.advanceTimersByTimeAsync(60_000)
  expect(get().errors.size).toBe(1)
})

test('a schedule is made, changed, switched off and removed', async () => {
  const { firstSchedule, get, stored } = await openGarden('member')
  await get().save(draft)
  expect(stored()).toMatchObject([{ name: 'Evening', revision: 1 }])
  expect(firstSchedule()).toMatchObject({
    target: { kind: 'endpoint', id: '2' },
    repeatRule: { kind: 'daily' },
  })
  // Each change raises the revision by one: made 1, renamed 2, switched off 3. That's why
  // firstSchedule() is called anew for each step, as an older copy would be refused.
  await get().save({ ...firstSchedule(), name: 'Night' })
  await get().setEnabled(firstSchedule(), false)
  expect(stored()).toMatchObject([{ name: 'Night', enabled: false, revision: 3 }])
  await get().remove(firstSchedule())
  expect(get().schedules).toEqual([])
  expect(get()).toMatchObject({ uncertainIds: new Set(), loadingIds: new Set(), errors: new Map() })
})

test('a change whose answer was lost is made once, and its retry finds it', async () => {
  const { get, stored, switches } = await openGarden()
  // With this fault the cloud carries the change out and the answer gets lost, so the store can't
  // tell whether it was made.
  switches.faults.set(api, 'answer-lost')
  await expect(get().save(draft)).rejects.toThrow()
  expect(get().uncertainIds).toEqual(new Set([controllerId]))
  expect(get().errors.size).toBe(1)
  await expect(get().sync(controllerId)).rejects.toThrow()

  switches.faults.clear()
  await get().retry(controllerId)
  // The retry must recognise the schedule that the first request made, not add a second.
  expect(stored()).toHaveLength(1)
  expect(get()).toMatchObject({ uncertainIds: new Set(), errors: new Map() })
  await get().sync(controllerId)
})

test.each([
  { what: 'after the schedules were read', isDeleted: false },
  { what: 'after somebody has deleted it', isDeleted: true },
])(
  'a new schedule that is sent again by the same attempt is there once, also $what',
  async ({ isDeleted }) => {
    const { controllerSchedules, get, stored, switches } = await openGarden()
    // Both saves share this object. The first one's failure is noted in it, which tells the second
    // that its request may have arrived already.
    const attempt = { requestId: crypto.randomUUID(), mayHaveArrived: false }
    switches.faults.set(api, 'answer-lost')
    await expect(get().save(draft, attempt)).rejects.toThrow()
    switches.faults.clear()
    await get().refresh()
    const [first] = stored()
    if (isDeleted) {
      // A schedule just made has revision 1. Removing it past the store leaves the store with a
      // list that still shows it.
      await controllerSchedules.remove(ask({ controllerId, scheduleId: first?.id ?? '', revision: 1 }))
    }
    const saved = await get().save(draft, attempt)
    expect(stored()).toMatchObject([{ id: saved.id, name: 'Evening' }])
    // If it still exists, the second save finds the first one's schedule. If it was deleted, the
    // repeated request can't bring it back, so the save goes out under a new request id and gives
    // another schedule.
    expect(saved.id === first?.id).toBe(!isDeleted)
  },
)

test('a schedule that is saved on the second try counts as saved, also where the list can’t be read then', async () => {
  const { controllerSchedules, get, stored, switches } = await openGarden()
  const attempt = { requestId: crypto.randomUUID(), mayHaveArrived: false }
  switches.faults.set(api, 'answer-lost')
  await expect(get().save(draft, attempt)).rejects.toThrow()
  switches.faults.clear()
  // A list that fails once must not make the save look failed: the schedule is stored, and the
  // caller gets its id.
  vi.spyOn(controllerSchedules, 'list').mockRejectedValueOnce(new Error('dropped'))
  expect(await get().save(draft, attempt)).toMatchObject({ id: stored()[0]?.id })
})

describe('an unanswered change', () => {
  async function openWithLostSwitch() {
    const garden = await openGarden()
    // With the timers faked, the store doesn't look into the lost change by itself until a test
    // moves the time on.
    vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
    await garden.get().save(draft)
    const schedule = garden.firstSchedule()
    // Unlike 'answer-lost', this fault keeps the change from being made: the schedule stays
    // enabled at revision 1.
    garden.switches.faults.set(api, 'dropped')
    await expect(garden.get().setEnabled(schedule, false)).rejects.toThrow()
    garden.switches.faults.clear()
    return { ...garden, schedule }
  }

  test('holds up no other', async () => {
    const { get, schedule, stored } = await openWithLostSwitch()
    await get().save({ ...draft, name: 'Another' })
    // Revision 1 still fits, because the lost switch never reached the schedule.
    await get().remove(schedule)
    expect(stored()).toMatchObject([{ name: 'Another' }])
  })

  test('isn’t said to be made by another press once somebody else has changed the schedule', async () => {
    const { controllerSchedules, firstSchedule, get, stored, switches } = await openGarden()
    await get().save(draft)
    const schedule = firstSchedule()
    switches.faults.set(api, 'answer-lost')
    await expect(get().setEnabled(schedule, false)).rejects.toThrow()
    switches.faults.clear()
    // Saving made revision 1 and the switch with the lost answer revision 2, so somebody else's
    // change has to name 2 and leads to 3.
    const change = { controllerId, scheduleId: schedule.id, revision: 2, enabled: true }
    await controllerSchedules.setEnabled(ask(change))

    // The same press again still carries revision 1. Taking it for a repetition of the lost one
    // would report the schedule as off while it's on, so the conflict has to come through.
    await expect(get().setEnabled(schedule, false)).rejects.toMatchObject({ status: 409 })
    expect(stored()).toMatchObject([{ enabled: true }])
  })

  test('that the schedules lack is told as not made until it’s sent again, be it hours later', async () => {
    const { get, stored } = await openWithLostSwitch()
    // The first read turns the change from uncertain into undone. The second shows that reading
    // again doesn't make the store forget it.
    for (const _ of ['read', 'read again']) {
      await get().refresh()
      expect(get()).toMatchObject({ uncertainIds: new Set(), undoneIds: new Set([controllerId]) })
    }
    // 3,600,000 ms are an hour; the change must still be there to be sent.
    passTime(3_600_000)
    await get().retry(controllerId)
    expect(stored()).toMatchObject([{ enabled: false }])
    expect(get().undoneIds.size).toBe(0)
  })

  test('is over once somebody else has deleted the schedule', async () => {
    const { controllerSchedules, get, schedule } = await openWithLostSwitch()
    await controllerSchedules.remove(ask({ controllerId, scheduleId: schedule.id, revision: 1 }))
    await get().refresh()
    expect(get()).toMatchObject({ schedules: [], undoneIds: new Set(), uncertainIds: new Set() })
  })

  test('isn’t sent again after another, which has seen what became of it', async () => {
    const { get, stored, switches } = await openGarden()
    switches.faults.set(api, 'answer-lost')
    await expect(get().save(draft)).rejects.toThrow()
    switches.faults.clear()
    // Both are asked for at once and sync comes first. It settles what became of the lost save, so
    // that the retry behind it has nothing left to send.
    await Promise.all([get().sync(controllerId), get().retry(controllerId)])
    expect(stored()).toHaveLength(1)
  })

  test('is looked into by itself', async () => {
    const { get } = await openWithLostSwitch()
    expect(get().uncertainIds.size).toBe(1)
    await vi.advanceTimersByTimeAsync(5_000)
    await vi.waitFor(() => expect(get().uncertainIds.size).toBe(0))
  })
})

test('changes wait their turn, but not for ever', async () => {
  const { controllerSchedules, firstSchedule, get, stored } = await openGarden()
  // Holds the first save back before it reaches the cloud, so that the second has to queue behind
  // it.
  const answer = Promise.withResolvers<void>()
  const { save } = controllerSchedules
  controllerSchedules.save = async (request) => {
    await answer.promise
    return save(request)
  }
  const first = get().save(draft)
  const second = get().save({ ...draft, name: 'Another' })
  await Promise.resolve()
  // It's on its way: nothing to wonder about.
  expect(get().uncertainIds.size).toBe(0)
  answer.resolve()
  await Promise.all([first, second])
  expect(stored()).toMatchObject([{ name: 'Evening' }, { name: 'Another' }])

  // How this one ends doesn't matter here; it just keeps the controller busy. The catch keeps a
  // failure from breaking Promise.all below.
  const slow = get()
    .sync(controllerId)
    .catch(() => {})
  const late = expect(get().remove(firstSchedule())).rejects.toThrow('控制器定时正在保存，请稍候')
  await Promise.resolve()
  // Two minutes go by while the removal waits its turn. It then gives up with the message above
  // instead of removing something long after the press, so both schedules remain.
  passTime(120_000)
  await Promise.all([slow, late])
  expect(stored()).toHaveLength(2)
})

test('whoever reads during a change gets what is so after it', async () => {
  const { get } = await openGarden()
  const saved = get().save(draft)
  // Lets the save get under way before the read is asked for.
  await Promise.resolve()
  await get().refresh(controllerId)
  expect(get().schedules).toHaveLength(1)
  await saved
})

test('a change that the cloud refuses for good holds nobody up', async () => {
  const { firstSchedule, get, stored } = await openGarden()
  await get().save(draft)
  // This copy keeps revision 1 while the switch below raises the stored one to 2, so removing by
  // it is refused with 409. A refusal is a definite answer: nothing stays uncertain, and the next
  // removal goes through.
  const old = firstSchedule()
  await get().setEnabled(old, false)
  await expect(get().remove(old)).rejects.toMatchObject({ status: 409 })
  expect(get().uncertainIds.size).toBe(0)
  await get().remove(firstSchedule())
  expect(stored()).toEqual([])
})

test.each(['a screen is left', 'the app is left'])(
  '%s during a save, and its answer still counts',
  async (how) => {
    const { controllerSchedules, get, turn } = await openGarden()
    const release = get().observe(controllerId)
    const answer = Promise.withResolvers<void>()
    const save = controllerSchedules.save
    controllerSchedules.save = async (request) => {
      // The cloud has stored the schedule by now and just the answer is late. Leaving makes the
      // store drop running reads, but the answer to a change has to be taken in all the same.
      const snapshot = await save(request)
      await answer.promise
      return snapshot
    }

    const saved = get().save(draft)
    if (how === 'a screen is left') release()
    else turn('background')
    answer.resolve()
    await saved
    expect(get().schedules).toHaveLength(1)
    expect(get().uncertainIds.size).toBe(0)
  },
)

test('what is read for a screen that was left is dropped, and so is what another garden answers', async () => {
  const { account, controllerSchedules, get, stored } = await openGarden()
  const answer = Promise.withResolvers<void>()
  const { list } = controllerSchedules
  controllerSchedules.list = async (request) => {
    const snapshot = await list(request)
    await answer.promise
    return snapshot
  }
  const before = get().snapshots.get(controllerId)
  const release = get().observe()
  const read = get().refresh()
  // The last observer is gone, so the answer counts for nobody: the read still resolves, but the
  // snapshot stays the same object as before.
  release()
  answer.resolve()
  await read
  expect(get().snapshots.get(controllerId)).toBe(before)

  // The screen that is opened reads before the one below it hears that it was left.
  const leave = get().observe()
  const readByNext = get().refresh(controllerId)
  get().observe(controllerId)
  // The next screen already observes, so the set of observers doesn't become empty and the read
  // begun above keeps its worth.
  leave()
  await readByNext
  expect(get().snapshots.get(controllerId)).not.toBe(before)

  const saved = get().save(draft)
  // The save goes on for the yard that was left. The cloud stores it, but its answer must not show
  // up in a store that now has no yard.
  account.setState({ activeYard: null })
  await saved
  expect(stored()).toHaveLength(1)
  expect(get()).toMatchObject({ schedules: [], uncertainIds: new Set(), snapshots: new Map() })
  await expect(get().sync(controllerId)).rejects.toThrow('控制器已不在当前庭院中')
})

test('another garden is never asked about the controllers of the one before', async () => {
  const { account, controllers, controllerSchedules, get } = await openGarden()
  const { devices } = controllers.getState()
  const list = vi.spyOn(controllerSchedules, 'list')
  // The account changes first and the controllers follow, so for a moment the new yard stands
  // beside the old controllers. A read begun right then would ask about the wrong ones.
  account.setState({ activeYard: { id: id(99), role: 'owner' } })
  controllers.setState({ devices: [] })
  await get().refresh()
  expect(list).not.toHaveBeenCalled()

  account.setState({ activeYard: { id: yardId, role: 'owner' } })
  controllers.setState({ devices })
  await vi.waitFor(() => expect(get().snapshots.size).toBe(1))
  // Account and controllers each trigger the store on the way back, yet the second finds the same
  // ids listed and doesn't read again.
  expect(list).toHaveBeenCalledOnce()
})

test.each([
  ['read', ({ get }) => get().refresh()],
  ['saved', ({ get }) => get().save(draft)],
] satisfies [string, (garden: Awaited<ReturnType<typeof openGarden>>) => Promise<unknown>][])(
  'a controller that somebody else has removed goes from this phone too once its schedules are %s',
  async (_, act) => {
    const garden = await openGarden()
    const removed = garden.world.devices.find(({ binding }) => binding?.deviceId === controllerId)
    // Without its binding the controller belongs to no yard for the cloud, while the store still
    // lists it.
    if (removed) removed.binding = null
    await expect(act(garden)).rejects.toThrow()
    // The list is empty because the failed call made the store refresh its controllers.
    expect(garden.controllers.getState().devices).toEqual([])
  },
)

test('what cannot be saved is refused before anything is sent', async () => {
  const { get, stored } = await openGarden()
  // The first two can't be translated for a controller and the draft has no revision to change.
  // All three fail before a request goes out, so nothing may count as uncertain.
  const elsewhere: ScheduleDefinition = { ...draft, target: { kind: 'light-group', id: 'x' } }
  await expect(get().save(elsewhere)).rejects.toThrow('控制器目标不支持')
  await expect(get().save({ ...draft, kind: 'solar' })).rejects.toThrow('cloud_schedule_unsupported')
  await expect(get().setEnabled(draft, false)).rejects.toThrow('定时版本缺失，请重新读取')
  expect(get().uncertainIds.size).toBe(0)
  expect(stored()).toEqual([])

  const guest = await openGarden('guest')
  // A guest may read; just the change is refused.
  await guest.get().refresh(controllerId)
  await expect(guest.get().save(draft)).rejects.toThrow('访客仅可查看定时')
})

type SyncStatus = 'pending' | 'in_sync'

const snapshotIn = (status: SyncStatus) => ({
  yardId,
  controllerId,
  schedules: [],
  sync: { status, configurationVersion: null, fields: {}, errorCode: null },
})

test('a controller that takes its schedules over is asked every 5 seconds while somebody looks', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let status: SyncStatus = 'pending'
  const answer = async () => snapshotIn(status)
  const getStatus = vi.fn(answer)
  const schedules = { list: answer, getStatus } as Partial<CorvaneClient['controllerSchedules']>
  const { get, turn } = startSchedules(schedules as CorvaneClient['controllerSchedules'])
  // Counts from zero for each span, so the numbers below don't add up over the test.
  const asked = async (ms: number) => {
    getStatus.mockClear()
    await vi.advanceTimersByTimeAsync(ms)
    return getStatus.mock.calls.length
  }

  expect(await asked(10_000)).toBe(0)
  const release = get().observe(controllerId)
  // Watching an id that has no snapshot must add no questions: the two come from the first
  // observer, after 5 and 10 seconds.
  get().observe('another')
  expect(await asked(10_000)).toBe(2)
  turn('background')
  expect(await asked(10_000)).toBe(0)
  turn('active')
  expect(await asked(10_000)).toBe(2)
  release()
  expect(await asked(10_000)).toBe(0)
  get().observe()
  status = 'in_sync'
  // The question after 5 seconds learns that the controller is done, and the asking stops although
  // somebody still watches.
  expect(await asked(20_000)).toBe(1)
})

test('whoever comes back to the app and asks for all schedules has them read once', async () => {
  const list = vi.fn(async () => snapshotIn('in_sync'))
  const schedules: Partial<CorvaneClient['controllerSchedules']> = { list }
  const { get, turn } = startSchedules(schedules as CorvaneClient['controllerSchedules'])
  await get().refresh()
  turn('background')
  list.mockClear()
  turn('active')
  // Coming back has already begun a read of all, and this call joins it. Once that has ended, the
  // next refresh reads anew.
  await get().refresh()
  expect(list).toHaveBeenCalledOnce()
  await get().refresh()
  expect(list).toHaveBeenCalledTimes(2)
})

test('a cloud that takes longer than the pause between two questions is heard all the same', async () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const schedules: Partial<CorvaneClient['controllerSchedules']> = {
    list: async () => snapshotIn('pending'),
    // The first question goes out at 5 s and is answered at 12 s. The turn at 10 s has to pass
    // over the controller, or the newer question would outdate the one under way, again and again.
    getStatus: () => wait(7_000).then(() => snapshotIn('in_sync')),
  }
  const { get } = startSchedules(schedules as CorvaneClient['controllerSchedules'])
  get().observe()
  await vi.advanceTimersByTimeAsync(20_000)
  expect(get().snapshots.get(controllerId)?.sync.status).toBe('in_sync')
})
