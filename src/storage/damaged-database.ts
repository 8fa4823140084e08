// A phone whose battery or storage fails may damage the database's file. SQLite then refuses the damaged part for good,
// so whatever can still be read moves into a new file. The app may end meanwhile: until the new file is whole, a copy
// stands beside it, and the next start goes on from there.

import type { SqlExecutor, SqliteDatabase, SqlRow } from '../platform/sqlite'
import { readTable } from './damaged-table'

export type DatabaseFile = { open(): Promise<SqliteDatabase>; remove(): Promise<void> }

type Files = {
  file: DatabaseFile
  /** Is there only while the database is being repaired. */
  copy: DatabaseFile
  /** Makes the tables as they were in a version. */
  createTables(transaction: SqlExecutor, version: number): Promise<void>
  /** Makes the tables that are missing. */
  initialize(database: SqliteDatabase): Promise<void>
}

/** The database repairs itself: what meets damage is done again in the new file. */
export async function openRepairing(
  { file, copy, createTables, initialize }: Files,
  onRepaired: () => void,
): Promise<SqliteDatabase> {
  let database = await file.open()
  let repair: Promise<void> | null = null

  async function start() {
    if ((await versionOf(database)) === 0) await takeCopy()
    await initialize(database)
    // Mostly there is none.
    await copy.remove().catch(() => {})
  }

  /** A file without tables is a new one, or a repair was cut short. */
  async function takeCopy() {
    const copied = await copy.open()
    const content = await readWhatIsLeft(copied)
    await copied.close()
    if (content.version === 0) return
    await write(database, content)
    onRepaired()
  }

  async function moveToNewFile() {
    const content = await readWhatIsLeft(database)
    if (content.version > 0) {
      await copy.remove().catch(() => {})
      const copied = await copy.open()
      await write(copied, content).finally(() => copied.close())
    }
    await database.close().catch(() => {})
    try {
      await file.remove()
    } finally {
      database = await file.open()
    }
    await start()
    onRepaired()
  }

  /** As a whole or not at all. */
  const write = (target: SqliteDatabase, { version, tables }: Content) =>
    target.transaction(async (transaction) => {
      await createTables(transaction, version)
      const created = await transaction.execute(`SELECT name FROM sqlite_schema WHERE type = 'table'`)
      for (const { names, rows } of tables) {
        const name = names.find((each) => created.rows.some((table) => table.name === each))
        if (!name) continue
        const columns = await columnsFor(transaction, name, rows[0] ?? {})
        for (const row of rows) await insert(transaction, name, columns, row)
      }
    })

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
    await use(start)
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

/** In SQLite's own words, which every platform passes on. A table or column is missing where its name was damaged. */
const isDamage = (failure: unknown) =>
  failure instanceof Error &&
  /disk image is malformed|malformed database schema|file is not a database|no such (table|column)|no column named/.test(
    failure.message,
  )

/** Version 0 has no tables. Each table's name stands in two places, one of which may be damaged. */
type Content = { version: number; tables: { names: string[]; rows: SqlRow[] }[] }

async function versionOf(database: SqliteDatabase): Promise<number> {
  const { rows } = await database.execute('PRAGMA user_version')
  return Number(rows[0]?.user_version ?? 0)
}

async function readWhatIsLeft(database: SqliteDatabase): Promise<Content> {
  // Otherwise one unreadable table hides all others.
  await database.execute('PRAGMA writable_schema = ON').catch(() => {})
  const version = await versionOf(database).catch(() => 0)
  const tables: Content['tables'] = []
  // The oldest first: later ones refer to them.
  for (const { name, sql } of await readTable(database, 'sqlite_schema')) {
    // SQLite goes by the name in the definition.
    const nameInUse = /^CREATE TABLE "?(\w+)/.exec(String(sql))?.[1]
    if (!nameInUse || nameInUse.startsWith('sqlite_')) continue
    tables.push({ names: [String(name), nameInUse], rows: await readTable(database, nameInUse) })
  }
  return { version, tables }
}

type Column = { name: string; nameInDamaged: string }

/** The damage may have changed the name of a column, so what has an unknown one goes where a column is missing. */
async function columnsFor(transaction: SqlExecutor, table: string, damaged: SqlRow): Promise<Column[]> {
  const { rows } = await transaction.execute('SELECT name FROM pragma_table_info(?)', [table])
  const names = rows.map(({ name }) => String(name))
  const unknown = Object.keys(damaged).filter((name) => !names.includes(name))
  return names.flatMap((name) => {
    const nameInDamaged = Object.hasOwn(damaged, name) ? name : unknown.shift()
    return nameInDamaged === undefined ? [] : { name, nameInDamaged }
  })
}

async function insert(transaction: SqlExecutor, table: string, columns: readonly Column[], row: SqlRow) {
  const names = columns.map(({ name }) => `"${name}"`)
  const marks = columns.map(() => '?')
  try {
    await transaction.execute(
      `INSERT OR REPLACE INTO "${table}" (${names}) VALUES (${marks})`,
      columns.map(({ nameInDamaged }) => row[nameInDamaged] ?? null),
    )
  } catch (failure) {
    // What belongs to a lost record is lost with it.
    if (!(failure instanceof Error && /constraint failed/.test(failure.message))) throw failure
  }
}
