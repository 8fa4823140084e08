// What became of a command isn't always told: an answer gets lost, a link breaks, a strip is slow to obey. Then the strip
// itself is asked, by whichever way it's reached, for about a minute.

import { boundCloudDeviceId } from '../../domain'
import { within } from '../../platform/wait'
import type { HubContext, YardVisit } from '../hub-context'
import { reach } from './listening'
import { readyLightSession } from './runs/bluetooth-batch'

const pausesMs = [0, 3_000, 10_000, 30_000]
const answerLimitMs = 10_000

/** Whoever has pressed sees for so long what was asked for, and then what the strip does. */
const trustMs = 10_000

/** For a press that is still under way after a while. Tells whether the strips have told how they are before it was over. */
export async function untilTold(
  hub: HubContext,
  deviceIds: readonly string[],
  isAwaited: () => boolean,
): Promise<boolean> {
  const visit = hub.visitYard()
  const isStrip = (deviceId: string) =>
    hub.get().devices.some(({ id, kind }) => id === deviceId && kind === 'light-strip')
  if (!visit || !deviceIds.every(isStrip)) return false
  const tells = async (deviceId: string) => {
    const session = readyLightSession(hub, deviceId)
    if (!session) return (await hub.cloudPower.read(visit, deviceId)) !== null
    await session.readBasicState(deviceId)
    return true
  }
  while (true) {
    await hub.wait(trustMs)
    if (!isAwaited() || !visit.isCurrent()) return false
    const told = await Promise.all(deviceIds.map((id) => tells(id).catch(() => false)))
    if (told.every(Boolean)) return true
  }
}

/**
 * Never fails. It's over once the strip is as asked, or certain to stay as it is; `on` is null where that wasn't asked for. With
 * `hasObeyed` it was as asked for a moment at least: whatever it tells once the cloud has had time to hear of that is later.
 */
export async function lookInto(
  hub: HubContext,
  visit: YardVisit,
  deviceId: string,
  on: boolean | null,
  hasObeyed = false,
) {
  for (const pause of pausesMs) {
    await hub.wait(pause)
    if (!visit.isCurrent()) return
    const timeUp = () => new Error('strip_silent')
    const asking = askStrip(hub, visit, deviceId, on, hasObeyed)
    const isKnown = await within(answerLimitMs, asking, timeUp).catch(() => false)
    if (isKnown) return
  }
}

async function askStrip(
  hub: HubContext,
  visit: YardVisit,
  deviceId: string,
  on: boolean | null,
  hasObeyed: boolean,
) {
  const session = readyLightSession(hub, deviceId)
  if (session) {
    session.bindDeviceId(deviceId)
    await session.readBasicState(deviceId)
    return true
  }
  const device = hub.get().devices.find(({ id }) => id === deviceId) ?? null
  const isInCloud = boundCloudDeviceId(device) && !hub.get().isCloudSilent
  if (isInCloud) {
    const isKnown = await askCloud(hub, visit, deviceId, on, hasObeyed).catch(() => false)
    if (isKnown || !hub.stripCommands.areUnanswered) return isKnown
  }
  // Once connected it has told how it is. One that another phone has is left to it.
  return (await hub.links.keep([deviceId], 'itself', () => reach(hub, visit, deviceId))) !== 'away'
}

async function askCloud(
  hub: HubContext,
  visit: YardVisit,
  deviceId: string,
  on: boolean | null,
  hasObeyed: boolean,
) {
  if (hasObeyed && on !== null) return (await hub.cloudPower.readBack(visit, deviceId, on)) !== null
  const status = await hub.runtime.lightCloudAdapter.queryPending(deviceId, visit.confirm)
  if (on === null) {
    // What was asked for before may have got lost, too.
    await hub.cloudPower.read(visit, deviceId)
    return status !== 'pending' && status !== 'ambiguous'
  }
  return (await hub.cloudPower.readBack(visit, deviceId, on)) === on || status === 'failed'
}
