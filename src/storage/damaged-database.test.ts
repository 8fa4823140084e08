/*
 * Damages SQLite files on purpose and checks what the repairing database still gives back. Most
 * tests store through repositories on the shared local database, let `damage` close it and
 * overwrite its file, and meet the damage with their next repository call. The first test drives
 * `openRepairing` itself on files in a temporary folder, copies that folder at many moments of the
 * repair and restarts from each copy.
 */
import { cpSync, mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, expect, test } from 'vitest'
import { deleteDatabase, openDatabase, type SqlExecutor, type SqliteDatabase } from '../platform/sqlite'
import { type DatabaseFile, openRepairing } from './damaged-database'
import { lightStrip } from './database.fixture'
import {
  closeLocalDatabaseForTests,
  createLocalTables,
  getLocalDatabase,
  initializeLocalDatabase,
} from './local-database'
import { LocalDeviceRepository } from './local-device-repository'
import { LocalScheduleRepository } from './local-schedule-repository'
import { OfflineWorkspaceRepository } from './offline-workspace-repository'

afterEach(closeLocalDatabaseForTests)

const devices = new LocalDeviceRepository()
const workspaces = new OfflineWorkspaceRepository()

/**
 * Uses the same ids each time, so a test can call it again after the damage to show that writing
 * works.
 */
async function storeSomething() {
  const device = await devices.save(lightStrip())
  const yard = { id: 'yard', name: 'Front yard' }
  const workspace = { accountId: 'account', activeYardId: null, profile: null, areasByYard: {}, syncedAt: 1 }
  await workspaces.save({ ...workspace, yards: [yard as never] })
  return device
}

/**
 * `page` counts from 1. `bytes` is a view into the file's content, so a callback may also change
 * it directly and return false.
 */
type IsDamaged = (page: number, bytes: Buffer) => boolean

/** Overwrites pages while the app is closed. */
async function damage(choose: (rootOf: (table: string) => Promise<number>) => Promise<IsDamaged>) {
  // Root pages and the path have to be asked for while the database is open; the file is
  // overwritten only once it is closed.
  const database = await getLocalDatabase()
  const read = async (sql: string) => Object.values((await database.execute(sql)).rows[0] ?? {})
  const isDamaged = await choose(async (table) =>
    Number((await read(`SELECT rootpage FROM sqlite_schema WHERE name = '${table}'`))[0]),
  )
  const path = String((await read('PRAGMA database_list'))[2])
  await closeLocalDatabaseForTests()
  overwritePages(path, isDamaged)
}

/**
 * With a single small row the table's root page is also the page that holds the row.
 */
const workspacePage = async (rootOf: (table: string) => Promise<number>) => {
  const root = await rootOf('offline_workspace_cache')
  return (page: number) => page === root
}

function overwritePages(path: string, isDamaged: IsDamaged) {
  const bytes = readFileSync(path)
  // SQLite's file header keeps the page size as two big-endian bytes at offset 16.
  const pageSize = bytes.readUInt16BE(16)
  for (let page = 1; page * pageSize <= bytes.length; page++) {
    // Shares memory with `bytes`, so what is filled here reaches the file. With pages of 4096
    // bytes, page 3 covers 8192 to 12287.
    const content = bytes.subarray((page - 1) * pageSize, page * pageSize)
    if (isDamaged(page, content)) content.fill(0xff)
  }
  writeFileSync(path, bytes)
}

/**
 * More than `readTable` fetches at once (256), and enough to fill several pages.
 */
const recordCount = 1000

/** A database of one controller with its records, some of which can't be read any more. */
async function damagedFolder() {
  const folder = mkdtempSync(join(tmpdir(), 'garden-damaged-'))
  const database = await openDatabase(join(folder, 'garden.sqlite'))
  await initializeLocalDatabase(database)
  const { id } = await new LocalDeviceRepository(async () => database).save(lightStrip())
  await database.transaction(async ({ execute }) => {
    for (let second = 1; second <= recordCount; second++) {
      await execute(
        `INSERT INTO tidro_records (device_id, mode, started_at_seconds, duration_seconds, imported_at)
        VALUES (?, 1, ?, 60, 1)`,
        [id, second],
      )
    }
  })
  // Closed first, so that the records stand in the main file before its pages are overwritten.
  await database.close()

  // The first byte of a b-tree page that holds a table's rows; index pages have another one.
  const tableLeaf = 0x0d
  let recordPages = 0
  let lostCount = 0
  overwritePages(join(folder, 'garden.sqlite'), (_, bytes) => {
    // Each record repeats the device's id, so ten or more occurrences tell a page of records from
    // others that mention the device.
    const holdsRecords = bytes[0] === tableLeaf && bytes.toString('latin1').split(id).length > 10
    if (holdsRecords) recordPages++
    // Two successive record pages and a single one, so reading has to resume after more than one
    // gap.
    const isDamaged = holdsRecords && [3, 4, 7].includes(recordPages)
    // The number of rows on the page stands at offset 3. It must be read now, since the page is
    // filled as soon as this returns.
    if (isDamaged) lostCount += bytes.readUInt16BE(3)
    return isDamaged
  })
  return { folder, lostCount }
}

/** Calls `watch` whenever the files may have changed. */
function openIn(folder: string, watch = () => {}) {
  const fileAt = (name: string): DatabaseFile => ({
    async open() {
      watch()
      return watched(await openDatabase(join(folder, name)))
    },
    async remove() {
      watch()
      await deleteDatabase(join(folder, name))
    },
  })
  const watched = (database: SqliteDatabase): SqliteDatabase => ({
    execute(sql, params) {
      // Called before the statement runs, so the copy shows the files as they were until then.
      // Plain reads are passed over.
      if (!sql.startsWith('SELECT')) watch()
      return database.execute(sql, params)
    },
    // The work gets the unwatched transaction, so its single statements take no copies.
    transaction: (work) =>
      database.transaction(async (transaction) => {
        const result = await work(transaction)
        // Stands between the work and the commit: a copy made here is that of an app that ended
        // with everything written but nothing committed.
        watch()
        return result
      }),
    async close() {
      watch()
      await database.close()
    },
  })
  const files = { file: fileAt('garden.sqlite'), copy: fileAt('copy.sqlite') }
  const schema = { createTables: createLocalTables, initialize: initializeLocalDatabase }
  return openRepairing({ ...files, ...schema }, () => {})
}

async function readRecords(database: SqlExecutor) {
  const { rows } = await database.execute(
    'SELECT started_at_seconds AS second FROM tidro_records ORDER BY id',
  )
  return rows.map(({ second }) => Number(second))
}

test('a damaged page costs only what stood on it, also when the app is killed during the repair', async () => {
  const { folder, lostCount } = await damagedFolder()
  const moments: string[] = []
  const database = await openIn(folder, () => {
    // Lies beside the folder, not in it, so that no copy contains earlier ones.
    const moment = `${folder}-${moments.length}`
    // SQLite rebuilds the -shm file from the write-ahead log, so a copy without it can still be
    // opened.
    cpSync(folder, moment, { recursive: true, filter: (path) => !path.endsWith('-shm') })
    moments.push(moment)
  })
  const left = await readRecords(database)
  await database.close()
  expect(lostCount).toBeGreaterThan(0)
  // Exact on purpose: records on neighbouring pages must not be lost with the damaged ones.
  expect(left).toHaveLength(recordCount - lostCount)
  // Keeps the loop below from passing with hardly any moments to restart from.
  expect(moments.length).toBeGreaterThan(20)

  for (const moment of [folder, ...moments]) {
    const restarted = await openIn(moment)
    // Wherever the repair was cut short, the restart must end with the same records in the same
    // order.
    expect(await readRecords(restarted), moment).toEqual(left)
    await restarted.close()
    // The second file must be gone as well, since a finished repair leaves no copy behind.
    expect(readdirSync(moment), moment).toEqual(['garden.sqlite'])
    rmSync(moment, { recursive: true })
  }
})

test('of a damaged database everything stays that can be read', async () => {
  const device = await storeSomething()
  await damage(workspacePage)

  // The read meets the damage, waits for the repair and runs again; the lost row then gives null,
  // not an error.
  expect(await workspaces.get('account')).toBeNull()
  expect(await devices.getById(device.id)).toEqual(device)
  await storeSomething()
  expect(await workspaces.get('account')).toMatchObject({ yards: [{ name: 'Front yard' }] })
})

test('a write that meets the damage goes into the new database', async () => {
  const device = await storeSomething()
  await damage(workspacePage)
  // The failed work is repeated on the new file, so the caller notices nothing.
  await storeSomething()
  expect(await workspaces.get('account')).toMatchObject({ yards: [{ name: 'Front yard' }] })
  expect(await devices.getById(device.id)).toMatchObject({ id: device.id })
})

test('of tables that SQLite no longer knows the others remain', async () => {
  const device = await storeSomething()
  // Hits the page of the schema that defines this table. Its rows can't be found any more, but an
  // empty table is made again.
  await damage(async () => (_, bytes) => bytes.includes('CREATE TABLE local_schedules'))
  expect(await devices.getById(device.id)).toEqual(device)
  expect(await new LocalScheduleRepository().list('account', 'yard')).toEqual([])
})

test('a file that is no database any more makes room for a new one', async () => {
  const device = await storeSomething()
  // Page 1 carries the file header. Without it no version can be read, so nothing is copied and
  // the tables start empty.
  await damage(async () => (page) => page === 1)
  expect(await devices.getById(device.id)).toBeNull()
  expect(await devices.save(lightStrip())).toMatchObject({ displayName: 'Hedge' })
})

test.each([
  ['a column', 'hardware_id TEXT'],
  ['another column', 'yards_json TEXT'],
  // A table's name stands in front of its definition too.
  ['a table', 'local_devices (\n'],
  ['a table in the list of tables', 'local_deviceslocal_devices'],
])('%s keeps its values though its name is spoiled', async (_, name) => {
  const device = await storeSomething()
  // Spoils just one letter on each page where the name occurs, such as 'xardware_id'. The length
  // stays the same, so the page remains readable, and false keeps it from being filled.
  await damage(async () => (_, bytes) => {
    const place = bytes.indexOf(name)
    if (place >= 0) bytes.write('x', place)
    return false
  })
  // Equality covers the value in the renamed column too, which must be back under its proper name.
  expect(await devices.list('account', 'yard')).toEqual([device])
  expect(await workspaces.get('account')).toMatchObject({ yards: [{ name: 'Front yard' }] })
})
