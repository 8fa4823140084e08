/*
 * Runs the schedule repository against a test database with a clock set by hand, and checks both
 * what its methods return and what the table holds. Each test opens its own repository through one
 * helper and builds its schedules from one valid sample with a few fields changed. The first tests
 * cover order, separation by account and yard, and the stored target id. The later ones write
 * broken content straight into the table, past the checks in save, to see how reading deals with
 * it.
 */
import { expect, test } from 'vitest'
import type { ScheduleDefinition, ScheduleTargetRef } from '../domain'
import { openTestDatabase } from './database.fixture'
import { LocalScheduleRepository } from './local-schedule-repository'

const zone: ScheduleTargetRef = { kind: 'endpoint', id: 'zone:1', parentDeviceId: 'pump' }

/**
 * The changes are spread last, so they replace the sample's fields, the id included.
 */
const schedule = (changes: Partial<ScheduleDefinition> = {}): ScheduleDefinition => ({
  id: 'morning',
  kind: 'fixed-time',
  name: 'Morning',
  enabled: true,
  target: zone,
  targetName: 'Lawn',
  targetDetail: 'Zone 1',
  repeatRule: { kind: 'daily', excludedDates: [] },
  actions: [{ id: 'run', kind: 'run', time: { kind: 'clock', hour: 6, minute: 0 }, durationSeconds: 600 }],
  ...changes,
})

async function openRepository() {
  // An object rather than a plain number: the repository's clock reads its field on each call, so
  // a test moves time by assigning to it.
  const clock = { now: 1_000 }
  const database = await openTestDatabase()
  const repository = new LocalScheduleRepository(
    async () => database,
    () => clock.now,
  )
  // Reads the raw columns, which the repository's own lists don't give.
  const rows = async () => (await database.execute('SELECT * FROM local_schedules ORDER BY id')).rows
  return { clock, database, repository, rows }
}

test('the schedule saved last comes first, and only in its own yard', async () => {
  const { clock, repository, rows } = await openRepository()
  await repository.save('ana', 'home', schedule())
  clock.now = 2_000
  await repository.save('ana', 'home', schedule({ id: 'evening' }))
  await repository.save('ana', 'roof', schedule({ id: 'roof' }))
  await repository.save('ben', 'home', schedule({ id: 'ben' }))
  clock.now = 3_000
  const changed = schedule({ enabled: false, kind: 'solar', target: { kind: 'scene', id: 'party' } })
  await repository.save('ana', 'home', changed)

  // The morning schedule was inserted first but saved again at 3,000, so it comes before the
  // evening one from 2,000.
  expect(await repository.list('ana', 'home')).toEqual([changed, schedule({ id: 'evening' })])
  // Saving again updates the copied columns along with the JSON, but created_at stays at 1,000.
  expect((await rows()).find(({ id }) => id === 'morning')).toMatchObject({
    kind: 'solar',
    target_kind: 'scene',
    target_id: 'party',
    enabled: 0,
    created_at: 1_000,
    updated_at: 3_000,
  })

  await repository.remove('ana', 'home', 'morning')
  // The second removal finds nothing and must not throw. The next names a schedule of another
  // account, which has to survive.
  await repository.remove('ana', 'home', 'morning')
  await repository.remove('ana', 'home', 'ben')
  expect(await repository.list('ana', 'home')).toHaveLength(1)
  expect(await repository.list('ben', 'home')).toHaveLength(1)
})

const selection = {
  kind: 'multi-channel-selection',
  parentDeviceId: 'box',
  channelId: 3,
  scope: 'selection',
  endpointType: 'tw',
  targets: [{ kind: 'group', id: 'path' }],
} as const

test('a channel of a controller is stored so that the removal of the controller finds it', async () => {
  const { repository, rows } = await openRepository()
  await repository.save(
    'ana',
    'home',
    schedule({ target: { ...selection, targets: [...selection.targets] } }),
  )
  expect(await rows()).toMatchObject([{ target_kind: 'multi-channel-selection', target_id: 'box:channel:3' }])
  const { parentDeviceId, channelId } = selection
  // With the scope "channel" neither endpointType nor targets is needed; the test passes if this
  // save doesn't throw.
  const channel = { kind: 'multi-channel-selection', parentDeviceId, channelId, scope: 'channel' } as const
  await repository.save('ana', 'home', schedule({ target: channel }))
})

test.each<[what: string, changes: object]>([
  ['no name', { name: null }],
  ['an unknown kind', { kind: 'linkage' }],
  ['a list as repeat rule', { repeatRule: [] }],
  ['no actions', { actions: undefined }],
  ['an unknown target', { target: { kind: 'yard', id: 'home' } }],
  ['a selection of nothing', { target: { ...selection, targets: [] } }],
  [
    'a mixed selection',
    { target: { ...selection, targets: [...selection.targets, { kind: 'ungrouped-device', id: 'lamp' }] } },
  ],
  ['a selection of unknown lamps', { target: { ...selection, endpointType: 'neon' } }],
])('a schedule with %s is neither saved nor listed', async (_, changes) => {
  const { database, repository } = await openRepository()
  const broken = { ...schedule(), ...changes } as ScheduleDefinition
  // This provider fails with an error of its own, so getting local_schedule_corrupt shows that
  // save checks the schedule before it opens the database.
  const withoutDatabase = new LocalScheduleRepository(() => Promise.reject(new Error('database_opened')))
  await expect(withoutDatabase.save('ana', 'home', broken)).rejects.toThrow('local_schedule_corrupt')

  await repository.save('ana', 'home', schedule())
  // A valid row is saved first and only its JSON replaced, so the same broken content now meets
  // the check on reading. Actions set to undefined vanish from the JSON altogether.
  await database.execute('UPDATE local_schedules SET definition_json = ?', [JSON.stringify(broken)])
  await expect(repository.list('ana', 'home')).rejects.toThrow('local_schedule_corrupt')
})

test('rows that this version can’t read fail the list, and hide no other where only the readable are wanted', async () => {
  const { database, repository } = await openRepository()
  const kept = { ...schedule(), id: 'kept' }
  await repository.save('ana', 'home', kept)
  await repository.save('ana', 'home', schedule())
  // Spoils all rows but the kept one, which shows whether a readable schedule still comes through.
  const spoil = (change: string) =>
    database.execute(`UPDATE local_schedules SET ${change} WHERE id <> 'kept'`)
  await spoil("definition_json = '{'")
  await expect(repository.list('ana', 'home')).rejects.toThrow('local_schedule_corrupt')
  expect(await repository.listReadable('ana', 'home')).toEqual([kept])
  // The JSON is still broken from the step before, so the version error proves that the version is
  // checked first.
  await spoil('schema_version = 2')
  await expect(repository.list('ana', 'home')).rejects.toThrow('unsupported_local_schedule_version:2')
  expect(await repository.listReadable('ana', 'home')).toEqual([kept])
})
