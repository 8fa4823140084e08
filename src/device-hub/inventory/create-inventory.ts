// Reads the yard's devices from the cloud and from this phone, brings this phone's records in step with the cloud's, and
// shows the two together. The cloud's word counts for who is in the yard, the phone's for how a device is reached.

import {
  type CloudDeviceListItem,
  type CloudLightGroup,
  type CloudScene,
  CorvaneError,
  isBackendOutOfReach,
} from '../../cloud'
import { failureText } from '../../device-control'
import type { LocalDevice } from '../../domain'
import { keepKnown } from '../../platform/keep-known'
import { cleanUpAfterRemoval, leftBy } from '../clean-up'
import type { DeviceHubValues } from '../hub'
import type { HubBase, YardVisit } from '../hub-context'
import { readCompleteCloudInventory, staleCloudDeviceCaches } from './cloud-inventory'
import { type KnownPower, knownPowerOf, mergeCloudDevicePages, preserveNewerCloudPower } from './cloud-power'
import type { Inventory } from './inventory'
import { localIdsByCloudId, localValues, readLocalRecords } from './local-values'
import { mirrorCloudDevices } from './mirror'
import { purgeRemovedDevice } from './purge'
import { RefreshQueue } from './refresh-queue'
import { deviceInventoryRefreshIncludes, type RefreshTier } from './refresh-tiers'
import { RemovalMarks } from './removal-marks'
import { deviceCloudListTracer } from './tracers'

const pageSize = 50

/** So many devices are stored at a time. */
const mirrorSize = 200

export type HubInventory = Inventory & {
  loadMoreCloudDevices(): Promise<void>
  /** For a new scope: nothing is known, and nobody waits for the old scope's refreshes. */
  reset(): void
}

type ListName = 'devices' | 'groups' | 'scenes'

/** Null for what wasn't asked for or couldn't be read. */
type CloudAnswers = {
  inventory: Awaited<ReturnType<typeof readCompleteCloudInventory>> | null
  groups: CloudLightGroup[] | null
  scenes: CloudScene[] | null
  /** Of each list that was asked for; null where it came. */
  failures: ReadonlyMap<ListName, unknown>
}

export function createInventory(hub: HubBase): HubInventory {
  const { runtime, cloud } = hub
  const { localDevices, applicationService } = runtime
  const removals = new RemovalMarks()
  const queue = new RefreshQueue()
  /** Rises whenever reads that are under way stop to count. */
  let generation = 0
  let nextCursor: string | null = null
  let isReadingPage = false
  let lightGroups: readonly CloudLightGroup[] = []
  /** Why lists are missing: each stays here until it was read itself, whatever others come meanwhile. */
  const missing = new Map<ListName, string>()
  /** Of devices that were switched before the first list came, by cloud device id. */
  const earlyPower = new Map<string, KnownPower>()

  const dropReadsUnderWay = () => {
    generation += 1
  }

  /** Answers whether nothing has overtaken the work that begins now. */
  const followGeneration = (visit: YardVisit) => {
    const begunIn = generation
    return () => begunIn === generation && visit.isCurrent()
  }

  const request: Inventory['refresh'] = async (tier, { mustBegin, isQuiet } = {}) => {
    const visit = hub.visitYard()
    if (visit) await queue.request(tier, () => refresh(tier, visit, isQuiet), { mustBegin })
  }

  async function refresh(tier: RefreshTier, visit: YardVisit, isQuiet = false) {
    if (!visit.isCurrent()) return
    generation += 1
    if (!isQuiet) hub.set({ loading: true })
    try {
      await readAndShow(tier, visit, followGeneration(visit))
    } catch (failure) {
      if (visit.isCurrent()) noteFailures(new Map([['devices', failure]]))
    } finally {
      if (visit.isCurrent()) hub.set({ loading: false })
    }
  }

  function noteFailures(failures: CloudAnswers['failures']) {
    for (const [list, failure] of failures) {
      if (failure === null) missing.delete(list)
      else missing.set(list, failureText(failure))
    }
    const [error = null] = missing.values()
    hub.set({ error })
  }

  async function readAndShow(tier: RefreshTier, visit: YardVisit, isWanted: () => boolean) {
    const stored = await visit.after(readLocalRecords(hub, visit.scope))
    // On a slow network, or without one, the devices that the phone knows can be used at once.
    if (hub.get().devices.length === 0 && isWanted()) show(visit, stored, hub.get().cloudDevices)
    const answers = await readCloud(tier, visit, isWanted)
    if (!isWanted()) return

    const { inventory, groups, scenes } = answers
    const failures = new Map(answers.failures)
    const isCloudSilent = isSilent([...failures.values()])
    if (isCloudSilent !== null) hub.set({ isCloudSilent })
    if (inventory) {
      removals.forgetBoundAgain(visit.scope, inventory.items)
      await removeStaleCopies(visit, staleCloudDeviceCaches(stored.devices, inventory.items), isWanted)
      if (!isWanted()) return
      try {
        await mirror(visit, inventory.items)
      } catch (failure) {
        failures.set('devices', failure)
      }
    }
    const records = await readLocalRecords(hub, visit.scope)
    if (!isWanted()) return

    if (inventory) nextCursor = inventory.nextCursor
    show(visit, records, inventory ? withNewerPower(listed(visit, inventory.items)) : hub.get().cloudDevices)
    if (inventory) {
      hub.set({ cloudDeviceWarnings: inventory.warnings, cloudDevicesHasMore: nextCursor !== null })
    }
    // Members go by the ids of devices that may have come only now.
    showLightGroups(groups ?? lightGroups)
    if (scenes) hub.set({ cloudScenes: keepKnown(hub.get().cloudScenes, scenes) })
    noteFailures(failures)
  }

  /** Each subject is read by itself: one that fails leaves the others. */
  async function readCloud(
    tier: RefreshTier,
    visit: YardVisit,
    isWanted: () => boolean,
  ): Promise<CloudAnswers> {
    if (!cloud.isConfigured()) return nothingAsked
    const { yardId } = visit.scope
    const includes = deviceInventoryRefreshIncludes(tier)
    const assertCurrent = () => {
      visit.confirm()
      if (!isWanted()) throw new Error('cloud_inventory_changed')
    }
    const requestId = hub.createRequestId()
    const listRequest = () => ({ yardId, requestId: hub.createRequestId() })
    const [inventory, groups, scenes] = await Promise.allSettled([
      readCompleteCloudInventory({
        yardId,
        assertCurrent,
        readPage: (cursor) => readPage(yardId, cursor, requestId, cursor === null ? 'refresh' : 'loadMore'),
      }),
      includes.groups ? (async () => (await cloud.client().lightGroups?.list(listRequest())) ?? [])() : null,
      includes.scenes ? (async () => (await cloud.client().appScenes?.list(listRequest())) ?? [])() : null,
    ])
    const failures = new Map<ListName, unknown>([['devices', failureOf(inventory)]])
    if (includes.groups) failures.set('groups', failureOf(groups))
    if (includes.scenes) failures.set('scenes', failureOf(scenes))
    return { inventory: answerOf(inventory), groups: answerOf(groups), scenes: answerOf(scenes), failures }
  }

  const readPage = (yardId: string, cursor: string | null, requestId: string, operation: string) =>
    deviceCloudListTracer.trace({ operation, yardId, pageSize, cursor, requestId }, () =>
      cloud.client().devices.listByYard({ yardId, limit: pageSize, cursor, requestId }),
    )

  /** What belongs into the hub's list. */
  const listed = ({ scope }: YardVisit, items: readonly CloudDeviceListItem[]) =>
    items.filter((item) => item.cloudBound && !removals.has(scope, item.deviceId))

  /** A command may have been confirmed while the list was on its way. */
  function withNewerPower(items: readonly CloudDeviceListItem[]) {
    const known = new Map(earlyPower)
    for (const item of hub.get().cloudDevices) known.set(item.deviceId, item)
    return items.map((item) => preserveNewerCloudPower(known.get(item.deviceId), item))
  }

  const bindingIdOf = (cloudDeviceId: string | null) =>
    hub.get().cloudDevices.find(({ deviceId }) => deviceId === cloudDeviceId)?.bindingId ?? null

  const markRemoved: Inventory['markRemoved'] = (scope, cloudDeviceId) =>
    removals.add(scope, cloudDeviceId, bindingIdOf(cloudDeviceId))

  /** Takes devices off this phone that somebody has taken out of the yard. */
  async function removeStaleCopies(
    visit: YardVisit,
    devices: readonly LocalDevice[],
    isWanted: () => boolean,
  ) {
    const { scope } = visit
    for (const device of devices) {
      const binding = await localDevices.getBleBinding(device.id)
      if (!isWanted()) return
      await applicationService.disconnectDevice(scope, device.id).catch(() => {})
      const removed = await removeCopy(visit, device, isWanted)
      if (!removed) continue
      const { cloudDeviceId } = device
      // Of a binding that this phone never knew, the next one couldn't be told apart.
      const bindingId = bindingIdOf(cloudDeviceId)
      if (cloudDeviceId && bindingId) removals.add(scope, cloudDeviceId, bindingId)
      purge({ scope, cloudDeviceId, device, binding })
      await cleanUpAfterRemoval(hub, leftBy(device, removed))
    }
  }

  /** Whoever looks at a device stores it again meanwhile: with the same binding it's still the one that has left the yard. */
  async function removeCopy(
    { scope: { accountId, yardId } }: YardVisit,
    device: LocalDevice,
    isWanted: () => boolean,
  ) {
    for (let copy = device; ; ) {
      const removed = await localDevices.removeCachedScoped(accountId, yardId, copy, isWanted)
      const now = removed ? null : await localDevices.getScoped(accountId, yardId, device.id)
      const isStoredAgain =
        now !== null &&
        now.updatedAt !== copy.updatedAt &&
        now.cloudDeviceId === device.cloudDeviceId &&
        now.cloudBindingStatus === device.cloudBindingStatus
      if (!isStoredAgain || !isWanted()) return removed
      copy = now
    }
  }

  /** The first failure is thrown once all that can be stored is. */
  async function mirror(visit: YardVisit, items: readonly CloudDeviceListItem[]) {
    const isRemoved = (cloudDeviceId: string) => removals.has(visit.scope, cloudDeviceId)
    const failures: unknown[] = []
    const waiting = listed(visit, items)
    // In parts, so that whoever else needs the database gets a turn.
    for (let start = 0; start < waiting.length; start += mirrorSize) {
      visit.confirm()
      // The user may have removed some since.
      const part = waiting.slice(start, start + mirrorSize).filter(({ deviceId }) => !isRemoved(deviceId))
      failures.push(...(await mirrorCloudDevices(localDevices, visit.scope, part, isRemoved)))
    }
    if (failures.length > 0) throw failures[0]
  }

  function show(
    visit: YardVisit,
    records: Awaited<ReturnType<typeof readLocalRecords>>,
    cloudDevices: DeviceHubValues['cloudDevices'],
  ) {
    const devices = records.devices.filter(
      ({ cloudDeviceId }) => !cloudDeviceId || !removals.has(visit.scope, cloudDeviceId),
    )
    hub.set({ cloudDevices, ...localValues(hub, { ...records, devices }, cloudDevices) })
    return devices
  }

  const refreshAfterChange: Inventory['refreshAfterChange'] = async (device) => {
    const { refreshed, shown } = beginAnew()
    await shown
    const isOnlyHere = device && !device.cloudDeviceId
    if (!isOnlyHere) await refreshed
  }

  function beginAnew() {
    const visit = hub.visitYard()
    dropReadsUnderWay()
    const refreshed = request('full', { mustBegin: true })
    return { refreshed, shown: visit && showLocalChange(visit).catch(() => {}) }
  }

  async function showLocalChange(visit: YardVisit) {
    const records = await readLocalRecords(hub, visit.scope)
    if (visit.isCurrent()) show(visit, records, hub.get().cloudDevices)
  }

  async function reloadLocalDevices(visit: YardVisit) {
    const isWanted = followGeneration(visit)
    const records = await readLocalRecords(hub, visit.scope)
    return isWanted() ? show(visit, records, hub.get().cloudDevices) : null
  }

  async function loadMoreCloudDevices() {
    const visit = hub.visitYard()
    const cursor = nextCursor
    if (!visit || !cloud.isConfigured() || isReadingPage || cursor === null) return
    const isWanted = followGeneration(visit)
    isReadingPage = true
    hub.set({ loadingMoreCloudDevices: true })
    try {
      const { yardId } = visit.scope
      const page = await visit.after(readPage(yardId, cursor, hub.createRequestId(), 'loadMore'))
      if (!isWanted()) return
      await mirror(visit, page.items)
      const records = await readLocalRecords(hub, visit.scope)
      if (!isWanted()) return

      nextCursor = page.nextCursor
      const { cloudDevices, cloudDeviceWarnings } = hub.get()
      show(visit, records, mergeCloudDevicePages(cloudDevices, listed(visit, page.items)))
      hub.set({
        cloudDeviceWarnings: [...cloudDeviceWarnings, ...page.warnings],
        cloudDevicesHasMore: nextCursor !== null,
      })
      noteFailures(new Map([['devices', null]]))
    } catch (failure) {
      if (visit.isCurrent()) noteFailures(new Map([['devices', failure]]))
    } finally {
      if (visit.isCurrent()) {
        isReadingPage = false
        hub.set({ loadingMoreCloudDevices: false })
      }
    }
  }

  function showLightGroups(groups: readonly CloudLightGroup[]) {
    const accountId = hub.scopes.capture().accountId
    const localIds = localIdsByCloudId(hub.get().devices)
    lightGroups = groups
    const read = groups.map((group) => ({
      ...group,
      accountId,
      memberIds: group.memberIds.map((id) => localIds.get(id) ?? id),
      createdAt: 0,
      updatedAt: 0,
    }))
    hub.set({ lightGroups: keepKnown(hub.get().lightGroups, read) })
  }

  const purge: Inventory['purge'] = (removed) => purgeRemovedDevice(hub, removed)

  return {
    refresh: request,
    refreshAfterChange,
    showChange: async () => void (await beginAnew().shown),
    async refreshAtOnce() {
      const visit = hub.visitYard()
      if (visit) await refresh('full', visit)
    },
    refreshAnew(options) {
      queue.leaveRunning()
      return request('home', options)
    },
    dropReadsUnderWay,
    reloadLocalDevices,
    mirrorCloudDevices: mirror,
    loadMoreCloudDevices,
    cloudLightGroups: () => lightGroups,
    showLightGroups,
    keepPower: (cloudDeviceId, report) => void earlyPower.set(cloudDeviceId, knownPowerOf(report)),
    markRemoved,
    isRemoved: (scope, cloudDeviceId) => removals.has(scope, cloudDeviceId),
    forgetRemoval: (scope, deviceId) => removals.forget(scope, deviceId),
    purge,
    reset() {
      queue.reset()
      nextCursor = null
      isReadingPage = false
      lightGroups = []
      missing.clear()
      earlyPower.clear()
      runtime.cloudPresenceByDeviceId.clear()
    },
  }
}

const nothingAsked: CloudAnswers = {
  inventory: null,
  groups: null,
  scenes: null,
  failures: new Map([['devices', null]]),
}

const answerOf = <Answer>(settled: PromiseSettledResult<Answer>) =>
  settled.status === 'fulfilled' ? settled.value : null

const failureOf = (settled: PromiseSettledResult<unknown>): unknown =>
  settled.status === 'rejected' ? settled.reason : null

/** Null where nobody can tell: a single service may be down while the others work. */
function isSilent(failures: readonly unknown[]): boolean | null {
  if (!failures.every((failure) => isBackendOutOfReach(failure) || isSignedOut(failure))) return false
  return failures.length > 1 ? true : null
}

const isSignedOut = (failure: unknown) =>
  failure instanceof CorvaneError && failure.code === 'unauthenticated'
