// What screens ask about one controller: how it's switched, and whether it may be switched now.

import {
  canControlControllerMaster,
  controllerOperationNeedsObservation,
  controllerOperationObservationKey,
  controllerPower,
  type MultiChannelController,
} from '../../cloud-control'
import { can } from '../../device-control'
import { controllerOutputIds, type YardRole } from '../../domain'
import type { ControllersValues, ControllerViews } from './contract'
import type { ControllerSession } from './controller-session'
import { controllerMutationIsPending, controllerOutputWriteIsBlocked } from './inventory-refresh'

const noDevices: readonly MultiChannelController[] = []

/** Sets that hold the same as before are the same, so that nothing is redrawn for them. */
export function controllerValues(
  session: ControllerSession | null,
  before?: ControllersValues,
): ControllersValues {
  const timedOutKeys = [...(session?.timedOutKeys ?? [])]
  const operationKeys = timedOutKeys.filter((key) => key.startsWith('operation:'))
  const groupKeys = timedOutKeys.filter((key) => key.startsWith('membership'))
  return {
    devices: session?.devices ?? noDevices,
    loading: session?.isReadingDetails ?? false,
    error: session?.error ?? null,
    timedOutOperationIds: setOf(
      operationKeys.map((key) => key.slice('operation:'.length)),
      before?.timedOutOperationIds,
    ),
    timedOutGroupControllerIds: setOf(
      groupKeys.flatMap((key) => key.split(':')[1] ?? []),
      before?.timedOutGroupControllerIds,
    ),
    pendingGroupMutationIds: setOf(
      session?.pendingGroupChanges.keys() ?? [],
      before?.pendingGroupMutationIds,
    ),
  }
}

function setOf(ids: Iterable<string>, before: ReadonlySet<string> = new Set()): ReadonlySet<string> {
  const now = new Set(ids)
  return now.size === before.size && [...now].every((id) => before.has(id)) ? before : now
}

export function controllerViews(session: ControllerSession | null, role: YardRole): ControllerViews {
  const find = (controllerId: string) => session?.find(controllerId) ?? null
  return {
    find,

    power(controllerId) {
      const controller = find(controllerId)
      return controller ? controllerPower(controller) : 'unknown'
    },

    isUnread: (controllerId, part) => session?.unread.has(controllerId, part) ?? false,

    canSetMaster(controllerId) {
      const controller = find(controllerId)
      return (
        session !== null &&
        controller !== null &&
        !session.pendingGroupChanges.has(controllerId) &&
        !outputWritesAreBlocked(session, controllerId) &&
        canSetControllerMaster(controller, role, session.timedOutKeys)
      )
    },

    isMutating(controllerId, target = 'master') {
      if (!session) return false
      const { operations = [] } = find(controllerId) ?? {}
      return (
        (target === 'master' && outputWritesAreBlocked(session, controllerId)) ||
        session.awaitsInventory.has(controllerId) ||
        session.isWriting(`${controllerId}:${target}`) ||
        controllerMutationIsPending(operations, target, session.timedOutKeys)
      )
    },
  }
}

export const outputWritesAreBlocked = (session: ControllerSession, controllerId: string) =>
  controllerOutputWriteIsBlocked(
    session.find(controllerId) ?? {},
    controllerId,
    session.runningWrites,
    session.awaitsInventory,
    session.timedOutKeys,
  )

/** A controller that only the general device list tells of has no control record to ask yet. */
export function canSetControllerMaster(
  controller: MultiChannelController,
  role: YardRole,
  timedOutKeys: ReadonlySet<string>,
): boolean {
  const { cloud, online, outputs, operations = [] } = controller
  if (cloud) return canControlControllerMaster(controller, role)
  return (
    can(role, 'device.control') &&
    online === 'online' &&
    controllerOutputIds.every((outputId) => outputs.some(({ id }) => id === outputId)) &&
    operations.every(
      (operation) =>
        !controllerOperationNeedsObservation(operation) ||
        timedOutKeys.has(controllerOperationObservationKey(operation)),
    )
  )
}
