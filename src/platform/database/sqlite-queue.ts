// Puts the statements of one SQLite connection in order: the same on a phone, in a browser and in tests.

import { createQueue } from '../queue'
import type { SqlExecutor, SqliteDatabase, SqlValue } from '../sqlite'
import { rememberRecords } from './remembered-records'

type Connection = SqlExecutor & { close(): Promise<void> }

export async function queueStatements(connection: Connection): Promise<SqliteDatabase> {
  await connection.execute('PRAGMA foreign_keys = ON')
  const inTurn = createQueue()

  const execute = rememberRecords(async (sql, params) => {
    const result = await connection.execute(sql, params)
    // SQLite goes on reporting the count of the last change after a query.
    return isQuery(sql) ? { ...result, rowsAffected: 0 } : result
  })

  return {
    execute: (sql, params) => inTurn(() => execute(sql, params)),
    transaction: (work) => inTurn(() => runTransaction(execute, work)),
    close: () => inTurn(() => connection.close()),
  }
}

async function runTransaction<Result>(
  execute: SqlExecutor['execute'],
  work: (transaction: SqlExecutor) => Promise<Result>,
): Promise<Result> {
  // Statements issued together run one by one, so none is left over to run after the end.
  const inTurn = createQueue()
  let isOpen = true
  /** After it SQLite may have rolled back by itself: what came then would be stored at once, and for good. */
  let end: { failure: unknown } | null = null
  const run = (sql: string, params?: readonly SqlValue[]) =>
    inTurn(async () => {
      if (end) throw end.failure
      return execute(sql, params).catch((failure) => {
        if (mayRollBack(failure)) end = { failure }
        throw failure
      })
    })
  const transaction: SqlExecutor = {
    async execute(sql, params) {
      if (!isOpen) throw new Error('sqlite_transaction_ended')
      return run(sql, params)
    },
  }

  await execute('BEGIN IMMEDIATE')
  try {
    const result = await work(transaction)
    isOpen = false
    await run('COMMIT')
    return result
  } catch (error) {
    isOpen = false
    // There may be nothing left to roll back; the first failure tells more.
    await inTurn(() => execute('ROLLBACK')).catch(() => {})
    throw error
  }
}

const mayRollBack = (failure: unknown) =>
  failure instanceof Error && /disk is full|disk I\/O error|out of memory/i.test(failure.message)

const isQuery = (sql: string) => /^\s*(select|pragma|explain)\b/i.test(sql)
