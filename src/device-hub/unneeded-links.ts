// A device takes one link at a time: while this phone holds it, nobody else in the garden reaches the device, not even to
// stop the water. So a link is given up a while after nobody has needed it any more: the last page of its device was left, or
// the app is hidden, and nothing is under way. What keeps a link from making room for another device keeps it here too: an
// open valve, music, a preview, a new network.

import { type BleSessionSnapshot, normalizeBleId, sameBleId } from '../ble'
import { isLightOtaExclusive } from '../device-control'
import { appState } from '../platform/app-state'
import type { DeviceHubOperations } from './hub'
import type { HubBase } from './hub-context'

const patienceMs = 60_000
/** Phones soon stop an app that nobody sees, and then it can't end anything. */
const hiddenPatienceMs = 3_000

export function createUnneededLinks({ runtime, runtimeStore, get, subscribe, now }: HubBase) {
  const { central } = runtime
  /** The device of each page that is open. */
  const pages = new Set<{ deviceId: string }>()
  /** Since when nobody has needed a link, by peripheral; null while somebody does. */
  const unneededSince = new Map<string, number | null>()
  let nextLook: ReturnType<typeof setTimeout> | undefined

  const needLink: DeviceHubOperations['needLink'] = (deviceId) => {
    const page = { deviceId }
    pages.add(page)
    look()
    return () => {
      pages.delete(page)
      look()
    }
  }

  const isHidden = () => appState.current() === 'background'

  function isNeeded({ peripheralId, protectedActivities }: BleSessionSnapshot) {
    const deviceId = Object.values(get().bleBindings).find(
      ({ peripheralLocator }) => peripheralLocator && sameBleId(peripheralLocator, peripheralId),
    )?.deviceId
    // Water runs and ends by itself. A phone that falls asleep meanwhile would keep the link, and others from stopping it.
    const isUnderWay = protectedActivities.some((activity) => activity !== 'valve' || !isHidden())
    // A device that is being added isn't among them yet.
    if (deviceId === undefined || isUnderWay || isLightOtaExclusive(deviceId)) return true
    if (runtimeStore.getState().operationIds.length > 0) return true
    return !isHidden() && [...pages].some((page) => page.deviceId === deviceId)
  }

  /** After anything that may have ended a need, and when the time of a link is up. */
  function look() {
    clearTimeout(nextLook)
    let pauseMs = Number.POSITIVE_INFINITY
    for (const link of central.listSessionSnapshots()) {
      const id = normalizeBleId(link.peripheralId)
      const since = link.state !== 'ready' || isNeeded(link) ? null : (unneededSince.get(id) ?? now())
      unneededSince.set(id, since)
      if (since === null) continue
      const leftMs = Math.max(since, link.lastUsedAt) + (isHidden() ? hiddenPatienceMs : patienceMs) - now()
      if (leftMs > 0) pauseMs = Math.min(pauseMs, leftMs)
      else central.disconnect(link.peripheralId, 'link_unneeded').catch(() => {})
    }
    if (Number.isFinite(pauseMs)) nextLook = setTimeout(look, pauseMs)
  }

  /** Gives the function that ends it. */
  function follow(): () => void {
    const stops = [
      central.subscribeSessions(look),
      appState.subscribe(look),
      subscribe(({ bleBindings }, before) => {
        if (bleBindings !== before.bleBindings) look()
      }),
      runtimeStore.subscribe(({ operationIds }, before) => {
        if (operationIds !== before.operationIds) look()
      }),
    ]
    return () => {
      for (const stop of stops) stop()
      clearTimeout(nextLook)
    }
  }

  return { needLink, follow }
}
