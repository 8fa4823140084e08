// A phone whose battery or storage fails may damage the database's file. SQLite then refuses the damaged part for good,
// so whatever can still be read moves into a new file.

import type { SqliteDatabase, SqlRow } from '../platform/sqlite'

type DatabaseFile = {
  open(): Promise<SqliteDatabase>
  /** Makes the tables that are missing. */
  initialize(database: SqliteDatabase): Promise<void>
  remove(): Promise<void>
}

/** The database repairs itself: what meets damage is done again in the new file. */
export async function openRepairing(
  { open, initialize, remove }: DatabaseFile,
  onRepaired: () => void,
): Promise<SqliteDatabase> {
  let database = await open()
  let repair: Promise<void> | null = null

  async function moveToNewFile() {
    const tables = await readWhatIsLeft(database)
    await database.close().catch(() => {})
    await remove()
    database = await open()
    await initialize(database)
    await restore(database, tables)
    onRepaired()
  }

  async function use<Result>(work: (database: SqliteDatabase) => Promise<Result>): Promise<Result> {
    await repair
    const used = database
    try {
      return await work(used)
    } catch (failure) {
      if (!isDamage(failure)) throw failure
      if (used === database) {
        repair ??= moveToNewFile().finally(() => {
          repair = null
        })
      }
      await repair
      return work(database)
    }
  }

  try {
    await use(initialize)
  } catch (failure) {
    await database.close().catch(() => {})
    throw failure
  }
  return {
    execute: (sql, params) => use((current) => current.execute(sql, params)),
    transaction: (work) => use((current) => current.transaction(work)),
    close: () => database.close(),
  }
}

/** In SQLite's own words, which every platform passes on. */
const isDamage = (failure: unknown) =>
  failure instanceof Error && /disk image is malformed|file is not a database/.test(failure.message)

type Table = { name: string; rows: SqlRow[] }

async function readWhatIsLeft(database: SqliteDatabase): Promise<Table[]> {
  const read = async (sql: string) => {
    try {
      return (await database.execute(sql)).rows
    } catch {
      return []
    }
  }
  // The oldest first: later ones refer to them.
  const names = await read(
    `SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%' ORDER BY rowid`,
  )
  const tables: Table[] = []
  for (const { name } of names) {
    tables.push({ name: String(name), rows: await read(`SELECT * FROM "${name}"`) })
  }
  return tables
}

async function restore(database: SqliteDatabase, tables: readonly Table[]) {
  await database.transaction(async (transaction) => {
    for (const { name, rows } of tables) {
      for (const row of rows) {
        const columns = Object.keys(row).map((column) => `"${column}"`)
        const marks = columns.map(() => '?')
        // What belongs to a lost record is lost with it.
        await transaction
          .execute(`INSERT OR REPLACE INTO "${name}" (${columns}) VALUES (${marks})`, Object.values(row))
          .catch(() => {})
      }
    }
  })
}
