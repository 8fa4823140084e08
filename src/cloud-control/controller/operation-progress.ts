// How far a command to a controller has come, and how long the app keeps asking about it.

import type { ControllerOperation, ControllerSnapshotGroup } from '../../domain'
import type { MultiChannelController } from './multi-channel-controller'

type ControllerOperationPhase =
  /** Nobody waits any more, and the outcome stays unknown. */
  | 'observation_closed'
  | 'failed'
  | 'cancelled'
  | 'execution_timeout'
  | 'ambiguous'
  | 'queued'
  | 'executing'
  /** Carried out; what the lamp makes of it is in its own report. */
  | 'direct_executed'
  | 'confirmed'
  | 'group_published'
  /** Carried out; effects are never reported. */
  | 'recipe_unreported'
  | 'confirmation_ended'
  | 'confirmation_timeout'
  | 'awaiting_report'

export function controllerOperationPhase(
  operation: ControllerOperation,
  isTimedOut: boolean,
): ControllerOperationPhase {
  const { dispatchStatus, executionStatus, confirmationStatus, terminal, target, action } = operation
  const isUnclear = executionStatus === 'ambiguous'
  if (operation.observationClosedAt !== undefined || (terminal && isUnclear)) return 'observation_closed'
  if (executionStatus === 'failed' || executionStatus === 'cancelled') return executionStatus
  if (executionStatus !== 'succeeded') {
    if (isTimedOut) return 'execution_timeout'
    if (isUnclear || dispatchStatus === 'ambiguous') return 'ambiguous'
    return dispatchStatus === 'queued' ? 'queued' : 'executing'
  }

  if (target.kind === 'child') return 'direct_executed'
  if (confirmationStatus === 'confirmed') return 'confirmed'
  if (target.kind === 'group') return 'group_published'
  if (['preview', 'effect', 'stop-effect'].includes(action.kind)) return 'recipe_unreported'
  if (confirmationStatus === 'not_confirmed') return 'confirmation_ended'
  return isTimedOut ? 'confirmation_timeout' : 'awaiting_report'
}

type ControllerMasterProgress =
  | 'pending'
  | 'ambiguous'
  /** Some outputs failed, others didn't or are still under way. */
  | 'partial'
  | 'failed'
  | 'confirmed'
  /** Carried out, but not all outputs have reported it. */
  | 'executed'

/** Takes the operations of the three outputs. */
export function controllerMasterProgress(outputs: readonly ControllerOperation[]): ControllerMasterProgress {
  if (outputs.length !== 3) return 'pending'
  const isUnclear = ({ executionStatus, dispatchStatus }: ControllerOperation) =>
    executionStatus === 'ambiguous' || dispatchStatus === 'ambiguous'
  if (outputs.some(isUnclear)) return 'ambiguous'

  const others = outputs.filter(
    ({ executionStatus }) => executionStatus !== 'failed' && executionStatus !== 'cancelled',
  )
  if (others.length < outputs.length) return others.length > 0 ? 'partial' : 'failed'
  if (outputs.some(({ terminal }) => !terminal)) return 'pending'
  return outputs.every(({ confirmationStatus }) => confirmationStatus === 'confirmed')
    ? 'confirmed'
    : 'executed'
}

/** Lamps never confirm a command, so theirs are done once they are carried out. */
export function controllerOperationNeedsObservation(operation: ControllerOperation): boolean {
  if (operation.observationClosedAt !== undefined) return false
  const awaitsReport =
    operation.target.kind !== 'child' &&
    operation.executionStatus === 'succeeded' &&
    operation.confirmationStatus === 'pending'
  return !operation.terminal || awaitsReport
}

export const controllerOperationObservationKey = ({ operationId }: ControllerOperation) =>
  `operation:${operationId}`

/** Names everything that the app waits for: commands, and groups whose lamps still learn of their membership. */
export function controllerObservationKeys(controllers: readonly MultiChannelController[]): string[] {
  return controllers.flatMap(({ id, operations = [], groups }) => [
    ...operations.filter(controllerOperationNeedsObservation).map(controllerOperationObservationKey),
    ...groups.flatMap(({ cloud }) => (cloud && isSyncing(cloud) ? membershipKey(id, cloud) : [])),
  ])
}

function isSyncing({ configurationSync, configuration, blockedReason }: ControllerSnapshotGroup): boolean {
  if (configurationSync) return configurationSync.devices.some(({ status }) => status === 'pending')
  return configuration.status === 'pending' && blockedReason === 'membership_pending'
}

const membershipKey = (
  controllerId: string,
  { id, revision, configurationSync }: ControllerSnapshotGroup,
): string => `membership:${controllerId}:${id}:${configurationSync?.observationKey ?? revision}`
