// Each program is kept twice: as the user last left it, and as the controller last confirmed it.

import type { SqlExecutor, SqlRow } from '../../platform/sqlite'
import { createDefaultPrograms, isSameProgram, type TidroProgram } from '../model/programs/program'
import { readProgram } from './stored-values'

export async function selectPrograms(executor: SqlExecutor, deviceId: string): Promise<TidroProgram[]> {
  const rows = await selectRows(executor, deviceId)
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
): Promise<TidroProgram[]> => confirmedIn(await selectRows(executor, deviceId))

async function selectRows(executor: SqlExecutor, deviceId: string): Promise<readonly SqlRow[]> {
  const { rows } = await executor.execute(
    `SELECT slot, payload_json, downloaded_payload_json, last_downloaded_at FROM tidro_programs
    WHERE device_id = ? ORDER BY slot`,
    [deviceId],
  )
  return rows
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

/** The controller runs none of them. The drafts stay. */
export async function forgetConfirmedPrograms(executor: SqlExecutor, deviceId: string, readAt: number) {
  await executor.execute(
    `UPDATE tidro_programs SET downloaded_payload_json = NULL, last_downloaded_at = NULL
    WHERE device_id = ? AND last_downloaded_at <= ?`,
    [deviceId, readAt],
  )
}

/**
 * False when a later confirmation is stored. `keepsDraft` for a program that the phone wrote: its draft is the same, or
 * the user has gone on with it.
 */
export async function upsertConfirmedProgram(
  executor: SqlExecutor,
  deviceId: string,
  program: TidroProgram,
  lastDownloadedAt: number,
  keepsDraft: boolean,
): Promise<boolean> {
  const payload = JSON.stringify({ ...program, lastDownloadedAt, hasPendingChanges: false })
  const { rowsAffected } = await executor.execute(
    `INSERT INTO tidro_programs (device_id, slot, payload_json, downloaded_payload_json, last_downloaded_at)
    VALUES (?, ?, ?, ?, ?)
    ON CONFLICT (device_id, slot) DO UPDATE SET
      payload_json = ${keepsDraft ? 'tidro_programs.payload_json' : 'excluded.payload_json'},
      downloaded_payload_json = excluded.downloaded_payload_json,
      last_downloaded_at = excluded.last_downloaded_at
    WHERE tidro_programs.last_downloaded_at IS NULL
      OR tidro_programs.last_downloaded_at <= excluded.last_downloaded_at`,
    [deviceId, program.slot, payload, payload, lastDownloadedAt],
  )
  return rowsAffected > 0
}
