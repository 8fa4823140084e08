// Light strips obey whatever the cloud does. It is asked first, because it needs no link, of which a strip has one. Where it
// fails, or doesn't answer for a second, the phone listens for the strips, and what may be repeated is sent to those that it
// hears. Where the cloud is known to be out, or not to reach them, they are listened for at once. One that is connected is told
// directly, and through the cloud once its link has broken. Single strips, groups and scenes all go by this one rule,
// `byEitherWay`.

import type { ScannedPeripheral } from '../../ble'
import { unansweredForMs } from '../../cloud-control'
import {
  type CommandReceipt,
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

/** A group doesn't listen again for a strip that was away a moment before. Its user may have come nearer since. */
const awayMs = 30_000

/** A strip nearby connects within the first time. Others may connect before a distant one gets its second. */
const connectingMs = [2_500, 5_500]

type Ways = {
  wish: Wish
  isNearFirst: boolean
  /**
   * Null where the strip can't be reached, or `isLeftToCloud` tells that the cloud does it after all: to be asked once the strip
   * is connected. `assertOpen` is to be asked last before anything leaves.
   */
  nearby(assertOpen: ScopeCheck, isLeftToCloud: () => Promise<boolean>): Promise<CommandReceipt | null>
  /** `onAccepted` is to be called once the rest is up to the strip. */
  throughCloud(assertOpen: ScopeCheck, onAccepted: () => void): Promise<CommandReceipt>
  /** Whether Bluetooth may do what the cloud hasn't done. Without an end, nothing has been heard of it yet. */
  mayRepeat(end?: CommandReceipt): boolean
  /** The cloud has carried it out so late that something newer may have been done before. */
  onLateCopy(): void
}

export async function byEitherWay(hub: HubContext, ways: Ways): Promise<CommandReceipt> {
  const { wish, isNearFirst, nearby, throughCloud, mayRepeat, onLateCopy } = ways
  const { stripCommands } = hub
  let isOver = false
  /** The cloud has taken it over, and hasn't failed since. */
  let isTaken = false
  let isAnswered = false
  const assertOpen = () => {
    if (isOver) throw outdatedWish()
  }
  const askCloud = async () => {
    await renewSession(hub)
    return throughCloud(assertOpen, () => {
      isTaken = true
    })
  }
  if (isNearFirst) return (await nearby(assertOpen, async () => false)) ?? askCloud()

  const answer = askCloud()
  const isDone = answer
    .then((end) => {
      isTaken = !mayRepeat(end)
      return isTaken
    })
    .finally(() => {
      isAnswered = true
    })
  const patience = hub.wait(cloudPatienceMs).then(() => {
    if (isAnswered || isTaken || !mayRepeat()) return isDone
    stripCommands.areUnanswered = true
    return false
  })
  try {
    if (await Promise.race([isDone, patience])) return await answer
    const near = nearby(assertOpen, async () => isTaken && isDone)
    const end = await Promise.race([near, isDone.then((isGood) => (isGood ? null : near))])
    return end ?? (await answer)
  } finally {
    isOver = true
    if (!isAnswered) {
      // What has left for the cloud may still arrive, and whatever is asked for next had better come after it.
      wish.holdsLineUntil(Promise.race([isDone.catch(() => {}), hub.wait(unansweredForMs - cloudPatienceMs)]))
      isDone.then((hasObeyed) => hasObeyed && onLateCopy()).catch(() => {})
    }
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

/** Neither in the cloud nor beside the phone. */
export const wasAwayLately = (hub: HubContext, deviceId: string) =>
  isOutOfCloud(hub, deviceId) && hub.now() - (hub.unheardStrips.get(deviceId) ?? 0) < awayMs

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
