// What the app knows of a light from outside: what it is, and how it can be reached now.

import type { CloudDeviceDetail } from '../../../cloud'
import type { LightStripSessionController, LightStripSessionSnapshot } from '../../../device-control'
import type { DeviceHub, DeviceRuntimeState } from '../../../device-hub'
import { boundCloudDeviceId, type DeviceStateSnapshot, type LocalDevice } from '../../../domain'
import { openStripPower, stripConnection, stripPower, wasOnlineInCloud } from '../../../state/devices/strips'

export type LightFacts = {
  /** Null for a light that isn't in this garden. */
  device: LocalDevice | null
  locator: string | null
  session: LightStripSessionController | null
  /** It takes commands over Bluetooth. */
  isReady: boolean
  /** To the cloud. */
  isBound: boolean
  /** As it was last heard: what can be done with the light stays open while the network fails for a moment. */
  isOnline: boolean
  cloudDetail: CloudDeviceDetail | null
  /** As it was last heard, over whichever way. */
  lastPower: boolean | null
  /** What was asked of its power, on whichever screen, until it's known what became of that. */
  askedPower: boolean | null
  /** Something was asked of it, and what became of that isn't known yet. */
  isBusy: boolean
  observation: DeviceStateSnapshot | null
  canControl: boolean
}

export function lightFacts(
  hub: DeviceHub,
  sessions: Pick<DeviceRuntimeState, 'sessions'>,
  { canControl }: { canControl: boolean },
  lightId: string,
): LightFacts {
  const device = hub.devices.find(({ id, kind }) => id === lightId && kind === 'light-strip') ?? null
  const locator = hub.bleBindings[lightId]?.peripheralLocator ?? null
  const session = hub.getLightSession(lightId)
  const isBound = boundCloudDeviceId(device) !== null
  const cloudDetail = hub.cloudDeviceDetails[lightId] ?? null
  const reported = cloudDetail?.runtime.onOff.find(({ endpointId }) => endpointId === '1')?.on

  return {
    device,
    locator,
    session,
    isReady: stripConnection(hub, sessions, lightId) === 'ready',
    isBound,
    isOnline: device !== null && wasOnlineInCloud(hub, device),
    cloudDetail,
    lastPower: stripPower(hub, sessions, lightId) ?? reported ?? null,
    askedPower: openStripPower(hub, lightId),
    isBusy: hub.openWishes[lightId] !== undefined,
    observation: hub.deviceStateSnapshots[lightId] ?? null,
    canControl,
  }
}

/** Null while the strip isn't connected. */
export const liveSnapshot = ({ isReady, session }: LightFacts): LightStripSessionSnapshot | null =>
  (isReady && session?.snapshot) || null
