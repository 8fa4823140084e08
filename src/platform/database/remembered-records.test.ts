/*
 * Checks against a real database in memory that records are remembered, and read anew once a
 * change may have touched them. A spy sits between `rememberRecords` and the database, so `read`
 * can tell whether a question got through or was answered from memory.
 */
import { expect, test, vi } from 'vitest'
import { openDatabase } from '../sqlite'
import { rememberRecords } from './remembered-records'

async function openValves() {
  const database = await openDatabase(':memory:')
  await database.execute('CREATE TABLE valves (id INTEGER PRIMARY KEY, name TEXT)')
  // Deleting a valve takes its runs along, so a change that names only `valves` must make `runs`
  // be read again too.
  await database.execute('CREATE TABLE runs (valve INTEGER REFERENCES valves (id) ON DELETE CASCADE)')
  await database.execute(`INSERT INTO valves (id, name) VALUES (1, 'Roses')`)
  await database.execute('INSERT INTO runs (valve) VALUES (1)')
  const asked = vi.fn(database.execute)
  const execute = rememberRecords(asked)
  const read = async (sql: string) => {
    // Forgets earlier calls, so that `isAsked` speaks of this read alone.
    asked.mockClear()
    const { rows } = await execute(sql)
    return { rows, isAsked: asked.mock.calls.length > 0 }
  }
  return { execute, read }
}

const valve = 'SELECT name FROM valves WHERE id = 1'
const run = 'SELECT valve FROM runs WHERE valve = 1'

test('a record is asked for once, and nobody can change what is remembered', async () => {
  const { read } = await openValves()
  const first = await read(valve)
  for (const row of first.rows) row.name = 'Changed'
  const second = await read(valve)
  // These rows came from memory, the first ones from the database; changing either must leave the
  // remembered ones alone.
  for (const row of second.rows) row.name = 'Changed'
  expect(await read(valve)).toEqual({ rows: [{ name: 'Roses' }], isAsked: false })
})

test.each([
  {
    change: `UPDATE valves SET name = 'Lawn'`,
    valve: [{ name: 'Lawn' }],
    run: [{ valve: 1 }],
    asked: [valve],
  },
  { change: `INSERT INTO runs (valve) VALUES (1)`, valve: [{ name: 'Roses' }], run: [{}, {}], asked: [run] },
  { change: 'DELETE FROM valves', valve: [], run: [], asked: [valve, run] },
])('after $change the new state is read', async ({ change, asked, ...expected }) => {
  const { execute, read } = await openValves()
  await read(valve)
  await read(run)
  await execute(change)
  expect(await read(valve)).toMatchObject({ rows: expected.valve, isAsked: asked.includes(valve) })
  // After the insert, `{}` matches any row, so only the number of rows counts: two.
  expect(await read(run)).toMatchObject({ rows: expected.run, isAsked: asked.includes(run) })
})

test('what a rollback undoes is forgotten', async () => {
  const { execute, read } = await openValves()
  await execute('BEGIN')
  await execute(`UPDATE valves SET name = 'Lawn'`)
  // Read before the rollback, so that "Lawn" could have been remembered.
  await read(valve)
  await execute('ROLLBACK')
  expect((await read(valve)).rows).toEqual([{ name: 'Roses' }])
})
