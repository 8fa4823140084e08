/*
 * Checks how light groups and scenes are stored, on top of four devices that the device repository
 * saves first. Those devices are chosen for what they are allowed to join: two lights and a valve
 * controller in one yard, and a light in another. Successful saves are read back through the
 * lists, and refused ones are followed by a comparison with the list from before. The last test
 * damages a stored action directly in the database to see how reading reacts.
 */
import { beforeEach, expect, test } from 'vitest'
import { lightStrip, openTestDatabase } from './database.fixture'
import type { LocalDatabase } from './local-database'
import { LocalDeviceRepository } from './local-device-repository'
import {
  LocalGardenRepository,
  type LocalLightGroupInput,
  type LocalSceneInput,
} from './local-garden-repository'
import type { LocalSceneAction } from './local-scene-action'

let database: LocalDatabase
let garden: LocalGardenRepository
let now: number

beforeEach(async () => {
  database = await openTestDatabase()
  now = 1_000
  // Built on the same database as the devices below, since group members and scene targets are
  // checked against them.
  garden = new LocalGardenRepository(
    async () => database,
    () => now,
  )
  // This repository keeps the real clock. The times of the devices play no part in these tests,
  // only those of groups and scenes.
  const devices = new LocalDeviceRepository(async () => database)
  await devices.save(lightStrip())
  await devices.save(lightStrip({ id: 'lamp', hardwareId: 'LAMP' }))
  await devices.save(lightStrip({ id: 'valves', hardwareId: 'VALVES', kind: 'irrigation-controller' }))
  await devices.save(lightStrip({ id: 'far', hardwareId: 'FAR', yardId: 'other yard' }))
})

const group = (changes: Partial<LocalLightGroupInput> = {}): LocalLightGroupInput => ({
  accountId: 'account',
  yardId: 'yard',
  areaId: null,
  name: 'Hedges',
  homeVisible: true,
  memberIds: ['strip'],
  ...changes,
})

const turnOn: LocalSceneAction = {
  target: { deviceId: 'strip' },
  action: 'light.power.set',
  parameters: { on: true },
}

const scene = (changes: Partial<LocalSceneInput> = {}): LocalSceneInput => ({
  accountId: 'account',
  yardId: 'yard',
  name: 'Evening',
  actions: [turnOn],
  ...changes,
})

/**
 * Zone and endpoint have to agree, here zone 2 and 'zone:2'. A case breaks the pair by changing
 * one side only, as the parameters given are spread over the defaults.
 */
const openValve = (parameters: object, endpointId = 'zone:2') => ({
  target: { deviceId: 'valves', endpointId },
  action: 'irrigation.zone.open' as const,
  parameters: { zone: 2, durationSeconds: 60, ...parameters },
})

test('a group keeps its members in order and its time of creation', async () => {
  // The strip is named twice and is kept once, at its first place, so the members are strip and
  // then lamp.
  const id = await garden.saveLightGroup(group({ name: ' Hedges ', memberIds: ['strip', 'lamp', 'strip'] }))
  const created = { ...group(), id, createdAt: 1_000, updatedAt: 1_000 }
  expect(await garden.listLightGroups('account', 'yard')).toEqual([
    { ...created, memberIds: ['strip', 'lamp'] },
  ])

  now = 2_000
  const newest = await garden.saveLightGroup(group({ name: 'Newest' }))
  now = 3_000
  await garden.saveLightGroup(group({ id, memberIds: ['lamp'], homeVisible: false }))
  // Saving under a known id replaces the members and keeps the creation time. It also moves the
  // group up: 3,000 comes before the 2,000 of the newest one.
  expect(await garden.listLightGroups('account', 'yard')).toEqual([
    { ...created, memberIds: ['lamp'], homeVisible: false, updatedAt: 3_000 },
    expect.objectContaining({ id: newest }),
  ])

  // Removing with the wrong yard is no error and simply removes nothing; a save with the wrong
  // yard is refused.
  await garden.removeLightGroup('account', 'other yard', id)
  expect(await garden.listLightGroups('account', 'yard')).toHaveLength(2)
  await garden.removeLightGroup('account', 'yard', id)
  expect(await garden.listLightGroups('account', 'yard')).toHaveLength(1)
})

// The first row has no name and no members and expects the name's code, so the name is checked
// first. Valves fail because they are not a light, far because of its yard. In the last row far
// does belong to the yard given, which leaves the group's own yard as the only clash.
test.each<[string, Partial<LocalLightGroupInput>]>([
  ['light_group_name_required', { name: ' ', memberIds: [] }],
  ['light_group_member_required', { memberIds: [] }],
  ['light_group_member_outside_workspace', { memberIds: ['strip', 'valves'] }],
  ['light_group_member_outside_workspace', { memberIds: ['strip', 'far'] }],
  ['light_group_owned_by_another_workspace', { yardId: 'other yard', memberIds: ['far'] }],
])('a group is refused with %s', async (code, changes) => {
  await garden.saveLightGroup(group({ id: 'hedges' }))
  const before = await garden.listLightGroups('account', 'yard')
  await expect(garden.saveLightGroup(group({ id: 'hedges', ...changes }))).rejects.toThrow(code)
  expect(await garden.listLightGroups('account', 'yard')).toEqual(before)
})

test('a scene mixes lights and valves and replaces its actions as a whole', async () => {
  // The longest duration these tests accept; 36,000 is refused in the table below.
  const water = openValve({ durationSeconds: 35_999 })
  const id = await garden.saveScene(scene({ name: ' Evening ', actions: [turnOn, water] }))
  const [stored] = await garden.listScenes('account', 'yard')
  expect(stored).toEqual({
    ...scene(),
    id,
    actions: [
      { ...turnOn, order: 0 },
      { ...water, order: 1 },
    ],
    createdAt: 1_000,
    updatedAt: 1_000,
  })

  now = 2_000
  // Only the light action is given, so the valve action must be gone afterwards and not stay
  // behind at order 1.
  await garden.saveScene(scene({ id, name: 'Night' }))
  expect(await garden.listScenes('account', 'yard')).toEqual([
    { ...stored, name: 'Night', actions: [{ ...turnOn, order: 0 }], updatedAt: 2_000 },
  ])

  await garden.removeScene('account', 'other yard', id)
  expect(await garden.listScenes('account', 'yard')).toHaveLength(1)
  await garden.removeScene('account', 'yard', id)
  expect(await garden.listScenes('account', 'yard')).toEqual([])
})

/**
 * Keeps the target of the opening action, zone 2, so that a case can give it the parameters of
 * another zone.
 */
const closeValve = { ...openValve({}), action: 'irrigation.zone.close' }

// The actions are typed as unknown because many rows break the type on purpose. Faults in a second
// action, after a good one, show that every action is checked and not just the first. A zone of 0
// is refused even when the endpoint agrees with it, and a zone given as the text '2' is not
// converted.
test.each<[string, unknown[]]>([
  ['scene_action_required', []],
  ['scene_target_invalid', [{ ...turnOn, target: null }]],
  ['scene_target_outside_workspace', [{ ...turnOn, target: { deviceId: 7 } }]],
  ['scene_target_outside_workspace', [turnOn, { ...turnOn, target: { deviceId: 'far' } }]],
  ['scene_action_invalid', [turnOn, { ...turnOn, action: 'light.ota.start' }]],
  ['scene_parameters_invalid', [{ ...turnOn, parameters: [] }]],
  ['scene_irrigation_parameters_invalid', [openValve({ durationSeconds: 36_000 })]],
  ['scene_irrigation_parameters_invalid', [openValve({ durationSeconds: 4 })]],
  ['scene_irrigation_parameters_invalid', [openValve({ zone: 0 }, 'zone:0')]],
  ['scene_irrigation_parameters_invalid', [openValve({ zone: '2' })]],
  ['scene_irrigation_parameters_invalid', [openValve({}, 'zone:3')]],
  ['scene_irrigation_parameters_invalid', [{ ...closeValve, parameters: { zone: 3 } }]],
])('a scene is refused with %s: %j', async (code, actions) => {
  await garden.saveScene(scene({ id: 'evening' }))
  const before = await garden.listScenes('account', 'yard')
  // The name changes too, so a scene that was written before its actions were checked would show
  // in the comparison.
  const changed = scene({ id: 'evening', name: 'Night', actions: actions as LocalSceneAction[] })
  await expect(garden.saveScene(changed)).rejects.toThrow(code)
  expect(await garden.listScenes('account', 'yard')).toEqual(before)
})

test('a scene belongs to its yard', async () => {
  await garden.saveScene(scene({ id: 'evening' }))
  // The action's device is not in the other yard either, but the clash over the scene itself is
  // what gets reported.
  await expect(garden.saveScene(scene({ id: 'evening', yardId: 'other yard' }))).rejects.toThrow(
    'scene_owned_by_another_workspace',
  )
})

// The first text is valid JSON but not an action; the second has the right shape and an action
// that scenes do not allow. Either one fails the whole list, unlike the spoiled capabilities of a
// device, which read as empty.
test.each([
  ['scene_action_corrupt', '[]'],
  ['scene_action_invalid', JSON.stringify({ ...turnOn, action: 'light.ota.start' })],
])('a stored action that is broken fails the list with %s', async (code, json) => {
  await garden.saveScene(scene())
  await database.execute('UPDATE local_scene_actions SET command_json = ?', [json])
  await expect(garden.listScenes('account', 'yard')).rejects.toThrow(code)
})
