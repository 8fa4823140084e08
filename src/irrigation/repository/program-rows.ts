// Each program is kept twice: as the user last left it, and as the controller last confirmed it.

import type { SqlExecutor } from '../../platform/sqlite'
import { isSameProgram, type TidroProgram } from '../model/programs/program'

export async function selectPrograms(executor: SqlExecutor, deviceId: string): Promise<TidroProgram[]> {
  const { rows } = await executor.execute(
    `SELECT payload_json, downloaded_payload_json, last_downloaded_at FROM tidro_programs
    WHERE device_id = ? ORDER BY slot`,
    [deviceId],
  )
  return rows.map((row) => {
    const program: TidroProgram = JSON.parse(String(row.payload_json))
    const confirmed: TidroProgram | null = JSON.parse(row.downloaded_payload_json?.toString() ?? 'null')
    return {
      ...program,
      lastDownloadedAt: row.last_downloaded_at === null ? null : Number(row.last_downloaded_at),
      hasPendingChanges: !confirmed || !isSameProgram(program, confirmed),
    }
  })
}

export async function selectConfirmedPrograms(
  executor: SqlExecutor,
  deviceId: string,
): Promise<TidroProgram[]> {
  const { rows } = await executor.execute(
    `SELECT downloaded_payload_json, last_downloaded_at FROM tidro_programs
    WHERE device_id = ? AND downloaded_payload_json IS NOT NULL AND last_downloaded_at IS NOT NULL ORDER BY slot`,
    [deviceId],
  )
  return rows.map((row) => ({
    ...JSON.parse(String(row.downloaded_payload_json)),
    lastDownloadedAt: Number(row.last_downloaded_at),
    hasPendingChanges: false,
  }))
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
