// What became of a command isn't always told: an answer gets lost, a link breaks, a strip is slow to obey. Then the strip
// itself is asked, by whichever way it's reached, for about a minute.

import { boundCloudDeviceId } from '../../domain'
import { within } from '../../platform/wait'
import type { HubContext, YardVisit } from '../hub-context'
import { reach } from './listening'
import { readyLightSession } from './runs/bluetooth-batch'

const pausesMs = [0, 3_000, 10_000, 30_000]
const answerLimitMs = 10_000

/** Never fails. It's over once the strip is as asked, or certain to stay as it is; `on` is null where that wasn't asked for. */
export async function lookInto(hub: HubContext, visit: YardVisit, deviceId: string, on: boolean | null) {
  for (const pause of pausesMs) {
    await hub.wait(pause)
    if (!visit.isCurrent()) return
    const timeUp = () => new Error('strip_silent')
    const isKnown = await within(answerLimitMs, askStrip(hub, visit, deviceId, on), timeUp).catch(() => false)
    if (isKnown) return
  }
}

async function askStrip(hub: HubContext, visit: YardVisit, deviceId: string, on: boolean | null) {
  const session = readyLightSession(hub, deviceId)
  if (session) {
    session.bindDeviceId(deviceId)
    await session.readBasicState(deviceId)
    return true
  }
  const device = hub.get().devices.find(({ id }) => id === deviceId) ?? null
  const isInCloud = boundCloudDeviceId(device) && !hub.get().isCloudSilent
  if (isInCloud) {
    const isKnown = await askCloud(hub, visit, deviceId, on).catch(() => false)
    if (isKnown || !hub.stripCommands.areUnanswered) return isKnown
  }
  // Once connected it has told how it is. One that another phone has is left to it.
  return (await hub.links.keep([deviceId], 'itself', () => reach(hub, visit, deviceId))) !== 'away'
}

async function askCloud(hub: HubContext, visit: YardVisit, deviceId: string, on: boolean | null) {
  const status = await hub.runtime.lightCloudAdapter.queryPending(deviceId, visit.confirm)
  if (on === null) {
    // What was asked for before may have got lost, too.
    await hub.cloudPower.read(visit, deviceId)
    return status !== 'pending' && status !== 'ambiguous'
  }
  return (await hub.cloudPower.readBack(visit, deviceId, on)) || status === 'failed'
}
