import type { DeviceHub, YardLightGroup } from '../../device-hub'
import type { WorkspaceAccount } from '../active-workspace'

/** For a moment after a change, the hub still holds the groups of the garden before. */
export const stripGroupsOf = (
  { accountId, activeYard }: WorkspaceAccount,
  groups: DeviceHub['lightGroups'],
): YardLightGroup[] =>
  groups.filter(
    (group) =>
      (!activeYard || group.yardId === activeYard.id) && (!accountId || group.accountId === accountId),
  )
