/*
 * Checks what goes, what stays and what is announced when a device is removed or turns up in
 * another yard. The setup saves a strip, which has a PIN and a cloud id, and a lamp that must
 * survive the strip's removal. Tests add schedules, scenes, groups and programs around them, act
 * through the device repository, then read the tables and the removals collected in published.
 * Rows are inserted with plain SQL where a test needs exact or damaged contents.
 */
import { beforeEach, expect, test } from 'vitest'
import { lightStrip, openTestDatabase } from './database.fixture'
import type { LocalDatabase } from './local-database'
import { type LocalDeviceRemoval, subscribeLocalDeviceRemovals } from './local-device-removals'
import { LocalDeviceRepository } from './local-device-repository'
import { LocalGardenRepository } from './local-garden-repository'
import type { LocalSceneAction } from './local-scene-action'

let database: LocalDatabase
let devices: LocalDeviceRepository
let garden: LocalGardenRepository
let published: LocalDeviceRemoval[]

beforeEach(async () => {
  database = await openTestDatabase()
  devices = new LocalDeviceRepository(async () => database)
  garden = new LocalGardenRepository(async () => database)
  published = []
  await devices.save(
    lightStrip({ credentialAlias: 'pin-1', cloudDeviceId: 'cloud-strip', cloudBindingStatus: 'bound' }),
  )
  await devices.save(lightStrip({ id: 'lamp', hardwareId: 'LAMP', peripheralLocator: 'lamp' }))
  // Vitest calls a function returned from beforeEach once the test is over, so the result of
  // subscribing is passed on, not dropped.
  return subscribeLocalDeviceRemovals((removal) => published.push(removal))
})

/**
 * Gives the first selected value of each row, so queries here select a single column.
 */
async function column(sql: string) {
  const { rows } = await database.execute(sql)
  return rows.map((row) => Object.values(row)[0])
}

async function addSchedule(id: string, target: Record<string, string>, more: object = {}) {
  // Builds the stored form of a channel target: parent 'strip' with channel '2' becomes
  // 'strip:channel:2'. Other targets store their own id, which for an endpoint does not name the
  // device.
  const targetId = target.channel ? `${target.parentDeviceId}:channel:${target.channel}` : (target.id ?? '')
  await database.execute(
    `INSERT INTO local_schedules (
      account_id, yard_id, id, kind, target_kind, target_id, schema_version, definition_json, created_at, updated_at
    ) VALUES ('account', 'yard', ?, 'fixed-time', ?, ?, 1, ?, 1, 1)`,
    [id, target.kind ?? '', targetId, JSON.stringify({ id, target, ...more })],
  )
}

test('takes every schedule that acts on the device with it', async () => {
  await addSchedule('device', { kind: 'device', id: 'strip' })
  await addSchedule('cloud device', { kind: 'device', id: 'cloud-strip' })
  // The target id column holds just 'zone:1', so only the parent in the JSON ties this schedule to
  // the strip.
  await addSchedule('valve', { kind: 'endpoint', id: 'zone:1', parentDeviceId: 'strip' })
  await addSchedule('channel', { kind: 'multi-channel-selection', parentDeviceId: 'strip', channel: '2' })
  // The target is a scene; the strip appears only as the controller that delivers the schedule.
  await addSchedule('carried out', { kind: 'scene', id: 'x' }, { deliveryBinding: { controllerId: 'strip' } })
  await addSchedule('lamp', { kind: 'device', id: 'lamp' })
  // Stored as 'strip-2:channel:2'. It must stay, which holds because the match includes
  // ':channel:' after the device id and not the bare prefix 'strip'.
  await addSchedule('longer id', { kind: 'multi-channel-selection', parentDeviceId: 'strip-2', channel: '2' })
  await addSchedule('broken', { kind: 'multi-channel-selection', parentDeviceId: 'strip', channel: '3' })
  // With the definition unreadable, the target columns alone must give the schedule away. They are
  // checked before the JSON is parsed.
  await database.execute(`UPDATE local_schedules SET definition_json = '{' WHERE id = 'broken'`)

  await devices.removeScoped('account', 'yard', 'strip')

  expect(await column('SELECT id FROM local_schedules ORDER BY id')).toEqual(['lamp', 'longer id'])
  const [removal] = published
  expect(removal).toMatchObject({ accountId: 'account', yardId: 'yard', deviceIds: ['strip', 'cloud-strip'] })
  // Sorted because the schedules are selected without an order.
  expect(removal?.removedScheduleIds.toSorted()).toEqual([
    'broken',
    'carried out',
    'channel',
    'cloud device',
    'device',
    'valve',
  ])
})

/** The strip alone and together with the lamp in scenes and groups, and a program of its own. */
async function useStrip() {
  const turnOff = (deviceId: string): LocalSceneAction => ({
    target: { deviceId },
    action: 'light.power.set',
    parameters: { on: false },
  })
  const yard = { accountId: 'account', yardId: 'yard', areaId: null, homeVisible: true }
  await garden.saveScene({ ...yard, id: 'strip only', name: 'Strip', actions: [turnOff('strip')] })
  // The strip sits between two lamp steps, so taking it out leaves a gap in the order numbers.
  await garden.saveScene({
    ...yard,
    id: 'both',
    name: 'Both',
    actions: [turnOff('lamp'), turnOff('strip'), turnOff('lamp')],
  })
  await garden.saveLightGroup({ ...yard, id: 'strip only', name: 'Strip', memberIds: ['strip'] })
  await garden.saveLightGroup({ ...yard, id: 'both', name: 'Both', memberIds: ['strip', 'lamp'] })
  await database.execute(
    `INSERT INTO light_diy_programs (
      id, account_id, yard_id, device_id, name, schema_version, topology_revision, content_hash, program_json,
      created_at, updated_at
    ) VALUES ('waves', 'account', 'yard', 'strip', 'Waves', 2, 1, '', '{}', 1, 1)`,
  )
}

/**
 * Shows the order numbers as stored, so a test can tell a gap from renumbered steps.
 */
const sceneSteps = async () =>
  (await garden.listScenes('account', 'yard')).map(({ id, actions }) => [
    id,
    actions.map(({ order }) => order),
  ])

const groupMembers = async () =>
  (await garden.listLightGroups('account', 'yard')).map(({ id, memberIds }) => [id, memberIds])

test('cleans up scenes, groups and programs, and gives what lies outside the database', async () => {
  await useStrip()
  // Five sites cover the photo rules: 'roses.jpg' is shared by two sites and must be given once,
  // while an empty path and NULL must not be given at all. The rest come in order of site number.
  await database.execute(
    `INSERT INTO tidro_sites (device_id, site_number, name, photo_path) VALUES
      ('strip', 1, 'Roses', 'roses.jpg'), ('strip', 2, 'Lawn', 'lawn.jpg'), ('strip', 3, 'Herbs', 'roses.jpg'),
      ('strip', 4, 'Beans', ''), ('strip', 5, 'Peas', NULL)`,
  )

  // The alias and paths are read before the device row is deleted, since the rows that hold them
  // go too.
  expect(await devices.removeScoped('account', 'yard', 'strip')).toEqual({
    credentialAlias: 'pin-1',
    photoPaths: ['roses.jpg', 'lawn.jpg'],
  })

  // Step 1 was the strip's; 0 and 2 keep their numbers. The scene and the group that held only the
  // strip are gone, as nothing was left in them.
  expect(await sceneSteps()).toEqual([['both', [0, 2]]])
  expect(await groupMembers()).toEqual([['both', ['lamp']]])
  expect(await column('SELECT id FROM light_diy_programs')).toEqual([])
  expect(await column('SELECT name FROM tidro_sites')).toEqual([])
  expect(await devices.getBleBinding('strip')).toBeNull()
})

test('a device that the cloud has in another yard takes its own things along', async () => {
  await useStrip()
  await addSchedule('device', { kind: 'device', id: 'strip' })
  const binding = await devices.getBleBinding('strip')
  // The cloud id is the one the strip was saved with, so the sync must find that device and keep
  // its local id, not add a second one.
  const moved = await devices.syncCloudDevice({
    deviceId: 'cloud-strip',
    cloudBound: true,
    accountId: 'account',
    yardId: 'other yard',
    areaId: 'gate',
    kind: 'light-strip',
    driverId: 'strip-driver',
    model: 'Cloud strip',
    displayName: 'Gate',
  })

  expect(moved).toMatchObject({
    id: 'strip',
    yardId: 'other yard',
    areaId: 'gate',
    identityQuality: 'stable',
  })
  // The Bluetooth binding belongs to the device and not to the yard, so it must come through
  // unchanged.
  expect(await devices.getBleBinding('strip')).toEqual(binding)
  // Unlike a removal, a move keeps the program and gives it the new yard.
  expect(await column('SELECT yard_id FROM light_diy_programs')).toEqual(['other yard'])
  expect(await column('SELECT id FROM local_schedules')).toEqual([])
  expect(await sceneSteps()).toEqual([['both', [0, 2]]])
  expect(await groupMembers()).toEqual([['both', ['lamp']]])
  // Listeners are told of the old yard, because that is where the schedule was lost.
  expect(published).toMatchObject([{ yardId: 'yard', removedScheduleIds: ['device'] }])
})

test('removes nothing from another yard, or when a step fails', async () => {
  await expect(devices.removeScoped('account', 'other yard', 'strip')).rejects.toThrow(
    'local_device_not_found',
  )

  await addSchedule('device', { kind: 'device', id: 'strip' })
  // The device row is deleted after the schedules, so this trigger fails the removal halfway. The
  // schedule can be there afterwards only if the whole transaction was rolled back, and nothing is
  // published because that waits for the transaction to succeed.
  await database.execute(
    `CREATE TRIGGER full BEFORE DELETE ON local_devices BEGIN SELECT RAISE(ABORT, 'disk full'); END`,
  )
  await expect(devices.removeScoped('account', 'yard', 'strip')).rejects.toThrow('disk full')
  expect(await column('SELECT id FROM local_schedules')).toEqual(['device'])
  expect(published).toEqual([])
})

test('removes a cached device only while it is as the caller last saw it', async () => {
  // Saving the lamp again returns the device as it is now stored, which serves as what the caller
  // last saw.
  const expected = await devices.save(
    lightStrip({ id: 'lamp', hardwareId: 'LAMP', peripheralLocator: 'lamp' }),
  )
  const remove = (changes: object, isCurrent = true) =>
    devices.removeCachedScoped('account', 'yard', { ...expected, ...changes }, () => isCurrent)

  // Each call breaks one condition of the guard: a changed time, cloud id or binding status, a
  // device that isn't there, or a yard no longer open. With a guard, a missing device gives null
  // where an unguarded removal throws.
  expect(await remove({ updatedAt: 1 })).toBeNull()
  expect(await remove({ cloudDeviceId: 'cloud' })).toBeNull()
  expect(await remove({ cloudBindingStatus: 'pending' })).toBeNull()
  expect(await remove({ id: 'unknown' })).toBeNull()
  expect(await remove({}, false)).toBeNull()
  expect(published).toEqual([])

  expect(await remove({})).toEqual({ credentialAlias: null, photoPaths: [] })
  // Exactly one, so the refusals before it announced nothing.
  expect(published).toHaveLength(1)
  expect(await devices.getById('lamp')).toBeNull()
})
