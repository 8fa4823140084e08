/*
 * Puts one row for each of two accounts into every table that has an account_id column, forgets
 * one account and expects only the other's rows to remain. The tables are read from the database's
 * own schema, so a new table with that column fails here until forgetAccount clears it.
 */
import { expect, test } from 'vitest'
import { openTestDatabase } from './database.fixture'
import { forgetAccount } from './forget-account'

test('a deleted account leaves no record behind, and those of others alone', async () => {
  const database = await openTestDatabase()
  const read = async (sql: string) => (await database.execute(sql)).rows
  const tables = new Map<string, string>()
  for (const { name } of await read(`SELECT name FROM sqlite_schema WHERE type = 'table'`)) {
    const columns = await read(`PRAGMA table_info(${name})`)
    if (!columns.some((column) => column.name === 'account_id')) continue
    // SQLite refuses a row that lacks one of these; all other columns can be left out.
    const needed = columns.filter(({ notnull, dflt_value }) => notnull && dflt_value === null)
    tables.set(String(name), needed.map((column) => column.name).join())
  }
  for (const account of ['deleted', 'other']) {
    for (const [table, columns] of tables) {
      const values = columns.split(',').map((column) => (column === 'account_id' ? account : `${account} 1`))
      await database.execute(
        `INSERT INTO ${table} (${columns}) VALUES (${values.map(() => '?').join()})`,
        values,
      )
    }
  }

  await forgetAccount(database, 'deleted')
  for (const table of tables.keys()) {
    // The table's name is the message that a failure shows.
    expect(await read(`SELECT account_id AS account FROM ${table}`), table).toEqual([{ account: 'other' }])
  }
})
