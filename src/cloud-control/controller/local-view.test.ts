/*
 * Checks the reducers and rules behind a controller that is edited in memory: power, lamp looks,
 * groups, names, permissions and the list of lights. Many tests start from `pool`, where lamps a
 * and b form a group, c is a free lamp of the same type and the fourth is a `tw` lamp. Commands go
 * through `reduce`, which fills in the pool's device id, and later tests rely on the pool being
 * left as it was.
 */
import { expect, test } from 'vitest'
import { controllerView } from './controller.fixture'
import {
  controllerResources,
  initialControllerBrowse,
  reduceControllerBrowse,
} from './lighting/light-browsing'
import type {
  ControllerEndpoint,
  ControllerEndpointType,
  EndpointAppearance,
  MultiChannelController,
} from './multi-channel-controller'
import { canUseController, controllerPower, outputPower } from './power'
import {
  hasEndpointAppearance,
  type MultiChannelCommand,
  patchEndpoint,
  reduceMultiChannel,
  uniformAppearance,
} from './view-reducer'

const appearance: EndpointAppearance = {
  brightness: 50,
  speed: 50,
  temperature: 4000,
  colorMode: 'rgb',
  rgbEffect: 'cycle',
  colors: ['#FF0000', '#00ff00'],
}

/**
 * The spread copies no arrays, so the lamps made here share one `colors` list: code that changed
 * it in place would alter them all.
 */
const lamp = (id: string, type: ControllerEndpointType = 'rgbtw'): ControllerEndpoint => ({
  id,
  name: `Lamp ${id}`,
  type,
  on: false,
  temperatureRange: { min: 2700, max: 5700 },
  ...appearance,
})

const pair = { id: 'pair', name: 'Pair', type: 'rgbtw', memberIds: ['a', 'b'] } as const
const pool: MultiChannelController = {
  ...controllerView(),
  id: 'pool',
  endpoints: [lamp('a'), lamp('b'), lamp('c'), lamp('white', 'tw')],
  groups: [{ ...pair, memberIds: [...pair.memberIds] }],
}

/**
 * A plain `Omit` on a union keeps just the properties common to all its members. Going through
 * `infer Each` applies it to each command by itself, so `groupId` or `patch` survive.
 */
type Command = MultiChannelCommand extends infer Each
  ? Each extends unknown
    ? Omit<Each, 'deviceId'>
    : never
  : never
const reduce = (command: Command) =>
  reduceMultiChannel(pool, { deviceId: 'pool', ...command } as MultiChannelCommand)

// One output without a report makes the whole unknown, even beside outputs that disagree.
test.each([
  { states: [true, true], power: 'on' },
  { states: [false], power: 'off' },
  { states: [true, false], power: 'mixed' },
  { states: [true, null, false], power: 'unknown' },
  { states: [], power: 'unknown' },
])('$states together are $power', ({ states, power }) => {
  expect(outputPower(states)).toBe(power)
})

test('outputs are switched one by one or together', () => {
  expect(controllerPower(reduce({ operation: 'power', on: true }))).toBe('on')
  const { outputs } = reduce({ operation: 'outputPower', outputId: '2', on: true })
  expect(outputs.map(({ on }) => on)).toEqual([null, true, null])
  expect(() => reduceMultiChannel(pool, { deviceId: 'patio', operation: 'power', on: true })).toThrow(
    'device_not_found',
  )
})

// Brightness starts at 1, thirteen colours are too many, and 6500 K lies above the lamp's 5700.
// NaN is a case of its own because `<` and `>` are false for it, so a range check built on them
// can let it pass.
test.each<[problem: string, Partial<EndpointAppearance>]>([
  ['invalid_level', { brightness: 0 }],
  ['invalid_level', { speed: Number.NaN }],
  ['invalid_palette', { colors: [] }],
  ['invalid_palette', { colors: Array(13).fill('#000000') }],
  ['invalid_palette', { colors: ['red'] }],
  ['invalid_temperature', { temperature: 6500 }],
])('%s: %j', (problem, patch) => {
  expect(() => patchEndpoint(lamp('a'), patch)).toThrow(problem)
})

test('a steady colour is one colour, and a white lamp keeps its own', () => {
  expect(patchEndpoint(lamp('a'), { rgbEffect: 'static', colors: ['#111111', '#222222'] })).toMatchObject({
    colors: ['#111111'],
  })
  // The brightness is taken, while the colour part of the patch is overruled: a `tw` lamp ends in
  // `cct`, static, with the first of the two colours it had.
  const white = patchEndpoint(lamp('w', 'tw'), { brightness: 9, colorMode: 'rgb', colors: ['#111111'] })
  expect(white).toMatchObject({ brightness: 9, colorMode: 'cct', rgbEffect: 'static', colors: ['#FF0000'] })
  // With no colours of its own to keep, the lamp gets white and not the colour of the patch.
  const { colors: _, ...colorless } = lamp('w', 'tw')
  expect(patchEndpoint(colorless, { colors: ['#111111'] }).colors).toEqual(['#FFFFFF'])
  const anywhere = { ...lamp('a'), temperatureRange: null }
  expect(patchEndpoint(anywhere, { temperature: 9000 }).temperature).toBe(9000)
})

test('a group changes its lamps and no others', () => {
  const { endpoints } = reduce({ operation: 'patchGroup', groupId: 'pair', patch: { brightness: 9 } })
  expect(endpoints.map(({ brightness }) => brightness)).toEqual([9, 9, 50, 50])
  expect(pool.endpoints[0]?.brightness).toBe(50)
  expect(uniformAppearance(endpoints.slice(0, 2))).toBe(true)
  expect(uniformAppearance(endpoints.slice(1))).toBe(false)
  expect(() => reduce({ operation: 'patchGroup', groupId: 'gone', patch: {} })).toThrow('group_not_found')
})

test('the letter case of a colour makes no difference, and cloud lamps have no appearance', () => {
  expect(uniformAppearance([lamp('a'), { ...lamp('b'), colors: ['#ff0000', '#00FF00'] }])).toBe(true)
  const [cloudLamp] = controllerView().endpoints
  expect([lamp('a'), { ...lamp('a'), colors: [] }].map(hasEndpointAppearance)).toEqual([true, false])
  // The whole appearance is there and still doesn't count. The `&&` also makes the test fail if
  // the fixture has no lamp, as undefined is not false.
  expect(cloudLamp && hasEndpointAppearance({ ...cloudLamp, ...appearance })).toBe(false)
})

test('a lamp leaves its old group, which ends with its last pair', () => {
  const group = { id: 'new', name: ' New ', type: 'rgbtw', memberIds: ['b', 'c', 'b'] } as const
  const save = (changes: object) =>
    reduce({ operation: 'saveGroup', group: { ...group, memberIds: [...group.memberIds], ...changes } })
      .groups
  // Lamp b is named twice but joins once. It leaves `pair`, where a alone would remain, so that
  // group is gone from the result.
  expect(save({})).toEqual([{ ...group, name: 'New', memberIds: ['b', 'c'] }])
  expect(save({ id: 'pair', memberIds: ['a', 'b', 'c'] })).toHaveLength(1)
  // Once trimmed, ' ' is empty, and b twice counts as one lamp, too few for a group. The last two
  // fail because `white` is of another type and `gone` doesn't exist.
  for (const fault of [
    { name: 'n'.repeat(65) },
    { name: ' ' },
    { memberIds: ['b', 'b'] },
    { memberIds: ['b', 'white'] },
    { memberIds: ['b', 'gone'] },
  ]) {
    expect(() => save(fault)).toThrow('invalid_group')
  }
  expect(reduce({ operation: 'removeGroup', groupId: 'pair' }).groups).toEqual([])
})

test('a controller gets a name, an area and a place on the home tab', () => {
  const settings = { operation: 'settings', areaId: 'patio', homeVisible: false } as const
  expect(reduce({ ...settings, name: ' Pond ' })).toMatchObject({
    name: 'Pond',
    areaId: 'patio',
    homeVisible: false,
  })
  expect(() => reduce({ ...settings, name: ' ' })).toThrow('invalid_name')
})

test.each([
  { role: 'guest', use: 'group', online: 'online', allowed: false },
  { role: 'user', use: 'settings', online: 'online', allowed: false },
  { role: 'owner', use: 'settings', online: 'offline', allowed: true },
  { role: 'user', use: 'group', online: 'offline', allowed: true },
  { role: 'user', use: 'output', online: 'unknown', allowed: false },
  { role: 'user', use: 'output', online: 'online', allowed: true },
] as const)('$role, $use, $online: $allowed', ({ role, use, online, allowed }) => {
  expect(canUseController(role, use, online)).toBe(allowed)
  // With true as the fourth argument, the output row that was refused for `unknown` passes as
  // well; the guest and the user's settings stay refused.
  expect(canUseController(role, use, online, true)).toBe(allowed || use === 'output')
})

// The quick types don't follow the order of the lamps. A wanted type without lamps gives way to
// one that has some, or to `light-strip` when there are no lamps. Of four types three are quick,
// and the chosen `other` takes the last place from `tw`.
test.each<
  [
    ControllerEndpointType,
    ControllerEndpointType[],
    active: ControllerEndpointType,
    quick: ControllerEndpointType[],
  ]
>([
  ['light-strip', ['other', 'tw'], 'tw', ['tw', 'other']],
  ['other', ['light-strip', 'rgbtw', 'tw', 'other'], 'other', ['light-strip', 'rgbtw', 'other']],
  ['tw', [], 'light-strip', ['light-strip']],
])('%s among %j', (type, types, activeType, quickTypes) => {
  const view = { ...pool, groups: [], endpoints: types.map((each) => lamp(each, each)) }
  expect(controllerResources(view, { ...initialControllerBrowse, type })).toMatchObject({
    activeType,
    quickTypes,
  })
})

test('a grouped lamp is listed with its group only, unless devices are asked for', () => {
  const browse = { type: 'rgbtw', scope: 'all', query: ' LAMP ' } as const
  const listed = (changes: object) => {
    const { groups, endpoints } = controllerResources(pool, { ...browse, ...changes })
    return [...groups, ...endpoints].map(({ id }) => id)
  }
  // The query is trimmed and ignores case, so it matches "Lamp c" but not "Pair". Lamps a and b
  // stay hidden behind their group even when the group itself isn't found.
  expect(listed({})).toEqual(['c'])
  expect(listed({ scope: 'devices' })).toEqual(['a', 'b', 'c'])
  expect(listed({ query: '' })).toEqual(['pair', 'c'])
})

test('there are no groups of other lamps to look at', () => {
  const groups = reduceControllerBrowse(initialControllerBrowse, { kind: 'scope', value: 'groups' })
  const searched = reduceControllerBrowse(groups, { kind: 'query', value: 'left' })
  expect(searched).toEqual({ type: 'light-strip', scope: 'groups', query: 'left' })
  expect(reduceControllerBrowse(searched, { kind: 'type', value: 'tw' })).toEqual({
    type: 'tw',
    scope: 'groups',
    query: '',
  })
  // `other` can't be combined with `groups`: choosing it resets the scope, and asking for groups
  // afterwards leaves it at `all`.
  const other = reduceControllerBrowse(searched, { kind: 'type', value: 'other' })
  expect(other).toEqual({ type: 'other', scope: 'all', query: '' })
  expect(reduceControllerBrowse(other, { kind: 'scope', value: 'groups' }).scope).toBe('all')
})
