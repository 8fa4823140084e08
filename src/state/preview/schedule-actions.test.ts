/*
 * Checks how a scheduled action turns into a change of the controller to try. The first tests fit
 * a light state to a type of lamp, then a selection is resolved to lamp ids. After that whole
 * actions are applied to a new seed device and the lamps in the result are compared. The last test
 * goes through the store, to see what a failing action leaves behind. Expected ids and numbers
 * come from `createSeedDevice`, so the two have to be changed together.
 */
import { beforeAll, expect, test } from 'vitest'
import type {
  ExplicitLightState,
  MultiChannelScheduledLightState,
  MultiChannelSelectionRef,
  ScheduleAction,
  ScheduleEndpointType,
} from '../../domain'
import { initI18nForTests } from '../../i18n'
import {
  allLamps,
  defaultMultiChannelLightState,
  normalizeMultiChannelLightState,
  reconcileMultiChannelActionForTarget,
} from '../lamps'
import { createMultiChannelLightStore } from './multi-channel-light-provider'
import { createSeedDevice } from './preview-device'
import { applyMultiChannelScheduleAction, resolveTargetLampIds } from './schedule-actions'

// The seed device takes its names from `tx`, so the messages are set up before any test builds
// one.
beforeAll(() => initI18nForTests('en'))

type Selection = Extract<MultiChannelSelectionRef, { scope: 'selection' }>

/**
 * Has to be the id of the seed device: a selection with another parent resolves to nothing, as one
 * of the rows below shows.
 */
const parentDeviceId = 'preview-multi-channel-light'
/**
 * `place` is spread last, so a row can add a channel or replace the parent.
 */
const select = (
  endpointType: ScheduleEndpointType,
  targets: Selection['targets'],
  place: Partial<Selection> = {},
): Selection => ({
  kind: 'multi-channel-selection',
  scope: 'selection',
  parentDeviceId,
  endpointType,
  targets,
  ...place,
})
const lamp = (id: string) => ({ kind: 'ungrouped-device', id }) as const
const group = (id: string) => ({ kind: 'group', id }) as const
const on = (changes: Partial<ScheduleAction> = {}): ScheduleAction => ({
  id: 'on',
  kind: 'power-on',
  time: null,
  ...changes,
})

const glow = { mode: 'rgbtw-rgb', brightness: 50, effect: 'pulse', speed: 40 } as const

// A `fitting` of null means that the state belongs to another type of lamp. Otherwise values are
// brought into range, 0 to 1 for the brightness and 6500 to 5700 for the temperature. A colour
// that isn't a hex code is dropped, and an empty list becomes white.
test.each<{
  type: ScheduleEndpointType
  state: MultiChannelScheduledLightState
  fitting: MultiChannelScheduledLightState | null
}>([
  { type: 'other', state: { mode: 'restore' }, fitting: { mode: 'restore' } },
  { type: 'tw', state: { mode: 'rgbtw-cct', brightness: 50, temperature: 4000 }, fitting: null },
  { type: 'rgbtw', state: { mode: 'tw', brightness: 50, temperature: 4000 }, fitting: null },
  { type: 'light-strip', state: { ...glow, colors: ['#E76C5B'] }, fitting: null },
  {
    type: 'tw',
    state: { mode: 'tw', brightness: 0, temperature: 6500 },
    fitting: { mode: 'tw', brightness: 1, temperature: 5700 },
  },
  {
    type: 'rgbtw',
    state: { ...glow, colors: ['#e76c5b', 'red', '#44A7D1'] },
    fitting: { ...glow, colors: ['#e76c5b', '#44A7D1'] },
  },
  { type: 'rgbtw', state: { ...glow, colors: [] }, fitting: { ...glow, colors: ['#FFFFFF'] } },
])('a $type lamp takes $state as $fitting', ({ type, state, fitting }) => {
  expect(normalizeMultiChannelLightState(type, state)).toEqual(fitting)

  const target = { multiChannel: { endpointType: type } }
  const action = on({ multiChannelLightState: state })
  const reconciled = reconcileMultiChannelActionForTarget(action, target)
  const isLamp = type === 'tw' || type === 'rgbtw'
  // For `tw` and `rgbtw` a state that doesn't fit is replaced by `restore`. Other types keep what
  // they had, so the strip's row still holds its `rgbtw-rgb` state here although fitting it gave
  // null.
  expect(reconciled.multiChannelLightState).toEqual(isLamp ? (fitting ?? { mode: 'restore' }) : state)
  // `toBe` asks for the same object: once an action fits, a second pass must not make a copy.
  expect(reconcileMultiChannelActionForTarget(reconciled, target)).toBe(reconciled)
})

test('an action without a state stays without one, and the editor starts from a plain white', () => {
  const action = on()
  expect(reconcileMultiChannelActionForTarget(action, { multiChannel: { endpointType: 'tw' } })).toBe(action)
  expect(defaultMultiChannelLightState('tw')).toEqual({ mode: 'tw', brightness: 70, temperature: 4000 })
  expect(defaultMultiChannelLightState('rgbtw')).toMatchObject({ mode: 'rgbtw-cct' })
  // This lamp has red and blue, pulses at speed 42 and has brightness 76, so the state made from
  // it must carry these instead of the plain white's values.
  const colored = allLamps(createSeedDevice()).find(({ id }) => id === 'patio-d')
  const colors = ['#E76C5B', '#5C78E6']
  expect(defaultMultiChannelLightState('rgbtw', colored)).toEqual({
    ...glow,
    brightness: 76,
    speed: 42,
    colors,
  })
})

// The order of the targets is kept and a repeated one counts once. The rows with null are, in
// turn: a lamp that belongs to a group, a lamp mixed with a group, a type that the group doesn't
// have, a zone without the lamp, a zone that doesn't exist, another parent and an empty selection.
test.each<{ target: Selection; lampIds: string[] | null }>([
  { target: select('tw', [group('pool-group')]), lampIds: ['pool-a', 'pool-b', 'pool-c'] },
  {
    target: select('tw', [lamp('pool-e'), lamp('pool-d'), lamp('pool-e')], { channelId: 2 }),
    lampIds: ['pool-e', 'pool-d'],
  },
  { target: select('tw', [lamp('pool-a')]), lampIds: null },
  { target: select('tw', [lamp('pool-d'), group('pool-group')]), lampIds: null },
  { target: select('rgbtw', [group('pool-group')]), lampIds: null },
  { target: select('tw', [lamp('pool-d')], { channelId: 1 }), lampIds: null },
  { target: select('tw', [lamp('pool-d')], { channelId: 9 }), lampIds: null },
  { target: select('tw', [lamp('pool-d')], { parentDeviceId: 'other' }), lampIds: null },
  { target: select('tw', []), lampIds: null },
])('$target.targets of type $target.endpointType are $lampIds', ({ target, lampIds }) => {
  expect(resolveTargetLampIds(createSeedDevice(), target)).toEqual(lampIds)
})

test('an action switches the channel or the lamps, never both', () => {
  const seed = createSeedDevice()
  const zone = { kind: 'multi-channel-selection', scope: 'channel', parentDeviceId, channelId: 1 } as const
  const channelOff = applyMultiChannelScheduleAction(seed, zone, { kind: 'power-off' })
  // Compares the whole channel, so this also proves that its lamps keep their own power when the
  // zone is switched off.
  expect(channelOff.channels[0]).toEqual({ ...seed.channels[0], on: false })
  // An action that doesn't apply to a channel gives back the same device, not an equal copy.
  expect(applyMultiChannelScheduleAction(seed, zone, { kind: 'pulse' })).toBe(seed)

  const state = { ...glow, colors: ['#44a7d1'] }
  const lit = applyMultiChannelScheduleAction(
    seed,
    select('rgbtw', [lamp('patio-c')], { channelId: 2 }),
    on({ multiChannelLightState: state }),
  )
  expect(lit.channels[1]?.on).toBe(seed.channels[1]?.on)
  // The lamp starts off, in the `cct` mode and at brightness 52, so each of these fields shows a
  // change. The colour was given in lower case.
  expect(allLamps(lit).find(({ id }) => id === 'patio-c')).toMatchObject({
    on: true,
    colorMode: 'rgb',
    rgbEffect: 'pulse',
    brightness: 50,
    colors: [{ hex: '#44A7D1', preset: 'color' }],
  })
})

const blue = { red: 0, green: 0, blue: 255, white: 0, coolWhite: 0, warmWhite: 0, yellow: 0 }

// Each `strip` lists just the fields that matter to its row. The 56 is the brightness that
// `path-h` has in the seed: it must survive a state that names no brightness.
test.each<{ lightState: ExplicitLightState; strip: object }>([
  { lightState: { mode: 'restore' }, strip: { brightness: 56 } },
  { lightState: { mode: 'explicit', brightness: 20 }, strip: { brightness: 20, stripFeature: 'color' } },
  {
    lightState: { mode: 'explicit', effect: { kind: 'default-recipe' } },
    strip: { stripFeature: 'scene', stripSceneId: 254, brightness: 56 },
  },
  {
    lightState: { mode: 'explicit', effect: { kind: 'preset-scene', sceneId: 7 } },
    strip: { stripFeature: 'scene', stripSceneId: 7 },
  },
  {
    lightState: { mode: 'explicit', effect: { kind: 'static-color', colorChannelMask: 7, color: blue } },
    strip: { stripFeature: 'color', stripSceneId: null, color: { hex: '#0000FF' } },
  },
])('a strip takes $lightState', ({ lightState, strip }) => {
  // `path-h` belongs to no group, so it can be chosen as a single lamp, and it starts off, so `on:
  // true` is a real change.
  const target = select('light-strip', [lamp('path-h')])
  const lit = applyMultiChannelScheduleAction(createSeedDevice(), target, on({ lightState }))
  expect(allLamps(lit).find(({ id }) => id === 'path-h')).toMatchObject({ on: true, ...strip })
})

test('an effect that only the cloud has leaves the controller as it was', () => {
  const store = createMultiChannelLightStore()
  const { device, previewScheduleAction } = store.getState()
  const effect = { kind: 'library-effect', id: 'effect', revision: 1 } as const
  const action = on({ lightState: { mode: 'explicit', effect } })
  // Wrapped in a function because `toThrow` has to make the call itself in order to catch the
  // error.
  const run = () => previewScheduleAction(select('light-strip', [lamp('path-h')]), action)
  expect(run).toThrow('cloud_schedule_source_requires_cloud')
  // The same object as before: the error came up while the new device was being worked out, so the
  // store replaced nothing.
  expect(store.getState().device).toBe(device)
})
