// Brings controllers into a yard, then the lamps under them.

import {
  type ControllerImportRequest,
  type ControllerProductKind,
  controllerBusinessId,
  controllerLampKinds,
  parseControllerImportRequest,
} from '../../domain/controller'
import type { PlainRecord } from '../../domain/plain-values'
import { parseYardLocationSync, type YardLocationSync } from '../../domain/yard-location-sync'
import { asChoice, asRecord, asString, demand, orNull } from '../requests/answer'
import { checkedCall } from '../requests/checked-call'
import type { EdgeInvoker } from '../requests/edge'

export type ControllerBindRequest = {
  yardId: string
  thingId: string
  name: string
  areaId: string | null
  requestId: string
}

export type ControllerImportResult = {
  deviceId: string
  bindingId: string
  yardId: string
  thingId: string
  kind: ControllerProductKind
  name: string
  installationSync?: YardLocationSync
  areaId: string | null
  /** The controller of a lamp; null for a controller. */
  parentDeviceId: string | null
}

export function createControllerOnboardingApi(invoke: EdgeInvoker) {
  const call = checkedCall(invoke, 'Invalid controller import response')

  async function bring(device: PlainRecord): Promise<ControllerImportResult> {
    const request = parseControllerImportRequest(device)
    return call(request, (answer) => mapImportResult(answer, request))
  }

  return {
    bind: (request: ControllerBindRequest) => bring({ ...request, action: 'bind', controllerId: null }),

    importChild: (request: ControllerBindRequest & { controllerId: string }) =>
      bring({ ...request, action: 'importChild' }),
  }
}

function mapImportResult(answer: unknown, request: ControllerImportRequest): ControllerImportResult {
  const device = asRecord(answer)
  const { yardId, thingId, controllerId } = request
  demand(device.yardId === yardId && device.thingId === thingId && device.parentDeviceId === controllerId)

  const name = asString(device.name)
  demand(name.trim() !== '')
  const kinds = request.action === 'bind' ? (['multi-channel-controller'] as const) : controllerLampKinds
  const { installationSync } = device
  return {
    deviceId: controllerBusinessId(device.deviceId),
    bindingId: controllerBusinessId(device.bindingId),
    yardId,
    thingId,
    kind: asChoice<ControllerProductKind>(device.kind, kinds),
    name,
    ...((installationSync ?? null) !== null && { installationSync: parseYardLocationSync(installationSync) }),
    areaId: orNull(device.areaId, controllerBusinessId),
    parentDeviceId: controllerId,
  }
}
