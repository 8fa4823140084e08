import { deleteDatabase, openDatabase, type SqlExecutor, type SqliteDatabase } from '../platform/sqlite'
import { type DatabaseFile, openRepairing } from './damaged-database'
import { migrations } from './migrations'

const databaseFileName = 'corvane_local_devices.sqlite'
const copyFileName = 'corvane_local_devices_copy.sqlite'

/** What this app writes, and the highest version that it opens. */
export const LOCAL_DATABASE_SCHEMA_VERSION = migrations.length

export type LocalDatabase = SqliteDatabase

/** Repositories ask for the database anew with every operation. */
export type LocalDatabaseProvider = () => Promise<LocalDatabase>

let opening: Promise<LocalDatabase> | null = null

/** Opens the database with the first call; every caller gets the same one. After a failure the next call tries again. */
export function getLocalDatabase(): Promise<LocalDatabase> {
  if (opening) return opening
  const attempt = openLocalDatabase()
  opening = attempt
  attempt.catch(() => {
    if (opening === attempt) opening = null
  })
  return attempt
}

let tellOfLoss = () => {}

/** Resolves once the file was found damaged and only a part of it could be saved. */
export const localDatabaseLoss = new Promise<void>((resolve) => {
  tellOfLoss = resolve
})

const openLocalDatabase = () =>
  openRepairing(
    {
      file: databaseFile(databaseFileName),
      copy: databaseFile(copyFileName),
      createTables: createLocalTables,
      initialize: initializeLocalDatabase,
    },
    tellOfLoss,
  )

const databaseFile = (name: string): DatabaseFile => ({
  open: () => openDatabase(name),
  remove: () => deleteDatabase(name),
})

export async function initializeLocalDatabase(database: LocalDatabase) {
  await database.execute('PRAGMA foreign_keys = ON')
  // A browser has no write-ahead log and stays with its journal.
  await database.execute('PRAGMA journal_mode = WAL')

  const { rows } = await database.execute('PRAGMA user_version')
  const storedVersion = Number(rows[0]?.user_version ?? 0)
  if (storedVersion > LOCAL_DATABASE_SCHEMA_VERSION) {
    throw new Error(`unsupported_local_database_version:${storedVersion}`)
  }
  for (let version = storedVersion + 1; version <= LOCAL_DATABASE_SCHEMA_VERSION; version++) {
    await database.transaction((transaction) => migrateTo(version, transaction))
  }
}

export async function createLocalTables(transaction: SqlExecutor, version: number) {
  for (let step = 1; step <= version; step++) await migrateTo(step, transaction)
}

/** The version changes in the same transaction, so a step is done as a whole or not at all. */
async function migrateTo(version: number, transaction: SqlExecutor) {
  for (const statement of migrations[version - 1] ?? []) await transaction.execute(statement)
  await transaction.execute(`PRAGMA user_version = ${version}`)
}

export async function closeLocalDatabaseForTests() {
  const database = await opening?.catch(() => null)
  opening = null
  await database?.close()
}
