// The app can be killed at any moment. What the disk holds at that moment is what the next start finds, so these
// tests copy the database's files before every single statement and open each copy.

import { copyFileSync, existsSync, mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test } from 'vitest'
import { openDatabase, type SqlExecutor } from '../platform/sqlite'
import { lightStrip } from './database.fixture'
import { initializeLocalDatabase, type LocalDatabase } from './local-database'
import { LocalDeviceRepository } from './local-device-repository'
import { LocalGardenRepository } from './local-garden-repository'
import { migrations } from './migrations'

/**
 * Each test gets a folder of its own; copies lists the paths in the order in which they were
 * taken.
 */
let folder: string
let file: string
let copies: string[]

beforeEach(() => {
  folder = mkdtempSync(join(tmpdir(), 'garden-interrupted-'))
  file = join(folder, 'garden.sqlite')
  copies = []
})

afterEach(() => rmSync(folder, { recursive: true }))

function copyFiles() {
  const copy = join(folder, `copy-${copies.length}.sqlite`)
  copyFileSync(file, copy)
  // With write-ahead logging, committed changes may still be in the -wal file alone. It has to lie
  // beside the copy under the copy's name, or SQLite would open the copy without them.
  if (existsSync(`${file}-wal`)) copyFileSync(`${file}-wal`, `${copy}-wal`)
  copies.push(copy)
}

/**
 * Statements inside a transaction run on the executor that it hands to its work, so that one is
 * wrapped as well. The wrapped execute has to come after the spread of the database in order to
 * replace the original.
 */
function copyBeforeEachStatement(database: LocalDatabase): LocalDatabase {
  const copying = (executor: SqlExecutor): SqlExecutor => ({
    execute(sql, params) {
      // Before the statement runs: the first copy shows the disk untouched, the second what the
      // first statement left there.
      copyFiles()
      return executor.execute(sql, params)
    },
  })
  return {
    ...database,
    ...copying(database),
    transaction: (work) => database.transaction((transaction) => work(copying(transaction))),
  }
}

/**
 * Reads the tables' names from the schema and sorts them, so that two databases can be compared as
 * a whole, tables that only one of them has included.
 */
async function contentOf(database: LocalDatabase) {
  const { rows } = await database.execute(`SELECT name FROM sqlite_schema WHERE type = 'table' ORDER BY name`)
  const tables = rows.map(({ name }) => name)
  return Promise.all(
    tables.map(async (name) => [name, (await database.execute(`SELECT * FROM ${name}`)).rows]),
  )
}

/**
 * Does what a start of the app does: SQLite takes up the -wal file, then the migrations still due
 * are run. Only then is the content read.
 */
async function contentAfterRestart(copy: string) {
  const database = await openDatabase(copy)
  await initializeLocalDatabase(database)
  const content = await contentOf(database)
  await database.close()
  return content
}

test('a migration that was cut off is made up for at the next start', async () => {
  const database = await openDatabase(file)
  // The first migration is run by hand and isn't copied. The two devices with one cloud id give
  // the later steps data to change, not only tables to create.
  for (const statement of migrations[0] ?? []) await database.execute(statement)
  await database.execute('PRAGMA user_version = 1')
  await database.execute(
    `INSERT INTO local_devices (
      id, account_id, yard_id, kind, driver_id, model, display_name, identity_quality, capability_schema_version,
      capability_json, cloud_device_id, created_at, updated_at
    ) VALUES
      ('front', 'account', 'yard', 'irrigation-controller', '', '', '', 'provisional', 1, '{}', 'cloud', 1, 1),
      ('back', 'account', 'yard', 'irrigation-controller', '', '', '', 'provisional', 1, '{}', 'cloud', 1, 2)`,
  )

  await initializeLocalDatabase(copyBeforeEachStatement(database))
  const migrated = await contentOf(database)
  await database.close()

  // With no copies the loop below would pass without testing anything.
  expect(copies.length).toBeGreaterThan(10)
  // Wherever the migration stopped, the next start must arrive at the same tables and rows as the
  // one that ran through.
  for (const copy of copies) expect(await contentAfterRestart(copy)).toEqual(migrated)
})

test('a removal that was cut off has not happened', async () => {
  const database = await openDatabase(file)
  await initializeLocalDatabase(database)
  const yard = { accountId: 'account', yardId: 'yard', areaId: null, homeVisible: true }
  await new LocalDeviceRepository(async () => database).save(lightStrip())
  await new LocalGardenRepository(async () => database).saveLightGroup({
    ...yard,
    name: 'All',
    memberIds: ['strip'],
  })
  const before = await contentOf(database)

  const copying = copyBeforeEachStatement(database)
  await new LocalDeviceRepository(async () => copying).removeScoped('account', 'yard', 'strip')
  // The copies so far were each taken before a statement, none after the last. This one shows the
  // disk once the removal is done.
  copyFiles()
  const after = await contentOf(database)
  await database.close()

  // Takes the finished state out of the list, so that all the remaining copies must show the state
  // before the removal.
  const lastCopy = copies.pop() ?? ''
  expect(copies.length).toBeGreaterThan(5)
  for (const copy of copies) expect(await contentAfterRestart(copy)).toEqual(before)
  expect(await contentAfterRestart(lastCopy)).toEqual(after)
  // If the removal had changed nothing, the comparisons above would hold for no reason.
  expect(after).not.toEqual(before)
})
