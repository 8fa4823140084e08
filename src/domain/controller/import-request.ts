// Binding a controller to a yard, and importing a child lamp under a controller that is bound already.

import {
  controllerBusinessId,
  demand,
  readExactRecord,
  readName,
  readNullable,
  readOneOf,
  readThingId,
} from './fields'

export type ControllerImportRequest = {
  yardId: string
  requestId: string
  thingId: string
  name: string
  areaId: string | null
} & ({ action: 'bind'; controllerId: null } | { action: 'importChild'; controllerId: string })

const importKeys = ['action', 'yardId', 'requestId', 'thingId', 'name', 'areaId', 'controllerId'] as const

export function parseControllerImportRequest(value: unknown): ControllerImportRequest {
  const request = readExactRecord(value, importKeys)
  const action = readOneOf(request.action, ['bind', 'importChild'])
  const device = {
    yardId: controllerBusinessId(request.yardId),
    requestId: controllerBusinessId(request.requestId),
    thingId: readThingId(request.thingId),
    name: readName(request.name),
    areaId: readNullable(request.areaId, controllerBusinessId),
  }
  if (action === 'importChild')
    return { action, ...device, controllerId: controllerBusinessId(request.controllerId) }
  demand(request.controllerId === null)
  return { action, ...device, controllerId: null }
}
