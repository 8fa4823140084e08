/*
 * Reads and changes what a yard says about its devices: name, area, visibility, location and
 * whether they belong to it at all. Each action reads its fields, checks the role in the yard and
 * only then looks for the device within that yard. Guests may look, a user may send the location,
 * and altering or removing a device takes the owner.
 */
import type { CloudDeviceSettings, DeviceRemovalResult } from '../../../src/cloud'
import { deviceRemovalBlockers } from '../../../src/domain'
import { enterYard, once, oneOfSeveral } from '../call'
import { type BoundDevice, devicesOf, expectArea, findDevice } from '../devices/devices'
import { locationSync, sendLocation } from '../devices/location'
import { previewRemoval, unbindDevice } from '../devices/removal'
import { asBoolean, asName, asUuid, asVisibleText, oneOf, orNull, readFields } from '../fields'
import { Refusal } from '../refusal'

/**
 * Shared by the actions on a single device; those that need more spread it and add their own
 * fields.
 */
const deviceFields = { action: asVisibleText, yardId: asUuid, deviceId: asUuid, requestId: asUuid }

export const deviceSettings = oneOfSeveral('action', {
  list(body, call) {
    const { yardId } = readFields(body, { action: asVisibleText, yardId: asUuid, requestId: asUuid })
    enterYard(call, yardId, 'guest')
    return devicesOf(call.world, yardId).map(settingsOf)
  },

  update: once((body, call) => {
    const settings = readFields(body, {
      ...deviceFields,
      name: asName,
      areaId: orNull(asUuid),
      visible: asBoolean,
    })
    enterYard(call, settings.yardId, 'owner')
    const device = findDevice(call, settings.yardId, settings.deviceId)
    // The area is checked before the binding is touched, so a refused area leaves the name and
    // visibility unchanged too.
    expectArea(call, settings.yardId, settings.areaId)
    // Written into the stored binding itself, which is where the list and the other inventories
    // read these values.
    Object.assign(device.binding, {
      name: settings.name,
      areaId: settings.areaId,
      isVisible: settings.visible,
    })
    return settingsOf(device)
  }),

  applyYardLocation: once((body, call) => {
    const { yardId, deviceId } = readFields(body, deviceFields)
    const yard = enterYard(call, yardId, 'user')
    return sendLocation(call, yard, findDevice(call, yardId, deviceId))
  }),

  getYardLocationSync(body, call) {
    const { yardId, deviceId } = readFields(body, deviceFields)
    const yard = enterYard(call, yardId, 'guest')
    return locationSync(call, yard, findDevice(call, yardId, deviceId))
  },

  previewRemoval(body, call) {
    const { yardId, deviceId } = readFields(body, deviceFields)
    enterYard(call, yardId, 'owner')
    return previewRemoval(call, findDevice(call, yardId, deviceId))
  },

  remove: once((body, call) => {
    const { yardId, deviceId, confirmation } = readFields(body, {
      ...deviceFields,
      confirmation: asVisibleText,
      physicalRemovalConfirmed: oneOf(true),
    })
    enterYard(call, yardId, 'owner')
    const device = findDevice(call, yardId, deviceId)
    // The confirmation must equal the present name to the letter. After a renaming, the old name
    // no longer removes the device.
    if (confirmation !== device.binding.name) throw new Refusal(400, 'bad_request', 'The name differs')
    // The obstacles are worked out again at this moment, because an earlier preview may be out of
    // date. Only the first is named, so another may appear once it is gone.
    const [blocker] = deviceRemovalBlockers(previewRemoval(call, device))
    if (blocker) throw new Refusal(409, 'conflict', `Not yet: ${blocker}`)
    // Comes last, when the role, the name and the obstacles have all been dealt with; a refusal
    // above leaves the device bound.
    unbindDevice(call, device)
    return {
      yardId,
      deviceId,
      status: 'removed',
      shadow: { syncStatus: 'retired', retiredCount: 1 },
    } satisfies DeviceRemovalResult
  }),
})

const settingsOf = ({ binding }: BoundDevice): CloudDeviceSettings => ({
  deviceId: binding.deviceId,
  yardId: binding.yardId,
  name: binding.name,
  areaId: binding.areaId,
  visible: binding.isVisible,
})
