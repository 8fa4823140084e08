// Puts the statements of one SQLite connection in order: the same on a phone, in a browser and in tests.

import { createQueue } from '../queue'
import type { SqlExecutor, SqliteDatabase } from '../sqlite'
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
  const transaction: SqlExecutor = {
    async execute(sql, params) {
      if (!isOpen) throw new Error('sqlite_transaction_ended')
      return inTurn(() => execute(sql, params))
    },
  }

  await execute('BEGIN IMMEDIATE')
  try {
    const result = await work(transaction)
    isOpen = false
    await inTurn(() => execute('COMMIT'))
    return result
  } catch (error) {
    isOpen = false
    // SQLite may have rolled back by itself, as it does when the disk is full; the first failure tells more.
    await inTurn(() => execute('ROLLBACK')).catch(() => {})
    throw error
  }
}

const isQuery = (sql: string) => /^\s*(select|pragma|explain)\b/i.test(sql)
