// Brings controllers into a yard, then the lamps under them.

import {
  type ControllerImportRequest,
  controllerBusinessId,
  controllerProductKinds,
  type PlainRecord,
  parseControllerImportRequest,
  parseYardLocationSync,
} from '../../domain'
import { asString, checked, demand, oneOf, orNull, recordOf } from '../requests/answer'
import { checkedCall } from '../requests/checked-call'
import type { EdgeInvoker } from '../requests/edge'

export type ControllerBindRequest = {
  yardId: string
  thingId: string
  name: string
  areaId: string | null
  requestId: string
}

const asImportResult = recordOf({
  deviceId: controllerBusinessId,
  bindingId: controllerBusinessId,
  yardId: asString,
  thingId: asString,
  kind: oneOf(...controllerProductKinds),
  name: checked(asString, (name) => name.trim() !== ''),
  // Null and a missing member both become undefined. Anything else must parse, so an empty object
  // is refused.
  installationSync: (sync) => ((sync ?? null) === null ? undefined : parseYardLocationSync(sync)),
  areaId: orNull(controllerBusinessId),
  /** The controller of a lamp; null for a controller. */
  parentDeviceId: orNull(asString),
})
export type ControllerImportResult = ReturnType<typeof asImportResult>

export function createControllerOnboardingApi(invoke: EdgeInvoker) {
  const call = checkedCall(invoke, 'Invalid controller import response')

  // The answer is compared with the parsed request, not with what the caller passed, because
  // parsing may change values, as it does when it trims the name.
  async function bring(device: PlainRecord): Promise<ControllerImportResult> {
    const request = parseControllerImportRequest(device)
    return call(request, (answer) => mapImportResult(answer, request))
  }

  return {
    // The null `controllerId` isn't just filler: the answer's `parentDeviceId` is compared with
    // it, so a bound controller must come back without a parent.
    bind: (request: ControllerBindRequest) => bring({ ...request, action: 'bind', controllerId: null }),

    importChild: (request: ControllerBindRequest & { controllerId: string }) =>
      bring({ ...request, action: 'importChild' }),
  }
}

function mapImportResult(answer: unknown, request: ControllerImportRequest): ControllerImportResult {
  const device = asImportResult(answer)
  const { yardId, thingId, controllerId } = request
  demand(device.yardId === yardId && device.thingId === thingId && device.parentDeviceId === controllerId)
  // Both sides must be true or both false. Binding has to yield a multi-channel controller and
  // importing anything but one: a "tw-light" that comes back from a bind gives false === true and
  // is refused.
  demand((device.kind === 'multi-channel-controller') === (request.action === 'bind'))
  return device
}
