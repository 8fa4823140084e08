// Commands that the controller or its lamps haven't answered for yet, and what to say about each.

import {
  controllerOperationNeedsObservation,
  controllerOperationPhase,
  controllerTargetKey,
} from '../../../cloud-control'
import type { ControllerCommandTarget, ControllerLightingTarget, ControllerOperation } from '../../../domain'
import type { tx } from '../../../i18n'
import type { MultiChannelPreviewDevice } from '../../../state/lamps'
import type { DeviceUpdateItem } from './device-update'

/**
 * The cut to the newest comes before the filter, so with a target the result holds one command at
 * most, and an older open one stays hidden behind a newer settled one. A closed observation still
 * counts as open here. The phase is asked for without a timeout, so a long wait alone doesn't take
 * a command off the list.
 */
export const openOperations = (
  operations: readonly ControllerOperation[],
  target?: ControllerLightingTarget,
): ControllerOperation[] =>
  newestOperations(operations, target).filter(
    (operation) =>
      controllerOperationNeedsObservation(operation) ||
      controllerOperationPhase(operation, false) === 'observation_closed',
  )

/** One that has failed isn't open any more either. */
export const hasAnyFailed = (
  operations: readonly ControllerOperation[],
  target?: ControllerLightingTarget,
): boolean =>
  newestOperations(operations, target).some(({ executionStatus }) =>
    ['failed', 'cancelled'].includes(executionStatus),
  )

/** What came later tells more than an old command that nobody answered for. */
function newestOperations(operations: readonly ControllerOperation[], target?: ControllerLightingTarget) {
  const key = target && controllerTargetKey(target)
  // The filter makes a new array, so the sort below doesn't reorder the caller's list. The dates
  // are compared as strings, later ones first. Five commands are kept for the whole controller,
  // and one where a target is named.
  return operations
    .filter((operation) => key === undefined || controllerTargetKey(operation.target) === key)
    .sort((one, other) => (one.claimedAt < other.claimedAt ? 1 : one.claimedAt > other.claimedAt ? -1 : 0))
    .slice(0, key === undefined ? 5 : 1)
}

/** Without its buttons. */
export function operationUpdate(
  operation: ControllerOperation,
  { isTimedOut, canEndWait }: { isTimedOut: boolean; canEndWait: boolean },
  device: MultiChannelPreviewDevice,
  t: typeof tx,
): DeviceUpdateItem {
  const { operationId, executionStatus, dispatchStatus } = operation
  const phase = controllerOperationPhase(operation, isTimedOut)
  const isClosed = phase === 'observation_closed'
  // Sending and carrying out can each end unclear, and one of them is enough to stop the item from
  // being pending.
  const isUnclear = executionStatus === 'ambiguous' || dispatchStatus === 'ambiguous'
  return {
    id: `operation:${operationId}`,
    title: targetName(operation.target, device, t),
    status: t(isClosed ? 'controllerCloud.observationEnded' : 'controllerCloud.recentOperations'),
    message: t(`controllerCloud.operation.${phase}`),
    scope: t(
      isClosed || canEndWait ? 'controllerCloud.observationCloseHint' : 'controllerCloud.operationReadHint',
    ),
    pending: !isClosed && !isTimedOut && !isUnclear,
  }
}

function targetName(
  target: ControllerCommandTarget,
  { name, channels, attachedLamps = [], attachedGroups = [] }: MultiChannelPreviewDevice,
  t: typeof tx,
): string {
  // Channel ids are compared as strings: outputId '3' matches the channel with id 3. An output
  // without a channel takes the name of the device, while an unknown lamp or group gets a general
  // text.
  if (target.kind === 'output') {
    return channels.find(({ id }) => String(id) === target.outputId)?.name ?? name
  }
  const known =
    target.kind === 'child'
      ? attachedLamps.find(({ id }) => id === target.childDeviceId)
      : attachedGroups.find(({ id }) => id === target.groupId)
  return known?.name ?? t('controllerCloud.childTarget')
}
