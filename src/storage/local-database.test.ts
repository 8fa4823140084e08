/*
 * Checks how the local database is opened: new, from each earlier version with data in it, and by
 * several callers at once. For an older state, openAtVersion runs only the first migrations, the
 * test adds its rows, and initializeLocalDatabase has to bring both up to date. The last test goes
 * through getLocalDatabase, whose shared promise lives in the module and is therefore reset after
 * each test.
 */
import { afterEach, expect, test } from 'vitest'
import { deleteDatabase, openDatabase, type SqlExecutor } from '../platform/sqlite'
import { openTestDatabase } from './database.fixture'
import {
  closeLocalDatabaseForTests,
  getLocalDatabase,
  initializeLocalDatabase,
  LOCAL_DATABASE_SCHEMA_VERSION,
} from './local-database'
import { LocalDeviceRepository } from './local-device-repository'
import { migrations } from './migrations'

afterEach(closeLocalDatabaseForTests)

async function openAtVersion(version: number) {
  const database = await openDatabase(':memory:')
  // For version 3 these are the statements of steps 1 to 3. The version must be set to match,
  // because initializeLocalDatabase goes on with the step after it: here the fourth.
  for (const statement of migrations.slice(0, version).flat()) await database.execute(statement)
  await database.execute(`PRAGMA user_version = ${version}`)
  return database
}

type Device = { id: string; kind?: string; accountId?: string; cloudDeviceId?: string; updatedAt?: number }

/**
 * Names only columns that the first version already has, so it works at every version. The binding
 * status follows from the cloud id: "bound" with one, "local-only" without.
 */
async function insertDevice(executor: SqlExecutor, device: Device) {
  await executor.execute(
    `INSERT INTO local_devices (
      id, account_id, yard_id, kind, driver_id, model, display_name, identity_quality, capability_schema_version,
      capability_json, cloud_device_id, cloud_binding_status, created_at, updated_at
    ) VALUES (?, ?, 'yard', ?, 'driver', 'model', 'name', 'provisional', 1, '{}', ?, ?, 1, ?)`,
    [
      device.id,
      device.accountId ?? 'account',
      device.kind ?? 'light-strip',
      device.cloudDeviceId ?? null,
      device.cloudDeviceId ? 'bound' : 'local-only',
      device.updatedAt ?? 1,
    ],
  )
}

async function rowsOf(executor: SqlExecutor, sql: string) {
  return (await executor.execute(sql)).rows
}

test('a new database gets every table and index', async () => {
  const database = await openTestDatabase()
  // SQLite's own entries, such as the indexes it makes for unique columns, begin with "sqlite_"
  // and aren't counted.
  const count = (type: string) =>
    rowsOf(
      database,
      `SELECT COUNT(*) AS count FROM sqlite_schema WHERE type = '${type}' AND name NOT LIKE 'sqlite_%'`,
    )

  expect(await rowsOf(database, 'PRAGMA user_version')).toEqual([{ user_version: 6 }])
  // The number is written out here, so that a further migration can't change the version
  // unnoticed.
  expect(LOCAL_DATABASE_SCHEMA_VERSION).toBe(6)
  expect(await count('table')).toEqual([{ count: 20 }])
  expect(await count('index')).toEqual([{ count: 7 }])
})

test.each([1, 2, 3, 4, 5])('a database of version %i opens with its data', async (version) => {
  const database = await openAtVersion(version)
  await insertDevice(database, { id: 'front', kind: 'irrigation-controller' })
  await insertDevice(database, { id: 'back', kind: 'irrigation-controller' })
  await insertDevice(database, { id: 'strip', cloudDeviceId: 'cloud-strip' })
  await database.execute(
    `INSERT INTO tidro_sites (device_id, site_number, name) VALUES ('front', 1, 'Roses')`,
  )
  // The first version has no table for these preferences, so there is no choice to carry over from
  // it.
  if (version >= 2) {
    await database.execute(
      `INSERT INTO tidro_device_preferences (device_id, selected_program_slot) VALUES ('front', 3), ('back', 1)`,
    )
  }

  await initializeLocalDatabase(database)

  expect(await rowsOf(database, 'PRAGMA user_version')).toEqual([{ user_version: 6 }])
  expect(await rowsOf(database, 'SELECT id, cloud_device_id FROM local_devices ORDER BY id')).toEqual([
    { id: 'back', cloud_device_id: null },
    { id: 'front', cloud_device_id: null },
    { id: 'strip', cloud_device_id: 'cloud-strip' },
  ])
  expect(await rowsOf(database, 'SELECT name FROM tidro_sites')).toEqual([{ name: 'Roses' }])
  // These columns aren't filled above: after the migrations they must hold their defaults,
  // whatever version the database came from.
  const defaults = { show_disabled_sites: 1, battery_life_months: null, battery_replaced_on: null }
  // From version 1 no preferences were stored, yet both controllers must have a row, with slot 1.
  // From version 2 on, the front one keeps its slot 3. The strip is no controller and must get no
  // row.
  expect(await rowsOf(database, 'SELECT * FROM tidro_device_preferences ORDER BY device_id')).toEqual([
    { device_id: 'back', selected_program_slot: 1, ...defaults },
    { device_id: 'front', selected_program_slot: version >= 2 ? 3 : 1, ...defaults },
  ])
})

test('of several devices with one cloud id the newest keeps it', async () => {
  // At version 3 several devices of an account can still share a cloud id; a later step has to
  // settle it.
  const database = await openAtVersion(3)
  await insertDevice(database, { id: 'newest', cloudDeviceId: 'cloud', updatedAt: 30 })
  await insertDevice(database, { id: 'older', cloudDeviceId: 'cloud', updatedAt: 20 })
  await insertDevice(database, { id: 'oldest', cloudDeviceId: 'cloud', updatedAt: 10 })
  // The same cloud id in another account is no duplicate. This device keeps it although its time,
  // 5, is the lowest of the four.
  await insertDevice(database, { id: 'elsewhere', cloudDeviceId: 'cloud', accountId: 'other', updatedAt: 5 })
  // At equal times one of the two must still keep the id. It is twin-2, which was inserted later
  // and has the higher id; the other becomes local-only like the older devices above.
  await insertDevice(database, { id: 'twin-1', cloudDeviceId: 'twins', updatedAt: 5 })
  await insertDevice(database, { id: 'twin-2', cloudDeviceId: 'twins', updatedAt: 5 })

  await initializeLocalDatabase(database)

  expect(
    await rowsOf(
      database,
      'SELECT id, cloud_device_id AS cloud, cloud_binding_status AS status FROM local_devices ORDER BY id',
    ),
  ).toEqual([
    { id: 'elsewhere', cloud: 'cloud', status: 'bound' },
    { id: 'newest', cloud: 'cloud', status: 'bound' },
    { id: 'older', cloud: null, status: 'local-only' },
    { id: 'oldest', cloud: null, status: 'local-only' },
    { id: 'twin-1', cloud: null, status: 'local-only' },
    { id: 'twin-2', cloud: 'twins', status: 'bound' },
  ])
})

test('what an earlier version left in the journal costs no device', async () => {
  // From version 5 only the last step is still to run, so it is this step that must empty the
  // journal.
  const database = await openAtVersion(5)
  const devices = new LocalDeviceRepository(async () => database)
  await devices.beginOnboarding({
    accountId: 'account',
    yardId: 'yard',
    driverId: 'driver',
    peripheralLocator: 'peripheral',
    hardwareId: 'AA',
    credentialAlias: null,
    stage: 'saving',
  })
  await initializeLocalDatabase(database)
  // With the highest possible limit, the entry can't be missing merely because it is too recent.
  expect(await devices.listStaleOnboarding(Number.MAX_SAFE_INTEGER)).toEqual([])
})

test('a watering record is stored once, with or without a site', async () => {
  const database = await openTestDatabase()
  await insertDevice(database, { id: 'front' })
  // OR IGNORE makes a duplicate a statement that adds no row, not an error, so rowsAffected tells
  // the two apart.
  const record = (siteNumber: number | null) =>
    database.execute(
      `INSERT OR IGNORE INTO tidro_records (
        device_id, site_number, mode, started_at_seconds, duration_seconds, imported_at
      ) VALUES ('front', ?, 1, 100, 60, 1)`,
      [siteNumber],
    )

  // The records without a site are the hard case: SQLite takes two NULLs in a unique index for
  // different values, so uniqueness over the bare column would let the second one in.
  const added = [await record(null), await record(null), await record(1), await record(1)]
  expect(added.map((result) => result.rowsAffected)).toEqual([1, 0, 1, 0])
})

test('a failed opening reaches every caller, and the next call opens one database for all', async () => {
  // Another file's tests may have left theirs.
  await deleteDatabase('corvane_local_devices.sqlite').catch(() => {})
  // A second connection to the same file, to prepare it and to look into it from outside. Version
  // 7 is one above the highest that is opened, so the opening must fail.
  const file = await openDatabase('corvane_local_devices.sqlite')
  await file.execute('PRAGMA user_version = 7')
  // The second call comes before the first has settled, so both wait for one attempt and get the
  // same failure.
  const attempts = await Promise.allSettled([getLocalDatabase(), getLocalDatabase()])
  const failure = { status: 'rejected', reason: new Error('unsupported_local_database_version:7') }
  expect(attempts).toEqual([failure, failure])
  // The refusal comes before any migration: the file must still be without a single table.
  expect(await rowsOf(file, 'SELECT name FROM sqlite_schema')).toEqual([])

  // Version 0 is that of a new file. The failed attempt must no longer be kept, or these calls
  // would get its error again.
  await file.execute('PRAGMA user_version = 0')
  const [first, second] = await Promise.all([getLocalDatabase(), getLocalDatabase()])
  // Not just equal but the same object, for calls made together as well as for one made
  // afterwards.
  expect(second).toBe(first)
  expect(await getLocalDatabase()).toBe(first)
  expect(await rowsOf(file, 'PRAGMA user_version')).toEqual([{ user_version: 6 }])
  await file.close()
})
