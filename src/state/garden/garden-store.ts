import { createStore } from 'zustand'
import { recordErrorDiagnostic } from '../../cloud'
import { can } from '../../device-control'
import type { ScheduleDefinition, YardRole } from '../../domain'
import { i18n, tx } from '../../i18n'
import { isLocalScheduleRemoved, subscribeLocalDeviceRemovals } from '../../storage/local-device-removals'
import { LocalScheduleRepository } from '../../storage/local-schedule-repository'
import type { CorvaneState, CorvaneStore, LostRight } from '../account'
import type { ToastStore } from '../toast'
import { cloudYardWorkspace } from './cloud-yard-workspace'
import { createInitialYards, relocalizeMockYard, revealedDemoYard } from './demo-yards'
import type { GardenState, GardenStore } from './garden-state'
import { changeStoredSchedules, isKeptByCloud, mergeStoredSchedules } from './yard-schedules'
import {
  allAreas,
  createEmptyYardWorkspace,
  type WorkspaceMember,
  type YardWorkspace,
} from './yard-workspace'

type Surroundings = {
  account: CorvaneStore
  toasts: ToastStore
  schedules?: Pick<LocalScheduleRepository, 'listReadable' | 'save' | 'remove' | 'change'>
  now?: () => number
}

type Yards = Pick<
  GardenState,
  'yards' | 'activeYard' | 'activeYardId' | 'canControl' | 'canEdit' | 'accountType'
>

/** Where the schedules of one yard are kept. */
type SchedulePlace = { accountId: string; yardId: string }

const demoAccountId = 'local-demo'

export function createGardenStore({
  account,
  toasts,
  schedules = new LocalScheduleRepository(),
  now = () => Date.now(),
}: Surroundings): GardenStore {
  let demoYards = createInitialYards().map(revealedDemoYard)
  let demoYardId = demoYards[0]?.id ?? ''
  /** What the user has changed in yards of the cloud, by account and yard. */
  const cloudEdits = new Map<string, YardWorkspace>()
  const storedSchedules = new Map<string, ScheduleDefinition[]>()
  /** The yard whose schedules were read last. */
  let readKey: string | null = null

  const isDemo = () => account.getState().authStatus === 'unconfigured'

  const store = createStore<GardenState>()((_, get) => ({
    ...describeYards(),
    toast: toasts.getState().toast,
    notify: toasts.getState().notify,
    clearToast: toasts.getState().clearToast,

    async switchYard(yardId) {
      if (isDemo()) {
        demoYardId = yardId
        update()
        return
      }
      try {
        await account.getState().switchYard(yardId)
      } catch (failure) {
        recordErrorDiagnostic(failure)
        get().notify(tx('yards.switchFailed'), { variant: 'error' })
      }
    },

    setArea: (selectedArea) => edit(() => ({ selectedArea })),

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
      const place = demandSchedulePlace()
      const { accountId, yardId } = place
      const demandItsDevice = () => {
        if (isLocalScheduleRemoved(accountId, yardId, schedule)) throw new Error('设备已删除，无法保存旧定时')
      }
      demandItsDevice()
      await schedules.save(accountId, yardId, schedule).catch(failToSave)
      if (isLocalScheduleRemoved(accountId, yardId, schedule)) {
        await schedules.remove(accountId, yardId, schedule.id)
        demandItsDevice()
      }
      setStored(place, (stored) => changeStoredSchedules(stored, { saved: [schedule] }))
    },

    async removeSchedule(scheduleId) {
      const place = demandSchedulePlace()
      await schedules.remove(place.accountId, place.yardId, scheduleId)
      setStored(place, (stored) => changeStoredSchedules(stored, { removedIds: [scheduleId] }))
    },

    async changeSchedules(changesOf) {
      const place = demandSchedulePlace()
      const { accountId, yardId } = place
      const isWelcome = (schedule: ScheduleDefinition) =>
        !isKeptByCloud(schedule) && !isLocalScheduleRemoved(accountId, yardId, schedule)
      const welcomeChanges = () => {
        const { removedIds, saved } = changesOf()
        return { removedIds, saved: saved.filter(isWelcome) }
      }
      const changes = await schedules.change(accountId, yardId, welcomeChanges).catch(failToSave)
      if (changes.saved.length + changes.removedIds.length === 0) return
      setStored(place, (stored) => changeStoredSchedules(stored, changes))
    },

    async toggleSchedule(scheduleId, enabled) {
      const schedule = get().activeYard.schedules.find(({ id }) => id === scheduleId)
      if (!schedule) throw new Error('schedule_not_found')
      await get().saveSchedule({ ...schedule, enabled })
    },

    addYard(yard) {
      demoYards = [...demoYards, yard]
      demoYardId = yard.id
      update()
    },
    updateYard: (fields) => edit(() => fields),

    async findMemberByEmail(email) {
      if (!isDemo()) return account.getState().findMemberByEmail(activeYardId(), email)
      return {
        userId: `member-${email.toLowerCase()}`,
        displayName: nameIn(email),
        avatarUrl: null,
        maskedEmail: email,
        accountType: 'consumer',
        alreadyMember: false,
      }
    },

    async addMember(email, role) {
      if (!isDemo()) {
        await account.getState().addMemberByEmail(activeYardId(), email, role)
        return
      }
      const member: WorkspaceMember = {
        id: `member-${now()}`,
        name: nameIn(email.trim()),
        accountLabel: tx('yards.emailAccount'),
        email: email.trim().toLowerCase(),
        ...inRole(role),
      }
      edit(({ members }) => ({ members: [...members, member] }))
    },

    async updateMemberRole(memberId, role) {
      if (!isDemo()) await account.getState().updateMemberRole(activeYardId(), memberId, role)
      else
        edit(({ members }) => ({
          members: change(members, memberId, (member) => ({ ...member, ...inRole(role) })),
        }))
    },

    async removeMember(memberId) {
      if (!isDemo()) await account.getState().removeMember(activeYardId(), memberId)
      else edit(({ members }) => ({ members: members.filter(({ id }) => id !== memberId) }))
    },

    async deliverOwnershipToEmail(email) {
      if (!isDemo()) await account.getState().deliverOwnershipByEmail(activeYardId(), email)
      else get().notify(tx('yards.noCloudDeliver'), { variant: 'info' })
    },

    async assignOwnershipToMember(memberId) {
      if (!isDemo()) {
        await account.getState().assignOwnershipToMember(activeYardId(), memberId)
        return
      }
      edit(({ members }) => ({
        role: 'guest',
        members: members.map((member) => {
          if (member.id === memberId) return { ...member, ...inRole('owner') }
          return member.role === 'owner' ? { ...member, ...inRole('guest') } : member
        }),
      }))
    },

    async revokeOwnership(handoverId, yardNameConfirmation) {
      if (!isDemo()) await account.getState().revokeOwnership(handoverId, yardNameConfirmation)
      else get().notify(tx('yards.noCloudRevoke'), { variant: 'info' })
    },
  }))

  function activeYardId(): string {
    if (isDemo()) return demoYardId
    const { activeYard, yards } = account.getState()
    return activeYard?.id ?? yards[0]?.id ?? ''
  }

  /** Without the schedules that this phone stores. */
  function workspaces(): YardWorkspace[] {
    if (isDemo()) return demoYards
    const state = account.getState()
    return state.yards.map((yard) => cloudYardWorkspace(yard, state, cloudEdits.get(editKey(yard.id))))
  }

  function describeYards(): Yards {
    const id = activeYardId()
    const yards = workspaces().map((yard) => ({
      ...yard,
      selectedArea: yard.id === id ? shownArea(yard) : yard.selectedArea,
      schedules: shownSchedules(yard),
    }))
    const held = yards.find((yard) => yard.id === id)
    const activeYard = held ?? yards[0] ?? createEmptyYardWorkspace()
    const mayChange = held !== undefined && can(held.role, 'device.control')
    const { capabilities, profile } = account.getState()
    return {
      yards,
      activeYard,
      activeYardId: id,
      canControl: mayChange,
      canEdit: mayChange,
      accountType: capabilities?.accountType ?? profile?.accountType ?? 'consumer',
    }
  }

  function shownSchedules({ id, schedules: own }: YardWorkspace): ScheduleDefinition[] {
    const place = schedulePlace(id)
    if (!place) return own
    return mergeStoredSchedules(own, storedSchedules.get(keyOf(place)) ?? []).filter(
      (schedule) => !isLocalScheduleRemoved(place.accountId, place.yardId, schedule),
    )
  }

  function editKey(yardId: string) {
    return `${account.getState().accountId ?? 'signed-out'}:${yardId}`
  }

  function update() {
    store.setState(describeYards())
    void readSchedules()
  }

  /** Changes the yard that is open, in memory only. */
  function edit(changesOf: (yard: YardWorkspace) => Partial<YardWorkspace>) {
    const id = activeYardId()
    const yard = workspaces().find((candidate) => candidate.id === id)
    if (!yard) return
    const edited = { ...yard, ...changesOf(yard) }
    if (isDemo()) demoYards = demoYards.map((candidate) => (candidate.id === id ? edited : candidate))
    else cloudEdits.set(editKey(id), edited)
    update()
  }

  function schedulePlace(yardId = activeYardId()): SchedulePlace | null {
    const accountId = isDemo() ? demoAccountId : account.getState().accountId
    return accountId && yardId ? { accountId, yardId } : null
  }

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
    readKey = key
    if (!place) return
    const listed = await schedules.listReadable(place.accountId, place.yardId).catch(() => null)
    if (!listed || key !== readKey) return
    const kept = listed.filter(
      (schedule) =>
        !isKeptByCloud(schedule) && !isLocalScheduleRemoved(place.accountId, place.yardId, schedule),
    )
    setStored(place, (stored) => mergeStoredSchedules(kept, stored))
  }

  function tellOf({ yardName: name, roleLeft }: LostRight) {
    const text = tx(roleLeft ? 'yards.becameGuest' : 'yards.accessLost', { name })
    toasts.getState().notify(text, { variant: 'warning' })
  }

  function start() {
    const ends = [
      account.subscribe((state, before) => {
        if (shownFields.some((field) => state[field] !== before[field])) update()
        if (state.lostRight && state.lostRight !== before.lostRight) tellOf(state.lostRight)
      }),
      toasts.subscribe(({ toast }) => store.setState({ toast })),
      subscribeLocalDeviceRemovals(({ accountId, yardId }) =>
        setStored({ accountId, yardId }, (stored) =>
          stored.filter((schedule) => !isLocalScheduleRemoved(accountId, yardId, schedule)),
        ),
      ),
      followLanguage(() => {
        demoYards = demoYards.map(relocalizeMockYard)
        for (const [key, yard] of cloudEdits) cloudEdits.set(key, relocalizeMockYard(yard))
        update()
      }),
    ]
    store.setState({ toast: toasts.getState().toast })
    update()
    return () => {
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

function failToSave(cause: unknown): never {
  throw new Error('schedule_local_save_failed', { cause })
}

const keyOf = ({ accountId, yardId }: SchedulePlace) => `${accountId}:${yardId}`

const inRole = (role: YardRole) => ({ role, roleLabel: tx(`roles.${role}`) })

const nameIn = (email: string) => email.split('@')[0] ?? ''

const change = <Id, Item extends { id: Id }>(items: Item[], id: Id, changed: (item: Item) => Item): Item[] =>
  items.map((item) => (item.id === id ? changed(item) : item))

/** In place of the item with the same id; a new one goes to that end of the list. */
function put<Item extends { id: string }>(items: Item[], item: Item, end: 'first' | 'last'): Item[] {
  if (items.some(({ id }) => id === item.id)) return change(items, item.id, () => item)
  return end === 'first' ? [item, ...items] : [...items, item]
}

function followLanguage(listener: () => void) {
  i18n.on('languageChanged', listener)
  return () => i18n.off('languageChanged', listener)
}
