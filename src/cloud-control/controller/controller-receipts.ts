// How far the cloud got with a command to a controller, as the router wants to hear it.

import type { CommandReceipt, CommandStatus } from '../../device-control'
import type { ControllerMasterOperation, ControllerOperation } from '../../domain'

/**
 * The error fields are spread in only for a failed status. That status comes only from an
 * execution that failed or was cancelled, so the code is either controller_failed or
 * controller_cancelled.
 */
export function operationReceipt(operationId: string, operation: ControllerOperation): CommandReceipt {
  const status = operationStatus(operation)
  return {
    operationId,
    route: 'cloud',
    status,
    result: resultOf(operation.controllerId, [operation]),
    ...(status === 'failed' && {
      errorCode: `controller_${operation.executionStatus}`,
      errorMessage: '控制器命令执行失败',
    }),
  }
}

export function masterReceipt(
  operationId: string,
  { controllerId, items }: ControllerMasterOperation,
): CommandReceipt {
  // Each item is judged on its own first, then the statuses are folded into one for the whole
  // controller.
  const status = masterStatus(items.map(operationStatus))
  return {
    operationId,
    route: 'cloud',
    status,
    result: resultOf(controllerId, items),
    ...(status === 'failed' && {
      errorCode: 'controller_master_failed',
      errorMessage: '控制器总控执行失败',
    }),
  }
}

export function operationStatus({
  dispatchStatus,
  executionStatus,
  confirmationStatus,
}: ControllerOperation): CommandStatus {
  // Doubt is checked before failure: an ambiguous dispatch stays ambiguous even when the execution
  // is marked failed.
  if (dispatchStatus === 'ambiguous' || executionStatus === 'ambiguous') return 'ambiguous'
  if (executionStatus === 'failed' || executionStatus === 'cancelled') return 'failed'
  // Success alone isn't enough: succeeded with a pending confirmation is still only accepted.
  return executionStatus === 'succeeded' && confirmationStatus === 'confirmed' ? 'confirmed' : 'accepted'
}

/** When only some outputs failed, the controller is in neither state. */
function masterStatus(outputs: readonly CommandStatus[]): CommandStatus {
  // An empty list passes this check and so counts as confirmed.
  if (outputs.every((status) => status === 'confirmed')) return 'confirmed'
  if (outputs.every((status) => status === 'failed')) return 'failed'
  // Confirmed with failed gives ambiguous, while confirmed with accepted gives accepted, since
  // that one is still on its way.
  return outputs.some((status) => status === 'ambiguous' || status === 'failed') ? 'ambiguous' : 'accepted'
}

const resultOf = (controllerId: string, operations: ControllerOperation[]) => ({
  controllerId,
  operationIds: operations.map(({ operationId }) => operationId),
  operations,
})
