// What is known of a light strip over both its ways, Bluetooth and the cloud.

import { useShallow } from 'zustand/react/shallow'
import type { BleSessionState } from '../../ble'
import {
  type DeviceHub,
  type DeviceRuntimeState,
  deviceRuntimeStore,
  sessionSnapshotOf,
} from '../../device-hub'
import { boundCloudDeviceId, type LocalDevice } from '../../domain'
import {
  aggregateLightGroupPower,
  effectiveLightConnectionState,
  type LightGroupPower,
  type LightMemberPower,
  resolveLightGroupMemberPower,
} from '../../light-protocol'
import { SHOW_SIMULATED_STRIP } from '../../platform/build-flags'
import { unlessFuture } from '../../platform/clock'
import { isMockLightStripDevice } from '../preview/mock-light-strip'
import { useDeviceRuntimeStore } from './device-sessions'
import { useDevices, useDevicesStore } from './devices-provider'

type KnownOfStrips = Pick<
  DeviceHub,
  'bleBindings' | 'getLightSession' | 'deviceStateSnapshots' | 'cloudPower' | 'cloudPowerObservedAt'
>
type Presence = Pick<DeviceHub, 'cloudPresence' | 'isCloudSilent'>
type ShownOfStrips = KnownOfStrips & Presence & Pick<DeviceHub, 'openWishes' | 'devices' | 'error'>
type Sessions = Pick<DeviceRuntimeState, 'sessions'>

type CloudDevice = Pick<LocalDevice, 'id' | 'cloudBindingStatus' | 'cloudDeviceId'>

/** Whether it can be reached through the cloud: without a network nothing can. */
export const isOnlineInCloud = (hub: Presence, device: CloudDevice): boolean =>
  !hub.isCloudSilent && wasOnlineInCloud(hub, device)

/** By the cloud's last word. A presence that was heard before the device left the cloud no longer counts. */
export const wasOnlineInCloud = (
  { cloudPresence }: Pick<Presence, 'cloudPresence'>,
  device: CloudDevice,
): boolean => cloudPresence[device.id] === 'online' && boundCloudDeviceId(device) !== null

/** "ready" only while the strip can take commands. */
export function stripConnection(
  hub: Pick<KnownOfStrips, 'bleBindings' | 'getLightSession'>,
  sessions: Sessions,
  deviceId: string,
): BleSessionState | null {
  if (SHOW_SIMULATED_STRIP && isMockLightStripDevice(deviceId)) return 'ready'
  const snapshot = sessionSnapshotOf(sessions, hub.bleBindings[deviceId]?.peripheralLocator)
  const session = hub.getLightSession(deviceId)
  const isUsable = Boolean(session?.snapshot && session.transport.isCurrent())
  return effectiveLightConnectionState(snapshot?.state ?? null, isUsable)
}

/** Of two reports so close to each other, clocks don't tell which is the newer one: then a strip in range knows better. */
const clockDifferenceMs = 250

/** Null while neither way has told. */
export function stripPower(hub: KnownOfStrips, sessions: Sessions, deviceId: string): LightMemberPower {
  const snapshot = hub.deviceStateSnapshots[deviceId]
  const state = snapshot?.observation.state
  const localObservedAt = unlessFuture(snapshot?.observation.observedAt)
  const cloudObservedAt = unlessFuture(hub.cloudPowerObservedAt[deviceId])
  const bleReady = stripConnection(hub, sessions, deviceId) === 'ready'
  const isSameMoment =
    bleReady && Math.abs((localObservedAt ?? 0) - (cloudObservedAt ?? 0)) < clockDifferenceMs
  return resolveLightGroupMemberPower({
    localPower: state?.kind === 'light-strip' ? state.power : null,
    localObservedAt,
    localSnapshotUpdatedAt: unlessFuture(snapshot?.updatedAt),
    cloudPower: hub.cloudPower[deviceId],
    cloudObservedAt: isSameMoment ? localObservedAt : cloudObservedAt,
    bleReady,
  })
}

/**
 * When a strip was as `stripPower` tells, if it's out of reach now and may have changed since. Null for any other, and as
 * long as the cloud has yet to tell whether it reaches the strip. Where it refuses to, as after the end of a session, nobody
 * knows.
 */
export function oldStripPowerAt(hub: ShownOfStrips, sessions: Sessions, deviceId: string): number | null {
  const device = hub.devices.find(({ id }) => id === deviceId) ?? null
  const presence = hub.cloudPresence[deviceId]
  const isRefused = presence === 'unknown' && hub.error !== null
  const isOutOfCloud =
    hub.isCloudSilent || isRefused || presence === 'offline' || boundCloudDeviceId(device) === null
  const isReady = stripConnection(hub, sessions, deviceId) === 'ready'
  if (!isOutOfCloud || isReady || openStripPower(hub, deviceId) !== null) return null

  const { observation } = hub.deviceStateSnapshots[deviceId] ?? {}
  const isHeard = observation?.state.kind === 'light-strip' && observation.state.power !== null
  const isTold = typeof hub.cloudPower[deviceId] === 'boolean'
  const heardAt = (isHeard && unlessFuture(observation.observedAt)) || 0
  const toldAt = (isTold && unlessFuture(hub.cloudPowerObservedAt[deviceId])) || 0
  return Math.max(heardAt, toldAt) || null
}

/** What was asked of the strip's power, until it's known what became of that; then null. */
export const openStripPower = (
  { openWishes }: Pick<DeviceHub, 'openWishes'>,
  deviceId: string,
): LightMemberPower => openWishes[deviceId]?.on ?? null

/** As buttons show it, so that another press means the opposite. */
export const shownStripPower = (hub: ShownOfStrips, sessions: Sessions, deviceId: string): LightMemberPower =>
  openStripPower(hub, deviceId) ?? stripPower(hub, sessions, deviceId)

/** Over either way. */
export function isStripConnected(hub: ShownOfStrips, sessions: Sessions, deviceId: string): boolean {
  const device = hub.devices.find(({ id }) => id === deviceId)
  const isOnline = device !== undefined && isOnlineInCloud(hub, device)
  return isOnline || stripConnection(hub, sessions, deviceId) === 'ready'
}

/** One that can't be reached stays what it was, whatever the others are told: it counts only where all are like that. */
export function stripGroupPower(
  hub: ShownOfStrips,
  sessions: Sessions,
  memberIds: readonly string[],
): LightGroupPower {
  const connectedIds = memberIds.filter((id) => isStripConnected(hub, sessions, id))
  const ids = connectedIds.length > 0 ? connectedIds : memberIds
  return aggregateLightGroupPower(ids.map((id) => shownStripPower(hub, sessions, id)))
}

/** When a group was as `stripGroupPower` tells, if none of its strips can be reached now; null for any other. */
export function oldStripGroupPowerAt(
  hub: ShownOfStrips,
  sessions: Sessions,
  memberIds: readonly string[],
): number | null {
  const times = memberIds.flatMap((id) => oldStripPowerAt(hub, sessions, id) ?? [])
  return times.length > 0 && times.length === memberIds.length ? Math.min(...times) : null
}

/** One of them is still to become what it's shown as. */
export const areStripsSwitching = (
  hub: ShownOfStrips,
  sessions: Sessions,
  deviceIds: readonly string[],
): boolean =>
  deviceIds.some((id) => {
    const asked = openStripPower(hub, id)
    return asked !== null && asked !== stripPower(hub, sessions, id)
  })

export const useStripConnection = (deviceId: string) =>
  useOfStrips((hub, sessions) => stripConnection(hub, sessions, deviceId))

export const useOldStripPowerAt = (deviceId: string) =>
  useOfStrips((hub, sessions) => oldStripPowerAt(hub, sessions, deviceId))

export const useStripPower = (deviceId: string) =>
  useOfStrips((hub, sessions) => shownStripPower(hub, sessions, deviceId))

export const useAreStripsSwitching = (deviceIds: readonly string[]) =>
  useOfStrips((hub, sessions) => areStripsSwitching(hub, sessions, deviceIds))

/** Takes local device ids. */
export const useStripGroupPower = (memberIds: readonly string[]) =>
  useOfStrips((hub, sessions) => stripGroupPower(hub, sessions, memberIds))

export const useOldStripGroupPowerAt = (memberIds: readonly string[]) =>
  useOfStrips((hub, sessions) => oldStripGroupPowerAt(hub, sessions, memberIds))

/** Of several strips, in the order of their ids. */
export const useStripConnections = (deviceIds: readonly string[]) =>
  useOfStrips((hub, sessions) => deviceIds.map((id) => stripConnection(hub, sessions, id)))

export const useAreStripsConnected = (deviceIds: readonly string[]) =>
  useOfStrips((hub, sessions) => deviceIds.map((id) => isStripConnected(hub, sessions, id)))

export const useStripPowers = (deviceIds: readonly string[]) =>
  useOfStrips((hub, sessions) => deviceIds.map((id) => shownStripPower(hub, sessions, id)))

/** Redraws when the answer changes, whether the hub or the phone's Bluetooth brought the news. */
function useOfStrips<Answer>(read: (hub: DeviceHub, sessions: Sessions) => Answer): Answer {
  const hub = useDevicesStore()
  useDeviceRuntimeStore(useShallow((sessions) => read(hub.getState(), sessions)))
  return useDevices(useShallow((values) => read(values, deviceRuntimeStore.getState())))
}
