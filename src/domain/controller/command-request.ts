// Commands to a controller, its lamps and groups, and questions about commands sent before.

import { type ControllerAction, parseControllerAction } from './actions'
import {
  type ControllerRequestIdentity,
  controllerBusinessId,
  demand,
  readBoolean,
  readExactRecord,
  readOneOf,
  readRecord,
  readRequestIdentity,
} from './fields'
import {
  type ControllerCommandTarget,
  type ControllerLightingTarget,
  type ControllerTarget,
  parseControllerLightingTarget,
  readControllerTarget,
} from './targets'

export type ControllerControlRequest<Target extends ControllerTarget = ControllerTarget> =
  ControllerRequestIdentity & {
    target: Target
    action: ControllerAction
  }

/** Switches all three outputs together. */
export type ControllerMasterRequest = ControllerRequestIdentity & { on: boolean }

export type ControllerCommandRequest =
  | { operation: 'control'; input: ControllerControlRequest<ControllerCommandTarget> }
  | { operation: 'master'; input: ControllerMasterRequest }
  | ({ operation: 'last-lighting'; target: ControllerLightingTarget } & ControllerRequestIdentity)
  | (ControllerRequestIdentity & { operation: 'status' | 'close-observation'; operationId: string })
  | (ControllerRequestIdentity & { operation: 'recent' })

const identityKeys = ['yardId', 'controllerId', 'requestId'] as const
const commandOperations = [
  'control',
  'master',
  'last-lighting',
  'status',
  'close-observation',
  'recent',
] as const

export function parseControllerControlRequest(value: unknown): ControllerControlRequest {
  const request = readExactRecord(value, [...identityKeys, 'target', 'action'])
  const identity = readRequestIdentity(request)
  const target = readControllerTarget(request.target)
  const action = parseControllerAction(request.action)
  demand(action.kind === 'power' || target.kind === 'child' || target.kind === 'group')
  return { ...identity, target, action }
}

/** All outputs at once are switched by a master request, so a command names one output, lamp or group. */
export function readControlCommand(value: unknown): ControllerControlRequest<ControllerCommandTarget> {
  const request = parseControllerControlRequest(value)
  const { target } = request
  demand(target.kind !== 'controller-outputs')
  return { ...request, target }
}

export function parseControllerMasterRequest(value: unknown): ControllerMasterRequest {
  const request = readExactRecord(value, [...identityKeys, 'on'])
  return { ...readRequestIdentity(request), on: readBoolean(request.on) }
}

export function parseControllerCommandRequest(value: unknown): ControllerCommandRequest {
  const operation = readOneOf(readRecord(value).operation, commandOperations)
  switch (operation) {
    case 'control':
      return { operation, input: readControlCommand(readExactRecord(value, ['operation', 'input']).input) }
    case 'master':
      return {
        operation,
        input: parseControllerMasterRequest(readExactRecord(value, ['operation', 'input']).input),
      }
    case 'last-lighting': {
      const request = readExactRecord(value, ['operation', ...identityKeys, 'target'])
      return {
        operation,
        ...readRequestIdentity(request),
        target: parseControllerLightingTarget(request.target),
      }
    }
    case 'status':
    case 'close-observation': {
      const request = readExactRecord(value, ['operation', ...identityKeys, 'operationId'])
      return {
        ...readRequestIdentity(request),
        operation,
        operationId: controllerBusinessId(request.operationId),
      }
    }
    case 'recent':
      return { ...readRequestIdentity(readExactRecord(value, ['operation', ...identityKeys])), operation }
  }
}
