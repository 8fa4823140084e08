// Remembers, for as long as the app runs, which devices and schedules were removed in which yard. Copies that
// arrive later, such as a cloud list read before the removal, must not bring them back.

import { isPlainRecord } from '../domain/plain-values'
import { callListeners } from '../platform/listeners'

export type LocalDeviceRemoval = {
  accountId: string
  yardId: string
  /** The device's local id and its cloud id. */
  deviceIds: readonly string[]
  removedScheduleIds: readonly string[]
}

type RemovalListener = (removal: LocalDeviceRemoval) => void

const removedByYard = new Map<string, { deviceIds: Set<string>; scheduleIds: Set<string> }>()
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

export function subscribeLocalDeviceRemovals(listener: RemovalListener) {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}

export function isLocalDeviceRemoved(accountId: string, yardId: string, deviceId: string): boolean {
  return removedByYard.get(yardKey(accountId, yardId))?.deviceIds.has(deviceId) ?? false
}

/** Takes a schedule definition as it comes out of a store or the cloud. */
export function isLocalScheduleRemoved(accountId: string, yardId: string, definition: unknown): boolean {
  const removed = removedByYard.get(yardKey(accountId, yardId))
  if (!removed || !isPlainRecord(definition)) return false
  return (
    holds(removed.scheduleIds, definition.id) || localScheduleReferencesDevices(definition, removed.deviceIds)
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
  const key = yardKey(accountId, yardId)
  const removed = removedByYard.get(key) ?? { deviceIds: new Set(), scheduleIds: new Set() }
  for (const id of deviceIds) removed.deviceIds.add(id)
  for (const id of removedScheduleIds) removed.scheduleIds.add(id)
  removedByYard.set(key, removed)
}

const yardKey = (accountId: string, yardId: string) => JSON.stringify([accountId, yardId])

const holds = (ids: ReadonlySet<string>, id: unknown) => typeof id === 'string' && ids.has(id)
