// Keeps the local mirror of a device that the cloud lists. A device that was added over Bluetooth keeps what
// this phone learnt from the device itself. Each account on this phone has a mirror of its own.

import type { LocalDevice, LocalDeviceKind } from '../domain/local-device'
import type { PlainRecord } from '../domain/plain-values'
import type { SqlExecutor } from '../platform/sqlite'
import { findDeviceByCloudId, findDeviceById, findDeviceInYard } from './device-rows'
import type { LocalDatabase } from './local-database'
import { type LocalDeviceRemoval, publishLocalDeviceRemoval } from './local-device-removals'
import { createLocalUuid } from './local-ids'
import { leaveYard } from './remove-device'

export type CloudDeviceSyncInput = {
  /** The cloud's id for the device. */
  deviceId: string
  /** Whether the cloud reports the device as bound. */
  cloudBound: boolean
  accountId: string
  yardId: string
  areaId: string | null
  kind: LocalDeviceKind
  driverId: string
  model: string
  displayName: string
  /** Left out, the stored ones stay. */
  capabilities?: PlainRecord
  homeVisible?: boolean | null
}

export async function syncCloudDevice(
  database: LocalDatabase,
  input: CloudDeviceSyncInput,
  now: number,
): Promise<LocalDevice> {
  const { saved, departure } = await database.transaction((transaction) => sync(transaction, input, now))
  if (departure) publishLocalDeviceRemoval(departure)
  return saved
}

/**
 * The same for many, in one transaction: its end takes longer than all the writing, in browsers above all. One that can't
 * be stored leaves the others.
 */
export async function syncCloudDevices(
  database: LocalDatabase,
  inputs: readonly CloudDeviceSyncInput[],
  now: number,
): Promise<PromiseSettledResult<LocalDevice>[]> {
  const results = await database.transaction(async (transaction) => {
    const results: PromiseSettledResult<Synced>[] = []
    for (const input of inputs) {
      await transaction.execute('SAVEPOINT device')
      const [result] = await Promise.allSettled([sync(transaction, input, now)])
      if (result.status === 'rejected') await transaction.execute('ROLLBACK TO device')
      await transaction.execute('RELEASE device')
      results.push(result)
    }
    return results
  })
  return results.map((result) => {
    if (result.status === 'rejected') return result
    const { saved, departure } = result.value
    if (departure) publishLocalDeviceRemoval(departure)
    return { status: 'fulfilled', value: saved }
  })
}

type Synced = { saved: LocalDevice; departure: LocalDeviceRemoval | null }

async function sync(transaction: SqlExecutor, input: CloudDeviceSyncInput, now: number): Promise<Synced> {
  if (!input.deviceId.trim()) throw new Error('cloud_device_id_required')
  if (!input.accountId.trim()) throw new Error('account_id_required')
  if (!input.yardId.trim()) throw new Error('yard_id_required')
  if (!input.displayName.trim()) throw new Error('device_name_required')

  const { id, stored } = await findMirror(transaction, input)
  const hasMoved = stored !== null && stored.yardId !== input.yardId
  const departure = hasMoved ? await leaveYard(transaction, stored, input.yardId) : null
  await writeMirror(transaction, id, input, stored, now)

  const saved = await findDeviceInYard(transaction, input.accountId, input.yardId, id)
  if (!saved) throw new Error('local_device_save_failed')
  return { saved, departure }
}

async function findMirror(
  executor: SqlExecutor,
  { accountId, yardId, deviceId, cloudBound, kind, driverId }: CloudDeviceSyncInput,
): Promise<{ id: string; stored: LocalDevice | null }> {
  const bound = cloudBound ? await findDeviceByCloudId(executor, accountId, deviceId) : null
  const stored = bound ?? (await findDeviceById(executor, deviceId))
  if (!stored) return { id: deviceId, stored }

  // Only a bound device can be found again by its cloud id, under whatever local id and in whatever yard.
  if (stored.accountId !== accountId) {
    if (cloudBound) return { id: createLocalUuid(), stored: null }
    throw new Error('local_device_id_owned_by_another_account')
  }
  if (stored.yardId !== yardId && !cloudBound) throw new Error('cloud_device_owned_by_another_workspace')
  if (stored.kind !== kind || stored.driverId !== driverId) throw new Error('cloud_device_driver_conflict')
  return { id: stored.id, stored }
}

async function writeMirror(
  executor: SqlExecutor,
  id: string,
  input: CloudDeviceSyncInput,
  stored: LocalDevice | null,
  now: number,
) {
  const capabilities = input.capabilities ?? stored?.capabilities ?? {}
  const homeVisible = input.homeVisible ?? stored?.homeVisible ?? true
  await executor.execute(
    `INSERT INTO local_devices (
      id, account_id, yard_id, area_id, kind, driver_id, model, display_name, identity_quality,
      capability_schema_version, capability_json, home_visible, cloud_device_id, cloud_binding_status,
      created_at, updated_at
    ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, 'provisional', 1, ?, ?, ?, ?, ?, ?)
    ON CONFLICT (id) DO UPDATE SET
      yard_id = excluded.yard_id,
      area_id = excluded.area_id,
      model = CASE identity_quality WHEN 'provisional' THEN excluded.model ELSE model END,
      display_name = excluded.display_name,
      capability_json = excluded.capability_json,
      home_visible = excluded.home_visible,
      cloud_device_id = excluded.cloud_device_id,
      cloud_binding_status = excluded.cloud_binding_status,
      updated_at = excluded.updated_at`,
    [
      id,
      input.accountId,
      input.yardId,
      input.areaId,
      input.kind,
      input.driverId,
      input.model,
      input.displayName.trim(),
      JSON.stringify(capabilities),
      Number(homeVisible),
      input.cloudBound ? input.deviceId.trim() : null,
      input.cloudBound ? 'bound' : 'pending',
      now,
      now,
    ],
  )
}
