import type { SqlExecutor, SqlRow } from '../platform/sqlite'

const rowsAtOnce = 256
const placeName = 'place_in_table'

/** Every row that can still be read. SQLite keeps many rows on a page, and refuses a damaged page as a whole. */
export async function readTable(database: SqlExecutor, table: string): Promise<SqlRow[]> {
  const found: SqlRow[] = []
  let from: number | null = 0
  let count = rowsAtOnce
  while (from !== null) {
    const rows = await readRows(from, count)
    if (rows?.length === 0) break
    if (rows) {
      found.push(...rows.map(({ [placeName]: _, ...row }) => row))
      from = placeOf(rows.at(-1)) + 1
    } else if (count > 1) {
      count = Math.ceil(count / 4)
    } else {
      from = await findReadable(from)
      count = rowsAtOnce
    }
  }
  return found

  /** Null where a damaged page is in the way. */
  async function readRows(first: number, limit: number): Promise<SqlRow[] | null> {
    try {
      const { rows } = await database.execute(
        `SELECT rowid AS ${placeName}, * FROM "${table}" WHERE rowid >= ? ORDER BY rowid LIMIT ?`,
        [first, limit],
      )
      // Damaged pages may also lead back.
      return rows.every((row) => placeOf(row) >= first) ? rows : null
    } catch {
      return null
    }
  }

  /** The first place behind the damage: looks further and further away, and then closer again. */
  async function findReadable(damaged: number): Promise<number | null> {
    let distance = 1
    while ((await readRows(damaged + distance, 1)) === null) {
      distance *= 2
      if (!Number.isSafeInteger(damaged + distance)) return null
    }
    let before = damaged + Math.floor(distance / 2)
    let readable = damaged + distance
    while (readable - before > 1) {
      const middle = Math.floor((before + readable) / 2)
      if (await readRows(middle, 1)) readable = middle
      else before = middle
    }
    return readable
  }
}

const placeOf = (row: SqlRow | undefined) => Number(row?.[placeName])
