// The lamp groups that one controller keeps, as screens switch them.

import {
  type AggregatePower,
  atRest,
  type ControllerGroup,
  canControlControllerTarget,
  controllerGroupMembers,
  type MultiChannelController,
  outputPower,
} from '../../cloud-control'
import type { YardRole } from '../../domain'
import type { Readable } from '../active-workspace'
import type { ControllersState } from './contract'

/** Unknown as soon as one member is. */
export function controllerGroupPower(
  controller: MultiChannelController,
  group: Pick<ControllerGroup, 'memberIds'>,
): AggregatePower {
  const members = controllerGroupMembers(controller, group)
  return members.length === group.memberIds.length ? outputPower(members.map(({ on }) => on)) : 'unknown'
}

export const canSwitchControllerGroup = (
  controller: MultiChannelController,
  { id: groupId, cloud }: Pick<ControllerGroup, 'id' | 'cloud'>,
  role: YardRole,
): boolean =>
  cloud !== undefined &&
  canControlControllerTarget(
    atRest(controller),
    role,
    { kind: 'group', groupId, expectedRevision: cloud.revision },
    'power',
  )

/**
 * Reads a controller's groups anew, and its lamps where it has any groups: only they tell whether a group is on, and the
 * device list leaves them out.
 */
export async function refreshSwitchableGroups(
  controllers: Readable<Pick<ControllersState, 'find' | 'refreshGroups' | 'refreshDetail'>>,
  controllerId: string,
) {
  await controllers.getState().refreshGroups(controllerId)
  const { find, refreshDetail } = controllers.getState()
  if (find(controllerId)?.groups.length) await refreshDetail(controllerId, { withGroups: false })
}
