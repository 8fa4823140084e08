// The app doesn't use this yet.

// Reads anew whatever could join a group.

import type { DeviceHub } from '../../device-hub'
import type { Readable } from '../../state/active-workspace'
import type { ControllersState } from '../../state/controllers'
import type { UnifiedGroupsState } from '../../state/unified-groups'

export type GroupInventory = {
  hub: Readable<Pick<DeviceHub, 'refreshDevices'>>
  unifiedGroups: Readable<Pick<UnifiedGroupsState, 'refresh'>>
  controllers: Readable<Pick<ControllersState, 'devices' | 'refreshDetail'>>
}

const callsAtOnce = 2

/** The stores keep what couldn't be read. Once nobody waits for it, no further controller is asked. */
export async function readGroupInventory(
  { hub, unifiedGroups, controllers }: GroupInventory,
  isWanted: () => boolean,
): Promise<void> {
  const waiting = controllers
    .getState()
    .devices.map(({ id }) => id)
    .sort()

  async function readDetails() {
    while (isWanted()) {
      const id = waiting.shift()
      if (id === undefined) return
      await controllers
        .getState()
        .refreshDetail(id)
        .catch(() => {})
    }
  }

  await Promise.allSettled([
    hub.getState().refreshDevices(),
    unifiedGroups.getState().refresh(),
    ...Array.from({ length: callsAtOnce }, readDetails),
  ])
}
