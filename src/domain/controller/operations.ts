// The cloud's record of a command on its way to a controller or one of its lamps.

import type { PlainRecord } from '../plain-values'
import {
  type ControllerControlRequest,
  type ControllerMasterRequest,
  parseControllerMasterRequest,
  readControlCommand,
} from './command-request'
import {
  controllerBusinessId,
  demand,
  demandDistinct,
  readBoolean,
  readDateTime,
  readList,
  readOneOf,
  readRecord,
} from './fields'
import { controllerOutputIds } from './products'
import type { ControllerCommandTarget } from './targets'

const dispatchStatuses = ['queued', 'dispatching', 'accepted', 'ambiguous'] as const
const executionStatuses = ['pending', 'succeeded', 'failed', 'cancelled', 'ambiguous'] as const
const confirmationStatuses = ['pending', 'confirmed', 'not_confirmed'] as const

type OperationStatus = {
  /** How far handing the command to the device got. */
  dispatchStatus: (typeof dispatchStatuses)[number]
  executionStatus: (typeof executionStatuses)[number]
  /** Whether the state that the device reported shows the command's effect. */
  confirmationStatus: (typeof confirmationStatuses)[number]
  /** The record won't change any more. */
  terminal: boolean
}

export type ControllerMemberConfirmation = { deviceId: string; confirmed: boolean }

export type ControllerOperation = ControllerControlRequest<ControllerCommandTarget> &
  OperationStatus & {
    operationId: string
    /** The device that carries the command out: the child lamp itself, else the controller. */
    deviceId: string
    createdAt: string
    claimedAt: string
    updatedAt: string
    /** Present once nobody waits any more for an operation whose effect stayed unknown. */
    observationClosedAt?: string
    /** Present for group targets. */
    memberConfirmations?: ControllerMemberConfirmation[]
  }

/** One switch of all outputs, with the operation of each output in their order. */
export type ControllerMasterOperation = ControllerMasterRequest & {
  operationId: string
  items: ControllerOperation[]
}

export function parseControllerOperation(value: unknown): ControllerOperation {
  const record = readRecord(value)
  const { yardId, controllerId, requestId, target, action } = record
  const request = readControlCommand({ yardId, controllerId, requestId, target, action })
  const status = readStatus(record)

  const deviceId = controllerBusinessId(record.deviceId)
  const commandedDeviceId =
    request.target.kind === 'child' ? request.target.childDeviceId : request.controllerId
  demand(deviceId === commandedDeviceId)

  return {
    ...(record.observationClosedAt !== undefined && {
      observationClosedAt: readObservationClosedAt(record.observationClosedAt, request.target, status),
    }),
    ...(request.target.kind === 'group' && {
      memberConfirmations: readMemberConfirmations(record.memberConfirmations, status),
    }),
    ...request,
    operationId: controllerBusinessId(record.operationId),
    deviceId,
    ...status,
    createdAt: readDateTime(record.createdAt),
    claimedAt: readDateTime(record.claimedAt),
    updatedAt: readDateTime(record.updatedAt),
  }
}

function readStatus(record: PlainRecord): OperationStatus {
  const status = {
    dispatchStatus: readOneOf(record.dispatchStatus, dispatchStatuses),
    executionStatus: readOneOf(record.executionStatus, executionStatuses),
    confirmationStatus: readOneOf(record.confirmationStatus, confirmationStatuses),
    terminal: readBoolean(record.terminal),
  }
  demand(statusesAgree(status))
  return status
}

function statusesAgree({
  dispatchStatus,
  executionStatus,
  confirmationStatus,
  terminal,
}: OperationStatus): boolean {
  if (confirmationStatus === 'confirmed' && executionStatus !== 'succeeded') return false
  if (executionStatus === 'pending') return !terminal
  if (dispatchStatus === 'queued') return false
  if (executionStatus !== 'ambiguous') return terminal
  return !terminal || (dispatchStatus === 'accepted' && confirmationStatus === 'not_confirmed')
}

function readObservationClosedAt(
  value: unknown,
  target: ControllerCommandTarget,
  status: OperationStatus,
): string {
  // An ambiguous outcome that is final was accepted and never confirmed; the statuses agree on that.
  demand(target.kind !== 'output' && status.executionStatus === 'ambiguous' && status.terminal)
  return readDateTime(value)
}

function readMemberConfirmations(value: unknown, status: OperationStatus): ControllerMemberConfirmation[] {
  const members = readList(value, (member) => {
    const { deviceId, confirmed } = readRecord(member)
    return { deviceId: controllerBusinessId(deviceId), confirmed: readBoolean(confirmed) }
  })
  demand(members.length >= 2)
  demandDistinct(members.map(({ deviceId }) => deviceId))
  demand(members.every(({ confirmed }) => confirmed) === (status.confirmationStatus === 'confirmed'))
  return members
}

export function parseControllerMasterOperation(value: unknown): ControllerMasterOperation {
  const { yardId, controllerId, requestId, on, operationId, items } = readRecord(value)
  const request = parseControllerMasterRequest({ yardId, controllerId, requestId, on })

  const operations = readList(items, parseControllerOperation)
  demand(operations.length === controllerOutputIds.length)
  demandDistinct(operations.map((operation) => operation.requestId))
  demandDistinct(operations.map((operation) => operation.operationId))
  demand(
    operations.every((operation, index) => switchesOutput(operation, controllerOutputIds[index], request)),
  )

  return { ...request, operationId: controllerBusinessId(operationId), items: operations }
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
