// The lamp groups that one controller keeps, as screens switch them.

import {
  type AggregatePower,
  atRest,
  type ControllerGroup,
  type MultiChannelController,
  readyGroupLamps,
} from '../../cloud-control'
import type { YardRole } from '../../domain'
import type { Readable } from '../active-workspace'
import type { ControllersState } from './contract'
import { partPower } from './controller-parts'

/** Of its lamps that can obey: unknown as soon as one of them is. */
export const controllerGroupPower = (
  controller: MultiChannelController,
  { id }: Pick<ControllerGroup, 'id'>,
): AggregatePower => partPower(controller, `group:${id}`)

/** One lamp that can obey is enough. */
export const canSwitchControllerGroup = (
  controller: MultiChannelController,
  { id: groupId, cloud }: Pick<ControllerGroup, 'id' | 'cloud'>,
  role: YardRole,
): boolean =>
  cloud !== undefined &&
  readyGroupLamps(
    atRest(controller),
    role,
    { kind: 'group', groupId, expectedRevision: cloud.revision },
    'power',
  ).length > 0

export function groupRevision({ groups }: MultiChannelController, groupId: string): number {
  const revision = groups.find(({ id }) => id === groupId)?.cloud?.revision
  if (revision === undefined) throw new Error('controller_group_not_found')
  return revision
}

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
