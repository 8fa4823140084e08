// The app doesn't use this yet.

// Keeps the lamp groups of the active yard, changes and switches them. A write whose outcome is open is repeated
// under its first request id, so that it happens once; a different one has to wait for its outcome.

import { createStore, type StoreApi } from 'zustand'
import { createRequestId, isGroupRefused, UnansweredWrites } from '../../cloud'
import { atRest, canControlControllerTarget, type MultiChannelController } from '../../cloud-control'
import { can, failureText } from '../../device-control'
import { GardenError, type YardRole } from '../../domain'
import { askWhileMissing } from '../../platform/ask-again'
import { type Readable, type WorkspaceAccount, workspaceKey } from '../active-workspace'
import {
  type AppLightGroup,
  type AppLightGroupDataSource,
  type AppLightGroupRun,
  appLightGroupPower,
  appLightGroupRunPending,
} from './app-light-group'
import type { UnifiedGroupsState, UnifiedGroupsValues, UnifiedGroupsViews } from './contract'
import { nothing } from './no-groups'

type UnifiedGroupsDependencies = {
  account: Readable<WorkspaceAccount>
  controllers: Readable<{ devices: readonly MultiChannelController[] }>
  createId?: () => string
}

export type UnifiedGroupsStore = StoreApi<UnifiedGroupsState> & {
  /** Keeps the groups of this data source from here on. Gives the function that ends it. */
  start(dataSource: AppLightGroupDataSource | null): () => void
}

/** One account in one yard with one role and one data source. */
type Session = {
  yardId: string
  role: YardRole
  source: AppLightGroupDataSource
  /** By the key of the write under way, its group. */
  writes: Map<string, string>
  /** Writes whose outcome is open, by group; a new group's under "new". */
  saves: UnansweredWrites<PendingSave>
  removals: UnansweredWrites<PendingRemoval>
  controls: UnansweredWrites<PendingControl>
  /**
   * The number of the latest list call. An answer to a call with a lower number is out of date and
   * isn't shown.
   */
  lists: number
  /** What was saved, or removed (null), since the last list call began: that call may not know of it yet. */
  changes: Map<string, AppLightGroup | null>
}

/**
 * The group id is drawn with the request id at the first attempt, so repeating a new group's save
 * cannot create a second group. revision is the one the save was based on, null for a new group.
 */
type PendingSave = { requestId: string; groupId: string; revision: number | null }
type PendingRemoval = { requestId: string; revision: number }
type PendingControl = PendingRemoval & {
  on: boolean
  /** The run that it started has been seen. */
  observed: boolean
  /** The last attempt ended without an answer. */
  isUncertain: boolean
}

export function createUnifiedGroupsStore({
  account,
  controllers,
  createId = createRequestId,
}: UnifiedGroupsDependencies): UnifiedGroupsStore {
  let source: AppLightGroupDataSource | null = null
  let workspace: string | null = null
  let session: Session | null = null

  const store: StoreApi<UnifiedGroupsState> = createStore<UnifiedGroupsState>()(() => ({
    ...nothing,
    ...views(),
    // Wrapped so that an argument from a caller, such as a click event, isn't read as refresh's
    // options.
    refresh: () => refresh(),
    save,
    remove,
    control,
    refreshRun,
    retryControl,
  }))

  function start(dataSource: AppLightGroupDataSource | null) {
    source = dataSource
    begin()
    const unfollowAccount = account.subscribe((state) => {
      // Account changes that leave the key alike keep the session and with it the open writes.
      if (workspaceKey(state) !== workspace) begin()
    })
    const unfollowControllers = controllers.subscribe(({ devices }, before) => {
      if (devices !== before.devices) store.setState(views())
    })
    // The repeat has to be quiet: a loud refresh clears the error as it starts, and that error is
    // the condition for asking again.
    const stopAsking = askWhileMissing(
      store,
      ({ error }) => error !== null,
      () => refresh({ isQuiet: true }),
    )
    return () => {
      stopAsking()
      unfollowAccount()
      unfollowControllers()
      // The groups stay in the state, but without a session writes throw and canControl answers
      // false. Answers still on their way fail in confirm.
      source = null
      session = null
    }
  }

  function begin() {
    const { accountId, activeYard } = account.getState()
    workspace = workspaceKey({ accountId, activeYard })
    session =
      accountId !== null && activeYard && source
        ? {
            yardId: activeYard.id,
            role: activeYard.role,
            source,
            writes: new Map(),
            saves: new UnansweredWrites((save) => {
              // Reached when a save with other content meets an open one under the same key.
              // Returning lets the new save take its place; throwing makes it wait.
              if (!hasArrived(save)) throw new GardenError('group_save_result_unconfirmed')
            }),
            removals: new UnansweredWrites(),
            controls: new UnansweredWrites(() => {
              throw unconfirmed()
            }),
            lists: 0,
            changes: new Map(),
          }
        : null
    // The session must be set by now, since refresh works on it. Starting from nothing also clears
    // the former yard's groups before the new list is there.
    store.setState({ ...nothing, isAvailable: source !== null, ...views() })
    // refresh has already put a failure into the state; the catch only prevents an unhandled
    // rejection.
    refresh().catch(() => {})
  }

  // Methods keep the returned object across their awaits. begin makes a new one each time, so
  // comparing identity tells whether the account, yard or data source has changed meanwhile.
  function capture(): Session {
    if (!session) throw new GardenError('cloud_feature_unavailable')
    return session
  }

  function captureForWrite(): Session {
    const captured = capture()
    if (!can(captured.role, 'device.control')) throw new GardenError('guest_read_only')
    return captured
  }

  function confirm(captured: Session) {
    if (captured !== session) throw new GardenError('workspace_scope_changed')
  }

  // State changes within a session go through here, so that pendingIds and uncertainIds fit the
  // groups and runs being set. The new values are merged first for that reason. After a switch
  // whose answer was lost, the group's id is in both sets; while a seen run is under way, only in
  // pendingIds unless a lamp is ambiguous.
  function show(captured: Session, values: Partial<UnifiedGroupsValues> = {}) {
    if (captured !== session) return
    const { writes, controls } = captured
    const { groups, runs } = { ...store.getState(), ...values }
    const pendingIds = new Set(writes.values())
    const uncertainIds = new Set<string>()
    for (const { id } of groups) {
      const control = controls.get(id)
      const run = runs.get(id)
      if (control || (run && appLightGroupRunPending(run))) pendingIds.add(id)
      const isUnclear = run?.items.some(({ status }) => status === 'ambiguous')
      if (control?.isUncertain || isUnclear) uncertainIds.add(id)
    }
    store.setState({ ...values, pendingIds, uncertainIds, ...views() })
  }

  /** A quiet one leaves the last failure until its answer is there. */
  async function refresh({ isQuiet = false } = {}) {
    if (!session) return
    const captured = session
    const list = ++captured.lists
    // Changes answered before this call are left to the list itself. A write still under way notes
    // its result in this new map, because settle looks the map up only when the answer comes.
    captured.changes = new Map()
    const isLatest = () => captured === session && captured.lists === list

    if (!isQuiet) show(captured, { loading: true, error: null })
    try {
      const groups = await captured.source.list({ yardId: captured.yardId, requestId: createId() })
      confirm(captured)
      if (isLatest()) {
        show(captured, { loading: false, error: null, groups: withChanges(groups, captured.changes) })
      }
    } catch (failure) {
      // An outdated failure leaves the state to the newer call, but its own caller still hears of
      // it.
      if (isLatest()) show(captured, { loading: false, error: failureText(failure) })
      throw failure
    }
  }

  async function save({
    id,
    requestId,
    expectedRevision,
    ...definition
  }: Parameters<UnifiedGroupsState['save']>[0]) {
    const captured = captureForWrite()
    const { saves } = captured
    // New groups share one key, so only one of them is saved at a time. Edits of different groups
    // run side by side.
    const writeKey = id ?? 'save:new'
    const saveKey = id ?? 'new'
    demandNoWrite(captured, writeKey)
    const known = id === undefined ? undefined : findGroup(id)
    if (id !== undefined && !known && expectedRevision === undefined) throw notFound()

    // A revision given by the caller wins over the listed one: 3 given and 2 listed sends 3. With
    // neither, null asks for a new group.
    const revision = expectedRevision ?? known?.revision ?? null
    // If the same content is still open, begin gives back that save with its first ids, and the
    // function that draws new ones isn't used.
    const pending = saves.begin(saveKey, { definition, revision }, () => ({
      revision,
      requestId: requestId ?? createId(),
      groupId: id ?? createId(),
    }))
    const { groupId } = pending

    return write(captured, {
      key: writeKey,
      groupId,
      send: () =>
        captured.source.save({
          yardId: captured.yardId,
          requestId: pending.requestId,
          expectedRevision: revision,
          group: { ...definition, id: groupId, name: definition.name.trim() },
        }),
      // A saved group moves to the end of the list. It is also noted in changes, so that a list
      // call begun earlier can't put the older state back.
      settle(group) {
        saves.settle(saveKey)
        captured.changes.set(group.id, group)
        return { groups: [...groupsWithout(group.id), group] }
      },
      forget: () => saves.settle(saveKey),
    })
  }

  /** The list shows the group as the save left it, or as somebody did later; repeating the save is no use then. */
  function hasArrived({ groupId, revision }: PendingSave): boolean {
    const group = findGroup(groupId)
    // A new group based on null has arrived at revision 1, since 1 > 0; an edit based on 1 has
    // arrived at 2.
    return group !== undefined && group.revision > (revision ?? 0)
  }

  async function remove(groupId: string) {
    const captured = captureForWrite()
    const { removals, controls } = captured
    demandNoWrite(captured, groupId)
    const { revision } = demandGroup(groupId)
    // Removals of a group have no differing content, so a second try takes up the open one with
    // its first request id and revision.
    const pending = removals.begin(groupId, null, () => ({ requestId: createId(), revision }))

    await write(captured, {
      key: groupId,
      groupId,
      send: () =>
        captured.source.remove({
          yardId: captured.yardId,
          groupId,
          requestId: pending.requestId,
          expectedRevision: pending.revision,
        }),
      // An open switch and the last run go with the group; otherwise they would stay behind for an
      // id that is gone.
      settle() {
        removals.settle(groupId)
        controls.settle(groupId)
        captured.changes.set(groupId, null)
        return { groups: groupsWithout(groupId), runs: without(store.getState().runs, groupId) }
      },
      forget: () => removals.settle(groupId),
    })
  }

  async function control(groupId: string, on: boolean): Promise<AppLightGroupRun> {
    const captured = captureForWrite()
    const { controls } = captured
    demandNoWrite(captured, groupId)
    const { revision } = demandGroup(groupId)
    const create = () => ({ requestId: createId(), revision, on, observed: false, isUncertain: false })
    // Pressing the same way again takes up the open switch; the opposite way throws until its
    // outcome is known.
    const pending = controls.begin(groupId, on, create)
    // Once its run has been seen, the command is known to have arrived. Reading the run is enough,
    // and the caller gets it whether finished or not.
    if (pending.observed) {
      const run = await refreshRun(groupId)
      if (!run) throw unconfirmed()
      return run
    }

    return write(captured, {
      key: groupId,
      groupId,
      send: () =>
        captured.source.control({
          yardId: captured.yardId,
          groupId,
          requestId: pending.requestId,
          expectedRevision: pending.revision,
          on,
        }),
      settle: (run) => takeRun(captured, groupId, run),
      forget: () => controls.settle(groupId),
      doubt() {
        // A run that was seen meanwhile tells more than the lost answer.
        pending.isUncertain = !pending.observed
      },
    })
  }

  async function refreshRun(groupId: string): Promise<AppLightGroupRun | null> {
    const captured = capture()
    // The open switch comes first: after a lost answer its run isn't in the state yet, and the run
    // shown there would be an older one.
    const latestRunId = () =>
      captured.controls.get(groupId)?.requestId ?? store.getState().runs.get(groupId)?.requestId ?? null
    const runRequestId = latestRunId()

    const { yardId } = captured
    const run = await captured.source.status({ yardId, groupId, requestId: createId(), runRequestId })
    confirm(captured)
    // A newer run may have begun while this one was read.
    if (run && latestRunId() === runRequestId) show(captured, takeRun(captured, groupId, run))
    return run
  }

  // An unseen switch is sent again the same way, which makes control reuse its request id. In
  // other cases a look at the run is enough.
  async function retryControl(groupId: string) {
    const pending = capture().controls.get(groupId)
    return pending && !pending.observed ? control(groupId, pending.on) : refreshRun(groupId)
  }

  // Marks the open switch as seen and closes it once its run is finished, which frees the group
  // for the other direction. It must do so before show works out the pending ids, so callers pass
  // its result straight to show.
  function takeRun({ controls }: Session, groupId: string, run: AppLightGroupRun) {
    const pending = controls.get(groupId)
    if (pending?.requestId === run.requestId) {
      pending.observed = true
      pending.isUncertain = false
      if (!appLightGroupRunPending(run)) controls.settle(groupId)
    }
    return { runs: new Map(store.getState().runs).set(groupId, run) }
  }

  // Common course of saves, removals and switches. The key is taken before sending and released
  // before show, since show counts the keys in writes as pending. A refusal closes the open write;
  // after other failures it stays open for a repeat under the same request id.
  async function write<Answer>(
    captured: Session,
    { key, groupId, send, settle, forget, doubt }: Write<Answer>,
  ): Promise<Answer> {
    captured.writes.set(key, groupId)
    show(captured, { errors: without(store.getState().errors, groupId) })
    try {
      const answer = await send()
      confirm(captured)
      captured.writes.delete(key)
      show(captured, settle(answer))
      return answer
    } catch (failure) {
      // An answer for a former session also ends up here through confirm. It leaves the present
      // state alone and only reaches its caller.
      if (captured === session) {
        captured.writes.delete(key)
        if (isGroupRefused(failure)) forget()
        else doubt?.()
        show(captured, { errors: new Map(store.getState().errors).set(groupId, failureText(failure)) })
      }
      throw failure
    }
  }

  // The functions look up the state when called. New ones are made on each change only so that
  // subscribers who picked one notice it.
  function views(): UnifiedGroupsViews {
    return {
      power(groupId) {
        const group = findGroup(groupId)
        return group ? appLightGroupPower(group, controllers.getState().devices) : 'unknown'
      },
      canControl(groupId, on = true) {
        const { pendingIds, uncertainIds } = store.getState()
        const group = findGroup(groupId)
        if (!group || !session || pendingIds.has(groupId) || uncertainIds.has(groupId)) return false
        const { role } = session
        const { devices } = controllers.getState()
        return group.members.every(({ controllerId, childDeviceId }) => {
          const controller = devices.find(({ id }) => id === controllerId)
          const allows = (action: 'power' | 'preview') =>
            controller !== undefined &&
            canControlControllerTarget(atRest(controller), role, { kind: 'child', childDeviceId }, action)
          // Switching on needs the right to preview on each lamp as well; switching off needs
          // power alone.
          return allows('power') && (!on || allows('preview'))
        })
      },
    }
  }

  const findGroup = (groupId: string) => store.getState().groups.find(({ id }) => id === groupId)
  const groupsWithout = (groupId: string) => store.getState().groups.filter(({ id }) => id !== groupId)

  function demandGroup(groupId: string): AppLightGroup {
    const group = findGroup(groupId)
    if (!group) throw notFound()
    return group
  }

  // The store object itself gets start, so the closures above and the caller share one store.
  return Object.assign(store, { start })
}

type Write<Answer> = {
  /** Only one write under a key runs at a time. */
  key: string
  /**
   * Where the error and the pending mark are shown. For a new group it is the drawn id, while the
   * key is save:new.
   */
  groupId: string
  send(): Promise<Answer>
  /** Gives what the answer changes. */
  settle(answer: Answer): Partial<UnifiedGroupsValues>
  /** The write was turned down. */
  forget(): void
  /** The write may have happened. */
  doubt?(): void
}

/**
 * Must be asked before begin, so that a double press neither opens a second write nor disturbs the
 * one under way.
 */
function demandNoWrite({ writes }: Session, key: string) {
  if (writes.has(key)) throw new GardenError('group_mutation_in_progress')
}

const notFound = () => new GardenError('light_group_not_found')
const unconfirmed = () => new GardenError('group_control_result_unconfirmed')

/**
 * For a list of A and B, with A removed and C saved meanwhile, this gives B and C. A changed group
 * moves behind the unchanged ones.
 */
const withChanges = (
  groups: readonly AppLightGroup[],
  changes: ReadonlyMap<string, AppLightGroup | null>,
): AppLightGroup[] => [
  ...groups.filter(({ id }) => !changes.has(id)),
  ...[...changes.values()].filter((group) => group !== null),
]

/**
 * Copies the map, as the one in the state must not change under its readers. A key that isn't
 * there does no harm.
 */
function without<Value>(values: ReadonlyMap<string, Value>, key: string): ReadonlyMap<string, Value> {
  const rest = new Map(values)
  rest.delete(key)
  return rest
}
