// The cloud lists a yard's devices page by page. Devices that are gone from a complete list are gone from the yard, so
// a list that contradicts itself is refused as a whole.

import type { CloudDeviceListItem, CloudDeviceListPage } from '../../cloud'
import type { ScopeCheck } from '../../device-control'
import type { LocalDevice } from '../../domain'

export async function readCompleteCloudInventory({
  yardId,
  assertCurrent,
  readPage,
}: {
  yardId: string
  assertCurrent: ScopeCheck
  /** Null asks for the first page. */
  readPage: (cursor: string | null) => Promise<CloudDeviceListPage>
}): Promise<CloudDeviceListPage> {
  const items = new Map<string, CloudDeviceListItem>()
  const warnings: CloudDeviceListPage['warnings'] = []
  const cursors = new Set<string>()
  let cursor: string | null = null
  do {
    assertCurrent()
    const page: CloudDeviceListPage = await readPage(cursor)
    assertCurrent()

    for (const item of page.items) {
      const isBound = item.bindingId !== null && item.thingId !== null
      const isSound = item.yardId === yardId && item.deviceId !== '' && item.cloudBound === isBound
      if (!isSound || items.has(item.deviceId)) throw new Error('cloud_inventory_identity_mismatch')
      items.set(item.deviceId, item)
    }
    warnings.push(...page.warnings)
    cursor = page.nextCursor
    // Otherwise the reading might never end.
    if (cursor !== null && (cursor === '' || cursors.has(cursor) || page.items.length === 0)) {
      throw new Error('cloud_inventory_invalid_cursor')
    }
    if (cursor !== null) cursors.add(cursor)
  } while (cursor !== null)
  return { items: [...items.values()], warnings, nextCursor: null }
}

/** The devices on this phone that the cloud no longer has in the yard. */
export function staleCloudDeviceCaches(
  devices: readonly LocalDevice[],
  items: readonly CloudDeviceListItem[],
): LocalDevice[] {
  const boundKinds = new Map(
    items.filter((item) => item.cloudBound).map((item) => [item.deviceId, item.kind]),
  )
  return devices.filter((device) => {
    const { kind, cloudBindingStatus, cloudDeviceId, id } = device
    const isThisPhonesOnly =
      kind === 'irrigation-controller' && cloudBindingStatus === 'local-only' && !cloudDeviceId
    return !isThisPhonesOnly && boundKinds.get(cloudDeviceId ?? id) !== kind
  })
}
