/*
 * Checks when statements are prepared, kept and released, with a recorder in SQLite's place whose
 * statements are simply their own text.
 */
import { expect, test } from 'vitest'
import { KeptStatements } from './kept-statements'

function recorded() {
  const events: string[] = []
  const statements = new KeptStatements<string>({
    async prepare(sql) {
      events.push(`prepare ${sql}`)
      return sql
    },
    async release(statement) {
      events.push(`release ${statement}`)
      // Every release fails, so the tests also show that this neither hides `disk_full` nor stops
      // later runs.
      throw new Error('as SQLite does after a failure')
    },
  })
  return { events, run: (sql: string) => statements.run(sql, () => sql), statements }
}

test('a statement is prepared once, and anew after a failure', async () => {
  const { events, run, statements } = recorded()
  await run('a')
  await run('a')
  const failing = statements.run('a', () => Promise.reject(new Error('disk_full')))
  await expect(failing).rejects.toThrow('disk_full')
  await run('a')
  expect(events).toEqual(['prepare a', 'release a', 'prepare a'])

  await statements.releaseAll()
  // Only the statement prepared after the failure was left to release.
  expect(events).toHaveLength(4)
})

test('the one that was used longest ago makes room', async () => {
  const { events, run } = recorded()
  await run('often')
  for (let number = 0; number < 1000; number++) {
    await run(`once ${number}`)
    // Each use moves it back to the end, so it is never the oldest.
    await run('often')
  }
  expect(events.filter((event) => event.endsWith('often'))).toEqual(['prepare often'])
  const prepared = events.filter((event) => event.startsWith('prepare')).length
  const released = events.filter((event) => event.startsWith('release')).length
  // With 150 kept, 1001 are prepared and 851 released.
  expect(prepared - released).toBeLessThan(500)
})
