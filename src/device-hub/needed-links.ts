// Who needs the link to a device: a page, or whatever was pressed. The Bluetooth central keeps links by these needs. It knows
// devices by their peripherals, and a phone may learn only on the way which one a device is.

import type { LinkImportance } from '../ble'
import { outdatedWish } from '../device-control'
import { appInSight } from '../platform/app-state'
import type { DeviceHubOperations } from './hub'
import { type HubBase, visitWith, type YardVisit } from './hub-context'

type Need = { deviceId: string; importance: LinkImportance; locator: string | null; end(): void }

export type NeededLinks = ReturnType<typeof createNeededLinks>

export function createNeededLinks({ runtime: { central }, get, subscribe }: HubBase) {
  const needs = new Set<Need>()

  function tell(need: Need) {
    const locator = get().bleBindings[need.deviceId]?.peripheralLocator ?? null
    if (locator === need.locator) return
    const endLast = need.end
    Object.assign(need, { locator, end: locator ? central.needLink(locator, need.importance) : () => {} })
    endLast()
  }

  const needLink: DeviceHubOperations['needLink'] = (deviceId, importance = 'page') => {
    const need: Need = { deviceId, importance, locator: null, end: () => {} }
    needs.add(need)
    tell(need)
    return () => {
      if (needs.delete(need)) need.end()
    }
  }

  /** The links are needed until the work has ended, well or not. */
  async function keep<Result>(
    deviceIds: readonly string[],
    importance: LinkImportance,
    work: () => Promise<Result>,
  ): Promise<Result> {
    const ends = deviceIds.map((deviceId) => needLink(deviceId, importance))
    try {
      return await work()
    } finally {
      for (const end of ends) end()
    }
  }

  /**
   * The visit is over, too, once nobody needs the device any more, and out of sight only a press does. Whoever hasn't said that
   * they need it isn't asked.
   */
  function whileNeeded(visit: YardVisit, deviceId: string): YardVisit {
    const isNeeded = () =>
      [...needs].some(
        (need) =>
          need.deviceId === deviceId &&
          (need.importance === 'press' || appInSight.current() !== 'background'),
      )
    const isOver = isNeeded() ? () => !isNeeded() : () => false
    return visitWith({
      scope: visit.scope,
      confirm() {
        visit.confirm()
        if (isOver()) throw outdatedWish()
      },
      isCurrent: () => visit.isCurrent() && !isOver(),
    })
  }

  /** Whoever comes back to an open page finds its device connected again. The page can say why one stays away. */
  function takeBack() {
    for (const deviceId of new Set([...needs].map((need) => need.deviceId))) {
      const locator = get().bleBindings[deviceId]?.peripheralLocator
      const link = locator ? central.getSessionSnapshot(locator) : null
      if (link?.state !== 'disconnected' || !link.endedByApp) continue
      get()
        .connectDevice(deviceId)
        .catch(() => {})
    }
  }

  /** Gives the function that ends it. */
  function follow(): () => void {
    const stops = [
      central.endUnneededLinks(),
      appInSight.subscribe((phase) => phase === 'active' && takeBack()),
      subscribe(({ bleBindings }, before) => {
        if (bleBindings !== before.bleBindings) for (const need of needs) tell(need)
      }),
    ]
    return () => {
      for (const stop of stops) stop()
    }
  }

  return { needLink, keep, whileNeeded, follow }
}
