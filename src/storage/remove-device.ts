// Removes a device with everything on this phone that refers to it. Most of it goes with the device's row, by the
// tables' own cascades; schedules and scene actions name their devices inside their JSON and are looked through here.

import { isPlainRecord, type LocalDevice } from '../domain'
import type { SqlExecutor } from '../platform/sqlite'
import type { DeviceKey } from './ble-bindings'
import type { LocalDatabase } from './local-database'
import {
  type LocalDeviceRemoval,
  localScheduleReferencesDevices,
  publishLocalDeviceRemoval,
} from './local-device-removals'
import { parseStored } from './stored-json'

/** What lies outside the database and is the caller's to clean up. */
export type LocalDeviceRemovalResult = {
  credentialAlias: string | null
  photoPaths: string[]
}

/** Lets a removal go ahead only while the device is as the caller last saw it and the caller's yard is still open. */
export type RemovalGuard = {
  expected: Pick<LocalDevice, 'updatedAt' | 'cloudDeviceId' | 'cloudBindingStatus'>
  isCurrent: () => boolean
}

/** Null when the guard stopped the removal. */
export async function removeDevice(
  database: LocalDatabase,
  key: DeviceKey,
  guard?: RemovalGuard,
): Promise<LocalDeviceRemovalResult | null> {
  const { accountId, yardId, id } = key
  const removed = await database.transaction(async (transaction) => {
    const device = await findRemovable(transaction, key)
    if (guard && !(device && allows(guard, device))) return null
    if (!device) throw new Error('local_device_not_found')

    const deviceIds = new Set([id, device.cloudDeviceId ?? id])
    const photoPaths = await selectPhotoPaths(transaction, id)
    const removedScheduleIds = await removeSchedules(transaction, key, deviceIds)
    await removeSceneActions(transaction, key, deviceIds)
    await removeDiyPrograms(transaction, key)
    await transaction.execute('DELETE FROM local_devices WHERE id = ?', [id])
    await removeEmptyScenesAndGroups(transaction, key)
    return {
      result: { credentialAlias: device.credentialAlias, photoPaths },
      removal: { accountId, yardId, deviceIds: [...deviceIds], removedScheduleIds },
    }
  })

  if (!removed) return null
  publishLocalDeviceRemoval(removed.removal)
  return removed.result
}

/**
 * For a device that the cloud has in another yard now. It keeps what belongs to itself, and its designs; the old yard's
 * schedules, scenes and groups lose it.
 */
export async function leaveYard(
  executor: SqlExecutor,
  { accountId, yardId, id, cloudDeviceId }: LocalDevice,
  newYardId: string,
): Promise<LocalDeviceRemoval> {
  const key = { accountId, yardId, id }
  const deviceIds = new Set([id, cloudDeviceId ?? id])
  const removedScheduleIds = await removeSchedules(executor, key, deviceIds)
  await removeSceneActions(executor, key, deviceIds)
  await executor.execute('DELETE FROM local_light_group_members WHERE device_id = ?', [id])
  await executor.execute('UPDATE light_diy_programs SET yard_id = ? WHERE device_id = ?', [newYardId, id])
  await removeEmptyScenesAndGroups(executor, key)
  return { accountId, yardId, deviceIds: [...deviceIds], removedScheduleIds }
}

type Removable = RemovalGuard['expected'] & { credentialAlias: string | null }

/** Reads no JSON, so a device with a broken record can be removed too. */
async function findRemovable(executor: SqlExecutor, { accountId, yardId, id }: DeviceKey) {
  const { rows } = await executor.execute(
    `SELECT updated_at AS updatedAt, cloud_device_id AS cloudDeviceId,
      cloud_binding_status AS cloudBindingStatus, credential_alias AS credentialAlias
    FROM local_devices LEFT JOIN local_transport_bindings ON device_id = id AND route = 'ble'
    WHERE id = ? AND account_id = ? AND yard_id = ?`,
    [id, accountId, yardId],
  )
  return (rows as Removable[])[0] ?? null
}

function allows({ expected, isCurrent }: RemovalGuard, device: Removable) {
  return (
    isCurrent() &&
    device.updatedAt === expected.updatedAt &&
    device.cloudDeviceId === expected.cloudDeviceId &&
    device.cloudBindingStatus === expected.cloudBindingStatus
  )
}

async function selectPhotoPaths(executor: SqlExecutor, deviceId: string) {
  const { rows } = await executor.execute(
    `SELECT photo_path AS photoPath FROM tidro_sites WHERE device_id = ? AND photo_path <> '' ORDER BY site_number`,
    [deviceId],
  )
  return [...new Set((rows as { photoPath: string }[]).map((row) => row.photoPath))]
}

type ScheduleRow = { id: string; targetKind: string; targetId: string; definitionJson: string }

/** Gives the ids of the schedules that went. */
async function removeSchedules(
  executor: SqlExecutor,
  { accountId, yardId }: DeviceKey,
  deviceIds: ReadonlySet<string>,
) {
  const { rows } = await executor.execute(
    `SELECT id, target_kind AS targetKind, target_id AS targetId, definition_json AS definitionJson
    FROM local_schedules WHERE account_id = ? AND yard_id = ?`,
    [accountId, yardId],
  )
  const ids = (rows as ScheduleRow[]).filter((row) => actsOn(row, deviceIds)).map((row) => row.id)
  for (const id of ids) {
    await executor.execute('DELETE FROM local_schedules WHERE account_id = ? AND yard_id = ? AND id = ?', [
      accountId,
      yardId,
      id,
    ])
  }
  return ids
}

function actsOn({ targetKind, targetId, definitionJson }: ScheduleRow, deviceIds: ReadonlySet<string>) {
  if (targetKind === 'device' && deviceIds.has(targetId)) return true
  if (targetKind === 'multi-channel-selection') {
    // A channel is stored as "<device id>:channel:<number>".
    if ([...deviceIds].some((id) => targetId.startsWith(`${id}:channel:`))) return true
  }
  return localScheduleReferencesDevices(parseStored(definitionJson), deviceIds)
}

async function removeSceneActions(
  executor: SqlExecutor,
  { accountId, yardId }: DeviceKey,
  deviceIds: ReadonlySet<string>,
) {
  const { rows } = await executor.execute(
    `SELECT scene_id AS sceneId, action_order AS actionOrder, command_json AS commandJson
    FROM local_scene_actions JOIN local_scenes ON local_scenes.id = scene_id
    WHERE account_id = ? AND yard_id = ?`,
    [accountId, yardId],
  )
  for (const action of rows as { sceneId: string; actionOrder: number; commandJson: string }[]) {
    if (!targets(parseStored(action.commandJson), deviceIds)) continue
    await executor.execute('DELETE FROM local_scene_actions WHERE scene_id = ? AND action_order = ?', [
      action.sceneId,
      action.actionOrder,
    ])
  }
}

function targets(command: unknown, deviceIds: ReadonlySet<string>) {
  if (!isPlainRecord(command) || !isPlainRecord(command.target)) return false
  const { deviceId } = command.target
  return typeof deviceId === 'string' && deviceIds.has(deviceId)
}

/** Without this the programs would stay and only lose their device. */
async function removeDiyPrograms(executor: SqlExecutor, { accountId, yardId, id }: DeviceKey) {
  await executor.execute(
    'DELETE FROM light_diy_programs WHERE account_id = ? AND yard_id = ? AND device_id = ?',
    [accountId, yardId, id],
  )
}

/** Scenes and groups are saved with something in them, so empty ones come from removals only. */
async function removeEmptyScenesAndGroups(executor: SqlExecutor, { accountId, yardId }: DeviceKey) {
  await executor.execute(
    `DELETE FROM local_scenes WHERE account_id = ? AND yard_id = ?
      AND id NOT IN (SELECT scene_id FROM local_scene_actions)`,
    [accountId, yardId],
  )
  await executor.execute(
    `DELETE FROM local_light_groups WHERE account_id = ? AND yard_id = ?
      AND id NOT IN (SELECT group_id FROM local_light_group_members)`,
    [accountId, yardId],
  )
}
