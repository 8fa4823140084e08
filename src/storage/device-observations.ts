// The last known state of every device, so that a screen can show it before the device is connected again.

import type { DeviceObservation, DeviceStateSnapshot } from '../domain'
import type { SqlExecutor, SqlValue } from '../platform/sqlite'

type SnapshotRow = Omit<DeviceObservation, 'deviceRevision' | 'state'> & {
  deviceRevision: number | null
  stateJson: string
  updatedAt: number
}

/**
 * The newest observation wins, in whatever order they arrive: the statement itself compares. Within a session
 * the device's revision never falls, and at equal times only a higher one replaces. What was observed after `now` is
 * from before the phone's clock was set back.
 */
export async function saveObservation(executor: SqlExecutor, observation: DeviceObservation, now: number) {
  await executor.execute(
    `INSERT INTO local_device_state_snapshots AS stored (
      device_id, source, session_id, observed_at, device_revision, quality, state_json, updated_at
    ) VALUES (?, ?, ?, ?, ?, ?, ?, ?)
    ON CONFLICT (device_id) DO UPDATE SET
      source = excluded.source,
      session_id = excluded.session_id,
      observed_at = excluded.observed_at,
      device_revision = excluded.device_revision,
      quality = excluded.quality,
      state_json = excluded.state_json,
      updated_at = excluded.updated_at
    WHERE (
      excluded.observed_at > stored.observed_at AND (
        excluded.session_id <> stored.session_id
        OR excluded.device_revision IS NULL
        OR stored.device_revision IS NULL
        OR excluded.device_revision >= stored.device_revision
      )
    ) OR (
      excluded.observed_at = stored.observed_at
      AND excluded.session_id = stored.session_id
      AND excluded.device_revision IS NOT NULL
      AND (stored.device_revision IS NULL OR excluded.device_revision > stored.device_revision)
    ) OR stored.observed_at > excluded.updated_at`,
    [
      observation.deviceId,
      observation.source,
      observation.sessionId,
      observation.observedAt,
      observation.deviceRevision ?? null,
      observation.quality,
      JSON.stringify(observation.state),
      now,
    ],
  )
}

export async function findObservation(
  executor: SqlExecutor,
  deviceId: string,
): Promise<DeviceStateSnapshot | null> {
  const [row] = await selectSnapshots(executor, 'device_id = ?', [deviceId])
  return row ? snapshotOf(row) : null
}

/** Of all devices of a yard. One that can't be read is left out: the device will report anew. */
export async function selectObservations(
  executor: SqlExecutor,
  accountId: string,
  yardId: string,
): Promise<DeviceStateSnapshot[]> {
  const rows = await selectSnapshots(
    executor,
    'device_id IN (SELECT id FROM local_devices WHERE account_id = ? AND yard_id = ?)',
    [accountId, yardId],
  )
  return rows.flatMap((row) => {
    try {
      return [snapshotOf(row)]
    } catch {
      return []
    }
  })
}

async function selectSnapshots(
  executor: SqlExecutor,
  condition: string,
  params: readonly SqlValue[],
): Promise<SnapshotRow[]> {
  const { rows } = await executor.execute(
    `SELECT device_id AS deviceId, source, session_id AS sessionId, observed_at AS observedAt,
      device_revision AS deviceRevision, quality, state_json AS stateJson, updated_at AS updatedAt
    FROM local_device_state_snapshots WHERE ${condition}`,
    params,
  )
  return rows as SnapshotRow[]
}

function snapshotOf({
  deviceRevision,
  stateJson,
  updatedAt,
  ...observation
}: SnapshotRow): DeviceStateSnapshot {
  return {
    observation: {
      ...observation,
      ...(deviceRevision !== null && { deviceRevision }),
      state: JSON.parse(stateJson),
    },
    updatedAt,
  }
}
