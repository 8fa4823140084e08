// The devices that the cloud knows, whether they are bound to a garden or still on the shelf.

import { randomUUID } from 'node:crypto'
import {
  CONTROLLER_PRODUCTS,
  type ControllerOutputId,
  type ControllerProductKind,
  type LightStripRecipe,
  lightStripProductKey,
} from '../../../src/domain'
import type { Call } from '../call'
import { Refusal } from '../refusal'
import type { World, Yard } from '../world'
import type { Delivery } from './deliveries'

type DeviceKind = 'light-strip' | ControllerProductKind

/** Level, hue and saturation from 0 to 254. */
export type LightState = {
  on: boolean
  level: number
  hue: number
  saturation: number
  mireds: number
  colorMode: 'rgb' | 'cct'
  /** What a strip plays; null for a steady colour. */
  recipe: LightStripRecipe | null
  /** Its segments have still colours of their own: a show, too, but without a recipe. */
  isPainted: boolean
}

export type OutputState = Record<ControllerOutputId, boolean>

export type DeviceChange = { deviceId: string; state: Partial<LightState> | Partial<OutputState> }

export type Device = {
  thingId: string
  productName: string
  serialNumber: string
  macAddress: string
  /** The controller that a lamp is wired to. */
  controllerThingId: string | null
  stateVersion: number
  observedAt: string
  binding: Binding | null
} & (
  | { kind: 'multi-channel-controller'; state: OutputState }
  | { kind: Exclude<DeviceKind, 'multi-channel-controller'>; state: LightState }
)

export type Binding = {
  deviceId: string
  bindingId: string
  yardId: string
  areaId: string | null
  name: string
  isVisible: boolean
  boundAt: string
  location: LocationDelivery | null
}

/** The garden's place and time zone as they were sent to a device. */
type LocationDelivery = Delivery & { operationId: string } & Pick<Yard, 'longitude' | 'latitude' | 'timeZone'>

export type BoundDevice = Device & { binding: Binding }

export const isoTime = (now: number) => new Date(now).toISOString()

export function productKeyOf({ kind }: Device): string {
  const product = Object.entries(CONTROLLER_PRODUCTS).find(([, candidate]) => candidate === kind)
  return product ? product[0] : lightStripProductKey
}

export const isController = ({ kind }: Device) => kind === 'multi-channel-controller'

/** A lamp is reached through its controller. */
export function isOnline(call: Call, device: BoundDevice): boolean {
  if (call.switches.offlineDeviceIds.has(device.binding.deviceId)) return false
  const controller = controllerOf(call, device)
  return !controller || isOnline(call, controller)
}

export function devicesOf({ devices }: World, yardId: string): BoundDevice[] {
  return devices.filter((device): device is BoundDevice => device.binding?.yardId === yardId)
}

export function findDevice({ world }: Call, yardId: string, deviceId: string): BoundDevice {
  const device = devicesOf(world, yardId).find(({ binding }) => binding.deviceId === deviceId)
  if (device) return device
  throw new Refusal(404, 'device_binding_missing', 'This device is not bound to this garden')
}

export function findThing({ world }: Call, matches: (device: Device) => boolean): Device {
  const device = world.devices.find(matches)
  if (device) return device
  throw new Refusal(404, 'device_not_found', 'The cloud knows no such device')
}

export function findController(call: Call, yardId: string, controllerId: string): BoundDevice {
  const device = findDevice(call, yardId, controllerId)
  if (isController(device)) return device
  throw new Refusal(404, 'device_not_found', 'This device is no controller')
}

/** The controller that a lamp was imported under. */
export function controllerOf({ world }: Call, { controllerThingId, binding }: BoundDevice) {
  return devicesOf(world, binding.yardId).find(({ thingId }) => thingId === controllerThingId)
}

export function lampsOf({ world }: Call, { thingId, binding }: BoundDevice): BoundDevice[] {
  return devicesOf(world, binding.yardId).filter(({ controllerThingId }) => controllerThingId === thingId)
}

export function findLamps(call: Call, controller: BoundDevice, lampIds: string[]): BoundDevice[] {
  const lamps = lampsOf(call, controller).filter(({ binding }) => lampIds.includes(binding.deviceId))
  if (lamps.length === lampIds.length) return lamps
  throw new Refusal(404, 'device_not_found', 'No such lamp')
}

export function bindDevice(
  call: Call,
  device: Device,
  { yardId, name, areaId }: Pick<Binding, 'yardId' | 'name' | 'areaId'>,
): BoundDevice {
  if (device.binding)
    throw new Refusal(409, 'device_already_bound', 'This device belongs to a garden already')
  expectArea(call, yardId, areaId)
  const binding: Binding = {
    deviceId: randomUUID(),
    bindingId: randomUUID(),
    yardId,
    areaId,
    name,
    isVisible: true,
    boundAt: isoTime(call.now),
    location: null,
  }
  return Object.assign(device, { binding })
}

/** Devices and groups stand in an area of their own garden, or in none. */
export function expectArea({ world }: Call, yardId: string, areaId: string | null) {
  if (areaId === null || world.areas.some(({ id, yard_id }) => id === areaId && yard_id === yardId)) return
  throw new Refusal(404, 'not_found', 'No such area')
}

/** On or off, whatever kind of device it is. */
export function powerChange(device: BoundDevice, on: boolean): DeviceChange {
  const state = isController(device) ? { '1': on, '2': on, '3': on } : { on }
  return { deviceId: device.binding.deviceId, state }
}
