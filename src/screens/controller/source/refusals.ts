// Why a lamp, a group or an output can't be controlled now, in the user's words.

import {
  type ControllerActionKind,
  type ControllerBlocker,
  controllerControlBlocker,
  type MultiChannelController,
} from '../../../cloud-control'
import type { ControllerCommandTarget, ControllerOperation, YardRole } from '../../../domain'
import type { tx } from '../../../i18n'
import { withZoneNames } from '../../schedules/model/zone-names'

/** Null when nothing stands in the way. */
export function controllerControlUnavailableMessage(
  controller: MultiChannelController,
  role: YardRole,
  target: ControllerCommandTarget,
  action: ControllerActionKind,
  t: typeof tx,
): string | null {
  const blocker = controllerControlBlocker(controller, role, target, action)
  if (!blocker) return null
  switch (blocker.reason) {
    case 'permission_required':
      return t('home.guestViewOnly')
    case 'group_setup_required':
      return t(role === 'owner' ? 'controllerCloud.groupSetupNeeded' : 'controllerCloud.groupOwnerNeeded')
    case 'group_binding_changed':
      return t('controllerCloud.groupMembersChanged')
    case 'operation_in_progress': {
      const name = targetName(controller, blocker.operation.target, t)
      return t(`controllerCloud.controlBlocked.${progressOf(blocker.operation)}`, { name })
    }
    default: {
      const name = blockedName(controller, blocker, t)
      const actionName = t(`controllerCloud.controlAction.${action}`)
      return t(`controllerCloud.controlBlocked.${blocker.reason}`, { name, action: actionName })
    }
  }
}

function progressOf({ dispatchStatus, executionStatus }: ControllerOperation) {
  if (dispatchStatus === 'ambiguous' || executionStatus === 'ambiguous') return 'operation_unconfirmed'
  return executionStatus === 'succeeded' ? 'operation_awaiting_report' : 'operation_in_progress'
}

function targetName(
  { groups, endpoints, outputs }: MultiChannelController,
  target: ControllerCommandTarget,
  t: typeof tx,
): string {
  switch (target.kind) {
    case 'group':
      return groups.find(({ id }) => id === target.groupId)?.name ?? t('mcl.groupBadge')
    case 'child':
      return endpoints.find(({ id }) => id === target.childDeviceId)?.name ?? t('controllerCloud.childTarget')
    case 'output': {
      const output = outputs.find(({ id }) => id === target.outputId)
      return output ? withZoneNames(output.name) : t('mcl.channel')
    }
  }
}

function blockedName(
  { name, endpoints }: MultiChannelController,
  blocker: ControllerBlocker,
  t: typeof tx,
): string {
  const lampId = 'childDeviceId' in blocker ? blocker.childDeviceId : undefined
  if (lampId === undefined) return name
  return endpoints.find(({ id }) => id === lampId)?.name ?? t('controllerCloud.childTarget')
}
