// The watering records, as the database keeps them.

import type { SqlExecutor, SqlValue } from '../../platform/sqlite'
import type { LocalDatabase } from '../../storage/local-database'
import {
  distinctRecords,
  type TidroRecord,
  type TidroRecordCursor,
  type TidroRecordPage,
} from '../model/watering-record'

export type RecordPageOptions = {
  /** 100 when left out, at most 500. */
  limit?: number
  /**
   * Without a site or a mode, the records of all of them are given.
   */
  siteNumber?: number
  mode?: number
  /** The `nextCursor` of the page before. */
  cursor?: TidroRecordCursor | null
}

/** SQLite takes a limited number of values in one statement. */
const recordsPerInsert = 100

/** Gives the number of records that were new. A controller reports the same ones again and again. */
export async function insertRecords(
  database: LocalDatabase,
  deviceId: string,
  records: readonly TidroRecord[],
  importedAt: number,
): Promise<number> {
  const distinct = distinctRecords(records)
  // An INSERT without a single row of values would not be valid SQL.
  if (distinct.length === 0) return 0
  // All batches share one transaction, so when a later one fails the earlier ones are undone too.
  return database.transaction(async (transaction) => {
    let newRecords = 0
    // 250 records go in as 100, 100 and 50. At seven values each, a statement binds at most 700.
    for (let start = 0; start < distinct.length; start += recordsPerInsert) {
      const batch = distinct.slice(start, start + recordsPerInsert)
      const { rowsAffected } = await transaction.execute(
        `INSERT INTO tidro_records (
          device_id, site_number, mode, result_code, started_at_seconds, duration_seconds, imported_at
        ) VALUES ${batch.map(() => '(?, ?, ?, ?, ?, ?, ?)').join(', ')}
        ON CONFLICT DO NOTHING`,
        batch.flatMap((record) => [
          deviceId,
          record.siteNumber,
          record.mode,
          record.resultCode,
          record.startedAtSeconds,
          record.durationSeconds,
          importedAt,
        ]),
      )
      // Rows skipped by ON CONFLICT DO NOTHING are not counted as affected, so this adds up only
      // new records.
      newRecords += rowsAffected
    }
    return newRecords
  })
}

/** The condition is SQL over "tidro_records". Newest first. */
export async function selectRecords(
  executor: SqlExecutor,
  condition: string,
  params: readonly SqlValue[],
  limit = -1,
): Promise<TidroRecord[]> {
  // The condition becomes part of the statement as it stands, so values belong in `params`, in the
  // order of their question marks. The limit is bound last, and a negative one means no limit in
  // SQLite. The id settles the order among records of the same second.
  const { rows } = await executor.execute(
    `SELECT id, device_id, site_number, mode, result_code, started_at_seconds, duration_seconds
    FROM tidro_records WHERE ${condition} ORDER BY started_at_seconds DESC, id DESC LIMIT ?`,
    [...params, limit],
  )
  return rows.map((row) => ({
    id: Number(row.id),
    deviceId: String(row.device_id),
    siteNumber: row.site_number === null ? null : Number(row.site_number),
    mode: Number(row.mode),
    resultCode: Number(row.result_code),
    startedAtSeconds: Number(row.started_at_seconds),
    durationSeconds: Number(row.duration_seconds),
  }))
}

export async function selectRecordPage(
  executor: SqlExecutor,
  deviceId: string,
  { limit = 100, siteNumber, mode, cursor }: RecordPageOptions,
): Promise<TidroRecordPage> {
  // Fractions are cut off before the bounds apply: 2.9 gives 2, 0 gives 1, and 1000 gives 500.
  const pageSize = Math.min(500, Math.max(1, Math.trunc(limit)))
  const conditions = ['device_id = ?']
  const params: SqlValue[] = [deviceId]
  if (siteNumber !== undefined) {
    conditions.push('site_number = ?')
    params.push(siteNumber)
  }
  if (mode !== undefined) {
    conditions.push('mode = ?')
    params.push(mode)
  }
  if (cursor) {
    // Compares in the same order as the sorting in selectRecords. After a cursor of second 2 and
    // id 7 come the records of second 2 with a lower id, then those of earlier seconds.
    conditions.push('(started_at_seconds, id) < (?, ?)')
    params.push(cursor.startedAtSeconds, cursor.id)
  }

  // One record more than the page holds tells whether another page follows.
  const found = await selectRecords(executor, conditions.join(' AND '), params, pageSize + 1)
  const records = found.slice(0, pageSize)
  const last = records.at(-1)
  // The cursor points to the last record given out, not to the extra one. As the comparison is
  // strict, that extra one opens the next page.
  const nextCursor =
    found.length > pageSize && last?.id !== undefined
      ? { startedAtSeconds: last.startedAtSeconds, id: last.id }
      : null
  return { records, nextCursor }
}
