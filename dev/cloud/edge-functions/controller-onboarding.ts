/*
 * Binds a controller or one of its lamps to a yard. The owner check comes first, then the device
 * is held against the action and the named controller, and only then is it bound.
 */
import { parseControllerImportRequest } from '../../../src/domain'
import { once } from '../call'
import { bindDevice, findController, findThing, isController } from '../devices/devices'
import { sendLocation } from '../devices/location'
import { Refusal } from '../refusal'
import { enterAsOwner } from './light-onboarding'

export const controllerOnboarding = once((body, call) => {
  const request = parseControllerImportRequest(body)
  const { action, yardId, thingId, controllerId } = request
  const yard = enterAsOwner(call, yardId)
  const thing = findThing(call, (device) => device.thingId === thingId)
  // The action bind is for controllers and any other action for lamps, so both mix-ups are
  // refused.
  if (isController(thing) !== (action === 'bind')) {
    throw new Refusal(409, 'device_product_mismatch', 'Another kind of device')
  }
  // Compared by thing id, because that is how a lamp records its wiring; the request names the
  // controller by device id.
  if (controllerId && findController(call, yardId, controllerId).thingId !== thing.controllerThingId) {
    throw new Refusal(404, 'device_not_found', 'The lamp is wired to another controller')
  }

  const device = bindDevice(call, thing, request)
  const { deviceId, bindingId, name, areaId } = device.binding
  return {
    deviceId,
    bindingId,
    yardId,
    thingId,
    kind: thing.kind,
    name,
    areaId,
    parentDeviceId: controllerId,
    installationSync: action === 'bind' ? sendLocation(call, yard, device) : null,
  }
})
