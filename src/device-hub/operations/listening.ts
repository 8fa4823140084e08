// Light strips obey whatever the cloud does. It is asked first, because it needs no link, of which a strip has one. Where it
// fails, or doesn't answer for a second, the phone listens for the strips, and what may be repeated is sent to those that it
// hears. Where the cloud is known to be out, or not to reach them, they are listened for at once. One that is connected is told
// directly, and through the cloud once its link has broken. Single strips, groups and scenes all go by this one rule,
// `byEitherWay`.

import type { ScannedPeripheral } from '../../ble'
import { unansweredForMs } from '../../cloud-control'
import {
  discoverLightPeripheralByHardwareId,
  failureText,
  isLightOtaExclusive,
  outdatedWish,
  type ScopeCheck,
} from '../../device-control'
import { network } from '../../platform/network'
import type { HubContext, YardVisit } from '../hub-context'
import { sessionSnapshotOf } from '../runtime/device-runtime-store'
import type { Wish } from '../wishes'
import { connectHeardStrip, hardwareIdOf, listeningMs, locatorOf, wasHeardLately } from './connecting'

const cloudPatienceMs = 1_000

/** What was heard so lately needn't be listened for again. */
const freshMs = 8_000
/** A group doesn't wait for a strip that was away a moment before. Its user may have come nearer since. */
const awayMs = 30_000

/** A strip nearby connects within the first time. Others may connect before a distant one gets its second. */
const connectingMs = [2_500, 5_500]

type Ways<End> = {
  wish: Wish
  isNearFirst: boolean
  /** Null where no strip can be reached. `assertOpen` is to be asked last before anything leaves. */
  nearby(assertOpen: ScopeCheck): Promise<End | null>
  /** `onAccepted` is to be called once the rest is up to the strips. */
  throughCloud(assertOpen: ScopeCheck, onAccepted: () => void): Promise<End>
  /** Whether Bluetooth may do what the cloud hasn't done. Without an end or a failure, nothing has been heard of it yet. */
  mayRepeat(answer: { end?: End; failure?: unknown }): boolean
}

export async function byEitherWay<End>(
  hub: HubContext,
  { wish, isNearFirst, nearby, throughCloud, mayRepeat }: Ways<End>,
): Promise<End> {
  const { stripCommands } = hub
  let isOver = false
  let isAccepted = false
  const assertOpen = () => {
    if (isOver) throw outdatedWish()
  }
  const askCloud = async () => {
    await renewSession(hub)
    return throughCloud(assertOpen, () => {
      isAccepted = true
    })
  }
  if (isNearFirst) return (await nearby(assertOpen)) ?? askCloud()

  try {
    const answer = askCloud()
    const isDone = answer.then(
      (end) => !mayRepeat({ end }),
      (failure) => {
        if (!mayRepeat({ failure })) throw failure
        stripCommands.areUnanswered = true
        return false
      },
    )
    const patience = hub.wait(cloudPatienceMs).then(() => {
      if (isOver || isAccepted || !mayRepeat({})) return isDone
      stripCommands.areUnanswered = true
      return false
    })
    if (await Promise.race([isDone, patience])) return await answer

    const near = nearby(assertOpen)
    const end = await Promise.race([near, isDone.then((isGood) => (isGood ? null : near))])
    if (end === null) return await answer
    // What has left for the cloud may still arrive, and whatever is asked for next must come after it.
    wish.holdsLineUntil(Promise.race([isDone.catch(() => {}), hub.wait(unansweredForMs - cloudPatienceMs)]))
    return end
  } finally {
    isOver = true
  }
}

/** Takes a while on a bad network, so it comes before the last look at whether a command is still wanted. */
export async function renewSession({ cloud }: HubContext): Promise<void> {
  const asking = cloud.isConfigured() ? cloud.client().auth?.getSession() : null
  await asking?.catch(() => {})
}

/** Whether Bluetooth had better be tried before the cloud. */
export const isNearFirst = async (hub: HubContext, visit: YardVisit, deviceId: string): Promise<boolean> =>
  isConnected(hub, deviceId) || isOutOfCloud(hub, deviceId) || (await isCloudOut(hub, visit))

/** Of several strips. */
export async function isAnyNear(
  hub: HubContext,
  visit: YardVisit,
  deviceIds: readonly string[],
): Promise<boolean> {
  const answers = deviceIds.map(
    async (id) => isConnected(hub, id) || (await listenFor(hub, visit, id, freshMs)) !== null,
  )
  return (await Promise.all(answers)).includes(true)
}

/** The same for those that can be reached over Bluetooth only. */
export function isAnyOnlyNear(
  hub: HubContext,
  visit: YardVisit,
  deviceIds: readonly string[],
): Promise<boolean> {
  const isAway = (id: string) => hub.now() - (hub.unheardStrips.get(id) ?? 0) < awayMs
  return isAnyNear(
    hub,
    visit,
    deviceIds.filter((id) => isOutOfCloud(hub, id) && !isAway(id)),
  )
}

/** The strip may be in no Wi-Fi. */
const isOutOfCloud = ({ get }: HubContext, deviceId: string) => get().cloudPresence[deviceId] === 'offline'

const isConnected = (hub: HubContext, deviceId: string) =>
  sessionSnapshotOf(hub.runtimeStore.getState(), locatorOf(hub, deviceId))?.state === 'ready'

/** What its user can do something about has a code: another phone may have the strip, or this one no link to spare. */
export type Reached = 'connected' | 'away' | 'ble_device_taken' | 'ble_connection_pool_full'

export async function reach(hub: HubContext, visit: YardVisit, deviceId: string): Promise<Reached> {
  if (isConnected(hub, deviceId)) return 'connected'
  if (isLightOtaExclusive(deviceId)) return 'away'
  let heard = await listenFor(hub, visit, deviceId, freshMs)
  for (const limitMs of connectingMs) {
    // Android refuses many scans in a row. A strip that the phone knows can do without.
    const isRefused = hub.runtime.central.refusesScanForMs() > 0
    const known = heard ?? (isRefused ? locatorOf(hub, deviceId) : null)
    if (!known) return 'away'
    try {
      await connectHeardStrip(hub, visit, deviceId, known, limitMs)
      return 'connected'
    } catch (failure) {
      visit.confirm()
      const code = failureText(failure)
      if (code === 'ble_connection_pool_full') return code
      if (code !== 'ble_connection_timeout') return 'away'
    }
    heard = await listenFor(hub, visit, deviceId)
  }
  return heard ? 'ble_device_taken' : 'away'
}

/** Null where the strip can't be heard; its id alone where it was heard a moment ago. */
async function listenFor(
  hub: HubContext,
  visit: YardVisit,
  deviceId: string,
  withinMs = 0,
): Promise<ScannedPeripheral | string | null> {
  const { central } = hub.runtime
  const locator = locatorOf(hub, deviceId)
  const isRefused = central.refusesScanForMs() > 0
  const limitMs = isRefused ? undefined : withinMs
  if (wasHeardLately(hub, locator, limitMs)) return locator
  if (locator && isRefused) return null
  const strip = hub.get().devices.find(({ id, kind }) => id === deviceId && kind === 'light-strip')
  const hardwareId = strip && hardwareIdOf(hub, strip)
  if (!hardwareId) return null
  const heard = central.lastHeard(hardwareId)
  if (heard && wasHeardLately(hub, heard.peripheralId, limitMs)) return heard
  try {
    const found = await discoverLightPeripheralByHardwareId(central, hardwareId, listeningMs)
    hub.unheardStrips.delete(deviceId)
    return found
  } catch (failure) {
    // Else the phone didn't listen.
    if (failureText(failure) === 'ble_device_not_found') hub.unheardStrips.set(deviceId, hub.now())
    return null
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
