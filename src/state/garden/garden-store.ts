/*
 * Builds the zustand store that shows an account's yards, combining what `openGardens` supplies
 * with the schedules stored locally per account and yard. An edit goes through `keep` into the
 * source, after which `update` derives the visible state afresh and publishes it. Schedule changes
 * take another path: repository first, then the in-memory map, then `update`. That function also
 * starts reading the stored schedules when another yard has opened. The store follows account,
 * toast, removal and language changes only between `start` and the call of the function it
 * returns.
 */
import { createStore } from 'zustand'
import { can } from '../../device-control'
import type { ScheduleDefinition } from '../../domain'
import { i18n, tx } from '../../i18n'
import { trueNow } from '../../platform/clock'
import { isLocalScheduleRemoved, subscribeLocalDeviceRemovals } from '../../storage/local-device-removals'
import { LocalScheduleRepository } from '../../storage/local-schedule-repository'
import type { CorvaneState, CorvaneStore, LostRight } from '../account'
import type { ToastStore } from '../toast'
import { openCloudGardens } from './cloud-gardens'
import type { OpenGardens } from './garden-source'
import type { GardenState, GardenStore } from './garden-state'
import { changeStoredSchedules, isKeptByCloud, mergeStoredSchedules } from './yard-schedules'
import { allAreas, createEmptyYardWorkspace, type YardWorkspace } from './yard-workspace'

type Surroundings = {
  account: CorvaneStore
  toasts: ToastStore
  /**
   * Only these four repository methods are used here, so a substitute needs no others.
   */
  schedules?: Pick<LocalScheduleRepository, 'listReadable' | 'save' | 'remove' | 'change'>
  now?: () => number
  openGardens?: OpenGardens
}

/**
 * The fields derived together by `describeYards`, so that the list, the active yard and the rights
 * change in one `setState`.
 */
type Yards = Pick<
  GardenState,
  'yards' | 'activeYard' | 'activeYardId' | 'canControl' | 'canEdit' | 'accountType'
>

/** Where the schedules of one yard are kept. */
type SchedulePlace = { accountId: string; yardId: string }

export function createGardenStore({
  account,
  toasts,
  schedules = new LocalScheduleRepository(),
  now = trueNow,
  openGardens = openCloudGardens,
}: Surroundings): GardenStore {
  // `update` is handed over before `store` exists, so `openGardens` may keep it for later but must
  // not call it while opening.
  const { accountId, activeYardId, yards, keep, relocalize, ...operations } = openGardens({
    account,
    toasts,
    now,
    update,
  })
  // Lists by `keyOf` key, for yards that aren't open too. It has to stand before `createStore`,
  // whose initializer already reads it through `describeYards`.
  const storedSchedules = new Map<string, ScheduleDefinition[]>()
  /** The yard whose schedules were read last. */
  let readKey: string | null = null

  const store = createStore<GardenState>()((_, get) => ({
    ...operations,
    ...describeYards(),
    toast: toasts.getState().toast,
    notify: toasts.getState().notify,
    clearToast: toasts.getState().clearToast,

    setArea: (selectedArea) => edit(() => ({ selectedArea })),

    // An explicit `false` is honoured, because `??` falls back to flipping only when `on` is left
    // out.
    toggleLight: (lightId, on) =>
      edit(({ lights }) => ({
        lights: change(lights, lightId, (light) => ({ ...light, on: on ?? !light.on })),
      })),
    addLight: (light) => edit(({ lights }) => ({ lights: [...lights, light] })),
    updateLight: (lightId, fields) =>
      edit(({ lights }) => ({ lights: change(lights, lightId, (light) => ({ ...light, ...fields })) })),

    toggleGroup: (groupId, on) =>
      edit(({ lightGroups, lights }) => {
        const memberIds = lightGroups.find(({ id }) => id === groupId)?.memberIds ?? []
        // The group counts as on only if every member is a light that is on. With one of two
        // lights lit, a toggle lights both; with both lit, it turns both off.
        const isOn = memberIds.every((memberId) => lights.some(({ id, on }) => id === memberId && on))
        return {
          lights: lights.map((light) =>
            memberIds.includes(light.id) ? { ...light, on: on ?? !isOn } : light,
          ),
        }
      }),
    saveGroup: (group) => edit(({ lightGroups }) => ({ lightGroups: put(lightGroups, group, 'last') })),

    toggleChannel: (channelId, on) =>
      edit(({ channels }) => ({
        channels: change(channels, channelId, (channel) => ({ ...channel, on: on ?? !channel.on })),
      })),
    updateChannel: (channel) =>
      edit(({ channels }) => ({ channels: change(channels, channel.id, () => channel) })),

    saveScene: (scene) => edit(({ scenes }) => ({ scenes: put(scenes, scene, 'first') })),
    saveLinkage: (linkage) => edit(({ linkages }) => ({ linkages: put(linkages, linkage, 'first') })),
    toggleLinkage: (linkageId, enabled) =>
      edit(({ linkages }) => ({
        linkages: change(linkages, linkageId, (linkage) => ({ ...linkage, enabled })),
      })),

    async saveSchedule(schedule) {
      if (isKeptByCloud(schedule)) throw new Error('控制器定时必须通过云端保存')
      // Fixed before the first await, so a schedule still lands in the yard where saving began if
      // the user switches meanwhile.
      const place = demandSchedulePlace()
      const { accountId, yardId } = place
      const demandItsDevice = () => {
        if (isLocalScheduleRemoved(accountId, yardId, schedule)) throw new Error('设备已删除，无法保存旧定时')
      }
      demandItsDevice()
      await schedules.save(accountId, yardId, schedule).catch(failToSave)
      // The device may have been removed while the save was running. The entry just written is
      // then taken out again and the caller gets the same error as before the save.
      if (isLocalScheduleRemoved(accountId, yardId, schedule)) {
        await schedules.remove(accountId, yardId, schedule.id)
        demandItsDevice()
      }
      // Memory follows only after storage has succeeded, so a failed save leaves the shown list as
      // it was.
      setStored(place, (stored) => changeStoredSchedules(stored, { saved: [schedule] }))
    },

    async removeSchedule(scheduleId) {
      const place = demandSchedulePlace()
      // A failure here reaches the caller unwrapped, and the schedule stays in the list.
      await schedules.remove(place.accountId, place.yardId, scheduleId)
      setStored(place, (stored) => changeStoredSchedules(stored, { removedIds: [scheduleId] }))
    },

    async changeSchedules(changesOf) {
      const place = demandSchedulePlace()
      const { accountId, yardId } = place
      const isWelcome = (schedule: ScheduleDefinition) =>
        !isKeptByCloud(schedule) && !isLocalScheduleRemoved(accountId, yardId, schedule)
      // The filter runs when the repository asks for the changes, so it judges by the removals
      // known at that moment. Ids to remove pass unfiltered.
      const welcomeChanges = () => {
        const { removedIds, saved } = changesOf()
        return { removedIds, saved: saved.filter(isWelcome) }
      }
      const changes = await schedules.change(accountId, yardId, welcomeChanges).catch(failToSave)
      // With nothing saved or removed, the state isn't published again.
      if (changes.saved.length + changes.removedIds.length === 0) return
      setStored(place, (stored) => changeStoredSchedules(stored, changes))
    },

    async toggleSchedule(scheduleId, enabled) {
      // Searches the merged list on show. Since it saves through `saveSchedule`, a schedule kept
      // by the cloud is rejected, and a toggled one moves to the front: toggling b in stored [a,
      // b] gives [b, a].
      const schedule = get().activeYard.schedules.find(({ id }) => id === scheduleId)
      if (!schedule) throw new Error('schedule_not_found')
      await get().saveSchedule({ ...schedule, enabled })
    },

    updateYard: (fields) => edit(() => fields),
  }))

  function describeYards(): Yards {
    const id = activeYardId()
    const shown = yards().map((yard) => ({
      ...yard,
      selectedArea: yard.id === id ? shownArea(yard) : yard.selectedArea,
      schedules: shownSchedules(yard),
    }))
    const held = shown.find((yard) => yard.id === id)
    const activeYard = held ?? shown[0] ?? createEmptyYardWorkspace()
    const mayChange = held !== undefined && can(held.role, 'device.control')
    const { capabilities, profile } = account.getState()
    return {
      yards: shown,
      activeYard,
      activeYardId: id,
      canControl: mayChange,
      canEdit: mayChange,
      accountType: capabilities?.accountType ?? profile?.accountType ?? 'consumer',
    }
  }

  // Without an account the yard's own schedules are returned as they are. Otherwise stored ones
  // replace those with the same id, and schedules marked as removed locally are dropped from both.
  function shownSchedules({ id, schedules: own }: YardWorkspace): ScheduleDefinition[] {
    const place = schedulePlace(id)
    if (!place) return own
    return mergeStoredSchedules(own, storedSchedules.get(keyOf(place)) ?? []).filter(
      (schedule) => !isLocalScheduleRemoved(place.accountId, place.yardId, schedule),
    )
  }

  // Publishes at once and lets the read run on its own. When that read ends, `setStored` calls
  // `update` again; the loop stops there because `readKey` already matches.
  function update() {
    store.setState(describeYards())
    void readSchedules()
  }

  /** Changes the yard that is open, in memory only. */
  function edit(changesOf: (yard: YardWorkspace) => Partial<YardWorkspace>) {
    // Starts from the source's yard, not from the shown one, so merged schedules and the corrected
    // area aren't written back by `keep`. Without an open yard, nothing happens.
    const id = activeYardId()
    const yard = yards().find((candidate) => candidate.id === id)
    if (!yard) return
    keep({ ...yard, ...changesOf(yard) })
    update()
  }

  function schedulePlace(yardId = activeYardId()): SchedulePlace | null {
    const id = accountId()
    return id && yardId ? { accountId: id, yardId } : null
  }

  // For operations that can't go on without an account and a yard; `schedulePlace` returns null
  // for callers that can.
  function demandSchedulePlace(): SchedulePlace {
    const place = schedulePlace()
    if (!place) throw new Error('schedule_workspace_unavailable')
    return place
  }

  function setStored(
    place: SchedulePlace,
    changesOf: (stored: ScheduleDefinition[]) => ScheduleDefinition[],
  ) {
    storedSchedules.set(keyOf(place), changesOf(storedSchedules.get(keyOf(place)) ?? []))
    update()
  }

  /** Once for every yard that opens. */
  async function readSchedules() {
    const place = schedulePlace()
    const key = place && keyOf(place)
    if (key === readKey) return
    // Set before the await, so that updates arriving during the read don't start a second one.
    readKey = key
    if (!place) return
    const listed = await schedules.listReadable(place.accountId, place.yardId).catch(() => null)
    // A failed read leaves memory untouched. A result is also dropped if another yard has opened
    // meanwhile; coming back to the first reads it again.
    if (!listed || key !== readKey) return
    const kept = listed.filter(
      (schedule) =>
        !isKeptByCloud(schedule) && !isLocalScheduleRemoved(place.accountId, place.yardId, schedule),
    )
    // Memory wins over what was read: if a was saved during the read, listed [old a, b] and memory
    // [new a] give [new a, b].
    setStored(place, (stored) => mergeStoredSchedules(kept, stored))
  }

  function tellOf({ yardName: name, roleLeft }: LostRight) {
    const texts = { user: 'yards.becameUser', guest: 'yards.becameGuest', none: 'yards.accessLost' } as const
    toasts.getState().notify(tx(texts[roleLeft ?? 'none'], { name }), { variant: 'warning' })
  }

  function start() {
    const ends = [
      account.subscribe((state, before) => {
        // Compares by reference, so account changes outside `shownFields` don't rebuild the yards.
        if (shownFields.some((field) => state[field] !== before[field])) update()
        // Tells of a loss once, when a new `lostRight` value appears, not at each later account
        // change.
        if (state.lostRight && state.lostRight !== before.lostRight) tellOf(state.lostRight)
      }),
      toasts.subscribe(({ toast }) => store.setState({ toast })),
      subscribeLocalDeviceRemovals(({ accountId, yardId }) =>
        setStored({ accountId, yardId }, (stored) =>
          stored.filter((schedule) => !isLocalScheduleRemoved(accountId, yardId, schedule)),
        ),
      ),
      followLanguage(() => {
        relocalize()
        update()
      }),
    ]
    // Catches up with a toast that changed between creating the store and starting it.
    store.setState({ toast: toasts.getState().toast })
    update()
    return () => {
      // Makes a read still under way drop its result, and lets the next `start` read the same yard
      // again.
      readKey = null
      for (const end of ends) end()
    }
  }

  return Object.assign(store, { start })
}

/** Of the account's state, what the yards are made of. */
const shownFields = [
  'accountId',
  'activeYard',
  'areas',
  'members',
  'protectionsByYard',
  'yards',
  'capabilities',
  'profile',
] as const satisfies (keyof CorvaneState)[]

/** An area that was renamed or deleted after it was chosen would hide every device. */
const shownArea = ({ areas, selectedArea }: YardWorkspace) =>
  areas.includes(selectedArea) ? selectedArea : allAreas

/**
 * Returning `never` lets `.catch(failToSave)` keep the promise's result type. The original error
 * stays available as `cause`.
 */
function failToSave(cause: unknown): never {
  throw new Error('schedule_local_save_failed', { cause })
}

const keyOf = ({ accountId, yardId }: SchedulePlace) => `${accountId}:${yardId}`

/**
 * Untouched items keep their identity, and an unknown id changes none of them.
 */
const change = <Id, Item extends { id: Id }>(items: Item[], id: Id, changed: (item: Item) => Item): Item[] =>
  items.map((item) => (item.id === id ? changed(item) : item))

/** In place of the item with the same id; a new one goes to that end of the list. */
function put<Item extends { id: string }>(items: Item[], item: Item, end: 'first' | 'last'): Item[] {
  if (items.some(({ id }) => id === item.id)) return change(items, item.id, () => item)
  return end === 'first' ? [item, ...items] : [...items, item]
}

/**
 * `off` needs the very function given to `on`, so both use `listener` itself.
 */
function followLanguage(listener: () => void) {
  i18n.on('languageChanged', listener)
  return () => i18n.off('languageChanged', listener)
}
