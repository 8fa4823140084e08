// The app doesn't use this yet.

// What lists, cards and choices can show of the controller to try.

import { type MessageKey, tx } from '../../i18n'
import { allAreas } from '../garden'
import {
  commonPower,
  type DevicePower,
  deviceGroupMembers,
  groupMembers,
  type LampChannel,
  type LampGroup,
  lampPowerState,
  type MultiChannelLamp,
  type MultiChannelPreviewDevice,
  naturalWhite,
  warmWhite,
} from '../lamps'

/**
 * `as const` keeps each effect as an exact text, so the compiler can check that its message key
 * exists. An effect without a message doesn't compile.
 */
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

/**
 * Finds members among the channel's own lamps. For groups attached to the device,
 * `deviceGroupPowerState` looks through all of its lamps.
 */
export const groupPowerState = (channel: LampChannel, group: LampGroup): DevicePower =>
  commonPower(groupMembers(channel, group).map(lampPowerState))

export const deviceGroupPowerState = (device: MultiChannelPreviewDevice, group: LampGroup): DevicePower =>
  commonPower(deviceGroupMembers(device, group).map(lampPowerState))

/** Whether all lamps of the channel look the same. */
export function channelAppearanceUnified({ lamps }: LampChannel): boolean {
  // A set compares arrays by identity, hence the text. The case of a colour's code doesn't matter,
  // but the order of the colours does. Power, temperature and speed are left out of the
  // comparison.
  const looks = new Set(
    lamps.map(({ brightness, effect, colors }) =>
      JSON.stringify([brightness, effect, colors.map(({ hex, preset }) => [hex.toUpperCase(), preset])]),
    ),
  )
  // A channel without lamps counts as unified too.
  return looks.size <= 1
}

export function channelBrightness({ lamps }: LampChannel): number {
  const sum = lamps.reduce((total, { brightness }) => total + brightness, 0)
  // The 50 avoids dividing zero by zero. Lamps that are off count as well: the eight strips of the
  // seed's first zone add up to 474, which gives 59.
  return lamps.length === 0 ? 50 : Math.round(sum / lamps.length)
}

/** The distinct colours to show for the channel. */
export function channelColorDots(channel: LampChannel): string[] {
  const lamps = channelAppearanceUnified(channel) ? channel.lamps.slice(0, 1) : channel.lamps
  const colors = lamps.flatMap((lamp) => [lamp.color, ...lamp.colors])
  // Codes that differ in case alone become one, and the set keeps the order in which the colours
  // first appear.
  return [...new Set(colors.map(({ hex }) => hex.toUpperCase()))]
}

/**
 * The hour needs two digits: "07:30" passes, "7:30" and "24:00" don't.
 */
export const isClockTime = (text: string): boolean => /^([01]\d|2[0-3]):[0-5]\d$/.test(text)

/** `filter` is an area's name, or "全部". */
export const isPreviewHomeVisible = (device: MultiChannelPreviewDevice, filter: string): boolean =>
  device.homeVisible && (filter === allAreas || filter === device.area)

export const effectLabel = (effect: MultiChannelLamp['effect']): string => tx(`effects.${effect}`)
