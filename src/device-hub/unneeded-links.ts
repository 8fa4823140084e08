// A device takes one link at a time: while this phone holds it, nobody else in the garden reaches the device, not even to
// stop the water. So a link is given up a while after the last page of its device was left, or as soon as the app is hidden,
// unless something is under way. What keeps a link from making room for another device keeps it here too: an open valve,
// music that the phone hears, a preview, a new network. Whoever comes back to an open page finds its device connected again.

import { type BleSessionSnapshot, normalizeBleId, sameBleId } from '../ble'
import { isLightOtaExclusive } from '../device-control'
import { appState } from '../platform/app-state'
import type { DeviceHubOperations } from './hub'
import type { HubBase } from './hub-context'

/** Only while the app is in sight: no timer runs in one that Android has hidden, so there the link ends at once. */
const patienceMs = 60_000

export function createUnneededLinks({ runtime, runtimeStore, get, subscribe, now }: HubBase) {
  const { central } = runtime
  /** The device of each page that is open. */
  const pages = new Set<{ deviceId: string; evenHidden: boolean }>()
  /** Since when nobody has needed a link, by peripheral; null while somebody does. */
  const unneededSince = new Map<string, number | null>()
  /** Devices whose link ended only because the app was hidden. */
  const missed = new Set<string>()
  let nextLook: ReturnType<typeof setTimeout> | undefined

  const needLink: DeviceHubOperations['needLink'] = (deviceId, { evenHidden = false } = {}) => {
    const page = { deviceId, evenHidden }
    pages.add(page)
    look()
    return () => {
      pages.delete(page)
      look()
    }
  }

  const isHidden = () => appState.current() === 'background'
  const hasPage = (id: string | undefined) => [...pages].some(({ deviceId }) => deviceId === id)

  const deviceOf = ({ peripheralId }: BleSessionSnapshot) =>
    Object.values(get().bleBindings).find(
      ({ peripheralLocator }) => peripheralLocator && sameBleId(peripheralLocator, peripheralId),
    )?.deviceId

  function isNeeded(link: BleSessionSnapshot) {
    const deviceId = deviceOf(link)
    // A device that is being added isn't among them yet.
    if (deviceId === undefined || isLightOtaExclusive(deviceId)) return true
    return get().openWishes[deviceId] !== undefined || isInUse(link, deviceId)
  }

  function isInUse(link: BleSessionSnapshot, deviceId: string) {
    if (link.protectedActivities.some((activity) => needsPhone(deviceId, activity))) return true
    if (runtimeStore.getState().operationIds.length > 0) return true
    return [...pages].some((page) => page.deviceId === deviceId && (page.evenHidden || !isHidden()))
  }

  const leaveLink: DeviceHubOperations['leaveLink'] = (deviceId) => {
    const link = central.listSessionSnapshots().find((one) => deviceOf(one) === deviceId)
    if (link && !isInUse(link, deviceId)) giveUp(link)
  }

  /** False for what runs by itself: a phone that falls asleep meanwhile would keep the link, and others from stopping it. */
  function needsPhone(deviceId: string, activity: string): boolean {
    if (activity === 'valve') return !isHidden()
    const music = activity === 'music' ? get().getLightSession(deviceId)?.snapshot?.musicState : null
    return !(music?.active && music.config.inputSource === 'device')
  }

  /** After anything that may have ended a need, and when the time of a link is up. */
  function look() {
    let pauseMs = Number.POSITIVE_INFINITY
    for (const link of central.listSessionSnapshots()) {
      const id = normalizeBleId(link.peripheralId)
      const since = link.state !== 'ready' || isNeeded(link) ? null : (unneededSince.get(id) ?? now())
      unneededSince.set(id, since)
      if (since === null) continue
      const leftMs = isHidden() ? 0 : Math.max(since, link.lastUsedAt) + patienceMs - now()
      if (leftMs > 0) pauseMs = Math.min(pauseMs, leftMs)
      else giveUp(link)
    }
    // Also the one of a look that the end of a link has brought meanwhile.
    clearTimeout(nextLook)
    if (Number.isFinite(pauseMs)) nextLook = setTimeout(look, pauseMs)
  }

  function giveUp(link: BleSessionSnapshot) {
    // The end of one link has made us look at the others already.
    if (central.getSessionSnapshot(link.peripheralId)?.state !== 'ready') return
    const deviceId = deviceOf(link)
    if (deviceId && hasPage(deviceId)) missed.add(deviceId)
    central.disconnect(link.peripheralId, 'link_unneeded').catch(() => {})
  }

  /** A page that can say why its device stays away tries by itself, too. */
  function takeBack() {
    const deviceIds = [...missed].filter(hasPage)
    missed.clear()
    for (const deviceId of deviceIds) {
      get()
        .connectDevice(deviceId)
        .catch(() => {})
    }
  }

  /** Gives the function that ends it. */
  function follow(): () => void {
    const stops = [
      central.subscribeSessions(look),
      appState.subscribe((phase) => {
        look()
        if (phase === 'active') takeBack()
      }),
      subscribe(({ bleBindings, openWishes }, before) => {
        if (bleBindings !== before.bleBindings || openWishes !== before.openWishes) look()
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

  return { needLink, leaveLink, follow }
}
