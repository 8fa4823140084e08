/*
 * Runs the repository against a real test database with two yards, two light strips and a valve.
 * The tests save through the repository and read back through its list, and turn to SQL only where
 * they need a raw column or a damaged row. Together they cover who may see, change or bind a
 * program and what a second save resets.
 */
import { beforeEach, expect, test } from 'vitest'
import { initI18nForTests } from '../../i18n'
import { createDefaultLightDiyRecipeProgram } from '../../light-protocol'
import { openTestDatabase } from '../../storage/database.fixture'
import type { LocalDatabase } from '../../storage/local-database'
import { LightDiyRepository } from './light-diy-repository'

const program = createDefaultLightDiyRecipeProgram({ id: 'diy-1', name: 'Evening', now: 1000 })

let database: LocalDatabase
let repository: LightDiyRepository

// Each test gets a database of its own, so ids like diy-1 can be used again. Vitest runs the
// returned function after the test, which closes it.
beforeEach(async () => {
  database = await openTestDatabase()
  // The clock of 5000 shows up only in copies and in topology marks. A plain save uses the times
  // of the program itself.
  repository = new LightDiyRepository(
    async () => database,
    () => 5000,
  )
  // Only the first device can be bound in the yard of the tests: the second is no light strip, the
  // third stands in another yard.
  await addDevice('strip', 'yard', 'light-strip')
  await addDevice('valve', 'yard', 'irrigation-controller')
  await addDevice('far-strip', 'other-yard', 'light-strip')
  return () => database.close()
})

test('programs are listed in their own yard, newest change first', async () => {
  await repository.save('account', 'yard', program)
  // The list is sorted by the time in the program and not by the order of saving, so this one
  // needs a later time than 1000 to come first.
  const later = { ...program, id: 'diy-2', updatedAt: 2000 }
  const record = await repository.save('account', 'yard', later, { deviceId: 'strip', status: 'running' })
  await repository.save('account', 'other-yard', { ...program, id: 'diy-3' })

  expect(record).toEqual({
    program: later,
    contentHash: `recipe-v2:${program.recipeBase64}`,
    deviceId: 'strip',
    deviceProgramStatus: 'running',
  })
  const records = await repository.list('account', 'yard')
  // Both programs hold the same recipe and so have the same hash, although their ids differ.
  expect(records).toEqual([
    record,
    { program, contentHash: record.contentHash, deviceId: null, deviceProgramStatus: 'draft' },
  ])
})

test('a later save unbinds the program and keeps its time of creation', async () => {
  await repository.save('account', 'yard', program, { deviceId: 'strip', status: 'running' })
  // Without options the device and the status fall back to their defaults. The new createdAt of 9
  // must not reach the column, which keeps 1000 from the first save.
  await repository.save('account', 'yard', { ...program, name: 'Dusk', createdAt: 9, updatedAt: 2000 })

  const { rows } = await database.execute('SELECT * FROM light_diy_programs')
  expect(rows).toMatchObject([
    { name: 'Dusk', device_id: null, device_program_status: 'draft', created_at: 1000, updated_at: 2000 },
  ])
})

test('a program stays in its workspace', async () => {
  await repository.save('account', 'yard', program)
  const renamed = { ...program, name: 'Taken' }
  // One part of the workspace differs in each pair, so a check of only the account or only the
  // yard would fail here.
  for (const [account, yard] of [
    ['account', 'other-yard'],
    ['other-account', 'yard'],
  ] as const) {
    await expect(repository.save(account, yard, renamed)).rejects.toThrow(
      'diy_program_owned_by_another_workspace',
    )
    // Removing from the wrong workspace raises no error and deletes nothing, which the list below
    // confirms.
    await repository.remove(account, yard, program.id)
  }
  expect(await repository.list('account', 'yard')).toMatchObject([{ program: { name: 'Evening' } }])

  await repository.remove('account', 'yard', program.id)
  expect(await repository.list('account', 'yard')).toEqual([])
})

// The three devices fail for different reasons, by kind, by yard and because there is no such
// device, but with the same error.
test.each(['valve', 'far-strip', 'missing'])('a program can not be bound to %s', async (deviceId) => {
  await expect(repository.save('account', 'yard', program, { deviceId })).rejects.toThrow(
    'diy_device_outside_workspace',
  )
  // The device is checked before the insert, so a refused binding leaves no program behind.
  expect(await repository.list('account', 'yard')).toEqual([])
})

test('a copy is a draft of its own', async () => {
  await initI18nForTests('en')
  await repository.save('account', 'yard', program, { deviceId: 'strip', status: 'running' })
  const copy = await repository.duplicate('account', 'yard', program)

  expect(copy).toMatchObject({ deviceId: null, deviceProgramStatus: 'draft' })
  // Both times come from the repository's clock and not from the source program, which has 1000.
  expect(copy.program).toMatchObject({ name: 'Evening copy', createdAt: 5000, updatedAt: 5000 })
  // The id is new on each run, so only its shape can be checked.
  expect(copy.program.id).toMatch(/^diy-[0-9a-z]+-[0-9a-z]{10}$/)
  expect(await repository.list('account', 'yard')).toHaveLength(2)
})

test('new segments put the programs of that strip out of sync', async () => {
  await repository.save('account', 'yard', program, { deviceId: 'strip' })
  await repository.save('account', 'yard', { ...program, id: 'diy-2' })

  // Programs are stored with revision 0, so 0 counts as unchanged and 3 as new. The second program
  // is bound to no strip and keeps its status both times.
  await repository.markOutOfSyncForTopology('strip', 0)
  expect(await statuses()).toEqual({ 'diy-1': 'draft', 'diy-2': 'draft' })
  await repository.markOutOfSyncForTopology('strip', 3)
  expect(await statuses()).toEqual({ 'diy-1': 'out-of-sync', 'diy-2': 'draft' })
})

test('a program that is no longer valid is left out', async () => {
  await repository.save('account', 'yard', program)
  // Three kinds of damage: a recipe that doesn't validate, a name of the wrong type, and JSON that
  // holds no object at all. The row stays in the table, and only the list leaves it out.
  for (const stored of [{ ...program, recipeBase64: 'AQ==' }, { ...program, name: 7 }, null]) {
    await database.execute('UPDATE light_diy_programs SET program_json = ?', [JSON.stringify(stored)])
    expect(await repository.list('account', 'yard')).toEqual([])
  }
})

/**
 * Reads through list, so a program that fails validation would be missing here instead of showing
 * its status.
 */
async function statuses() {
  const records = await repository.list('account', 'yard')
  return Object.fromEntries(records.map((record) => [record.program.id, record.deviceProgramStatus]))
}

/**
 * Only id, yard and kind matter to the binding check. The other values just fill the columns, and
 * the account is fixed.
 */
async function addDevice(id: string, yardId: string, kind: string) {
  await database.execute(
    `INSERT INTO local_devices (
       id, account_id, yard_id, kind, driver_id, model, display_name, identity_quality,
       capability_schema_version, capability_json, created_at, updated_at
     ) VALUES (?, 'account', ?, ?, 'driver', 'model', 'name', 'stable', 1, '{}', 0, 0)`,
    [id, yardId, kind],
  )
}
