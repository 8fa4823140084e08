// Remembers, for as long as the app runs, which devices and schedules were removed in which yard. Copies that
// arrive later, such as a cloud list read before the removal, must not bring them back.

import { isPlainRecord } from '../domain'
import { callListeners } from '../platform/listeners'

export type LocalDeviceRemoval = {
  accountId: string
  yardId: string
  /** The device's local id and its cloud id. */
  deviceIds: readonly string[]
  removedScheduleIds: readonly string[]
}

type RemovalListener = (removal: LocalDeviceRemoval) => void

type Removed = { deviceIds: ReadonlySet<string>; scheduleIds: ReadonlySet<string> }

/** One entry for each removal, so that all of it can be taken back. */
const removedByYard = new Map<string, Removed[]>()
const listeners = new Set<RemovalListener>()

/** To be called once the removal is committed. */
export function publishLocalDeviceRemoval(event: LocalDeviceRemoval) {
  const removal = {
    ...event,
    deviceIds: [...new Set(event.deviceIds)],
    removedScheduleIds: [...new Set(event.removedScheduleIds)],
  }
  remember(removal)
  callListeners(listeners, removal)
}

/**
 * For a device that is in the yard again, under the local or the cloud id that it had. What went with it is welcome
 * again too.
 */
export function forgetLocalDeviceRemoval(accountId: string, yardId: string, deviceId: string) {
  const others = removalsOf(accountId, yardId).filter(({ deviceIds }) => !deviceIds.has(deviceId))
  removedByYard.set(yardKey(accountId, yardId), others)
}

export function subscribeLocalDeviceRemovals(listener: RemovalListener) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function isLocalDeviceRemoved(accountId: string, yardId: string, deviceId: string): boolean {
  return removalsOf(accountId, yardId).some(({ deviceIds }) => deviceIds.has(deviceId))
}

/** Takes a schedule definition as it comes out of a store or the cloud. */
export function isLocalScheduleRemoved(accountId: string, yardId: string, definition: unknown): boolean {
  if (!isPlainRecord(definition)) return false
  return removalsOf(accountId, yardId).some(
    ({ deviceIds, scheduleIds }) =>
      holds(scheduleIds, definition.id) || localScheduleReferencesDevices(definition, deviceIds),
  )
}

/** Whether the schedule acts on one of the devices, on a part of one, or is carried out by one. */
export function localScheduleReferencesDevices(definition: unknown, deviceIds: ReadonlySet<string>): boolean {
  if (!isPlainRecord(definition) || !isPlainRecord(definition.target)) return false
  const { target, deliveryBinding } = definition
  if (target.kind === 'device' && holds(deviceIds, target.id)) return true
  if (target.kind === 'endpoint' || target.kind === 'multi-channel-selection') {
    if (holds(deviceIds, target.parentDeviceId)) return true
  }
  return isPlainRecord(deliveryBinding) && holds(deviceIds, deliveryBinding.controllerId)
}

function remember({ accountId, yardId, deviceIds, removedScheduleIds }: LocalDeviceRemoval) {
  const removed = { deviceIds: new Set(deviceIds), scheduleIds: new Set(removedScheduleIds) }
  removedByYard.set(yardKey(accountId, yardId), [...removalsOf(accountId, yardId), removed])
}

const removalsOf = (accountId: string, yardId: string) => removedByYard.get(yardKey(accountId, yardId)) ?? []

const yardKey = (accountId: string, yardId: string) => JSON.stringify([accountId, yardId])

const holds = (ids: ReadonlySet<string>, id: unknown) => typeof id === 'string' && ids.has(id)
