// What a controller's firmware was found to answer. New firmware may answer more, so it starts anew.

import type { SqlExecutor, SqlValue } from '../../platform/sqlite'

/** Null: not known yet. */
export type ProtocolReadbacks = {
  passwordReadback: boolean | null
  settingsReadback: boolean | null
  programReadback: boolean | null
  stableIdentity: boolean | null
}

export type StoredProtocolCapabilities = ProtocolReadbacks & { firmwareVersion: string }

export async function selectProtocolCapabilities(
  executor: SqlExecutor,
  deviceId: string,
  firmwareVersion: string,
): Promise<StoredProtocolCapabilities> {
  // upsertProtocolCapabilities stores nothing under a blank version, so there is no row to look
  // for and all findings are null.
  const { rows } = firmwareVersion.trim()
    ? await executor.execute(
        `SELECT password_readback, settings_readback, program_readback, stable_identity
        FROM tidro_protocol_capabilities WHERE device_id = ? AND firmware_version = ?`,
        [deviceId, firmwareVersion],
      )
    : { rows: [] }
  // Without a matching row this is undefined, which knownFlag turns into null just as it does a
  // stored NULL.
  const [row] = rows
  return {
    firmwareVersion,
    passwordReadback: knownFlag(row?.password_readback),
    settingsReadback: knownFlag(row?.settings_readback),
    programReadback: knownFlag(row?.program_readback),
    stableIdentity: knownFlag(row?.stable_identity),
  }
}

/** One statement, so that two findings made at the same time both stay. */
export async function upsertProtocolCapabilities(
  executor: SqlExecutor,
  deviceId: string,
  firmwareVersion: string,
  changes: Partial<ProtocolReadbacks>,
  now: number,
) {
  // The table holds one row per device, so a finding without a version would take the place of
  // those of a known firmware.
  if (!firmwareVersion.trim()) return
  const columns = [
    { name: 'password_readback', value: changes.passwordReadback },
    { name: 'settings_readback', value: changes.settingsReadback },
    { name: 'program_readback', value: changes.programReadback },
    { name: 'stable_identity', value: changes.stableIdentity },
  ]
  // A finding that was left out survives only under the same version, as a CASE without ELSE gives
  // NULL. If 01.02 had settings_readback 1 and 01.03 comes with only a password finding,
  // settings_readback becomes NULL. An explicit null, unlike undefined, overwrites.
  const updates = columns.map(({ name, value }) =>
    value === undefined
      ? `${name} = CASE WHEN firmware_version = excluded.firmware_version THEN ${name} END`
      : `${name} = excluded.${name}`,
  )
  // The seven placeholders are the device, the version, the time and the four columns, in that
  // order. Another entry in `columns` needs another placeholder.
  await executor.execute(
    `INSERT INTO tidro_protocol_capabilities (
      device_id, firmware_version, updated_at, ${columns.map(({ name }) => name).join(', ')}
    ) VALUES (?, ?, ?, ?, ?, ?, ?)
    ON CONFLICT (device_id) DO UPDATE SET
      firmware_version = excluded.firmware_version, updated_at = excluded.updated_at, ${updates.join(', ')}`,
    [deviceId, firmwareVersion, now, ...columns.map(({ value }) => storedFlag(value))],
  )
}

/**
 * Keeps "not known" apart from false: NULL gives null, 0 gives false.
 */
const knownFlag = (value: SqlValue | undefined) =>
  value === null || value === undefined ? null : value === 1

const storedFlag = (value: boolean | null | undefined) =>
  value === null || value === undefined ? null : Number(value)
