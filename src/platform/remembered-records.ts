// Every question to the database waits for another thread, and a tap on a lamp asks the same few each time. So single
// records that were read are remembered until something is written to their tables.

import type { SqlExecutor, SqlRow } from './sqlite'

const rememberedAtMost = 500

/** For statements that run one after the other on the database's only connection. */
export function rememberRecords(execute: SqlExecutor['execute']): SqlExecutor['execute'] {
  const answers = new Map<string, { sql: string; rows: SqlRow[] }>()

  function forgetWhatChanges(sql: string) {
    if (/^\s*(BEGIN|COMMIT|SAVEPOINT|RELEASE)\b/i.test(sql)) return
    const [, table] = /^\s*(?:INSERT\s+INTO|UPDATE)\s+(\w+)/i.exec(sql) ?? []
    // A deletion takes rows of other tables along, and a rollback may concern any.
    if (!table) return answers.clear()
    for (const [key, answer] of answers) if (answer.sql.includes(table)) answers.delete(key)
  }

  return async (sql, params = []) => {
    if (!/^\s*SELECT\b/i.test(sql)) {
      forgetWhatChanges(sql)
      return execute(sql, params)
    }
    const key = JSON.stringify([sql, ...params])
    const known = answers.get(key)
    if (known) return { rows: known.rows.map((row) => ({ ...row })), rowsAffected: 0 }

    const result = await execute(sql, params)
    if (result.rows.length <= 1) {
      if (answers.size >= rememberedAtMost) answers.clear()
      answers.set(key, { sql, rows: result.rows.map((row) => ({ ...row })) })
    }
    return result
  }
}
