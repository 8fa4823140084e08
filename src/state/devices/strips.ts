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
import { isMockLightStripDevice } from '../preview/mock-light-strip'
import { useDeviceRuntimeStore } from './device-sessions'
import { useDevices, useDevicesStore } from './devices-provider'

type KnownOfStrips = Pick<
  DeviceHub,
  'bleBindings' | 'getLightSession' | 'deviceStateSnapshots' | 'cloudPower' | 'cloudPowerObservedAt'
>
type Sessions = Pick<DeviceRuntimeState, 'sessions'>

/** A presence that was heard before the device left the cloud no longer counts. */
export const isOnlineInCloud = (
  { cloudPresence }: Pick<DeviceHub, 'cloudPresence'>,
  device: Pick<LocalDevice, 'id' | 'cloudBindingStatus' | 'cloudDeviceId'>,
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

/** Null while neither way has told. */
export function stripPower(hub: KnownOfStrips, sessions: Sessions, deviceId: string): LightMemberPower {
  const snapshot = hub.deviceStateSnapshots[deviceId]
  const state = snapshot?.observation.state
  return resolveLightGroupMemberPower({
    localPower: state?.kind === 'light-strip' ? state.power : null,
    localObservedAt: snapshot?.observation.observedAt,
    localSnapshotUpdatedAt: snapshot?.updatedAt,
    cloudPower: hub.cloudPower[deviceId],
    cloudObservedAt: hub.cloudPowerObservedAt[deviceId],
    bleReady: stripConnection(hub, sessions, deviceId) === 'ready',
  })
}

/** What was asked of the strip's power, until it's known what became of that; then null. */
export function openStripPower(
  { askedPower }: Pick<DeviceHub, 'askedPower'>,
  deviceId: string,
): LightMemberPower {
  const asked = askedPower[deviceId]
  return asked?.isOpen ? asked.on : null
}

export const stripGroupPower = (
  hub: KnownOfStrips,
  sessions: Sessions,
  memberIds: readonly string[],
): LightGroupPower => aggregateLightGroupPower(memberIds.map((id) => stripPower(hub, sessions, id)))

export const useStripConnection = (deviceId: string) =>
  useOfStrips((hub, sessions) => stripConnection(hub, sessions, deviceId))

export const useOpenStripPower = (deviceId: string) => useDevices((hub) => openStripPower(hub, deviceId))

export const useStripPower = (deviceId: string) =>
  useOfStrips((hub, sessions) => stripPower(hub, sessions, deviceId))

/** Takes local device ids. */
export const useStripGroupPower = (memberIds: readonly string[]) =>
  useOfStrips((hub, sessions) => stripGroupPower(hub, sessions, memberIds))

/** Of several strips, in the order of their ids. */
export const useStripConnections = (deviceIds: readonly string[]) =>
  useOfStrips((hub, sessions) => deviceIds.map((id) => stripConnection(hub, sessions, id)))

export const useStripPowers = (deviceIds: readonly string[]) =>
  useOfStrips((hub, sessions) => deviceIds.map((id) => stripPower(hub, sessions, id)))

/** Redraws when the answer changes, whether the hub or the phone's Bluetooth brought the news. */
function useOfStrips<Answer>(read: (hub: DeviceHub, sessions: Sessions) => Answer): Answer {
  const hub = useDevicesStore()
  useDeviceRuntimeStore(useShallow((sessions) => read(hub.getState(), sessions)))
  return useDevices(useShallow((values) => read(values, deviceRuntimeStore.getState())))
}
