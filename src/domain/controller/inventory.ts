// The controllers and child lamps of a yard, as the cloud lists them page by page.

import {
  controllerBusinessId,
  demand,
  demandDistinct,
  readBoolean,
  readList,
  readNullable,
  readNumber,
  readOneOf,
  readRecord,
  readText,
} from './fields'
import { readKelvin } from './preview'
import {
  type ControllerOutputId,
  type ControllerProductKind,
  controllerOutputIds,
  controllerProductKinds,
} from './products'
import { type ControllerReportedState, readReportedState } from './reported-state'

const onlineStates = ['online', 'offline', 'unknown'] as const
const topologies = ['root', 'bound', 'missing', 'unknown'] as const
const warnings = ['binding_unavailable', 'runtime_unavailable', 'identity_mismatch'] as const

/** What the device can be asked to do now. */
export type ControllerControlAvailability = {
  preview: boolean
  master: boolean
  effect: boolean
  stopEffect: boolean
  outputs: Partial<Record<ControllerOutputId, boolean>>
  power: boolean
  brightness: boolean
  color: boolean
  temperature: { minimumKelvin: number; maximumKelvin: number } | null
}

export type ControllerInventoryItem = {
  deviceId: string
  yardId: string
  name: string
  areaId: string | null
  homeVisible: boolean
  kind: ControllerProductKind
  parentDeviceId: string | null
  online: (typeof onlineStates)[number]
  control: ControllerControlAvailability | null
  topology: (typeof topologies)[number]
  warning: (typeof warnings)[number] | null
  reported: ControllerReportedState | null
}

export type ControllerInventoryPage = { items: ControllerInventoryItem[]; nextCursor: string | null }

export function parseControllerInventoryPage(page: unknown, yardId: string): ControllerInventoryPage {
  const { items, nextCursor } = readRecord(page)
  const devices = readList(items, (item) => readInventoryItem(item, yardId))
  demandDistinct(devices.map(({ deviceId }) => deviceId))
  return { items: devices, nextCursor: readNullable(nextCursor, controllerBusinessId) }
}

function readInventoryItem(value: unknown, yardId: string): ControllerInventoryItem {
  const item = readRecord(value)
  const kind = readOneOf(item.kind, controllerProductKinds)
  const parentDeviceId = readNullable(item.parentDeviceId, controllerBusinessId)
  const topology = readOneOf(item.topology, topologies)

  const isController = kind === 'multi-channel-controller'
  demand(item.yardId === yardId && isController === (topology === 'root'))
  demand(!isController || parentDeviceId === null)

  return {
    deviceId: controllerBusinessId(item.deviceId),
    yardId,
    name: readText(item.name),
    areaId: readNullable(item.areaId, controllerBusinessId),
    homeVisible: readBoolean(item.homeVisible),
    kind,
    parentDeviceId,
    online: readOneOf(item.online, onlineStates),
    control: readNullable(item.control ?? null, parseControllerControlAvailability),
    topology,
    warning: readNullable(item.warning, (warning) => readOneOf(warning, warnings)),
    reported: readNullable(item.reported, (reported) => readReportedState(reported, kind)),
  }
}

export function parseControllerControlAvailability(value: unknown): ControllerControlAvailability {
  const control = readRecord(value)
  return {
    preview: control.preview === true,
    master: control.master === true,
    effect: control.effect === true,
    stopEffect: control.stopEffect === true,
    outputs: readOutputAvailability(control.outputs),
    power: readBoolean(control.power),
    brightness: readBoolean(control.brightness),
    color: readBoolean(control.color),
    temperature: readNullable(control.temperature, readTemperatureRange),
  }
}

function readOutputAvailability(value: unknown): Partial<Record<ControllerOutputId, boolean>> {
  const outputs = Object.entries(readRecord(value))
  return Object.fromEntries(outputs.map(([id, on]) => [readOneOf(id, controllerOutputIds), readBoolean(on)]))
}

function readTemperatureRange(value: unknown): { minimumKelvin: number; maximumKelvin: number } {
  const range = readRecord(value)
  const minimumKelvin = readKelvin(range.minimumKelvin)
  return { minimumKelvin, maximumKelvin: readNumber(range.maximumKelvin, minimumKelvin, 1_000_000) }
}
