/*
 * Runs the statement queue against a fresh in-memory SQLite database for each test. Some tests use
 * that database directly; two put queueStatements over a connection that delegates to it but is
 * slow or fails on purpose. Most then read the ids left in valves, because a statement that
 * slipped out of its transaction shows up there as a surviving row.
 */
import { beforeEach, expect, test } from 'vitest'
import { openDatabase, type SqliteDatabase } from '../sqlite'
import { queueStatements } from './sqlite-queue'

let database: SqliteDatabase

beforeEach(async () => {
  database = await openDatabase(':memory:')
  await database.execute('CREATE TABLE valves (id INTEGER PRIMARY KEY, garden TEXT NOT NULL)')
})

const add = (id: number) => ['INSERT INTO valves (id, garden) VALUES (?, ?)', [id, 'front']] as const

async function valveIds() {
  const { rows } = await database.execute('SELECT id FROM valves ORDER BY id')
  return rows.map((row) => row.id)
}

test('a plain statement issued during a transaction survives its rollback', async () => {
  let plain: Promise<unknown> | undefined
  const failing = database.transaction(async (transaction) => {
    await transaction.execute(...add(1))
    // Kept rather than awaited: its turn comes only after the transaction, which would wait for it
    // forever. Rows 1 and 3 are rolled back, then row 2 is stored by itself.
    plain = database.execute(...add(2))
    await transaction.execute(...add(3))
    throw new Error('valve_stuck')
  })

  await expect(failing).rejects.toThrow('valve_stuck')
  await plain
  expect(await valveIds()).toEqual([2])
})

test('transactions run one after the other', async () => {
  const steps: string[] = []
  const work = (name: string) =>
    database.transaction(async (transaction) => {
      steps.push(`${name} begins`)
      // Gives the second transaction a chance to cut in; without the queue its "begins" could come
      // before "first ends".
      await transaction.execute('SELECT 1')
      steps.push(`${name} ends`)
    })

  await Promise.all([work('first'), work('second')])
  expect(steps).toEqual(['first begins', 'first ends', 'second begins', 'second ends'])
})

test('nothing that was issued together with a failing statement outlives the rollback', async () => {
  // On a phone a good statement can take longer than a bad one takes to fail.
  const slow = await queueStatements({
    async execute(sql, params) {
      // Each round gives up one turn of the event loop, so an insert takes five turns longer than
      // the bad statement.
      if (sql.startsWith('INSERT')) for (let turn = 0; turn < 5; turn++) await new Promise(setImmediate)
      return database.execute(sql, params)
    },
    close: () => database.close(),
  })
  let good: Promise<unknown> | undefined
  const failing = slow.transaction((transaction) => {
    good = transaction.execute(...add(1))
    // Run side by side, this would fail first, and the rollback would pass the insert, which would
    // then be stored outside any transaction.
    return transaction.execute('no sql')
  })

  await expect(failing).rejects.toThrow('syntax error')
  await good
  expect(await valveIds()).toEqual([])
})

test('what goes on after SQLite has rolled back on a full disk stores nothing', async () => {
  let isFull = false
  const phone = await queueStatements({
    async execute(sql, params) {
      if (!isFull) return database.execute(sql, params)
      // Only one statement fails. Later ones reach the database again, so row 3 would be stored
      // for good if the queue let it through.
      isFull = false
      await database.execute('ROLLBACK')
      throw new Error('database or disk is full')
    },
    close: () => database.close(),
  })
  const working = phone.transaction(async (transaction) => {
    await transaction.execute(...add(1))
    isFull = true
    await transaction.execute(...add(2)).catch(() => {})
    // The work swallows both failures and ends normally, so it is the refused COMMIT that makes
    // the transaction reject with the first failure.
    await transaction.execute(...add(3)).catch(() => {})
  })
  await expect(working).rejects.toThrow('disk is full')
  expect(await valveIds()).toEqual([])
})

test('a handle kept beyond its transaction is refused', async () => {
  const kept = await database.transaction(async (transaction) => ({ transaction }))
  await expect(kept.transaction.execute(...add(1))).rejects.toThrow('sqlite_transaction_ended')
})

test('counts changed rows, none for a query, and enforces foreign keys', async () => {
  expect(await database.execute(...add(1))).toEqual({ rows: [], rowsAffected: 1 })
  expect(await database.execute('SELECT id FROM valves')).toEqual({ rows: [{ id: 1 }], rowsAffected: 0 })

  await database.execute('CREATE TABLE runs (valve INTEGER REFERENCES valves (id) ON DELETE CASCADE)')
  await database.execute('INSERT INTO runs (valve) VALUES (1)')
  // SQLite leaves foreign keys off unless told otherwise, and then the row in runs would stay.
  await database.execute('DELETE FROM valves')
  expect((await database.execute('SELECT valve FROM runs')).rows).toEqual([])
})
