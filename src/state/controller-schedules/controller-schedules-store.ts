// The schedules that the controllers of the active yard keep for their outputs.

import { createStore, type StoreApi } from 'zustand'
import { shallow } from 'zustand/shallow'
import { createRequestId } from '../../cloud'
import { findControllerScheduleTarget, type MultiChannelController } from '../../cloud-control'
import { can } from '../../device-control'
import { type CloudAccess, type ScheduleAttempt, sharedCloudAccess } from '../../device-hub'
import type { ScheduleDefinition } from '../../domain'
import { type AppStateSource, appState } from '../../platform/app-state'
import { askWhileMissing, createOneFirst } from '../../platform/ask-again'
import { gardenKey, type Readable, type WorkspaceAccount } from '../active-workspace'
import { controllerIdsOf } from '../controllers/controller-ids'
import type { ControllerSchedulesState } from './contract'
import { notInYard, ScheduleCalls } from './schedule-calls'
import { mobileSchedulesFromSnapshot, toMobileControllerSchedule } from './schedule-mapping'
import { isSameContent, type ScheduleChange, type ScheduleRead, storedScheduleOf } from './schedule-requests'

/**
 * Before start() and after its end there is no ScheduleCalls to work with: changes, retries and
 * reads of a named controller then reject with notInYard.
 */
export type ControllerSchedulesStore = StoreApi<ControllerSchedulesState> & {
  /** Follows the account, the controllers and whether the app is seen. Gives the function that ends it. */
  start(): () => void
}

type ControllerSchedulesDependencies = {
  account: Readable<WorkspaceAccount>
  controllers: Readable<{ devices: readonly MultiChannelController[]; refresh(): Promise<void> }>
  cloud?: Pick<CloudAccess, 'client'>
  phases?: AppStateSource
  newRequestId?: () => string
}

const statusIntervalMs = 5_000

export function createControllerSchedulesStore({
  account,
  controllers,
  cloud = sharedCloudAccess,
  phases = appState,
  newRequestId = createRequestId,
}: ControllerSchedulesDependencies): ControllerSchedulesStore {
  /** Those of one account in one yard; what answers later finds others in their place. */
  let calls: ScheduleCalls | null = null
  /** Each watches one controller, or all. */
  const observers = new Set<{ controllerId: string | undefined }>()
  /** Rises when the app comes or goes and when the last observer leaves: nobody waits any more for what is being read. */
  let readGeneration = 0
  /** While it's under way. */
  let readOfAll: { scope: readonly unknown[]; done: Promise<void> } | null = null
  let polling: { ids: string; timer: ReturnType<typeof setInterval> } | null = null

  const isSeen = () => phases.current() === 'active'
  const controllerIds = () => controllers.getState().devices.map(({ id }) => id)

  // Resolves without asking while the app isn't seen. The generation is noted at the start, and
  // the function passed on tells later whether it's still the same, so that an answer nobody waits
  // for can be dropped.
  async function read(controllerId: string, operation: ScheduleRead['operation']) {
    if (!calls) throw new Error(notInYard)
    if (!isSeen()) return
    const generation = readGeneration
    await calls.read(controllerId, operation, () => generation === readGeneration)
  }

  const askOneFirst = createOneFirst()
  // Doesn't reject: it tells whether each of the reads succeeded, which is what the repeated
  // asking needs to know.
  async function readLists(ids: readonly string[]): Promise<boolean> {
    const answers = await Promise.allSettled(ids.map((id) => read(id, 'list')))
    return answers.every(({ status }) => status === 'fulfilled')
  }

  // Takes a function instead of the finished change, so that building it, and failing when the
  // schedule has no revision, is left to ScheduleCalls.
  async function change(controllerId: string, describe: () => ScheduleChange, attempt?: ScheduleAttempt) {
    if (!calls) throw new Error(notInYard)
    return calls.change(controllerId, describe, attempt)
  }

  async function save(schedule: ScheduleDefinition, attempt?: ScheduleAttempt): Promise<ScheduleDefinition> {
    // Target and content are translated before the change is queued, so a schedule that no
    // controller can keep is refused with nothing sent.
    const controllerId = controllerOf(schedule)
    const wanted = toMobileControllerSchedule(schedule)
    // Noted before the change, as the attempt is shared with the caller and altered along the way.
    const isRepeated = attempt?.mayHaveArrived
    const snapshot = await change(controllerId, () => ({ operation: 'save', schedule: wanted }), attempt)
    const controller = controllers.getState().devices.find(({ id }) => id === controllerId)
    if (!controller) return schedule
    // A schedule with an id is found by it. A new one has none yet, so it's found by its content;
    // of several alike, the last is taken.
    const saved = mobileSchedulesFromSnapshot(snapshot, controller).findLast((stored) =>
      wanted.id ? stored.id === wanted.id : isSameContent(toMobileControllerSchedule(stored), wanted),
    )
    // The first try had made it, and somebody has deleted it since.
    if (isRepeated && saved && !store.getState().schedules.some(({ id }) => id === saved.id)) {
      // The attempt is altered in place, so a later try by the caller uses the new request id too.
      // With mayHaveArrived false, the next round can't come back here, which ends the recursion.
      return save(schedule, Object.assign(attempt, { requestId: newRequestId(), mayHaveArrived: false }))
    }
    return saved ?? schedule
  }

  async function readAll(ids: readonly string[]) {
    // Waits for all controllers before it throws the first failure; otherwise the read would count
    // as over while others are still being asked.
    const outcomes = await Promise.allSettled(ids.map((id) => read(id, 'list')))
    for (const outcome of outcomes) if (outcome.status === 'rejected') throw outcome.reason
  }

  /** When somebody comes back to the app, their page asks for all schedules, too. */
  function joinReadOfAll(): Promise<void> {
    const ids = controllerIds()
    // A running read is shared just when yard, generation and controllers are the same. After a
    // return to the app the generation has risen, so an older read isn't joined.
    const scope = [calls, readGeneration, ...ids]
    if (readOfAll && shallow(readOfAll.scope, scope)) return readOfAll.done
    const begun = { scope, done: readAll(ids) }
    readOfAll = begun
    const forget = () => {
      // A newer read may have taken the place meanwhile and must not be forgotten by the end of
      // this one.
      if (readOfAll === begun) readOfAll = null
    }
    // Handles both outcomes, so this branch leaves no unhandled rejection; the failure reaches
    // callers through done.
    begun.done.then(forget, forget)
    return begun.done
  }

  const refresh = (controllerId?: string) =>
    controllerId === undefined ? joinReadOfAll() : read(controllerId, 'list')

  const store = createStore<ControllerSchedulesState>()(() => ({
    ...noValues,
    refresh,

    observe(controllerId) {
      // A new object for each call, so two screens that watch the same controller count
      // separately.
      const observer = { controllerId }
      observers.add(observer)
      poll(true)
      return () => {
        // Calling it twice does nothing more; otherwise a second call could raise the generation
        // and drop a read that others wait for.
        if (!observers.delete(observer)) return
        if (observers.size === 0) readGeneration += 1
        poll(true)
      }
    },

    save,

    async setEnabled(schedule, enabled) {
      const id = controllerOf(schedule)
      await change(id, () => ({ operation: 'setEnabled', ...storedScheduleOf(schedule, id), enabled }))
    },

    async remove(schedule) {
      const id = controllerOf(schedule)
      await change(id, () => ({ operation: 'remove', ...storedScheduleOf(schedule, id) }))
    },

    async sync(controllerId) {
      await change(controllerId, () => ({ operation: 'sync' }))
    },

    async retry(controllerId) {
      if (!calls) throw new Error(notInYard)
      await calls.retry(controllerId, isSeen)
    },
  }))

  function publish() {
    // The state goes out before poll(), which takes the pending controllers from the store.
    // Schedules are left to publishSchedules, since building them anew is needed less often.
    const { snapshots, errors, loadingIds, unreadIds, uncertainIds, undoneIds } = calls ?? noValues
    store.setState({ snapshots, errors, loadingIds, unreadIds, uncertainIds, undoneIds })
    poll()
  }

  function publishSchedules() {
    const { snapshots } = calls ?? noValues
    // Goes by the controllers' order; one that hasn't been read adds nothing.
    const schedules = controllers.getState().devices.flatMap((controller) => {
      const snapshot = snapshots.get(controller.id)
      return snapshot ? mobileSchedulesFromSnapshot(snapshot, controller) : []
    })
    store.setState({ schedules })
  }

  /** Asks how far the controllers are that still take their schedules over, while somebody watches them. */
  function poll(isAnew = false) {
    const isWatched = (id: string) =>
      [...observers].some(({ controllerId }) => controllerId === undefined || controllerId === id)
    const awaitedIds = [...store.getState().snapshots]
      .filter(([id, { sync }]) => sync.status === 'pending' && isWatched(id))
      .map(([id]) => id)

    // Sorted, so the same controllers give the same key in whatever order they come. While it
    // stays the same, the timer runs on: each publish comes through here, and restarting every
    // time could put the next question off without end.
    const ids = awaitedIds.sort().join()
    if (!isAnew && ids === (polling?.ids ?? '')) return
    clearInterval(polling?.timer)
    // Only the latest question about a controller counts: one in a slow network must not be overtaken for ever. One that
    // has failed is asked again in its own time.
    const ask = () => {
      // Looked up at each turn, not when the timer was set, because what is loading or unread
      // changes in between.
      const { loadingIds } = store.getState()
      const isFree = (id: string) => !loadingIds.has(id) && !calls?.unreadIds.has(id)
      for (const id of awaitedIds.filter(isFree)) ignoreFailure(read(id, 'getStatus'))
    }
    polling = ids === '' ? null : { ids, timer: setInterval(ask, statusIntervalMs) }
  }

  function openYard(yardId: string): ScheduleCalls {
    const opened = new ScheduleCalls({
      yardId,
      cloud,
      newRequestId,
      isListed: (id) => controllerIds().includes(id),
      mayChange: () => can(account.getState().activeYard?.role ?? 'guest', 'device.control'),
      onChange: () => {
        // Answers for a yard that was left still arrive here and must not touch the store.
        if (opened !== calls) return
        // Has to be compared before publish() puts the new map into the store. It relies on a new
        // map whenever a snapshot changes; when just loading or errors change, the schedules stay
        // the same array.
        const isNews = opened.snapshots !== store.getState().snapshots
        publish()
        if (isNews) publishSchedules()
      },
      onLoss: () => ignoreFailure(controllers.getState().refresh()),
    })
    return opened
  }

  function start() {
    let scopeKey: string | null = null
    let listedIds: readonly string[] = []
    let described = ''
    let wasSeen = isSeen()

    function follow() {
      const { accountId, activeYard } = account.getState()
      const key = gardenKey(account.getState())
      // Another account or yard gets its own ScheduleCalls, and the empty list of ids makes its
      // controllers count as new.
      if (key !== scopeKey) {
        scopeKey = key
        listedIds = []
        calls = accountId && activeYard ? openYard(activeYard.id) : null
        publish()
      }

      // Commands change the controllers all the time; here only their names matter.
      const { devices } = controllers.getState()
      const named = devices.map(({ id, name, outputs }) => [id, name, outputs.map((output) => output.name)])
      // The key is part of it, so a change of yard gets through even if the controllers are the
      // same. A renamed output gets through as well, since the schedules are built anew from the
      // controllers.
      const description = JSON.stringify([key, named])
      if (description === described) return
      described = description
      publishSchedules()
      // The controllers follow the account too, and may do so only after this.
      queueMicrotask(listNewControllers)
    }

    function listNewControllers() {
      const ids = controllerIdsOf(controllers.getState())
      // A new name alone ends here: the ids are those already read.
      if (!calls || shallow(ids, listedIds)) return
      listedIds = ids
      // Drops what belongs to controllers that are gone before the rest is published and read.
      calls.keepOnly(ids)
      publish()
      ignoreFailure(refresh())
    }

    function followPhase() {
      if (isSeen() === wasSeen) return
      wasSeen = isSeen()
      // Raised before the refresh below, so that a page that asks for all schedules right after
      // finds the same generation and joins that read.
      readGeneration += 1
      calls?.forgetLoading()
      publish()
      if (wasSeen) ignoreFailure(refresh())
    }

    // Takes in what the account and controllers hold already; the subscriptions tell just of later
    // changes.
    follow()
    const ends = [
      account.subscribe(follow),
      controllers.subscribe(follow),
      phases.subscribe(followPhase),
      askWhileMissing(
        store,
        ({ unreadIds }) => unreadIds.size > 0,
        () => askOneFirst([...store.getState().unreadIds], readLists),
      ),
    ]
    return () => {
      for (const end of ends) end()
      // Without calls, publish() empties the state, and as no snapshot is pending any more, poll()
      // stops its timer too.
      calls = null
      publish()
      publishSchedules()
    }
  }

  return Object.assign(store, { start })
}

/**
 * Shared by all states without a yard, so nothing may be added to these maps and sets.
 */
const noValues = {
  snapshots: new Map(),
  schedules: [],
  uncertainIds: new Set<string>(),
  undoneIds: new Set<string>(),
  errors: new Map(),
  loadingIds: new Set<string>(),
  unreadIds: new Set<string>(),
} satisfies Partial<ControllerSchedulesState>

/**
 * Throws for a target that belongs to no controller, such as a light group.
 */
function controllerOf({ target }: ScheduleDefinition): string {
  const found = findControllerScheduleTarget(target)
  if (found) return found.controllerId
  throw new Error('控制器目标不支持')
}

/**
 * For work that nobody waits for: its rejection would otherwise be reported as unhandled.
 */
const ignoreFailure = (work: Promise<void>) => void work.catch(() => {})
