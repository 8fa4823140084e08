import type { CloudDeviceListItem } from '../../cloud'
import type { WorkspaceScope } from '../../device-control'
import { forgetLocalDeviceRemoval } from '../../storage/local-device-removals'

type Yard = Pick<WorkspaceScope, 'accountId' | 'yardId'>

/**
 * The devices that were taken out of their yard since the app started. The cloud's list may lag behind; it must not
 * bring them back.
 */
export class RemovalMarks {
  /** The binding that each had, by yard and device; null where this phone didn't know it. */
  readonly #bindingIds = new Map<string, string | null>()

  add(yard: Yard, cloudDeviceId: string, bindingId: string | null) {
    this.#bindingIds.set(keyOf(yard, cloudDeviceId), bindingId)
  }

  has(yard: Yard, cloudDeviceId: string): boolean {
    return this.#bindingIds.has(keyOf(yard, cloudDeviceId))
  }

  /** The device is back. What was removed with it, such as its schedules, is welcome again too. */
  forget(yard: Yard, deviceId: string) {
    this.#bindingIds.delete(keyOf(yard, deviceId))
    forgetLocalDeviceRemoval(yard.accountId, yard.yardId, deviceId)
  }

  /**
   * What the cloud lists under a new binding has been bound again, perhaps by somebody else. Where the former binding is
   * unknown, the mark has served once a list comes without the device.
   */
  forgetBoundAgain(yard: Yard, items: readonly Pick<CloudDeviceListItem, 'deviceId' | 'bindingId'>[]) {
    for (const { deviceId, bindingId } of items) {
      const formerId = this.#bindingIds.get(keyOf(yard, deviceId))
      if (formerId && bindingId && bindingId !== formerId) this.forget(yard, deviceId)
    }
    const listed = new Set(items.map(({ deviceId }) => keyOf(yard, deviceId)))
    for (const [key, formerId] of this.#bindingIds) {
      if (formerId === null && key.startsWith(startOf(yard)) && !listed.has(key)) this.#bindingIds.delete(key)
    }
  }
}

const startOf = ({ accountId, yardId }: Yard) => `${JSON.stringify([accountId, yardId])} `

const keyOf = (yard: Yard, cloudDeviceId: string) => startOf(yard) + cloudDeviceId
