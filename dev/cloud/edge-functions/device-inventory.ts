/*
 * Lists the devices of a yard in pages and shows one device in detail. Both answers are put
 * together from the same two parts, the identity from the binding and the report from the device,
 * so a device reads alike in either. The paging is shared with the controller inventory, which
 * brings its own selection of devices and its own page size.
 */
import type { CloudDeviceDetail, CloudDeviceListPage } from '../../../src/cloud'
import { CONTROLLER_OUTPUT_ENDPOINTS, controllerOutputIds } from '../../../src/domain'
import { type Call, enterYard, type Operation } from '../call'
import { type BoundDevice, devicesOf, findThing, isOnline, productKeyOf } from '../devices/devices'
import { profileRevision } from '../devices/strip-controls'
import { asUuid, asVisibleText, ifPresent, orNull, readFields, wholeNumber } from '../fields'
import { Refusal } from '../refusal'

/** Lamps are part of their controller here. */
export const deviceList: Operation = (body, call) => {
  const { yardId, limit, cursor } = readFields(body, {
    yardId: asUuid,
    requestId: asUuid,
    limit: ifPresent(wholeNumber(1, 100)),
    cursor: ifPresent(orNull(asUuid)),
  })
  enterYard(call, yardId, 'guest')
  const devices = devicesOf(call.world, yardId).filter(({ controllerThingId }) => controllerThingId === null)
  // A missing cursor means the first page and a missing limit fifty devices.
  const { items, nextCursor } = pageOf(devices, cursor ?? null, limit ?? 50)
  return {
    items: items.map((device) => listItem(call, device)),
    nextCursor,
    warnings: [],
  } satisfies CloudDeviceListPage
}

export const deviceDetail: Operation = (body, call) => {
  const { thingId } = readFields(body, { thingId: asVisibleText, requestId: asUuid })
  // The request names no yard, so the device has to be found first. Its binding tells the yard in
  // which the caller's role is then checked, and without a binding there is none to check.
  const device = findThing(call, (candidate) => candidate.thingId === thingId)
  const { binding } = device
  if (!binding) throw new Refusal(404, 'device_binding_missing', 'This device is not bound')
  enterYard(call, binding.yardId, 'guest')

  // The check above narrows only the local binding. Putting it back gives a device whose binding
  // is known to be there, which the helpers below require.
  const bound = { ...device, binding }
  const { macAddress, productName, serialNumber, observedAt } = device
  return {
    ...identityOf(bound),
    boundAt: binding.boundAt,
    runtime: {
      ...reportOf(call, bound),
      displayName: productName,
      serialNumber,
      macAddress,
      profileRevision,
      presence: {
        reachable: isOnline(call, bound),
        lastSeenAt: observedAt,
        lastConnectedAt: binding.boundAt,
        lastDisconnectedAt: null,
      },
    },
    warnings: [],
  } satisfies CloudDeviceDetail
}

/** A cursor is the id of the last device on the page before. */
export function pageOf(devices: BoundDevice[], cursor: string | null, limit: number) {
  // With devices a, b and c and a limit of 2, the first page is a and b with cursor b; then b is
  // at index 1, so the next page starts at 2 with c. A cursor that is no longer in the list gives
  // -1 + 1 = 0, and the paging begins again at the first device.
  const start = cursor ? devices.findIndex(({ binding }) => binding.deviceId === cursor) + 1 : 0
  const items = devices.slice(start, start + limit)
  // When a page ends exactly at the last device it is the last one, so no empty page follows: of 4
  // devices, start 2 and limit 2 reach 4.
  const isLast = start + limit >= devices.length
  return { items, nextCursor: isLast ? null : (items.at(-1)?.binding.deviceId ?? null) }
}

function listItem(call: Call, device: BoundDevice) {
  return {
    ...identityOf(device),
    ...reportOf(call, device),
    cloudBound: true,
    runtimeDisplayName: device.productName,
    macAddress: device.macAddress,
    reachable: isOnline(call, device),
    lastSeenAt: device.observedAt,
    runtimeUpdatedAt: device.observedAt,
    warnings: [],
  }
}

const identityOf = ({ thingId, kind, binding }: BoundDevice) => ({
  thingId,
  kind,
  deviceId: binding.deviceId,
  bindingId: binding.bindingId,
  yardId: binding.yardId,
  areaId: binding.areaId,
  name: binding.name,
})

/**
 * Connection and connector show the same value, as both come from the one online check.
 */
function reportOf(call: Call, device: BoundDevice) {
  const { stateVersion, observedAt } = device
  const connection = isOnline(call, device) ? 'online' : 'offline'
  return {
    productKey: productKeyOf(device),
    connectionStatus: connection,
    connectorState: connection,
    stateVersion,
    onOff: endpointsOf(device).map((endpoint) => ({ ...endpoint, observedAt })),
  }
}

/**
 * A device that is not a controller has a single endpoint, 1. A controller has one for each
 * output, and its output ids are translated to endpoint ids by the table.
 */
function endpointsOf(device: BoundDevice) {
  if (device.kind !== 'multi-channel-controller') return [{ endpointId: '1', on: device.state.on }]
  const { state } = device
  return controllerOutputIds.map((id) => ({ endpointId: CONTROLLER_OUTPUT_ENDPOINTS[id], on: state[id] }))
}
