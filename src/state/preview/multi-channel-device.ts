// A multi-channel light controller as its screens show it: zones, the lamps behind them and groups of these.

import { type MessageKey, tx } from '../../i18n'
import { allAreas } from '../garden'
import { type LampColor, type MultiChannelLamp, naturalWhite, warmWhite } from './lamp'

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

export const PREVIEW_MULTI_CHANNEL_LIGHT_ID = 'preview-multi-channel-light'

export const PREVIEW_LIGHT_EFFECTS = (['static', 'breathe', 'gradient', 'flow', 'chase'] as const).map(
  (value) =>
    ({ value, key: `effects.${value}` }) satisfies { value: MultiChannelLamp['effect']; key: MessageKey },
)

export const PREVIEW_COLOR_SWATCHES = [
  warmWhite.hex,
  naturalWhite.hex,
  '#E76C5B',
  '#5C78E6',
  '#44A7D1',
  '#56B98B',
] as const

/** From Monday to Sunday. */
export const WEEKDAY_SHORT_LABELS = ['一', '二', '三', '四', '五', '六', '日'] as const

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

export const groupPowerState = (channel: LampChannel, group: LampGroup): DevicePower =>
  commonPower(groupMembers(channel, group).map(lampPowerState))

export const deviceGroupPowerState = (device: MultiChannelPreviewDevice, group: LampGroup): DevicePower =>
  commonPower(deviceGroupMembers(device, group).map(lampPowerState))

export function devicePowerState(device: MultiChannelPreviewDevice): DevicePower {
  const parts = [...device.channels, ...allLamps(device)]
  return (
    device.masterPower ?? commonPower(parts.map(({ on }) => (on === null ? 'unknown' : on ? 'on' : 'off')))
  )
}

/** Where nothing is, nothing is on. */
function commonPower(powers: readonly ('on' | 'off' | 'unknown')[]): DevicePower {
  if (powers.includes('unknown')) return 'unknown'
  if (!powers.includes('on')) return 'off'
  return powers.includes('off') ? 'mixed' : 'on'
}

/** Whether all lamps of the channel look the same. */
export function channelAppearanceUnified({ lamps }: LampChannel): boolean {
  const looks = new Set(
    lamps.map(({ brightness, effect, colors }) =>
      JSON.stringify([brightness, effect, colors.map(({ hex, preset }) => [hex.toUpperCase(), preset])]),
    ),
  )
  return looks.size <= 1
}

export function channelBrightness({ lamps }: LampChannel): number {
  const sum = lamps.reduce((total, { brightness }) => total + brightness, 0)
  return lamps.length === 0 ? 50 : Math.round(sum / lamps.length)
}

/** The distinct colours to show for the channel. */
export function channelColorDots(channel: LampChannel): string[] {
  const lamps = channelAppearanceUnified(channel) ? channel.lamps.slice(0, 1) : channel.lamps
  const colors = lamps.flatMap((lamp) => [lamp.color, ...lamp.colors])
  return [...new Set(colors.map(({ hex }) => hex.toUpperCase()))]
}

export const isClockTime = (text: string): boolean => /^([01]\d|2[0-3]):[0-5]\d$/.test(text)

/** `filter` is an area's name, or "全部". */
export const isPreviewHomeVisible = (device: MultiChannelPreviewDevice, filter: string): boolean =>
  device.homeVisible && (filter === allAreas || filter === device.area)

export const effectLabel = (effect: MultiChannelLamp['effect']): string => tx(`effects.${effect}`)
export const endpointTypeLabel = (type: MultiChannelLamp['type']): string => tx(`mcl.types.${type}`)
export const powerStatusLabel = (power: DevicePower): string => tx(`power.${power}`)
