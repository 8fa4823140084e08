// Commands to a controller's outputs, lamps and groups, and what has become of them.

import { randomUUID } from 'node:crypto'
import {
  type ControllerCommandRequest,
  type ControllerCommandTarget,
  type ControllerControlRequest,
  controllerOutputIds,
  parseControllerCommandRequest,
  parseControllerMasterOperation,
  parseControllerOperation,
} from '../../../src/domain'
import { type Call, expectRevision, type Operation, once } from '../call'
import {
  type ControllerRecords,
  findLampGroup,
  idOfTarget,
  lampIdsOf,
  openController,
  type StoredOperation,
} from '../devices/controller-records'
import { sendCommand, stateOf } from '../devices/deliveries'
import { type BoundDevice, type DeviceChange, findLamps, isoTime } from '../devices/devices'
import { lampChanges } from '../devices/lamp-changes'
import { Refusal } from '../refusal'
import { controllerLighting } from './controller-lighting'

/**
 * Lighting operations leave for controllerLighting before anything is parsed here, because they
 * have their own request parser. The three operations that alter records or send something go
 * through once, and the rest only read and are answered directly.
 */
export const controllerCommands: Operation = (body, call) => {
  const operation = String(body.operation)
  if (operation.startsWith('lighting-')) return controllerLighting(body, call)
  if (['control', 'master', 'close-observation'].includes(operation)) return write(body, call)
  return answer(parseControllerCommandRequest(body), call)
}

/**
 * The same answer as for reads, so what happens to a request is decided in one place and only the
 * wrapper differs.
 */
const write = once((body, call) => answer(parseControllerCommandRequest(body), call))

function answer(request: ControllerCommandRequest, call: Call): unknown {
  switch (request.operation) {
    case 'control':
      return describe(call, control(call, request.input))
    case 'master': {
      const { input } = request
      // A master switch is one ordinary control per output, in the order of controllerOutputIds.
      // Each gets a request id of its own, so each is stored as a separate operation, while on is
      // the same for all of them.
      const items = controllerOutputIds.map((outputId) => {
        const { yardId, controllerId, on } = input
        const target = { kind: 'output', outputId } as const
        const action = { kind: 'power', on } as const
        const requestId = randomUUID()
        return describe(call, control(call, { yardId, controllerId, requestId, target, action }))
      })
      // The outer operationId is made for this answer alone. The operations kept in the records,
      // which a status request can find, are those of the items.
      return parseControllerMasterOperation({ ...input, operationId: randomUUID(), items })
    }
    case 'status':
      return describe(call, findOperation(call, request, 'guest'))
    case 'close-observation': {
      const operation = findOperation(call, request, 'user')
      // Whether the outcome is unclear depends on the time of asking, so it is taken from describe
      // and not from a stored field. Outputs are refused too, since describe never waits for them
      // and there is nothing to end.
      const isUnclear = describe(call, operation).executionStatus === 'ambiguous'
      if (!isUnclear || operation.target.kind === 'output') {
        throw new Refusal(409, 'conflict', 'There is nothing to close')
      }
      // A closed operation still counts as ambiguous, so it can be closed again; the assignment
      // then keeps the first closing time.
      operation.observationClosedAt ??= isoTime(call.now)
      return describe(call, operation)
    }
    case 'recent': {
      const { records } = openController(call, request, 'guest')
      // New operations are pushed at the end, so this gives the latest twenty with the oldest
      // first: of 25 stored, the 6th to the 25th.
      return { items: records.operations.slice(-20).map((operation) => describe(call, operation)) }
    }
    case 'last-lighting': {
      const { yardId, controllerId, target } = request
      const { records } = openController(call, request, 'guest')
      // Holds one operation per kind of lighting. The records run from old to new, so a later
      // success overwrites an earlier one of its kind, though the kind keeps the place in the list
      // where it first appeared.
      const latest = new Map<string, unknown>()
      for (const operation of records.operations) {
        const kind = lightingKind(operation.action.kind)
        const isSame =
          operation.target.kind !== 'output' && idOfTarget(operation.target) === idOfTarget(target)
        // Described at the present time, because only a command that has succeeded tells how the
        // lamp is lit. A later one that is pending or failed leaves the earlier success standing.
        const described = describe(call, operation)
        if (kind && isSame && described.executionStatus === 'succeeded') latest.set(kind, described)
      }
      return { yardId, controllerId, target, records: [...latest.values()] }
    }
  }
}

/**
 * The changes are worked out before anything is sent, so a refusal in changesOf leaves neither a
 * command nor a stored operation behind.
 */
function control(call: Call, request: ControllerControlRequest<ControllerCommandTarget>): StoredOperation {
  const { controller, records } = openController(call, request, 'user')
  const changes = changesOf(call, controller, records, request)
  const { settlesAt, outcome } = sendCommand(call, controller, changes)
  // The whole request is kept so that describe can give it back. Of the command only the settling
  // time and the outcome are needed, as the state at any later moment follows from these two.
  const operation = {
    ...request,
    operationId: randomUUID(),
    createdAt: isoTime(call.now),
    delivery: { settlesAt, outcome },
    changedIds: changes.map(({ deviceId }) => deviceId),
    observationClosedAt: null,
  }
  records.operations.push(operation)
  return operation
}

/**
 * Turns a target and an action into state changes per device. An output is part of the
 * controller's own state, so switching one gives a single change on the controller under that
 * output's id. A child or a group becomes changes to the lamps themselves.
 */
function changesOf(
  call: Call,
  controller: BoundDevice,
  records: ControllerRecords,
  { target, action }: ControllerControlRequest<ControllerCommandTarget>,
): DeviceChange[] {
  if (target.kind === 'output') {
    if (action.kind !== 'power') throw new Refusal(400, 'bad_request', 'An output is switched, nothing more')
    return [{ deviceId: controller.binding.deviceId, state: { [target.outputId]: action.on } }]
  }
  // Every save of a group raises its revision, so this ties the command to the group as the sender
  // knew it. A single lamp has no such revision.
  if (target.kind === 'group') expectRevision(findLampGroup(records, target.groupId), target.expectedRevision)
  return lampChanges(findLamps(call, controller, lampIdsOf(records, target)), action)
}

/**
 * Looks only among the operations of the controller named in the request, so an id belonging to
 * another controller is not found. The role is the caller's choice: a guest may look, closing
 * takes a user.
 */
function findOperation(
  call: Call,
  request: { yardId: string; controllerId: string; operationId: string },
  role: 'guest' | 'user',
): StoredOperation {
  const { records } = openController(call, request, role)
  const operation = records.operations.find(({ operationId }) => operationId === request.operationId)
  if (operation) return operation
  throw new Refusal(404, 'not_found', 'No such operation')
}

/**
 * Works out the public form of a stored operation afresh for each call. Nothing is written back
 * when a delivery settles; the same record simply reads differently once now has moved on.
 */
function describe({ now }: Call, operation: StoredOperation) {
  const { delivery, changedIds, observationClosedAt, ...request } = operation
  const { target, createdAt } = request
  const executionStatus = stateOf(delivery, now)
  const isPending = executionStatus === 'pending'
  const confirmed = executionStatus === 'succeeded'
  // What became of a lamp may still show, until nobody waits for it any more.
  const isAwaited =
    executionStatus === 'ambiguous' && target.kind !== 'output' && observationClosedAt === null
  // An ambiguous lamp command is not_confirmed but not terminal until it is closed, while an
  // ambiguous output command is terminal at once. The update time stops at the settling: with
  // settlesAt 5000 it is 3000 when asked at 3000, and 5000 when asked at 9000. Members of a group
  // share the one outcome.
  return parseControllerOperation({
    ...request,
    deviceId: target.kind === 'child' ? target.childDeviceId : request.controllerId,
    dispatchStatus: 'accepted',
    executionStatus,
    confirmationStatus: isPending ? 'pending' : confirmed ? 'confirmed' : 'not_confirmed',
    terminal: !isPending && !isAwaited,
    claimedAt: createdAt,
    updatedAt: isoTime(Math.min(now, delivery.settlesAt)),
    ...(target.kind === 'group' && {
      memberConfirmations: changedIds.map((deviceId) => ({ deviceId, confirmed })),
    }),
    ...(observationClosedAt !== null && { observationClosedAt }),
  })
}

/** A preview and an effect set everything, so only the later one counts; switching says nothing of the light. */
function lightingKind(action: string): string | null {
  if (action === 'power') return null
  // Any other action counts under its own name, so it stands beside a complete setting and neither
  // replaces the other.
  return action === 'preview' || action === 'effect' ? 'complete' : action
}
