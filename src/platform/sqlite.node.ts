import { mkdtempSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { resolve } from 'node:path'
import { DatabaseSync } from 'node:sqlite'
import { KeptStatements } from './kept-statements'
import type { OpenDatabase, SqlRow } from './sqlite'
import { queueStatements } from './sqlite-queue'

export type * from './sqlite'

let folder: string | null = null

/**
 * A plain name is a file in a folder of this process's own, a path is taken as it is, and ":memory:" gives a
 * database that lives as long as its connection.
 */
export const openDatabase: OpenDatabase = async (fileName) => {
  const connection = new DatabaseSync(fileName === ':memory:' ? fileName : pathOf(fileName))
  const statements = new KeptStatements({
    prepare: (sql) => connection.prepare(sql),
    // Node.js does that itself, once nobody holds the statement.
    release() {},
  })
  return queueStatements({
    execute: (sql, params = []) =>
      statements.run(sql, (statement) => {
        if (statement.columns().length > 0) {
          return { rows: statement.all(...params).map((row) => ({ ...row }) as SqlRow), rowsAffected: 0 }
        }
        return { rows: [], rowsAffected: Number(statement.run(...params).changes) }
      }),
    close: async () => connection.close(),
  })
}

function pathOf(fileName: string) {
  folder ??= mkdtempSync(resolve(tmpdir(), 'garden-database-'))
  return resolve(folder, fileName)
}
