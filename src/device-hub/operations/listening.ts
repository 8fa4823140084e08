// A command goes to the cloud before it goes to a strip that nobody has heard lately. Where the cloud doesn't answer, as
// in a garden without a network, or doesn't reach the strip, which is in no Wi-Fi, that would be the end of it. So the phone
// listens for the strip first, and connects it once it's heard: the command then takes that way.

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
import { hardwareIdOf, listeningMs, locatorOf, wasHeardLately } from './connecting'

const connectingMs = 8_000
/** A group doesn't wait for a strip that was away not long before. */
const awayMs = 600_000

/** True when the strip is here, but another phone may have it. */
export async function reachWithoutCloud(
  hub: HubContext,
  visit: YardVisit,
  { deviceId }: CommandTarget,
): Promise<boolean> {
  const { get, runtime } = hub
  if (isConnected(hub, deviceId) || isLightOtaExclusive(deviceId)) return false
  if (!isOutOfCloud(hub, deviceId) && !(await isCloudOut(hub, visit))) return false
  // Android refuses many scans in a row. A strip that the phone knows can do without.
  const canDoWithout = Boolean(locatorOf(hub, deviceId)) && runtime.central.refusesScanForMs() > 0
  const isHeard = await isNear(hub, visit, deviceId)
  if (!isHeard && !canDoWithout) return false
  try {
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

/** Of several strips, one that can be reached over Bluetooth only. */
export async function isAnyOnlyNear(
  hub: HubContext,
  visit: YardVisit,
  deviceIds: readonly string[],
): Promise<boolean> {
  const isAway = (id: string) => hub.now() - (hub.unheardStrips.get(id) ?? 0) < awayMs
  const outOfCloud = deviceIds.filter((id) => isOutOfCloud(hub, id) && !isAway(id))
  const answers = await Promise.all(outOfCloud.map((id) => isConnected(hub, id) || isNear(hub, visit, id)))
  return answers.includes(true)
}

/** The strip may be in no Wi-Fi. */
const isOutOfCloud = ({ get }: HubContext, deviceId: string) => get().cloudPresence[deviceId] === 'offline'

const isConnected = (hub: HubContext, deviceId: string) =>
  sessionSnapshotOf(hub.runtimeStore.getState(), locatorOf(hub, deviceId))?.state === 'ready'

async function isNear(hub: HubContext, visit: YardVisit, deviceId: string): Promise<boolean> {
  const { central } = hub.runtime
  const locator = locatorOf(hub, deviceId)
  if (locator && central.refusesScanForMs() > 0) return wasHeardLately(hub, locator)
  const strip = hub.get().devices.find(({ id, kind }) => id === deviceId && kind === 'light-strip')
  const hardwareId = strip && hardwareIdOf(hub, strip)
  if (!hardwareId) return false
  try {
    await discoverLightPeripheralByHardwareId(central, hardwareId, listeningMs)
    hub.unheardStrips.delete(deviceId)
    return true
  } catch (failure) {
    // Else the phone didn't listen.
    if (failureText(failure) === 'ble_device_not_found') hub.unheardStrips.set(deviceId, hub.now())
    return false
  } finally {
    visit.confirm()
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
