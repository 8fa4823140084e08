/*
 * Checks which id the allocator hands out and what it leaves in the database afterwards. Most
 * cases put a counter into a fresh test database, ask for one id and read the counter again. The
 * last test lets several allocators ask at once, to show that they share one queue.
 */
import { beforeEach, expect, test } from 'vitest'
import { openTestDatabase } from '../../storage/database.fixture'
import type { LocalDatabase } from '../../storage/local-database'
import { LightScheduleIdAllocator } from './schedule-id-allocator'

let database: LocalDatabase

beforeEach(async () => {
  database = await openTestDatabase()
})

/**
 * Row 1 is the one that the allocator reads and updates.
 */
const storeNextId = (nextId: number) =>
  database.execute('INSERT INTO light_schedule_id_allocator (id, next_id) VALUES (1, ?)', [nextId])

async function storedNextId() {
  const { rows } = await database.execute('SELECT next_id FROM light_schedule_id_allocator')
  return rows[0]?.next_id ?? null
}

// The larger of the counter and the minimum wins. Taking 65535 leaves 65536 behind, which marks
// the ids as used up.
test.each([
  { stored: null, minimum: undefined, id: 1 },
  { stored: 3, minimum: 10, id: 10 },
  { stored: 12, minimum: 10, id: 12 },
  { stored: 65_535, minimum: 1, id: 65_535 },
])('after $stored, the next id from $minimum on is $id', async ({ stored, minimum, id }) => {
  // With null the table stays empty, as on a first start.
  if (stored) await storeNextId(stored)
  expect(await new LightScheduleIdAllocator(async () => database).allocate(minimum)).toBe(id)
  expect(await storedNextId()).toBe(id + 1)
})

// A broken counter or minimum is refused even if the other number would do: 7 is free, but a
// minimum of 2.5 still fails.
test.each([
  { stored: 65_536, minimum: 1 },
  { stored: 65_537, minimum: 1 },
  { stored: 0, minimum: 5 },
  { stored: 1.5, minimum: 5 },
  { stored: 7, minimum: 0 },
  { stored: 7, minimum: 2.5 },
  { stored: 7, minimum: 65_536 },
])('with $stored stored, there is no id from $minimum on', async ({ stored, minimum }) => {
  await storeNextId(stored)
  const allocation = new LightScheduleIdAllocator(async () => database).allocate(minimum)
  await expect(allocation).rejects.toThrow('light_schedule_ids_exhausted')
  // A refusal must not use up an id or repair the row.
  expect(await storedNextId()).toBe(stored)
})

test('strips that ask together get different ids, also after one of them failed', async () => {
  const hedge = new LightScheduleIdAllocator(async () => database)
  const pond = new LightScheduleIdAllocator(async () => database)
  const closed = new LightScheduleIdAllocator(() => Promise.reject(new Error('database_closed')))
  const ids = await Promise.allSettled([
    hedge.allocate(),
    closed.allocate(),
    pond.allocate(),
    hedge.allocate(),
  ])
  // The failed request takes its turn but no id, so the numbers go on without a gap.
  expect(ids.map((id) => (id.status === 'fulfilled' ? id.value : null))).toEqual([1, null, 2, 3])
})
