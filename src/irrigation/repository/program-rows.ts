// Each program is kept twice: as the user last left it, and as the controller last confirmed it.

import type { SqlExecutor, SqlRow } from '../../platform/sqlite'
import { createDefaultPrograms, isSameProgram, type TidroProgram } from '../model/programs/program'
import { readProgram } from './stored-values'

/** What the controller said last of the program that it runs. */
export type ProgramNews = {
  /** Null when it runs none. */
  program: TidroProgram | null
  lastDownloadedAt: number
  /** For a program that the phone wrote: its draft is the same, or the user has gone on with it. */
  keepsDraft: boolean
}

/** `unstored` is news that a full phone had no room for. */
export async function selectPrograms(
  executor: SqlExecutor,
  deviceId: string,
  unstored?: ProgramNews,
): Promise<TidroProgram[]> {
  const rows = await selectRows(executor, deviceId, unstored)
  const emptyPrograms = createDefaultPrograms()
  const confirmedPrograms = confirmedIn(rows)
  return rows.flatMap(({ slot, payload_json }) => {
    const ofSlot = (program: TidroProgram) => program.slot === slot
    const confirmed = confirmedPrograms.find(ofSlot)
    const program = [readProgram(payload_json), confirmed, ...emptyPrograms].find(
      (each) => each && ofSlot(each),
    )
    if (!program) return []
    return {
      ...program,
      lastDownloadedAt: confirmed?.lastDownloadedAt ?? null,
      hasPendingChanges: !confirmed || !isSameProgram(program, confirmed),
    }
  })
}

export const selectConfirmedPrograms = async (
  executor: SqlExecutor,
  deviceId: string,
  unstored?: ProgramNews,
): Promise<TidroProgram[]> => confirmedIn(await selectRows(executor, deviceId, unstored))

async function selectRows(
  executor: SqlExecutor,
  deviceId: string,
  unstored?: ProgramNews,
): Promise<readonly SqlRow[]> {
  const { rows } = await executor.execute(
    `SELECT slot, payload_json, downloaded_payload_json, last_downloaded_at FROM tidro_programs
    WHERE device_id = ? ORDER BY slot`,
    [deviceId],
  )
  const isLatest = rows.every((row) => Number(row.last_downloaded_at) <= (unstored?.lastDownloadedAt ?? 0))
  return unstored && isLatest ? rows.map((row) => withNews(row, unstored)) : rows
}

function withNews(row: SqlRow, { program, lastDownloadedAt, keepsDraft }: ProgramNews): SqlRow {
  if (!program) return { ...row, downloaded_payload_json: null, last_downloaded_at: null }
  if (program.slot !== row.slot) return row
  const { draft, confirmed } = payloadsOf(program)
  return {
    ...row,
    ...(!keepsDraft && { payload_json: draft }),
    downloaded_payload_json: confirmed,
    last_downloaded_at: lastDownloadedAt,
  }
}

function confirmedIn(rows: readonly SqlRow[]): TidroProgram[] {
  const confirmed = rows
    .filter((row) => row.downloaded_payload_json !== null && row.last_downloaded_at !== null)
    .map((row) => ({
      program: readProgram(row.downloaded_payload_json),
      lastDownloadedAt: Number(row.last_downloaded_at),
    }))
  // What the controller had before an unusable program doesn't run any more either.
  const unusable = confirmed.filter(({ program }) => !program)
  const lastUnusableAt = Math.max(...unusable.map(({ lastDownloadedAt }) => lastDownloadedAt))
  return confirmed.flatMap(({ program, lastDownloadedAt }) =>
    program && lastDownloadedAt > lastUnusableAt
      ? { ...program, lastDownloadedAt, hasPendingChanges: false }
      : [],
  )
}

export async function upsertDraft(executor: SqlExecutor, deviceId: string, program: TidroProgram) {
  await executor.execute(
    `INSERT INTO tidro_programs (device_id, slot, payload_json) VALUES (?, ?, ?)
    ON CONFLICT (device_id, slot) DO UPDATE SET payload_json = excluded.payload_json`,
    [deviceId, program.slot, JSON.stringify(program)],
  )
}

/** False when a later confirmation is stored. The drafts stay where the controller runs nothing. */
export async function saveProgramNews(
  executor: SqlExecutor,
  deviceId: string,
  { program, lastDownloadedAt, keepsDraft }: ProgramNews,
): Promise<boolean> {
  if (!program) {
    const { rowsAffected } = await executor.execute(
      `UPDATE tidro_programs SET downloaded_payload_json = NULL, last_downloaded_at = NULL
      WHERE device_id = ? AND last_downloaded_at <= ?`,
      [deviceId, lastDownloadedAt],
    )
    return rowsAffected > 0
  }
  const { draft, confirmed } = payloadsOf({ ...program, lastDownloadedAt, hasPendingChanges: false })
  const { rowsAffected } = await executor.execute(
    `INSERT INTO tidro_programs (device_id, slot, payload_json, downloaded_payload_json, last_downloaded_at)
    VALUES (?, ?, ?, ?, ?)
    ON CONFLICT (device_id, slot) DO UPDATE SET
      payload_json = ${keepsDraft ? 'tidro_programs.payload_json' : 'excluded.payload_json'},
      downloaded_payload_json = excluded.downloaded_payload_json,
      last_downloaded_at = excluded.last_downloaded_at
    WHERE tidro_programs.last_downloaded_at IS NULL
      OR tidro_programs.last_downloaded_at <= excluded.last_downloaded_at`,
    [deviceId, program.slot, draft, confirmed, lastDownloadedAt],
  )
  return rowsAffected > 0
}

/** A draft may be changed, and is nobody's copy then. */
const payloadsOf = ({ isCopied, ...program }: TidroProgram) => ({
  draft: JSON.stringify(program),
  confirmed: JSON.stringify({ ...program, isCopied }),
})
