/*
 * Finds a light strip by its hardware address or serial number and binds it to a garden. Both
 * calls let in owners alone, through `enterAsOwner`. The lookup changes nothing and returns the
 * `thingId` that the bind call expects; binding compares kind and hardware address again before it
 * writes, then sends the garden's location to the new device.
 */
import type { LightStripCandidate, LightStripCloudBinding } from '../../../src/cloud'
import { lightStripProductKey } from '../../../src/domain'
import { type Call, enterYard, type Operation, once, roleIn } from '../call'
import { bindDevice, findThing } from '../devices/devices'
import { sendLocation } from '../devices/location'
import { asName, asUuid, asVisibleText, ifPresent, orNull, readFields } from '../fields'
import { Refusal } from '../refusal'
import type { Yard } from '../world'

export const lookUpLight: Operation = (body, call) => {
  const { yardId, macAddress, serialNumber } = readFields(body, {
    yardId: asUuid,
    macAddress: ifPresent(hardwareAddress),
    serialNumber: ifPresent(asVisibleText),
    requestId: asUuid,
  })
  enterAsOwner(call, yardId)
  // One matching identifier is enough. The hardware address was normalised while reading the
  // fields, the serial number is trimmed here.
  const strip = findThing(
    call,
    (device) =>
      device.kind === 'light-strip' &&
      (device.macAddress === macAddress || device.serialNumber === serialNumber?.trim()),
  )
  return {
    thingId: strip.thingId,
    displayName: strip.productName,
    productKey: lightStripProductKey,
    connectionStatus: 'online',
    macAddress: strip.macAddress,
  } satisfies LightStripCandidate
}

export const bindLight = once((body, call) => {
  const { yardId, thingId, macAddress, ...settings } = readFields(body, {
    yardId: asUuid,
    thingId: asVisibleText,
    macAddress: hardwareAddress,
    name: asName,
    areaId: orNull(asUuid),
    requestId: asUuid,
  })
  const yard = enterAsOwner(call, yardId)
  const strip = findThing(call, (device) => device.thingId === thingId)
  // Both mismatches are refused before `bindDevice`, so a wrong strip stays unbound. The separate
  // codes tell a caller whether the product or the individual strip is wrong.
  if (strip.kind !== 'light-strip') throw new Refusal(409, 'device_product_mismatch', 'No light strip')
  if (strip.macAddress !== macAddress) throw new Refusal(409, 'device_tag_mismatch', 'Another strip')

  const device = bindDevice(call, strip, { yardId, ...settings })
  const { deviceId, bindingId, areaId } = device.binding
  // Needs the bound device, so it can't move ahead of `bindDevice`.
  const installationSync = sendLocation(call, yard, device)
  return {
    deviceId,
    bindingId,
    yardId,
    thingId,
    name: settings.name,
    areaId,
    cloudBound: true,
    installationSync,
  } satisfies LightStripCloudBinding
})

/** Only owners bring devices into a garden. */
export function enterAsOwner(call: Call, yardId: string): Yard {
  // Entering as guest lets members of lower rank through to the next check, where they get the
  // code about binding instead of the general refusal for a role.
  const yard = enterYard(call, yardId, 'guest')
  if (roleIn(yard, call) === 'owner') return yard
  throw new Refusal(403, 'cloud_binding_owner_required', 'Only the owner adds devices')
}

/**
 * Brings spellings to one form before comparing: capitals become small and `-` becomes `:`, so
 * `0A-1B` turns into `0a:1b`. Six pairs are required; twelve digits without separators are
 * refused.
 */
function hardwareAddress(value: unknown): string {
  const address = asVisibleText(value).trim().toLowerCase().replaceAll('-', ':')
  if (/^[0-9a-f]{2}(:[0-9a-f]{2}){5}$/.test(address)) return address
  throw new Refusal(400, 'invalid_mac_address', 'MAC 地址格式无效')
}
