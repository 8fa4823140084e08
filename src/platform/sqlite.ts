import { defaultDatabaseDirectory, deleteDatabaseAsync, openDatabaseAsync } from 'expo-sqlite'
import { untilDatabaseFilesAreFree } from './database/database-files'
import { KeptStatements } from './database/kept-statements'
import { queueStatements } from './database/sqlite-queue'

export type SqlValue = string | number | null

/** A row by column name. */
export type SqlRow = Record<string, SqlValue>

/** `rowsAffected` counts inserted, updated and deleted rows; a query affects none. */
type SqlResult = { rows: SqlRow[]; rowsAffected: number }

export type SqlExecutor = {
  execute(sql: string, params?: readonly SqlValue[]): Promise<SqlResult>
}

/**
 * One connection. Transactions queue, and a plain statement issued while one runs waits for its end, so
 * `work` must use the handle that it is given. A failure inside `work` rolls back and is passed on.
 */
export type SqliteDatabase = SqlExecutor & {
  transaction<Result>(work: (transaction: SqlExecutor) => Promise<Result>): Promise<Result>
  close(): Promise<void>
}

/** Opens the database file, or makes it. Foreign keys are enforced. */
export type OpenDatabase = (fileName: string) => Promise<SqliteDatabase>

/** Deletes a database file that isn't open, and then what SQLite left beside it. */
export type DeleteDatabase = (fileName: string) => Promise<void>

// An iPhone's user sees the documents folder, and could delete the database there.
const folder = defaultDatabaseDirectory.replace('/Documents/SQLite', '/Library/SQLite')

export const openDatabase: OpenDatabase = async (fileName) => {
  await untilDatabaseFilesAreFree()
  const connection = await openDatabaseAsync(fileName, { useNewConnection: true }, folder)
  const statements = new KeptStatements({
    prepare: (sql) => connection.prepareAsync(sql),
    release: (statement) => statement.finalizeAsync(),
  })
  return queueStatements({
    execute: (sql, params = []) =>
      statements.run(sql, async (statement) => {
        const result = await statement.executeAsync<SqlRow>([...params])
        return { rows: await result.getAllAsync(), rowsAffected: result.changes }
      }),
    async close() {
      await statements.releaseAll()
      await connection.closeAsync()
    },
  })
}

export const deleteDatabase: DeleteDatabase = async (fileName) => {
  await deleteDatabaseAsync(fileName, folder)
  for (const ending of ['-wal', '-shm', '-journal'])
    await deleteDatabaseAsync(fileName + ending, folder).catch(() => {})
}
