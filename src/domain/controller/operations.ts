// The cloud's record of a command on its way to a controller or one of its lamps.

import type { Fields } from '../readers'
import {
  asControlCommand,
  type ControllerControlRequest,
  type ControllerMasterRequest,
  parseControllerMasterRequest,
} from './command-request'
import {
  asBoolean,
  asDateTime,
  asRecord,
  asUuid,
  checked,
  demand,
  demandDistinct,
  distinctListOf,
  ifPresent,
  listOf,
  oneOf,
  recordOf,
} from './fields'
import { controllerOutputIds } from './products'
import type { ControllerCommandTarget } from './targets'

const asMemberConfirmations = checked(
  distinctListOf(recordOf({ deviceId: asUuid, confirmed: asBoolean }), ({ deviceId }) => deviceId),
  (members) => members.length >= 2,
)
export type ControllerMemberConfirmation = ReturnType<typeof asMemberConfirmations>[number]

const status = {
  /** How far handing the command to the device got. */
  dispatchStatus: oneOf('queued', 'dispatching', 'accepted', 'ambiguous'),
  executionStatus: oneOf('pending', 'succeeded', 'failed', 'cancelled', 'ambiguous'),
  /** Whether the state that the device reported shows the command's effect. */
  confirmationStatus: oneOf('pending', 'confirmed', 'not_confirmed'),
  /** The record won't change any more. */
  terminal: asBoolean,
}

const asProgress = checked(
  recordOf({
    operationId: asUuid,
    /** The device that carries the command out: the child lamp itself, else the controller. */
    deviceId: asUuid,
    ...status,
    createdAt: asDateTime,
    claimedAt: asDateTime,
    updatedAt: asDateTime,
    /** Present once nobody waits any more for an operation whose effect stayed unknown. */
    observationClosedAt: ifPresent(asDateTime),
  }),
  statusesAgree,
)

export type ControllerOperation = ControllerControlRequest<ControllerCommandTarget> &
  ReturnType<typeof asProgress> & {
    /** Present for group targets. */
    memberConfirmations?: ControllerMemberConfirmation[]
  }

export function parseControllerOperation(value: unknown): ControllerOperation {
  const { yardId, controllerId, requestId, target, action, memberConfirmations } = asRecord(value)
  const request = asControlCommand({ yardId, controllerId, requestId, target, action })
  const progress = asProgress(value)

  const { kind } = request.target
  const lampId = request.target.kind === 'child' ? request.target.childDeviceId : null
  demand(progress.deviceId === (lampId ?? request.controllerId))
  // An ambiguous outcome that is final was accepted and never confirmed; the statuses agree on that.
  const staysUnknown = progress.executionStatus === 'ambiguous' && progress.terminal
  demand(progress.observationClosedAt === undefined || (kind !== 'output' && staysUnknown))
  if (kind !== 'group') return { ...request, ...progress }

  const members = asMemberConfirmations(memberConfirmations)
  const isConfirmed = progress.confirmationStatus === 'confirmed'
  demand(members.every(({ confirmed }) => confirmed) === isConfirmed)
  return { ...request, ...progress, memberConfirmations: members }
}

function statusesAgree({
  dispatchStatus,
  executionStatus,
  confirmationStatus,
  terminal,
}: Fields<typeof status>): boolean {
  if (confirmationStatus === 'confirmed' && executionStatus !== 'succeeded') return false
  if (executionStatus === 'pending') return !terminal
  if (dispatchStatus === 'queued') return false
  if (executionStatus !== 'ambiguous') return terminal
  return !terminal || (dispatchStatus === 'accepted' && confirmationStatus === 'not_confirmed')
}

/** One switch of all outputs, with the operation of each output in their order. */
export type ControllerMasterOperation = ControllerMasterRequest & {
  operationId: string
  items: ControllerOperation[]
}

export function parseControllerMasterOperation(value: unknown): ControllerMasterOperation {
  const { yardId, controllerId, requestId, on, operationId, items } = asRecord(value)
  const request = parseControllerMasterRequest({ yardId, controllerId, requestId, on })

  const operations = listOf(parseControllerOperation)(items)
  demand(operations.length === controllerOutputIds.length)
  demandDistinct(operations.map((operation) => operation.requestId))
  demandDistinct(operations.map((operation) => operation.operationId))
  demand(
    operations.every((operation, index) => switchesOutput(operation, controllerOutputIds[index], request)),
  )

  return { ...request, operationId: asUuid(operationId), items: operations }
}

function switchesOutput(
  { yardId, controllerId, target, action }: ControllerOperation,
  outputId: string | undefined,
  master: ControllerMasterRequest,
): boolean {
  return (
    yardId === master.yardId &&
    controllerId === master.controllerId &&
    target.kind === 'output' &&
    target.outputId === outputId &&
    action.kind === 'power' &&
    action.on === master.on
  )
}
