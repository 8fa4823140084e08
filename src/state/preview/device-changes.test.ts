/*
 * Checks the changes that the garden to try makes to its controller. Most tests build a fresh seed
 * device, pass it through one or more change functions, which hand back a device, and look at the
 * result with the same helpers that the screens import from the lamps folder. Identity matters as
 * much as content: a change without effect has to return the very record it was given. The last
 * test runs the store itself and switches the app's language, which is shared, so it has to end in
 * English again.
 */
import { beforeAll, expect, test } from 'vitest'
import { initI18nForTests, setAppLanguage } from '../../i18n'
import {
  allGroups,
  allLamps,
  devicePowerState,
  deviceUngroupedLamps,
  type LampPatch,
  lampColorFromHex,
  lampColorFromRgb,
  type MultiChannelLamp,
  type MultiChannelPreviewDevice,
  rgbFromLampColor,
} from '../lamps'
import {
  addLampColor,
  applySchedulePhase,
  createSchedule,
  deleteDeviceGroup,
  deleteGroup,
  patchDeviceLamp,
  patchGroup,
  patchLamp,
  removeLampColor,
  replaceLampColor,
  toggleDevicePower,
  upsertDeviceGroup,
  upsertGroup,
  upsertSchedule,
} from './device-changes'
import { createMultiChannelLightStore } from './multi-channel-light-provider'
import { createControllerStripPreviewDevice, createSeedDevice } from './preview-device'
import { channelColorDots, groupPowerState, isClockTime } from './preview-looks'
import { formatSchedule } from './schedule-text'

// The names and schedule texts expected below are English, so the language has to be set before
// any device is made.
beforeAll(() => initI18nForTests('en'))

/**
 * Looks in the channels and among the attached lamps, so it works for both preview devices. It
 * throws for an unknown id, which names the missing lamp instead of failing later on undefined.
 */
const lampOf = (device: MultiChannelPreviewDevice, lampId: string) => {
  const lamp = allLamps(device).find(({ id }) => id === lampId)
  if (!lamp) throw new Error(`no lamp ${lampId}`)
  return lamp
}
const hexes = ({ colors }: Pick<MultiChannelLamp, 'colors'>) => colors.map(({ hex }) => hex)
const colors = (...digits: string[]) => digits.map(lampColorFromHex)

test('the garden to try has everything a controller can have', () => {
  const seed = createSeedDevice()
  // Pairs of lamps and groups per channel: 27 lamps and five groups in all. Later tests count on
  // these groups.
  expect(seed.channels.map(({ lamps, groups }) => [lamps.length, groups.length])).toEqual([
    [8, 2],
    [11, 3],
    [8, 0],
  ])
  expect(lampOf(seed, 'patio-d')).toMatchObject({
    name: 'Dining light 1',
    colors: [{ hex: '#E76C5B', preset: 'color' }, { hex: '#5C78E6' }],
    color: { hex: '#E76C5B' },
    temperature: 4000,
    speed: 42,
  })

  // The second device has the same lamps and groups in the same order, but attached to the device
  // itself, with its channels left empty.
  const preview = createControllerStripPreviewDevice()
  expect(allLamps(preview)).toEqual(allLamps(seed))
  expect(allGroups(preview)).toEqual(allGroups(seed))
  expect(preview.channels.every(({ lamps, groups }) => lamps.length + groups.length === 0)).toBe(true)
})

// The lamp starts with #E76C5B and #5C78E6. A new `color` alone replaces the first and keeps the
// second, an empty list falls back to warm white, and thirteen colours are cut to twelve. Numbers
// are brought into range, so 2000 K becomes 2700 K, and 3333.5 is rounded to 3334. The 76 is the
// seed's own brightness, which the patch doesn't name.
test.each<{ patch: LampPatch; lamp: object }>([
  { patch: { color: lampColorFromHex('#abcdef') }, lamp: { colors: colors('#ABCDEF', '#5C78E6') } },
  { patch: { colors: [] }, lamp: { colors: [{ hex: '#F0B45A', preset: 'warm-white' }] } },
  {
    patch: { colors: colors(...Array.from({ length: 13 }, () => '#111111')) },
    lamp: { colors: { length: 12 } },
  },
  { patch: { temperature: 2000, speed: 0 }, lamp: { temperature: 2700, speed: 1, brightness: 76 } },
  { patch: { temperature: 9000, musicSensitivity: 400 }, lamp: { temperature: 5700, musicSensitivity: 100 } },
  { patch: { temperature: 3333.5, on: null }, lamp: { temperature: 3334, on: null } },
  { patch: { brightness: 0 }, lamp: { brightness: 0 } },
])('a lamp takes $patch', ({ patch, lamp }) => {
  expect(lampOf(patchDeviceLamp(createSeedDevice(), 'patio-d', patch), 'patio-d')).toMatchObject(lamp)
})

test('changes that find nothing to do give the same record', () => {
  const seed = createSeedDevice()
  const [blue] = colors('#0000FF') as [MultiChannelLamp['color']]
  // Fills the lamp to the limit of twelve, so that one more colour has nowhere to go.
  const full = patchLamp(seed, 1, 'path-a', { colors: Array.from({ length: 12 }, () => blue) })
  expect(addLampColor(full, 1, 'path-a', blue)).toBe(full)
  // The targets miss in different ways: a channel that doesn't exist, a lamp or group that stands
  // in another channel, a colour index of -1 or just past the end, and groups whose members don't
  // qualify.
  for (const same of [
    patchLamp(seed, 9, 'path-a', { on: false }),
    patchLamp(seed, 2, 'path-a', { on: false }),
    patchGroup(seed, 1, 'pool-group', { on: false }),
    removeLampColor(seed, 1, 'path-a', 0),
    removeLampColor(seed, 2, 'patio-d', 2),
    replaceLampColor(seed, 2, 'patio-d', -1, blue),
    deleteGroup(seed, 1, 'pool-group'),
    deleteDeviceGroup(seed, 'missing'),
    upsertDeviceGroup(seed, { id: 'new', name: 'Fans', type: 'other', memberIds: ['fan-a', 'fan-b'] }),
    upsertDeviceGroup(seed, { id: 'new', name: 'Odd', type: 'tw', memberIds: ['pool-a', 'patio-a'] }),
    upsertGroup(seed, 1, { id: 'new', name: 'Far', type: 'tw', memberIds: ['pool-a', 'pool-b'] }),
  ]) {
    // `toBe` asks for the same object; `toEqual` would let an equal copy pass.
    expect(same).toBe(seed)
  }
  // `patchLamp` raises 0 to 1, whereas `patchDeviceLamp` in the table above lets a brightness of 0
  // stand.
  expect(lampOf(patchLamp(seed, 1, 'path-a', { brightness: 0 }), 'path-a').brightness).toBe(1)
  expect(hexes(lampOf(removeLampColor(seed, 2, 'patio-d', 0), 'patio-d'))).toEqual(['#5C78E6'])
  expect(hexes(lampOf(replaceLampColor(seed, 2, 'patio-d', 1, blue), 'patio-d'))).toEqual([
    '#E76C5B',
    '#0000FF',
  ])
})

test('a lamp is in one group, and one lamp alone is no group', () => {
  const corner = {
    id: 'corner',
    name: 'Corner',
    type: 'rgbtw' as const,
    memberIds: ['patio-c', 'patio-a', 'gone'],
  }
  // The ids are given out of order and one belongs to no lamp; the saved group lists patio-a
  // before patio-c and drops "gone".
  const preview = upsertDeviceGroup(createControllerStripPreviewDevice(), corner)
  // Four of the seed's five groups and the new one. The fifth is dissolved, as the corner took its
  // lamps and left patio-b alone, which is why that lamp counts as ungrouped below.
  const ids = ['path-group', 'pergola-group', 'dining-group', 'pool-group', 'corner']
  expect(preview.attachedGroups?.map(({ id }) => id)).toEqual(ids)
  expect(preview.attachedGroups?.at(-1)?.memberIds).toEqual(['patio-a', 'patio-c'])
  expect(deviceUngroupedLamps(preview).map(({ id }) => id)).toContain('patio-b')

  // With lamps in channels, the group goes where its lamps are.
  const seed = upsertDeviceGroup(createSeedDevice(), corner)
  expect(seed.channels[1]?.groups.map(({ id }) => id)).toEqual(['dining-group', 'pool-group', 'corner'])
  // Four, not five: deleting the corner doesn't bring the dissolved group back.
  expect(allGroups(deleteDeviceGroup(seed, 'corner'))).toHaveLength(4)
})

test('the master switch turns everything off first, and keeps its word', () => {
  const preview = createControllerStripPreviewDevice()
  expect(devicePowerState(preview)).toBe('mixed')
  // From "mixed" the switch goes to off, not on.
  const off = toggleDevicePower(preview)
  expect(allLamps(off).some(({ on }) => on)).toBe(false)
  // One lamp is lit again, yet the device still says off, because a `masterPower` once set goes
  // before what the parts say.
  expect(devicePowerState(patchDeviceLamp(off, 'path-a', { on: true }))).toBe('off')
  expect(devicePowerState(toggleDevicePower(off))).toBe('on')

  const [path] = createSeedDevice().channels
  if (!path) throw new Error('no channel')
  // A group whose members are all gone has nothing that could be on.
  expect(groupPowerState(path, { id: 'old', name: '', type: 'tw', memberIds: ['gone'] })).toBe('off')
  expect(
    groupPowerState(
      { ...path, lamps: path.lamps.map((lamp) => ({ ...lamp, reportedPower: 'unknown' })) },
      {
        id: 'path-group',
        name: '',
        type: 'light-strip',
        memberIds: ['path-a'],
      },
    ),
  ).toBe('unknown')
  // Eight lamps give six dots, so the dots don't stand for the lamps one to one.
  expect(channelColorDots(path)).toEqual(['#F0B45A', '#E8BC70', '#5C78E6', '#E76C5B', '#44A7D1', '#B46CE7'])
})

test('a schedule of a channel does at its times what it says', () => {
  const seed = createSeedDevice()
  const off = applySchedulePhase(seed, 1, 'path-daily', 'end')
  expect(off.channels[0]?.on).toBe(false)
  // Starts from the device that was just switched off, so the channel can only be on through the
  // schedule. A set holding just 72 proves that all its lamps took the brightness.
  const on = applySchedulePhase(off, 1, 'path-daily', 'start')
  expect(on.channels[0]).toMatchObject({ on: true })
  expect(new Set(on.channels[0]?.lamps.map(({ brightness }) => brightness))).toEqual(new Set([72]))

  // Uses the id of the schedule already there, so the upsert replaces it and the count stays at
  // one.
  const workdays = createSchedule('path-daily')
  workdays.weekdays = [true, true, true, true, true, false, false]
  const paused = upsertSchedule(seed, 1, { ...workdays, enabled: false })
  expect(paused.channels[0]?.schedules).toHaveLength(1)
  // A disabled schedule does nothing even when its phase is applied by hand, and gives the same
  // record.
  expect(applySchedulePhase(paused, 1, 'path-daily', 'end')).toBe(paused)
  expect(formatSchedule(workdays)).toBe('Mon, Tue, Wed, Thu, Fri · 18:00 – 23:00')
  expect(formatSchedule(createSchedule('daily'))).toBe('Daily · 18:00 – 23:00')
  // Hours need two digits and end at 23, minutes at 59.
  expect(['00:00', '23:59', '24:00', '7:30', '07:60'].map(isClockTime)).toEqual([
    true,
    true,
    false,
    false,
    false,
  ])
})

test('colours keep their value on the way there and back', () => {
  // Parts are rounded and kept within 0 to 255: 255.6 gives FF, -3 gives 00 and 9.5 gives 0A.
  expect(lampColorFromRgb({ red: 255.6, green: -3, blue: 9.5 })).toEqual({ hex: '#FF000A', preset: 'color' })
  expect(lampColorFromRgb(rgbFromLampColor({ hex: '#FFF0CA' }))).toEqual({
    hex: '#FFF0CA',
    preset: 'natural-white',
  })
  expect(lampColorFromHex('f0b45a').preset).toBe('warm-white')
  // "12" is 18 in hexadecimal, "zz" is no number and the third pair is missing; both of these
  // count as 0.
  expect(rgbFromLampColor({ hex: '#12zz' })).toEqual({ red: 18, green: 0, blue: 0 })
})

test('names that nobody changed follow the language', async () => {
  // Stands in for the device's storage: nothing is saved, and nothing is read from it.
  const storage = { getItem: async () => null, setItem: async () => {} }
  const store = createMultiChannelLightStore()
  const stop = store.start()
  const { patchDeviceLamp: patch, patchDeviceMeta, setChannelPower } = store.getState()
  // Both changes come before the language does, to show that a new name stays and that a switched
  // channel keeps its state while its untouched name is translated.
  patch('path-a', { name: 'Gate' })
  setChannelPower(1, false)
  await setAppLanguage('zh', storage)
  const { device } = store.getState()
  expect([device.name, lampOf(device, 'path-a').name]).not.toContain('Demo controller')
  expect(lampOf(device, 'path-a').name).toBe('Gate')
  expect(device.channels[0]).toMatchObject({ name: createSeedDevice().channels[0]?.name, on: false })
  expect(allGroups(device)).toEqual(allGroups(createSeedDevice()))
  expect(device.area).toBe(createSeedDevice().area)

  patchDeviceMeta({ name: 'Mine' })
  await setAppLanguage('en', storage)
  // The name set by hand stays, while the channel's goes back to English. The empty objects are
  // there because `toMatchObject` wants arrays of equal length.
  expect(store.getState().device).toMatchObject({ name: 'Mine', channels: [{ name: 'Path' }, {}, {}] })
  // Once stopped, the store no longer follows the language, so the channel is still called "Path"
  // after the switch to Chinese.
  stop()
  await setAppLanguage('zh', storage)
  expect(store.getState().device.channels[0]?.name).toBe('Path')
  await setAppLanguage('en', storage)
})
