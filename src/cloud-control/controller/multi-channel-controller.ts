// A multi-channel controller as the app shows it: three outputs, the lamps under it and their groups.

import type {
  ControllerGroupSnapshot,
  ControllerInventoryItem,
  ControllerOperation,
  ControllerOutputId,
  ControllerSnapshotGroup,
  ScheduleEndpointType,
} from '../../domain'

export type ControllerConnection = ControllerInventoryItem['online']

/** Lamps that the cloud knows are "tw" (tunable white) or "rgbtw". */
export type ControllerEndpointType = ScheduleEndpointType

export type MultiChannelController = {
  /** The cloud's device id. */
  id: string
  name: string
  model: string
  areaId: string | null
  homeVisible: boolean
  online: ControllerConnection
  /** Absent while only the general device list has been read. */
  cloud?: ControllerInventoryItem
  outputs: ControllerOutput[]
  endpoints: ControllerEndpoint[]
  groups: ControllerGroup[]
  /** What `groups` was made from. */
  groupSnapshot?: ControllerGroupSnapshot
  /** The latest commands; absent while they are unknown. */
  operations?: ControllerOperation[]
}

export type ControllerOutput = {
  id: ControllerOutputId
  /** The place in the list, from 1: output "3" comes first. */
  displayNumber: number
  name: string
  /** Null while nothing was reported. */
  on: boolean | null
  /** When it was so, by the cloud's clock. */
  observedAt?: string | null
}

/** A lamp. One that is only edited in memory has no cloud record but an appearance of its own. */
export type ControllerEndpoint = {
  id: string
  name: string
  type: ControllerEndpointType
  on: boolean | null
  /** Kelvin. */
  temperatureRange: { min: number; max: number } | null
  cloud?: ControllerInventoryItem
} & Partial<EndpointAppearance>

export type EndpointAppearance = {
  /** Percent, from 1. */
  brightness: number
  speed: number
  /** Kelvin. */
  temperature: number
  colorMode: 'cct' | 'rgb'
  rgbEffect: 'static' | 'cycle' | 'pulse'
  /** Written as "#RRGGBB". */
  colors: string[]
}

export type ControllerGroup = {
  id: string
  name: string
  type: ControllerEndpointType
  memberIds: string[]
  cloud?: ControllerSnapshotGroup
}
