// What the cloud told last of whether light strips are on, and when, so that a start without a network can show it. It stands
// with the strip's switch.

import { isPlainRecord } from '../domain'
import type { SqlExecutor } from '../platform/sqlite'
import { parseStored } from './stored-json'

/** `observedAt` is null where the cloud gave no time. */
export type StoredCloudPower = { deviceId: string; on: boolean; observedAt: number | null }

/** As the cloud names the only switch that a strip has. */
const switchId = '1'

/** Of a strip that is gone nothing is kept. */
export async function saveCloudPower(
  executor: SqlExecutor,
  { deviceId, on, observedAt }: StoredCloudPower,
): Promise<void> {
  await executor.execute(
    `INSERT INTO local_device_endpoints (device_id, endpoint_id, display_name, metadata_json)
    SELECT id, ?, display_name, ? FROM local_devices WHERE id = ?
    ON CONFLICT (device_id, endpoint_id) DO UPDATE SET metadata_json = excluded.metadata_json`,
    [switchId, JSON.stringify({ on, observedAt }), deviceId],
  )
}

export async function selectCloudPower(
  executor: SqlExecutor,
  accountId: string,
  yardId: string,
): Promise<StoredCloudPower[]> {
  const { rows } = await executor.execute(
    `SELECT device_id AS deviceId, metadata_json AS metadata FROM local_device_endpoints
    WHERE endpoint_id = ? AND device_id IN (
      SELECT id FROM local_devices WHERE account_id = ? AND yard_id = ? AND kind = 'light-strip'
    )`,
    [switchId, accountId, yardId],
  )
  return rows.flatMap(({ deviceId, metadata }) => {
    const power = parseStored(metadata)
    if (!isPlainRecord(power) || typeof power.on !== 'boolean') return []
    const observedAt = typeof power.observedAt === 'number' ? power.observedAt : null
    return { deviceId: String(deviceId), on: power.on, observedAt }
  })
}
