// Why a lamp, a group or an output can't be controlled now, in the user's words.

import {
  atRest,
  type ControllerActionKind,
  type ControllerBlocker,
  controllerControlBlocker,
  type MultiChannelController,
} from '../../../cloud-control'
import type { ControllerCommandTarget, YardRole } from '../../../domain'
import type { tx } from '../../../i18n'

/** Null when nothing stands in the way. */
export function controllerControlUnavailableMessage(
  controller: MultiChannelController,
  role: YardRole,
  target: ControllerCommandTarget,
  action: ControllerActionKind,
  t: typeof tx,
): string | null {
  // The blocker is sought for what atRest makes of the controller, while the name, the connection
  // and the lamps in the message come from the controller as it was handed in.
  const blocker = controllerControlBlocker(atRest(controller), role, target, action)
  if (!blocker) return null
  // Without the controller, none of its lamps is to blame.
  if (blocker.reason === 'child_offline' && controller.online === 'offline') {
    // This has to come before the switch, whose default case would name the lamp as the one that
    // is offline.
    return t('controllerCloud.controlBlocked.controller_offline')
  }
  switch (blocker.reason) {
    case 'permission_required':
      return t('home.guestViewOnly')
    case 'group_setup_required':
      return t(role === 'owner' ? 'controllerCloud.groupSetupNeeded' : 'controllerCloud.groupOwnerNeeded')
    case 'group_binding_changed':
      return t('controllerCloud.groupMembersChanged')
    // The remaining reasons become part of a text key, so a new reason also needs a text under
    // controlBlocked.
    default: {
      const name = blockedName(controller, blocker, t)
      const actionName = t(`controllerCloud.controlAction.${action}`)
      return t(`controllerCloud.controlBlocked.${blocker.reason}`, { name, action: actionName })
    }
  }
}

function blockedName(
  { name, endpoints }: MultiChannelController,
  blocker: ControllerBlocker,
  t: typeof tx,
): string {
  // Not every blocker carries a lamp's id, hence the `in` check. Without one the controller is
  // named, and a lamp that isn't among the endpoints gets a general word.
  const lampId = 'childDeviceId' in blocker ? blocker.childDeviceId : undefined
  if (lampId === undefined) return name
  return endpoints.find(({ id }) => id === lampId)?.name ?? t('controllerCloud.childTarget')
}
