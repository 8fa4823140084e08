/*
 * Builds schedule targets from small made-up gardens and compares their keys, names, actions and
 * light capabilities. The build helper fills in empty sources, so a test supplies just the part it
 * is about. One group of tests follows options from devices, contacts and light groups through
 * buildScheduleTargetOptions; the last one calls multiChannelTargetOption and scheduleTargetKey
 * directly with selections of lamps.
 */
import { beforeAll, expect, test } from 'vitest'
import type { LocalDevice, MultiChannelSelectionRef } from '../../../domain'
import { initI18nForTests } from '../../../i18n'
import { createEmptyYardWorkspace, type YardChannel } from '../../../state/garden'
import { createSeedDevice } from '../../../state/preview'
import { cloudLightScheduleCapabilities, intersectLightCapabilities } from './light-capabilities'
import { scheduleTargetKey } from './target-key'
import {
  buildScheduleTargetOptions,
  mergeRouteTargetSeed,
  multiChannelTargetOption,
  type ScheduleTargetSources,
} from './target-options'
import { controllerScheduleSeed, lightDetailScheduleSeed } from './target-seeds'

// Names and labels are translated while the options are built, so the language must be set before
// the first build.
beforeAll(() => initI18nForTests('en'))

const device = (id: string, kind: string, capabilities = {}) =>
  ({ id, kind, displayName: id, model: 'M1', capabilities }) as unknown as LocalDevice

/**
 * The Chinese zone name is what withZoneNames has to turn into "Zone 1" and the like.
 */
const output = (id: string, zone: number) => ({ id, name: `分区 ${zone}` })
/**
 * Ids and zone numbers differ, which shows that the key follows the id and the name follows the
 * text. Id 4 is outside the three ids that get an option of their own.
 */
const box = { id: 'box', name: 'Pool', outputs: [output('3', 1), output('2', 2), output('4', 3)] }

const build = (sources: Partial<ScheduleTargetSources>) =>
  buildScheduleTargetOptions({
    localDevices: [],
    localGroups: [],
    localScenes: [],
    yard: createEmptyYardWorkspace(),
    ...sources,
  } as ScheduleTargetSources)

test('the garden’s devices are listed once each, with their parts', () => {
  // This light has the id of the local strip below, so both get the key device:strip. The local
  // one comes first and stays, which is why the name "Twice" is absent from the result.
  const yard = createEmptyYardWorkspace({
    lights: [{ id: 'strip', name: 'Twice', model: 'M', area: 'Patio', on: false, capabilities: ['white'] }],
  })
  const options = build({
    yard,
    localDevices: [
      device('strip', 'light-strip'),
      device('valves', 'irrigation-controller', { channelCount: 2 }),
      device('broken', 'irrigation-controller', { channelCount: 1.5 }),
      device('box', 'multi-channel-controller'),
    ],
    controllers: [box] as unknown as ScheduleTargetSources['controllers'],
  })
  // A channel count of 1.5 isn't whole and falls back to one zone. The box gives nothing as a
  // local device; its entries come from the controllers, named "Pool", and output 4 is left out.
  expect(options.map(({ key, seed }) => [key, seed.name])).toEqual([
    ['device:strip', 'strip'],
    ['endpoint:valves:zone:1', 'valves · zone 1'],
    ['endpoint:valves:zone:2', 'valves · zone 2'],
    ['endpoint:broken:zone:1', 'broken · zone 1'],
    ['device:box', 'Pool'],
    ['endpoint:box:3', 'Pool · Zone 1'],
    ['endpoint:box:2', 'Pool · Zone 2'],
  ])
  expect(options[0]?.lightCapabilities).toEqual(cloudLightScheduleCapabilities())
  expect(options[1]?.actions).toEqual([
    {
      kind: 'run',
      label: 'Turn on and run',
      duration: { required: true, minSeconds: 5, maxSeconds: 600, defaultSeconds: 300 },
      advancedLight: false,
    },
  ])

  // The strip's key is already listed, so merging its seed changes nothing, while the unknown
  // device is put in front.
  const strip = lightDetailScheduleSeed(device('strip', 'light-strip'))
  expect(mergeRouteTargetSeed(options, strip)).toEqual(options)
  const other = lightDetailScheduleSeed(device('other', 'light-strip'))
  expect(mergeRouteTargetSeed(options, other).map(({ key }) => key)[0]).toBe('device:other')
  // The box has no output 1, so the name falls back to the controller's, yet the reference still
  // carries the id that was asked for.
  expect(controllerScheduleSeed(box as never, '1')).toMatchObject({ name: 'Pool', ref: { id: '1' } })
})

// The runs column is the default duration in seconds. A limit of 60 minutes is first cut to 30,
// which is 1800 seconds, and then to the maximum of 600; a limit of 0 is raised to the minimum of
// 5. Rows without runs expect no duration at all.
test.each<{ what: string; changes: Partial<YardChannel>; actions: string[] | null; runs?: number }>([
  { what: 'a fountain', changes: { type: '喷泉', timeoutMinutes: 60 }, actions: ['run'], runs: 600 },
  {
    what: 'a valve without a limit',
    changes: { type: '灌溉', timeoutMinutes: 0 },
    actions: ['run'],
    runs: 5,
  },
  { what: 'a pulse', changes: { type: '喷泉', mode: '点动/脉冲' }, actions: ['pulse'] },
  { what: 'a garage door', changes: { type: '车库门' }, actions: ['power-on', 'power-off'] },
  { what: 'one that isn’t for automations', changes: { automationAllowed: false }, actions: null },
  { what: 'one that isn’t set up', changes: { configured: false }, actions: null },
])('a contact that switches $what offers $actions', ({ changes, actions, runs }) => {
  // A sample contact serves as the template; the row's changes are spread last so that they can
  // undo the settings that make it eligible.
  const [contact] = createEmptyYardWorkspace().channels
  const channel = { ...contact, configured: true, automationAllowed: true, mode: '保持', ...changes }
  const [option] = build({ yard: createEmptyYardWorkspace({ channels: [channel as YardChannel] }) })
  // A contact that is filtered out leaves no option, which the fallback turns into the null of the
  // table.
  expect(option?.actions.map(({ kind }) => kind) ?? null).toEqual(actions)
  expect(option?.actions[0]?.duration?.defaultSeconds).toBe(runs)
  // Type and mode are stored in Chinese, so a character of that script in the detail would mean a
  // word went untranslated.
  expect(option?.seed.detail ?? '').not.toMatch(/\p{Script=Han}/u)
  // A contact has neither colours nor scenes.
  expect(option?.lightCapabilities ?? null).toBeNull()
  expect(option?.actions.some(({ advancedLight }) => advancedLight) ?? false).toBe(false)
})

test('a group can do what all its lights can', () => {
  const lights = [
    { id: 'a', name: 'a', model: '', area: '', on: false, capabilities: ['brightness', 'color', 'white'] },
    { id: 'b', name: 'b', model: '', area: '', on: false, capabilities: ['brightness', 'color', 'effects'] },
  ] as never[]
  const group = (id: string, ...memberIds: string[]) => ({ id, name: id, memberIds })
  // The group "strange" names a member that no light has, and "empty" names none: the two cases
  // where there is no proper intersection to take.
  const lightGroups = [group('both', 'a', 'b'), group('strange', 'a', 'gone'), group('empty')]
  // The two lights come before the groups in the list, so slicing them off leaves the groups at 0,
  // 1 and 2.
  const options = build({ yard: createEmptyYardWorkspace({ lights, lightGroups }) }).slice(2)
  // White belongs to the first light alone and effects to the second alone, so neither survives;
  // brightness and colour are common to both.
  expect(options[0]?.lightCapabilities).toMatchObject({
    brightness: true,
    white: false,
    effects: false,
    supportedSceneIds: [],
    colorChannels: ['red', 'green', 'blue'],
  })
  // One unknown member takes away all capabilities, and with them the look of the power-on action.
  // Plain switching remains.
  expect(options[1]).toMatchObject({
    lightCapabilities: { color: false },
    actions: [{ advancedLight: false }, {}],
  })
  // An empty group stays in the list with its reason instead of vanishing.
  expect(options[2]).toMatchObject({ disabledReason: 'This light group has no members' })

  const set = cloudLightScheduleCapabilities()
  // Only 201 is in both scene lists. A set without device scenes counts as having none, so the
  // common list is empty.
  const common = intersectLightCapabilities([
    { ...set, supportedSceneIds: [200, 201], deviceSceneIds: [1, 2] },
    { ...set, supportedSceneIds: [201, 202], deviceSceneIds: undefined },
  ])
  expect(common).toMatchObject({ supportedSceneIds: [201], deviceSceneIds: [], restoreState: false })
})

test('lamps of a controller are a target as long as they belong together', () => {
  const box = createSeedDevice()
  const zone = box.channels.find(({ lamps }) => lamps.length > 0)
  // The lamp must be outside every group, because a grouped lamp is refused as a single target.
  const lamp = zone?.lamps.find(({ id }) => !zone.groups.some(({ memberIds }) => memberIds.includes(id)))
  if (!zone || !lamp) throw new Error('The example has no single lamp')
  const ref: MultiChannelSelectionRef = {
    kind: 'multi-channel-selection',
    parentDeviceId: box.id,
    channelId: zone.id,
    scope: 'selection',
    endpointType: lamp.type,
    targets: [{ kind: 'ungrouped-device', id: lamp.id }],
  }
  expect(multiChannelTargetOption(box, ref)).toMatchObject({
    category: 'multi-channel',
    multiChannel: { channelId: zone.id, endpointType: lamp.type },
  })
  const otherType = lamp.type === 'tw' ? 'rgbtw' : 'tw'
  // Each entry breaks one condition: no targets, lamps mixed with groups, a type the lamp doesn't
  // have, an unknown zone, another controller.
  for (const unfit of [
    { targets: [] },
    { targets: [...ref.targets, { kind: 'group' as const, id: 'any' }] },
    { endpointType: otherType as typeof lamp.type },
    { channelId: 99 },
    { parentDeviceId: 'other' },
  ]) {
    expect(multiChannelTargetOption(box, { ...ref, ...unfit })).toBeNull()
  }

  const items = [
    { kind: 'group', id: 'b' },
    { kind: 'group', id: 'a' },
  ] as const
  // Without a zone the key says "global" in its place.
  const { channelId: _, ...everywhere } = ref
  const keys = [items, items.toReversed()].map((targets) =>
    scheduleTargetKey({ ...everywhere, targets: [...targets] } as MultiChannelSelectionRef),
  )
  // Equal strings collapse in a set, so matching a set of one proves that both orders gave the
  // same key.
  expect(new Set(keys)).toEqual(
    new Set([`multi-channel-selection:${box.id}:global:selection:${lamp.type}:group:a,group:b`]),
  )
})
