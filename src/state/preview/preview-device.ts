// The app doesn't use this yet.

// The controller that can be tried without hardware, with the garden that hangs on it.

import { type MessageKey, tx } from '../../i18n'
import { isMockDefaultCopy, localizeMockArea } from '../garden/demo-yards'
import {
  allGroups,
  allLamps,
  type LampChannel,
  type LampColor,
  type LampGroup,
  type LampPatch,
  lampColorFromHex,
  type MultiChannelLamp,
  type MultiChannelPreviewDevice,
  warmWhite,
} from '../lamps'
import { createSchedule } from './device-changes'
import { effectColors } from './patched-lamp'
import { PREVIEW_MULTI_CHANNEL_LIGHT_ID } from './preview-id'

/** By id. */
type Garden<Thing> = Record<string, Thing>

/**
 * The part that differs from lamp to lamp; `createLamp` fills in the rest. `looks` goes over the
 * defaults, and colours in it replace `color`. So `patio-d` starts on, at brightness 76, with red
 * and blue, pulsing at speed 42.
 */
type SeedLamp = [nameKey: MessageKey, on: boolean, brightness: number, color: LampColor, looks?: LampPatch]

const softWhite: LampColor = { hex: '#E8BC70', preset: 'warm-white' }
const red = lampColorFromHex('#E76C5B')
const blue = lampColorFromHex('#5C78E6')
const cyan = lampColorFromHex('#44A7D1')
const violet = lampColorFromHex('#B46CE7')

/**
 * Needed because `createLamp` starts every lamp in the `cct` mode.
 */
const rgb: LampPatch = { colorMode: 'rgb' }
/**
 * Shared by both members of a group, which therefore look the same: this one by `patio-a` and
 * `patio-b`, the next by `patio-d` and `patio-e`.
 */
const whiteCycle: LampPatch = { colors: [warmWhite, softWhite], colorMode: 'rgb', rgbEffect: 'cycle' }
const redPulse: LampPatch = { colors: [red, blue], colorMode: 'rgb', rgbEffect: 'pulse', speed: 42 }

/**
 * The keys become the lamps' ids. They have to differ across all four tables, since `lampNames`
 * merges these and a repeated id would take the later name. The lamps appear in the order written
 * here.
 */
const pathStrips: Garden<SeedLamp> = {
  'path-a': ['mock.mcl.pathLampA', true, 72, warmWhite, rgb],
  'path-b': ['mock.mcl.pathLampB', true, 72, softWhite, rgb],
  'path-c': ['mock.mcl.pathLampC', false, 60, blue, { ...rgb, stripScene: 'rainbow' }],
  'path-d': ['mock.mcl.pathLampD', true, 64, red],
  'path-e': ['mock.mcl.pathLampE', true, 64, red],
  'path-f': ['mock.mcl.pathLampF', false, 48, cyan],
  'path-g': ['mock.mcl.pathLampG', true, 38, violet],
  'path-h': ['mock.mcl.pathLampH', false, 56, blue],
}

const patioLamps: Garden<SeedLamp> = {
  'patio-a': ['mock.mcl.patioLampA', true, 68, warmWhite, whiteCycle],
  'patio-b': ['mock.mcl.patioLampB', true, 68, warmWhite, whiteCycle],
  'patio-c': ['mock.mcl.patioLampC', false, 52, warmWhite, { temperature: 3200 }],
  'patio-d': ['mock.mcl.patioLampD', true, 76, red, redPulse],
  'patio-e': ['mock.mcl.patioLampE', true, 76, red, redPulse],
  'patio-f': ['mock.mcl.patioLampF', false, 44, cyan, rgb],
}

const poolLamps: Garden<SeedLamp> = {
  'pool-a': ['mock.mcl.poolLamp', true, 55, warmWhite, { temperature: 3000 }],
  'pool-b': ['mock.mcl.poolLampB', true, 55, warmWhite, { temperature: 3000 }],
  'pool-c': ['mock.mcl.poolLampC', true, 55, warmWhite, { temperature: 3000 }],
  'pool-d': ['mock.mcl.poolLampD', false, 46, warmWhite, { temperature: 4200 }],
  'pool-e': ['mock.mcl.poolLampE', true, 62, warmWhite, { temperature: 5000 }],
}

/**
 * These have nothing to dim or colour, but a lamp needs both fields, so each gets the same full
 * brightness and white.
 */
const switchedLoads: Garden<SeedLamp> = {
  'fountain-a': ['mock.mcl.fountainDevice', true, 100, warmWhite],
  'fountain-b': ['mock.mcl.fountainDeviceB', false, 100, warmWhite],
  'fan-a': ['mock.mcl.fanDeviceA', true, 100, warmWhite],
  'fan-b': ['mock.mcl.fanDeviceB', true, 100, warmWhite],
  'socket-a': ['mock.mcl.socketDeviceA', false, 100, warmWhite],
  'socket-b': ['mock.mcl.socketDeviceB', true, 100, warmWhite],
  'heater-a': ['mock.mcl.heaterDevice', false, 100, warmWhite],
  'pump-a': ['mock.mcl.pumpDevice', true, 100, warmWhite],
}

/**
 * `satisfies` checks the message keys and still keeps the exact ids, so `groupOf` doesn't compile
 * with an id that has no name here.
 */
const groupNames = {
  'path-group': 'mock.mcl.pathGroup',
  'pergola-group': 'mock.mcl.pergolaGroup',
  'patio-group': 'mock.mcl.patioGroup',
  'dining-group': 'mock.mcl.diningGroup',
  'pool-group': 'mock.mcl.poolGroup',
} satisfies Garden<MessageKey>

const channelNames = {
  1: 'mock.mcl.path',
  2: 'mock.mcl.patio',
  3: 'mock.mcl.pool',
} satisfies Garden<MessageKey>

/**
 * A function rather than a constant, because `tx` gives the text of the current language and each
 * caller gets a device of its own. The tests of the schedule actions rely on ids and values from
 * here, such as the brightness of 56 of `path-h` or the three members of `pool-group`. The second
 * zone mixes two types of lamps, but each group keeps to one.
 */
export const createSeedDevice = (): MultiChannelPreviewDevice => ({
  id: PREVIEW_MULTI_CHANNEL_LIGHT_ID,
  name: tx('mock.mcl.device'),
  model: 'PX700',
  area: tx('areas.presets.front'),
  homeVisible: true,
  channels: [
    {
      id: 1,
      name: tx(channelNames[1]),
      on: true,
      lamps: lampsOf('light-strip', pathStrips),
      groups: [
        groupOf('path-group', 'light-strip', ['path-a', 'path-b']),
        groupOf('pergola-group', 'light-strip', ['path-d', 'path-e']),
      ],
      schedules: [
        createSchedule('path-daily', { on: true, brightness: 72, colors: [warmWhite], effect: 'static' }),
      ],
    },
    {
      id: 2,
      name: tx(channelNames[2]),
      on: true,
      lamps: [...lampsOf('rgbtw', patioLamps), ...lampsOf('tw', poolLamps)],
      groups: [
        groupOf('patio-group', 'rgbtw', ['patio-a', 'patio-b']),
        groupOf('dining-group', 'rgbtw', ['patio-d', 'patio-e']),
        groupOf('pool-group', 'tw', ['pool-a', 'pool-b', 'pool-c']),
      ],
      schedules: [],
    },
    {
      id: 3,
      name: tx(channelNames[3]),
      on: false,
      lamps: lampsOf('other', switchedLoads),
      groups: [],
      schedules: [],
    },
  ],
})

/** Like a real controller, it keeps its lamps and groups apart from its outputs. */
export function createControllerStripPreviewDevice(): MultiChannelPreviewDevice {
  // Lamps and groups are collected from the seed while its channels still hold them. The channels
  // of the result must be empty, or `allLamps` would give each lamp twice. The 27 lamps and five
  // groups move to the device; the schedule of the first zone is dropped.
  const seed = createSeedDevice()
  return {
    ...seed,
    name: tx('mcl.stripPreviewEntry'),
    attachedLamps: allLamps(seed),
    attachedGroups: allGroups(seed),
    channels: seed.channels.map(({ id, name, on }) => ({
      id,
      name,
      on,
      lamps: [],
      groups: [],
      schedules: [],
    })),
  }
}

const lampsOf = (type: MultiChannelLamp['type'], garden: Garden<SeedLamp>): MultiChannelLamp[] =>
  Object.entries(garden).map(([id, [nameKey, on, brightness, color, looks]]) =>
    createLamp({ id, name: tx(nameKey), type, on, brightness }, color, looks),
  )

function createLamp(
  lamp: Pick<MultiChannelLamp, 'id' | 'name' | 'type' | 'on' | 'brightness'>,
  color: LampColor,
  looks: LampPatch = {},
): MultiChannelLamp {
  // Brings the colours into the form that `patchedLamp` also gives: upper case, limited in number
  // and never an empty list. It copies them too, so lamps with the same `looks` don't share colour
  // objects.
  const colors = effectColors(looks.colors ?? [color])
  // Later lines win: first the defaults, then `looks`, then the prepared colours over the raw ones
  // in `looks`. `path-c` thus ends with the `rgb` mode and the `rainbow` scene instead of `cct`
  // and `none`.
  return {
    ...lamp,
    temperature: 4000,
    colorMode: 'cct',
    rgbEffect: 'static',
    speed: 50,
    stripScene: 'none',
    stripSceneId: null,
    sceneIntensity: 60,
    sceneDirection: 'forward',
    stripFeature: 'color',
    stripLibraryEffect: null,
    musicActive: false,
    musicSensitivity: 55,
    effect: 'static',
    ...looks,
    colors,
    color: colors[0] ?? color,
  }
}

/**
 * The member ids are plain strings, which the compiler doesn't compare with the tables of lamps. A
 * misspelt one would just be missing from the group's members.
 */
const groupOf = (id: keyof typeof groupNames, type: LampGroup['type'], memberIds: string[]): LampGroup => ({
  id,
  name: tx(groupNames[id]),
  type,
  memberIds,
})

/** Puts the names that nobody has changed into the current language. */
export function relocalizePreviewDevice(device: MultiChannelPreviewDevice): MultiChannelPreviewDevice {
  // Any other device is given back as the same object, with its names untouched.
  if (device.id !== PREVIEW_MULTI_CHANNEL_LIGHT_ID) return device
  const { name, area, channels, attachedLamps, attachedGroups } = device
  const lamps = (items: MultiChannelLamp[]) => items.map(renamed<MultiChannelLamp>(lampNames))
  const groups = (items: LampGroup[]) => items.map(renamed<LampGroup>(groupNames))
  // What isn't named here, such as the schedules and the master switch, stays as it was. The
  // attached lists are added where the device has them, so a device without them doesn't gain
  // empty keys.
  return {
    ...device,
    name: currentName(name, ['mcl.stripPreviewEntry', 'mock.mcl.device']),
    area: localizeMockArea(area),
    channels: channels.map((channel) => ({
      ...renamed<LampChannel>(channelNames)(channel),
      lamps: lamps(channel.lamps),
      groups: groups(channel.groups),
    })),
    ...(attachedLamps && { attachedLamps: lamps(attachedLamps) }),
    ...(attachedGroups && { attachedGroups: groups(attachedGroups) }),
  }
}

/**
 * One table for the lamps of all zones, because attached lamps no longer tell which zone they came
 * from. It keeps the name's key from each entry: `fan-b` leads to `mock.mcl.fanDeviceB`.
 */
const lampNames: Garden<MessageKey> = Object.fromEntries(
  Object.entries({ ...pathStrips, ...patioLamps, ...poolLamps, ...switchedLoads }).map(([id, [nameKey]]) => [
    id,
    nameKey,
  ]),
)

/**
 * Takes the table first and the item second, so that the result can be handed straight to `map`.
 * The channels' numeric ids work as well, because object keys are looked up as text.
 */
const renamed =
  <Item extends { id: string | number; name: string }>(nameKeys: Garden<MessageKey>) =>
  (item: Item): Item => {
    const nameKey = nameKeys[item.id]
    // An item whose id isn't in the table, such as a group made by the user, is returned
    // unchanged.
    return nameKey ? { ...item, name: currentName(item.name, [nameKey]) } : item
  }

function currentName(name: string, nameKeys: readonly MessageKey[]): string {
  // Looks for the default text that the name still is. If none of the keys fits, somebody has
  // chosen the name, and it is kept in every language.
  const nameKey = nameKeys.find((key) => isMockDefaultCopy(name, key))
  return nameKey ? tx(nameKey) : name
}
