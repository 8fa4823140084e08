// A multi-channel light controller as its screens show it: zones, the lamps behind them and groups of these.

import { tx } from '../../i18n'
import type { LampColor, LampPatch, MultiChannelLamp } from './lamp'

export type DevicePower = 'on' | 'off' | 'mixed' | 'unknown'

export type MultiChannelPreviewDevice = {
  id: string
  name: string
  model: string
  /** An area's name. */
  area: string
  homeVisible: boolean
  /** The master switch; absent until it is used. */
  masterPower?: DevicePower
  channels: LampChannel[]
  /** Lamps that belong to the device rather than to one channel. */
  attachedLamps?: MultiChannelLamp[]
  attachedGroups?: LampGroup[]
}

export type LampChannel = {
  id: number
  /** The place at which real controllers show the zone. */
  displayNumber?: number
  name: string
  /** Null while nobody knows. */
  on: boolean | null
  /** What the device itself said, where that is known. */
  reportedPower?: 'on' | 'off' | 'unknown'
  lamps: MultiChannelLamp[]
  groups: LampGroup[]
  schedules: ChannelSchedule[]
}

/** Lamps of one type that act together. */
export type LampGroup = { id: string; name: string; type: MultiChannelLamp['type']; memberIds: string[] }

export type ChannelSchedule = {
  id: string
  enabled: boolean
  /** Times are written as "18:00". */
  onTime: string
  offTime: string
  /** From Monday to Sunday. */
  weekdays: boolean[]
  appearance: ChannelAppearance
  /** What happens at the off time. */
  endAction: 'off'
}

export type ChannelAppearance = {
  on: boolean
  brightness: number
  colors: LampColor[]
  effect: MultiChannelLamp['effect']
}

/** A look for all lamps of a channel. */
export type ChannelLook = Pick<LampPatch, 'color' | 'colors' | 'effect'> & { brightness: number }

export type DeviceMetaPatch = Partial<Pick<MultiChannelPreviewDevice, 'name' | 'area' | 'homeVisible'>>

export const allLamps = ({ channels, attachedLamps = [] }: MultiChannelPreviewDevice): MultiChannelLamp[] => [
  ...channels.flatMap(({ lamps }) => lamps),
  ...attachedLamps,
]

export const allGroups = ({ channels, attachedGroups = [] }: MultiChannelPreviewDevice): LampGroup[] => [
  ...channels.flatMap(({ groups }) => groups),
  ...attachedGroups,
]

export const groupMembers = ({ lamps }: LampChannel, group: LampGroup) => membersOf(lamps, group)
export const ungroupedLamps = ({ lamps, groups }: LampChannel) => lampsOutside(lamps, groups)

export const deviceGroupMembers = (device: MultiChannelPreviewDevice, group: LampGroup) =>
  membersOf(allLamps(device), group)
export const deviceUngroupedLamps = (device: MultiChannelPreviewDevice) =>
  lampsOutside(allLamps(device), allGroups(device))

const membersOf = (lamps: readonly MultiChannelLamp[], { memberIds }: LampGroup) =>
  lamps.filter(({ id }) => memberIds.includes(id))

function lampsOutside(lamps: readonly MultiChannelLamp[], groups: readonly LampGroup[]): MultiChannelLamp[] {
  const grouped = new Set(groups.flatMap(({ memberIds }) => memberIds))
  return lamps.filter(({ id }) => !grouped.has(id))
}

type Switched = { on: boolean | null; reportedPower?: 'on' | 'off' | 'unknown' }

const reportedOr = ({ on, reportedPower }: Switched) => reportedPower ?? (on ? 'on' : 'off')

export const channelPowerState = (channel: LampChannel) => reportedOr(channel)
export const lampPowerState = (lamp: MultiChannelLamp) => reportedOr(lamp)

export function devicePowerState(device: MultiChannelPreviewDevice): DevicePower {
  const parts = [...device.channels, ...allLamps(device)]
  return (
    device.masterPower ?? commonPower(parts.map(({ on }) => (on === null ? 'unknown' : on ? 'on' : 'off')))
  )
}

/** Where nothing is, nothing is on. */
export function commonPower(powers: readonly ('on' | 'off' | 'unknown')[]): DevicePower {
  if (powers.includes('unknown')) return 'unknown'
  if (!powers.includes('on')) return 'off'
  return powers.includes('off') ? 'mixed' : 'on'
}

export const endpointTypeLabel = (type: MultiChannelLamp['type']): string => tx(`mcl.types.${type}`)
export const powerStatusLabel = (power: DevicePower): string => tx(`power.${power}`)
