// A command goes to the cloud before it goes to a strip that nobody has heard lately. Where the cloud doesn't answer, as
// in a garden without a network, that would be the end of it. So the phone listens for the strip first, and connects it
// once it's heard: the command then takes that way.

import {
  type CommandTarget,
  discoverLightPeripheralByHardwareId,
  failureText,
  isLightOtaExclusive,
} from '../../device-control'
import { network } from '../../platform/network'
import { within } from '../../platform/wait'
import type { HubContext, YardVisit } from '../hub-context'
import { sessionSnapshotOf } from '../runtime/device-runtime-store'
import { hardwareIdOf } from './connecting'

/** Strips nearby are heard several times in it. */
const listeningMs = 2_000
const connectingMs = 8_000

/** True when the strip is here, but another phone may have it. */
export async function reachWhileCloudIsSilent(
  hub: HubContext,
  visit: YardVisit,
  { deviceId }: CommandTarget,
): Promise<boolean> {
  const { get, runtime, runtimeStore } = hub
  const locator = get().bleBindings[deviceId]?.peripheralLocator
  const isConnected = sessionSnapshotOf(runtimeStore.getState(), locator)?.state === 'ready'
  if (isConnected || isLightOtaExclusive(deviceId)) return false
  if (!(await isCloudOut(hub, visit))) return false
  const strip = get().devices.find(({ id, kind }) => id === deviceId && kind === 'light-strip')
  const hardwareId = strip && hardwareIdOf(hub, strip)
  if (!hardwareId) return false
  let isHeard = false
  try {
    // Android refuses many scans in a row. A strip that the phone knows can do without.
    if (!locator || runtime.central.refusesScanForMs() === 0) {
      await visit.after(discoverLightPeripheralByHardwareId(runtime.central, hardwareId, listeningMs))
      isHeard = true
    }
    // With the time that a distant strip needs: the command itself would soon turn to the cloud. One that another phone has
    // connected would keep everybody waiting.
    await within(connectingMs, get().connectDevice(deviceId), () => new Error('ble_connection_timeout'))
    return false
  } catch (failure) {
    // It may still be reached through the cloud.
    const reason = failureText(failure)
    return reason === 'ble_device_taken' || (isHeard && reason === 'ble_connection_timeout')
  }
}

/** For strips. The lists may still be answered. */
export async function isCloudOut(
  { get, set, stripCommands }: HubContext,
  visit: YardVisit,
): Promise<boolean> {
  if (get().isCloudSilent || stripCommands.areUnanswered) return true
  if (await visit.after(network.isThere())) return false
  set({ isCloudSilent: true })
  return true
}
