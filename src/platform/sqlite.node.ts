import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { resolve } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { KeptStatements } from './database/kept-statements'
import { queueStatements } from './database/sqlite-queue'
import type { DeleteDatabase, OpenDatabase, SqlRow, SqlValue } from './sqlite'

export type * from './sqlite'

let folder: string | null = null

/**
 * A plain name is a file in a folder of this process's own, a path is taken as it is, and ":memory:" gives a
 * database that lives as long as its connection.
 */
export const openDatabase: OpenDatabase = async (fileName) => {
  // Node.js forbids by itself what phones allow, such as to read on in a damaged schema.
  const connection = new DatabaseSync(fileName === ':memory:' ? fileName : pathOf(fileName), {
    defensive: false,
  })
  const statements = new KeptStatements({
    prepare(sql) {
      const statement = connection.prepare(sql)
      // Node.js is slow to make a row by column name.
      statement.setReturnArrays(true)
      return { statement, columns: statement.columns().map(({ name }) => name) }
    },
    // Node.js does that itself, once nobody holds the statement.
    release() {},
  })
  return queueStatements({
    execute: (sql, params = []) =>
      statements.run(sql, ({ statement, columns }) => {
        if (columns.length === 0) return { rows: [], rowsAffected: Number(statement.run(...params).changes) }
        const rows = statement.all(...params) as unknown as SqlValue[][]
        return { rows: rows.map((values) => rowOf(columns, values)), rowsAffected: 0 }
      }),
    close: async () => connection.close(),
  })
}

export const deleteDatabase: DeleteDatabase = async (fileName) => {
  rmSync(pathOf(fileName))
  for (const ending of ['-wal', '-shm', '-journal']) rmSync(pathOf(fileName) + ending, { force: true })
}

function rowOf(columns: readonly string[], values: readonly SqlValue[]) {
  const row: SqlRow = {}
  columns.forEach((column, index) => {
    row[column] = values[index] ?? null
  })
  return row
}

function pathOf(fileName: string) {
  folder ??= mkdtempSync(resolve(tmpdir(), 'garden-database-'))
  return resolve(folder, fileName)
}
