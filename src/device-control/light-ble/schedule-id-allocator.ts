import { isWholeNumberWithin } from '../../domain'
import { createQueue } from '../../platform/queue'
import type { SqlExecutor } from '../../platform/sqlite'
import { getLocalDatabase, type LocalDatabaseProvider } from '../../storage/local-database'

const highestId = 65_535

/** One for the whole process: two strips must never get the same id. */
const inTurn = createQueue()

/**
 * Gives every schedule that is stored on a strip an id of its own, across all strips and accounts of this phone.
 * No id comes back: once the last one is gone, there are none left.
 */
export class LightScheduleIdAllocator {
  readonly #database: LocalDatabaseProvider

  constructor(databaseProvider: LocalDatabaseProvider = getLocalDatabase) {
    this.#database = databaseProvider
  }

  allocate(minimum = 1): Promise<number> {
    return inTurn(async () => {
      const database = await this.#database()
      return database.transaction((transaction) => takeNextId(transaction, minimum))
    })
  }
}

async function takeNextId(transaction: SqlExecutor, minimum: number): Promise<number> {
  const { rows } = await transaction.execute('SELECT next_id FROM light_schedule_id_allocator WHERE id = 1')
  const nextId = Number(rows[0]?.next_id ?? 1)
  const id = Math.max(nextId, minimum)
  // The row holds one more than the highest id when all are taken.
  const isUsable = isWholeNumberWithin(nextId, 1, highestId + 1) && isWholeNumberWithin(minimum, 1, highestId)
  if (!isUsable || id > highestId) throw new Error('light_schedule_ids_exhausted')

  await transaction.execute(
    `INSERT INTO light_schedule_id_allocator (id, next_id) VALUES (1, ?)
    ON CONFLICT(id) DO UPDATE SET next_id = excluded.next_id`,
    [id + 1],
  )
  return id
}
