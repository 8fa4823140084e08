// The app doesn't use this yet.

// Changes of a controller's record. Each gives a new record, or the same one when there is nothing to change.

import { roundWithin } from '../../domain'
import {
  allGroups,
  allLamps,
  type ChannelAppearance,
  type ChannelLook,
  type ChannelSchedule,
  type DeviceMetaPatch,
  devicePowerState,
  type LampChannel,
  type LampColor,
  type LampGroup,
  type LampPatch,
  MAX_EFFECT_COLORS,
  type MultiChannelLamp,
  type MultiChannelPreviewDevice,
} from '../lamps'
import { effectColors, patchedLamp } from './patched-lamp'

type Device = MultiChannelPreviewDevice

/**
 * Lamps are switched first and then the channel that holds them, and lamps without a channel are
 * switched too. masterPower comes after the spread so that the new value replaces the old one.
 */
export const setDevicePower = (device: Device, on: boolean): Device => ({
  ...changeLamps(
    device,
    (lamp) => ({ ...lamp, on }),
    (channel) => ({ ...channel, on }),
  ),
  masterPower: on ? 'on' : 'off',
})

/** Only what is all off goes on. */
export const toggleDevicePower = (device: Device): Device =>
  setDevicePower(device, devicePowerState(device) === 'off')

/** The channel's lamps keep their own switches. */
export const setChannelPower = (device: Device, channelId: number, on: boolean): Device =>
  changeChannel(device, channelId, (channel) => ({ ...channel, on }))

/**
 * The switch is read from the channel being changed, so two toggles in a row must each start from
 * the record that the last one gave. An unknown channelId gives the same device back.
 */
export const toggleChannelPower = (device: Device, channelId: number): Device =>
  changeChannel(device, channelId, (channel) => ({ ...channel, on: !channel.on }))

/**
 * Looks in all channels and among the attached lamps, so the caller needn't know where the lamp
 * is. The patch goes on as given, without limits on its brightness.
 */
export const patchDeviceLamp = (device: Device, lampId: string, patch: LampPatch): Device =>
  changeLamps(device, (lamp) => (lamp.id === lampId ? patchedLamp(lamp, patch) : lamp))

export function patchDeviceGroup(device: Device, groupId: string, patch: LampPatch): Device {
  // An unknown group falls back to an empty object and so to no members. Then no lamp matches and
  // the device comes back as it was.
  const { memberIds = [] } = allGroups(device).find(({ id }) => id === groupId) ?? {}
  // Members can be spread over several channels or have none, which is why this goes over all
  // lamps and not over one channel.
  return changeLamps(device, (lamp) => (memberIds.includes(lamp.id) ? patchedLamp(lamp, patch) : lamp))
}

/** The brightness is kept within 1 to 100, unlike that of a patch without a channel. */
export const patchLamp = (device: Device, channelId: number, lampId: string, patch: LampPatch): Device =>
  changeLamp(device, channelId, lampId, (lamp) =>
    patchedLamp(lamp, {
      ...patch,
      ...(patch.brightness !== undefined && { brightness: roundWithin(patch.brightness, 1, 100) }),
    }),
  )

/**
 * Stays within one channel: both the group and its lamps are looked up there, so a member id that
 * belongs to another channel has no effect.
 */
export const patchGroup = (device: Device, channelId: number, groupId: string, patch: LampPatch): Device =>
  changeChannel(device, channelId, (channel) => {
    const { memberIds = [] } = channel.groups.find(({ id }) => id === groupId) ?? {}
    return withLamps(channel, (lamp) => (memberIds.includes(lamp.id) ? patchedLamp(lamp, patch) : lamp))
  })

export function applyChannelAppearance(
  device: Device,
  channelId: number,
  { brightness, color, colors, effect }: ChannelLook,
): Device {
  // Brightness 0 becomes 1 and 140 becomes 100. The patch holds no power switch, and the channel's
  // own switch stays as it is.
  const patch = { brightness: roundWithin(brightness, 1, 100), color, colors, effect }
  return changeChannel(device, channelId, (channel) => withLamps(channel, (lamp) => patchedLamp(lamp, patch)))
}

export const setLampEffect = (
  device: Device,
  channelId: number,
  lampId: string,
  effect: MultiChannelLamp['effect'],
): Device => changeLamp(device, channelId, lampId, (lamp) => patchedLamp(lamp, { effect }))

/**
 * The new colour goes to the end. A lamp that already has MAX_EFFECT_COLORS is returned itself and
 * not as a copy, so the device stays the same record.
 */
export const addLampColor = (device: Device, channelId: number, lampId: string, color: LampColor): Device =>
  changeLamp(device, channelId, lampId, (lamp) =>
    lamp.colors.length < MAX_EFFECT_COLORS ? patchedLamp(lamp, { colors: [...lamp.colors, color] }) : lamp,
  )

/** The last colour stays. */
export const removeLampColor = (device: Device, channelId: number, lampId: string, index: number): Device =>
  changeLamp(device, channelId, lampId, (lamp) =>
    lamp.colors.length > 1 && index in lamp.colors
      ? patchedLamp(lamp, { colors: lamp.colors.filter((_, place) => place !== index) })
      : lamp,
  )

/**
 * Only a place that exists is replaced, so the list never grows here. With three colours, index 2
 * replaces the last one, while 3 or -1 changes nothing.
 */
export const replaceLampColor = (
  device: Device,
  channelId: number,
  lampId: string,
  index: number,
  color: LampColor,
): Device =>
  changeLamp(device, channelId, lampId, (lamp) =>
    index in lamp.colors
      ? patchedLamp(lamp, { colors: lamp.colors.map((known, place) => (place === index ? color : known)) })
      : lamp,
  )

/** Lamps of another type or place are left out, and a group needs two. The group moves to the end. */
export const upsertGroup = (device: Device, channelId: number, group: LampGroup): Device =>
  changeChannel(device, channelId, (channel) => {
    const memberIds = possibleMembers(channel.lamps, group)
    // With fewer than two members left nothing is saved, and a group already stored under this id
    // stays as it was. Otherwise the members leave their other groups: saving a and b turns a
    // group of b, c and d into c and d, and drops a group of b and c.
    return memberIds.length < 2
      ? channel
      : {
          ...channel,
          groups: [...groupsWithout(channel.groups, group.id, memberIds), { ...group, memberIds }],
        }
  })

export const deleteGroup = (device: Device, channelId: number, groupId: string): Device =>
  changeChannel(device, channelId, (channel) => {
    // withoutId hands back the very same list when the id is unknown, so comparing references is
    // enough to tell whether anything was deleted.
    const groups = withoutId(channel.groups, groupId)
    return groups === channel.groups ? channel : { ...channel, groups }
  })

/** The group stands where it stood, else with the first of its members that a channel holds, else with the device. */
export function upsertDeviceGroup(device: Device, group: LampGroup): Device {
  const memberIds = possibleMembers(allLamps(device), group)
  // Checked before anything is taken apart, so a refused group costs no other group its members.
  if (group.type === 'other' || memberIds.length < 2) return device

  const saved = { ...group, memberIds }
  const { channels, attachedGroups = [] } = device
  // The first search keeps a known group in its channel even if its new members are elsewhere.
  // Only when no channel has the id does the first channel with a member count.
  const home =
    channels.find(({ groups }) => groups.some(({ id }) => id === group.id)) ??
    channels.find(({ lamps }) => lamps.some(({ id }) => memberIds.includes(id)))
  // No channel has the group or any of its members, so it's kept beside the channels, where the
  // list may not exist yet.
  if (!home)
    return { ...device, attachedGroups: [...groupsWithout(attachedGroups, group.id, memberIds), saved] }

  return {
    ...device,
    channels: channels.map((channel) => {
      // Each channel gives up the members, not just the home, since a group can reach across
      // channels. If a is in channel 1 and b in channel 2, a new group of both goes to channel 1,
      // and channel 2's groups lose b.
      const groups = groupsWithout(channel.groups, group.id, memberIds)
      return { ...channel, groups: channel === home ? [...groups, saved] : groups }
    }),
  }
}

export function deleteDeviceGroup(device: Device, groupId: string): Device {
  // This check has to come first: the code below copies each channel, so without it an unknown id
  // would still give a new record.
  if (!allGroups(device).some(({ id }) => id === groupId)) return device
  const { channels, attachedGroups } = device
  return {
    ...device,
    channels: channels.map((channel) => ({ ...channel, groups: withoutId(channel.groups, groupId) })),
    ...(attachedGroups && { attachedGroups: withoutId(attachedGroups, groupId) }),
  }
}

export const upsertSchedule = (device: Device, channelId: number, schedule: ChannelSchedule): Device =>
  changeChannel(device, channelId, (channel) => {
    const isKnown = channel.schedules.some(({ id }) => id === schedule.id)
    // A known schedule is replaced whole, not merged, and keeps its place in the list. A new one
    // goes to the end.
    const schedules = isKnown
      ? channel.schedules.map((known) => (known.id === schedule.id ? schedule : known))
      : [...channel.schedules, schedule]
    return { ...channel, schedules }
  })

export const deleteSchedule = (device: Device, channelId: number, scheduleId: string): Device =>
  changeChannel(device, channelId, (channel) => {
    const schedules = withoutId(channel.schedules, scheduleId)
    return schedules === channel.schedules ? channel : { ...channel, schedules }
  })

/** Does what an enabled schedule does when its time has come. */
export const applySchedulePhase = (
  device: Device,
  channelId: number,
  scheduleId: string,
  phase: 'start' | 'end',
): Device =>
  changeChannel(device, channelId, (channel) => {
    const schedule = channel.schedules.find(({ id }) => id === scheduleId)
    // Covers both an unknown id and a schedule that is switched off.
    if (!schedule?.enabled) return channel
    // The end touches only the channel's switch. The lamps keep their colours, brightness and own
    // switches, and an end action other than 'off' leaves the channel alone.
    if (phase === 'end') return schedule.endAction === 'off' ? { ...channel, on: false } : channel
    const { on, brightness, colors, effect } = schedule.appearance
    const patch = { brightness: roundWithin(brightness, 1, 100), colors, effect }
    // The schedule's switch is for the channel, so it's set after the lamps are patched and isn't
    // part of their patch. With on set to false the lamps still take the new look.
    return { ...withLamps(channel, (lamp) => patchedLamp(lamp, patch)), on }
  })

/**
 * A shallow merge: a nested value in the patch replaces the old one whole, and a key that is
 * present but undefined overwrites too.
 */
export const patchDeviceMeta = (device: Device, patch: DeviceMetaPatch): Device => ({ ...device, ...patch })

/** Every evening until the user decides otherwise. */
export const createSchedule = (
  id: string,
  appearance: ChannelAppearance = { on: true, brightness: 68, colors: [], effect: 'static' },
): ChannelSchedule => ({
  id,
  enabled: true,
  onTime: '18:00',
  offTime: '23:00',
  weekdays: Array.from({ length: 7 }, () => true),
  appearance: { ...appearance, colors: effectColors(appearance.colors) },
  endAction: 'off',
})

/**
 * Filters the lamps and not the given ids. So the result follows the order of the lamps, an id
 * given twice counts once, and ids without a lamp drop out.
 */
const possibleMembers = (lamps: readonly MultiChannelLamp[], { type, memberIds }: LampGroup): string[] =>
  lamps.filter((lamp) => lamp.type === type && memberIds.includes(lamp.id)).map(({ id }) => id)

/** A lamp is in one group only, and one lamp alone is no group. */
const groupsWithout = (
  groups: readonly LampGroup[],
  groupId: string,
  lampIds: readonly string[],
): LampGroup[] =>
  groups
    .filter(({ id }) => id !== groupId)
    .map((group) => ({ ...group, memberIds: group.memberIds.filter((id) => !lampIds.includes(id)) }))
    .filter(({ memberIds }) => memberIds.length >= 2)

function withoutId<Item extends { id: string }>(items: Item[], id: string): Item[] {
  // filter makes a new list even when nothing is removed, so the lengths decide whether the old
  // one is returned.
  const rest = items.filter((item) => item.id !== id)
  return rest.length < items.length ? rest : items
}

/**
 * The base of all changes to one channel. If the callback returns the channel it was given, or no
 * channel has the id, the caller gets the same device back.
 */
function changeChannel(
  device: Device,
  channelId: number,
  change: (channel: LampChannel) => LampChannel,
): Device {
  const channels = changeItems(device.channels, (channel) =>
    channel.id === channelId ? change(channel) : channel,
  )
  return channels === device.channels ? device : { ...device, channels }
}

const changeLamp = (
  device: Device,
  channelId: number,
  lampId: string,
  change: (lamp: MultiChannelLamp) => MultiChannelLamp,
): Device =>
  changeChannel(device, channelId, (channel) =>
    withLamps(channel, (lamp) => (lamp.id === lampId ? change(lamp) : lamp)),
  )

/** Also those that belong to no channel. */
function changeLamps(
  device: Device,
  change: (lamp: MultiChannelLamp) => MultiChannelLamp,
  changeItsChannel: (channel: LampChannel) => LampChannel = (channel) => channel,
): Device {
  // The lamps are changed before their channel, so changeItsChannel sees the new lamps and its
  // result is final.
  const channels = changeItems(device.channels, (channel) => changeItsChannel(withLamps(channel, change)))
  // A device without attached lamps keeps undefined here, which also compares as equal in the next
  // line, and no empty key is added to the copy.
  const attachedLamps = device.attachedLamps && changeItems(device.attachedLamps, change)
  const isSame = channels === device.channels && attachedLamps === device.attachedLamps
  return isSame ? device : { ...device, channels, ...(attachedLamps && { attachedLamps }) }
}

/**
 * Keeps the channel's reference when no lamp changes. changeChannel and changeLamps rely on this
 * to leave the device itself unchanged.
 */
function withLamps(channel: LampChannel, change: (lamp: MultiChannelLamp) => MultiChannelLamp): LampChannel {
  const lamps = changeItems(channel.lamps, change)
  return lamps === channel.lamps ? channel : { ...channel, lamps }
}

/** The same list when no item changes. */
function changeItems<Item>(items: Item[], change: (item: Item) => Item): Item[] {
  const changed = items.map(change)
  // Items are compared by reference. A callback must return the item it was given to say "no
  // change", as a copy with equal values counts as a change.
  return changed.some((item, index) => item !== items[index]) ? changed : items
}
