import { type ControllerOperation, parseControllerOperation } from '../../domain'
import { demand } from '../requests/answer'

export type ControllerRef = { yardId: string; controllerId: string }

export function demandSameController(answer: Record<keyof ControllerRef, unknown>, request: ControllerRef) {
  demand(answer.yardId === request.yardId && answer.controllerId === request.controllerId)
}

/** An operation of the controller that was asked about. */
export function mapControllerOperation(answer: unknown, request: ControllerRef): ControllerOperation {
  const operation = parseControllerOperation(answer)
  demandSameController(operation, request)
  return operation
}

/** Only for records that went through the same reader: their members stand in the same order. */
export const isSameRecord = (one: object, other: object) => JSON.stringify(one) === JSON.stringify(other)
