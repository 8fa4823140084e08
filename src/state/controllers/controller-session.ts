// The controllers of one account in one yard, for as long as both are active. Whatever arrives later finds the
// session over and changes nothing that is shown.

import { UnansweredWrites } from '../../cloud'
import {
  type CloudMultiChannelPort,
  type ControllerObservation,
  controllerLampPower,
  controllerOperationObservationKey,
  createCloudMultiChannelPort,
  createControllerObservation,
  type MultiChannelController,
  presentDeviceListControllers,
  presentStoredControllers,
} from '../../cloud-control'
import { failureText } from '../../device-control'
import type { ControllerLightingRequest, ControllerOperation, ControllerRequestIdentity } from '../../domain'
import { keepKnown } from '../../platform/keep-known'
import { isLocalDeviceRemoved, type LocalDeviceRemoval } from '../../storage/local-device-removals'
import {
  controllerIdsNeedingInventoryRefresh,
  controllerOutputsAfterInventoryRefresh,
} from './inventory-refresh'
import { InventoryWaits } from './inventory-waits'
import {
  applyControllerStatuses,
  type ControllerStatuses,
  mobileControllerObservationKeys,
  refreshControllerOperationStatuses,
} from './operation-statuses'
import { storeOnPhone } from './phone-copy'
import type { ControllersSurroundings } from './surroundings'
import { type ControllerPart, UnreadParts } from './unread-parts'
import type { PendingGroupChange } from './writes/group-changes'
import { ControllerRequestTracker } from './writes/request-tracker'

export class ControllerSession {
  readonly accountId: string
  readonly yardId: string
  readonly port: CloudMultiChannelPort
  readonly observation: ControllerObservation
  /** Commands whose outcome is open, by target key. */
  readonly requests = new ControllerRequestTracker()
  /** By controller id. */
  readonly pendingGroupChanges = new UnansweredWrites<PendingGroupChange>(() => {
    throw new Error('controller_group_request_unconfirmed')
  })
  readonly unread = new UnreadParts()
  /** By target key. */
  readonly lightingSaves = new UnansweredWrites<ControllerLightingRequest>()

  devices: readonly MultiChannelController[] = []
  timedOutKeys: ReadonlySet<string> = new Set()
  isOver = false

  readonly #surroundings: ControllersSurroundings
  readonly #onChange: () => void
  /** The target keys of the writes that run now. */
  readonly #writes = new Set<string>()
  readonly #inventoryWaits: InventoryWaits
  readonly #groupChangeCounts = new Map<string, number>()
  /** How many commands to a controller's outputs have ended. */
  readonly #outputChangeCounts = new Map<string, number>()
  #detailReads = 0
  /** Of work that nobody waited for, such as storing the list; gone with the next list that was stored. */
  #failure: string | null = null
  #projectedList: readonly unknown[] = []

  constructor(
    scope: { accountId: string; yardId: string },
    surroundings: ControllersSurroundings,
    onChange: () => void,
  ) {
    this.accountId = scope.accountId
    this.yardId = scope.yardId
    this.#surroundings = surroundings
    this.#onChange = onChange
    this.port = createCloudMultiChannelPort(surroundings.cloud.client(), surroundings.createRequestId)
    this.#inventoryWaits = new InventoryWaits(surroundings, () => this.projectInventory())
    this.observation = this.#createObservation()
  }

  get isReadingDetails(): boolean {
    return this.#detailReads > 0
  }

  get error(): string | null {
    return this.unread.firstFailure ?? this.#failure
  }

  get runningWrites(): ReadonlySet<string> {
    return this.#writes
  }

  get awaitsInventory(): { has(controllerId: string): boolean } {
    return this.#inventoryWaits
  }

  end() {
    this.isOver = true
    this.observation.dispose()
    this.settleInventoryRefresh(this.devices.map(({ id }) => id))
  }

  /** To be asked after every wait whose result matters to the caller. */
  demandCurrent() {
    if (this.isOver) throw new Error('active_workspace_changed')
  }

  find(controllerId: string): MultiChannelController | null {
    return this.devices.find(({ id }) => id === controllerId) ?? null
  }

  changed() {
    if (!this.isOver) this.#onChange()
  }

  /** For failures of work that nobody waits for. */
  keepError(failure: unknown) {
    this.#failure = failureText(failure)
    this.changed()
  }

  /** It's asked for again, unless the controller isn't in the yard, or no longer. */
  keepUnread(controllerId: string, part: ControllerPart, failure: unknown) {
    if (!this.find(controllerId)) return this.keepError(failure)
    this.unread.add(controllerId, part, failure)
    this.changed()
  }

  show(devices: readonly MultiChannelController[]) {
    if (this.isOver) return
    this.devices = keepKnown(this.devices, devices.map(withLampPower))
    this.unread.keepOnly(this.devices.map(({ id }) => id))
    this.requests.observe(devices.flatMap(({ operations = [] }) => operations))
    this.observation.observe(devices)
    this.changed()
  }

  replace(controllerId: string, change: (controller: MultiChannelController) => MultiChannelController) {
    this.show(
      this.devices.map((controller) => (controller.id === controllerId ? change(controller) : controller)),
    )
  }

  /** Shows the list at once and then stores it on this phone, where the device hub looks a controller up. */
  async take(devices: readonly MultiChannelController[]) {
    if (this.isOver) return
    this.requestInventoryRefresh(
      controllerIdsNeedingInventoryRefresh(this.devices, devices, this.timedOutKeys),
    )
    this.show(devices.filter(({ id }) => !isLocalDeviceRemoved(this.accountId, this.yardId, id)))
    const { localDevices } = this.#surroundings
    await Promise.all(this.devices.map((controller) => storeOnPhone(localDevices, this, controller)))
    if (this.#failure === null) return
    this.#failure = null
    this.changed()
  }

  takeInBackground(devices: readonly MultiChannelController[]) {
    this.take(devices).catch((failure) => this.keepError(failure))
  }

  /** Brings the device hub's list in: which controllers there are, and what it says of each. */
  projectInventory() {
    if (this.isOver) return
    const { cloudDevices, devices } = this.#surroundings.hub.getState()
    // For a moment after the yard has changed, the hub still holds the devices of the one before.
    const isOwn = ({ yardId }: { yardId: string }) => yardId === this.yardId
    const stored = presentStoredControllers(devices.filter(isOwn))
    const visibility = new Map(stored.map(({ id, homeVisible }) => [id, homeVisible]))
    const listed = presentDeviceListControllers(
      cloudDevices.filter(isOwn),
      (id) => visibility.get(id) ?? true,
    )
    // Until the cloud's list is there, and without a network, the phone's own records tell which there are.
    const listedIds = new Set(listed.map(({ id }) => id))
    const others = stored.filter(({ id }) => !listedIds.has(id))
    this.takeInBackground([
      ...listed.map((controller) => this.#project(controller)),
      ...others.map((controller) => this.find(controller.id) ?? controller),
    ])
    this.#askAboutTimeouts(cloudDevices)
  }

  /** What is no longer waited for may have ended since, and would lock its target until somebody asks. */
  #askAboutTimeouts(list: readonly unknown[]) {
    if (list !== this.#projectedList && this.timedOutKeys.size > 0) void this.observation.refresh()
    this.#projectedList = list
  }

  remove({ accountId, yardId, deviceIds }: LocalDeviceRemoval) {
    if (accountId !== this.accountId || yardId !== this.yardId) return
    this.settleInventoryRefresh(deviceIds)
    this.show(this.devices.filter(({ id }) => !deviceIds.includes(id)))
  }

  /** Until a fresh device list is there, the controllers' outputs stay as shown and locked. */
  requestInventoryRefresh(controllerIds: readonly string[]) {
    if (this.isOver || controllerIds.length === 0) return
    for (const id of controllerIds) {
      this.#outputChangeCounts.set(id, (this.#outputChangeCounts.get(id) ?? 0) + 1)
    }
    this.#inventoryWaits.begin(controllerIds)
    this.changed()
  }

  settleInventoryRefresh(controllerIds: readonly string[]) {
    this.#inventoryWaits.forget(controllerIds)
  }

  isWriting(key: string): boolean {
    return this.#writes.has(key)
  }

  /** One write at a time for each target; gives the function that ends it. */
  beginWrite(key: string): () => void {
    if (this.#writes.has(key)) throw new Error('controller_operation_in_progress')
    this.#writes.add(key)
    this.changed()
    return () => {
      this.#writes.delete(key)
      this.changed()
    }
  }

  /** No statuses are read meanwhile, and those that are being read are dropped. */
  async withoutReads<Result>(write: () => Promise<Result>): Promise<Result> {
    this.observation.beginWrite()
    try {
      return await write()
    } finally {
      this.observation.endWrite()
    }
  }

  async whileReadingDetails(read: () => Promise<void>) {
    this.#detailReads += 1
    this.changed()
    try {
      await read()
    } finally {
      this.#detailReads -= 1
      this.changed()
    }
  }

  countGroupChange(controllerId: string) {
    this.#groupChangeCounts.set(controllerId, (this.#groupChangeCounts.get(controllerId) ?? 0) + 1)
  }

  /** Gives the question whether groups that were asked for now may still be shown: no change has begun since. */
  watchGroupChanges(controllerId: string): () => boolean {
    const count = this.#groupChangeCounts.get(controllerId)
    return () =>
      !this.isOver &&
      !this.isWriting(`${controllerId}:groups`) &&
      count === this.#groupChangeCounts.get(controllerId)
  }

  /** The same for outputs: no command to them has ended since. */
  watchOutputChanges(controllerId: string): () => boolean {
    const count = this.#outputChangeCounts.get(controllerId)
    return () => count === this.#outputChangeCounts.get(controllerId)
  }

  #createObservation(): ControllerObservation {
    const { cloud, createRequestId } = this.#surroundings
    const { controllerGroups } = cloud.client()
    const port = {
      ...this.port,
      readGroups:
        controllerGroups && ((request: ControllerRequestIdentity) => controllerGroups.list(request)),
    }
    let statuses: ControllerStatuses = { operations: [], groupSnapshots: [] }

    return createControllerObservation({
      intervalMs: 5000,
      fastIntervalMs: 1000,
      fastWindowMs: 10_000,
      windowMs: 60_000,
      observationKeys: mobileControllerObservationKeys,
      read: async () => {
        statuses = await refreshControllerOperationStatuses({
          controllers: this.devices,
          yardId: this.yardId,
          port,
          createRequestId,
          unansweredRequestIds: (controllerId) => this.requests.unansweredRequestIds(controllerId),
        })
        return applyControllerStatuses(this.devices, statuses)
      },
      onRead: () => {
        // The list may have changed again, so the answers join the newest one.
        this.takeInBackground(applyControllerStatuses(this.devices, statuses))
      },
      onError: (failure) => this.keepError(failure),
      onTimeouts: (keys) => this.#takeTimeouts(keys),
    })
  }

  /** A command that is given up holds no outputs any more, so it's time to look what became of them. */
  #takeTimeouts(keys: readonly string[]) {
    const isGivenUp = (operation: ControllerOperation) => {
      const key = controllerOperationObservationKey(operation)
      return operation.target.kind === 'output' && keys.includes(key) && !this.timedOutKeys.has(key)
    }
    const affected = this.devices.filter(({ operations = [] }) => operations.some(isGivenUp))
    this.timedOutKeys = new Set(keys)
    this.changed()
    this.requestInventoryRefresh(affected.map(({ id }) => id))
  }

  #project(listed: MultiChannelController): MultiChannelController {
    const current = this.find(listed.id)
    if (!current) return listed
    const { name, model, areaId, homeVisible, online } = listed
    const isWaiting = this.#inventoryWaits.has(listed.id)
    return {
      ...current,
      name,
      model,
      areaId,
      homeVisible,
      online,
      outputs: controllerOutputsAfterInventoryRefresh(current, listed, isWaiting, this.timedOutKeys),
      operations: current.operations ?? [],
    }
  }
}

/** Only details tell of the lamps. Until they're read again, a lamp is as it was last told to be. */
const withLampPower = (controller: MultiChannelController): MultiChannelController => ({
  ...controller,
  endpoints: controller.endpoints.map((lamp) => ({
    ...lamp,
    on: controllerLampPower(lamp, controller.operations),
  })),
})
