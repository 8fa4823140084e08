// The controllers of one account in one yard, for as long as both are active. Whatever arrives later finds the
// session over and changes nothing that is shown.

import { UnansweredWrites } from '../../cloud'
import {
  type CloudMultiChannelPort,
  type ControllerObservation,
  controllerLampPower,
  controllerOperationObservationKey,
  controllerOutputPower,
  controllerTargetKey,
  createCloudMultiChannelPort,
  createControllerObservation,
  type MultiChannelController,
  newestOutputs,
  presentDeviceListControllers,
  presentStoredControllers,
} from '../../cloud-control'
import { failureText } from '../../device-control'
import type { ControllerLightingRequest, ControllerRequestIdentity } from '../../domain'
import { keepKnown } from '../../platform/keep-known'
import { isLocalDeviceRemoved, type LocalDeviceRemoval } from '../../storage/local-device-removals'
import { type CommandedPart, wishKeysOf } from './controller-parts'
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

export class ControllerSession {
  readonly accountId: string
  readonly yardId: string
  readonly port: CloudMultiChannelPort
  readonly observation: ControllerObservation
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
  /** The keys of the writes that run now. */
  readonly #writes = new Set<string>()
  readonly #groupChangeCounts = new Map<string, number>()
  /** They're waiting for something to become so. */
  readonly #waiting = new Set<() => void>()
  #detailReads = 0
  /** Of work that nobody waited for, such as storing the list; gone with the next list that was stored. */
  #failure: string | null = null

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
    this.observation = this.#createObservation()
  }

  get isReadingDetails(): boolean {
    return this.#detailReads > 0
  }

  get error(): string | null {
    return this.unread.firstFailure ?? this.#failure
  }

  end() {
    this.isOver = true
    this.observation.dispose()
    for (const check of this.#waiting) check()
  }

  /** To be asked after every wait whose result matters to the caller. */
  demandCurrent() {
    if (this.isOver) throw new Error('active_workspace_changed')
  }

  find(controllerId: string): MultiChannelController | null {
    return this.devices.find(({ id }) => id === controllerId) ?? null
  }

  /** Whether a command to one of its outputs or lamps is on its way, and still waited for. */
  isCommanded(controllerId: string, part: CommandedPart): boolean {
    const controller = this.find(controllerId)
    if (!controller) return false
    const keys = wishKeysOf(controller, part)
    return (controller.operations ?? []).some(
      (operation) =>
        operation.executionStatus === 'pending' &&
        !this.timedOutKeys.has(controllerOperationObservationKey(operation)) &&
        wishKeysOf(controller, controllerTargetKey(operation.target)).some((key) => keys.includes(key)),
    )
  }

  changed() {
    if (this.isOver) return
    this.#onChange()
    for (const check of this.#waiting) check()
  }

  /** Ends with the session, too. */
  until(isSo: () => boolean): Promise<void> {
    return new Promise((resolve) => {
      const check = () => {
        if (!this.isOver && !isSo()) return
        this.#waiting.delete(check)
        resolve()
      }
      this.#waiting.add(check)
      check()
    })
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
    this.devices = keepKnown(this.devices, devices.map(withToldPower))
    this.unread.keepOnly(this.devices.map(({ id }) => id))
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
  }

  remove({ accountId, yardId, deviceIds }: LocalDeviceRemoval) {
    if (accountId !== this.accountId || yardId !== this.yardId) return
    this.show(this.devices.filter(({ id }) => !deviceIds.includes(id)))
  }

  isWriting(key: string): boolean {
    return this.#writes.has(key)
  }

  /** One write at a time under each key; gives the function that ends it. */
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

  /** To be asked before the groups are read, and what it gives to be called then: they show whether the change arrived. */
  watchDiscardedChange(controllerId: string): () => void {
    const pending = this.pendingGroupChanges.get(controllerId)
    return pending?.isDiscarded ? () => this.pendingGroupChanges.settle(controllerId, pending) : () => {}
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
        })
        return applyControllerStatuses(this.devices, statuses)
      },
      onRead: () => {
        // The list may have changed again, so the answers join the newest one.
        this.takeInBackground(applyControllerStatuses(this.devices, statuses))
      },
      onError: (failure) => this.keepError(failure),
      onTimeouts: (keys) => {
        this.timedOutKeys = new Set(keys)
        this.changed()
      },
    })
  }

  #project(listed: MultiChannelController): MultiChannelController {
    const current = this.find(listed.id)
    if (!current) return listed
    const { name, model, areaId, homeVisible, online } = listed
    return {
      ...current,
      name,
      model,
      areaId,
      homeVisible,
      online,
      outputs: newestOutputs(current.outputs, listed.outputs),
      operations: current.operations ?? [],
    }
  }
}

/** Until reports are read again, outputs and lamps are as they were last told to be. */
const withToldPower = (controller: MultiChannelController): MultiChannelController => ({
  ...controller,
  outputs: controller.outputs.map((output) => ({
    ...output,
    on: controllerOutputPower(output, controller.operations),
  })),
  endpoints: controller.endpoints.map((lamp) => ({
    ...lamp,
    on: controllerLampPower(lamp, controller.operations),
  })),
})
