// Every question to the database waits for another thread, and a tap on a lamp asks the same few each time. So single
// records that were read are remembered until something is written to their tables.

import type { SqlExecutor, SqlRow } from '../sqlite'

const rememberedAtMost = 500

/** For statements that run one after the other on the database's only connection. */
export function rememberRecords(execute: SqlExecutor['execute']): SqlExecutor['execute'] {
  /** By the question's text, then by its values. */
  const answers = new Map<string, Map<string, SqlRow | null>>()
  let count = 0

  function forgetAll() {
    answers.clear()
    count = 0
  }

  function forgetWhatChanges(sql: string) {
    if (/^\s*(BEGIN|COMMIT|SAVEPOINT|RELEASE)\b/i.test(sql)) return
    const [, table] = /^\s*(?:INSERT\s+INTO|UPDATE)\s+(\w+)/i.exec(sql) ?? []
    // A deletion takes rows of other tables along, and a rollback may concern any.
    if (!table) return forgetAll()
    for (const [question, known] of answers) {
      if (!question.includes(table)) continue
      answers.delete(question)
      count -= known.size
    }
  }

  return async (sql, params = []) => {
    if (!/^\s*SELECT\b/i.test(sql)) {
      forgetWhatChanges(sql)
      return execute(sql, params)
    }
    const values = JSON.stringify(params)
    const known = answers.get(sql)?.get(values)
    if (known !== undefined) return { rows: known ? [{ ...known }] : [], rowsAffected: 0 }

    const result = await execute(sql, params)
    const [record, another] = result.rows
    if (another) return result
    if (count >= rememberedAtMost) forgetAll()
    const alike = answers.get(sql) ?? new Map<string, SqlRow | null>()
    answers.set(sql, alike.set(values, record ? { ...record } : null))
    count++
    return result
  }
}
