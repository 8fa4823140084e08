// Keeps the local mirror of a device that the cloud lists. A device that was added over Bluetooth keeps what
// this phone learnt from the device itself. Each account on this phone has a mirror of its own.

import type { LocalDevice, LocalDeviceKind, PlainRecord } from '../domain'
import type { SqlExecutor } from '../platform/sqlite'
import {
  findDeviceByCloudId,
  findDeviceById,
  findDeviceInYard,
  marks,
  normalizeHardwareId,
  selectDevices,
} from './device-rows'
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
  /** By which a phone that has never met the device finds it nearby. */
  hardwareId?: string | null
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
 * The same for many, in a few statements. One that can't be stored leaves the others, and one that the cloud tells
 * nothing new of stays as it is: devices are listed by their last change.
 */
export async function syncCloudDevices(
  database: LocalDatabase,
  inputs: readonly CloudDeviceSyncInput[],
  now: number,
): Promise<PromiseSettledResult<LocalDevice>[]> {
  const results = await database.transaction(async (transaction) => {
    const together = await syncTogether(transaction, inputs, now).catch(() => null)
    if (together) return together
    const results: PromiseSettledResult<Synced>[] = []
    for (const input of inputs) results.push(...(await Promise.allSettled([sync(transaction, input, now)])))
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

/** Null, or a failure that leaves nothing behind, where the devices have to be looked at one by one. */
async function syncTogether(
  transaction: SqlExecutor,
  inputs: readonly CloudDeviceSyncInput[],
  now: number,
): Promise<PromiseSettledResult<Synced>[] | null> {
  if (inputs.length === 0) return []
  const cloudIds = inputs.map(({ deviceId }) => deviceId.trim())
  const known = await selectDevices(
    transaction,
    `id IN (${marks(cloudIds)}) OR cloud_device_id IN (${marks(cloudIds)})`,
    [...cloudIds, ...cloudIds],
  )
  const mirrors = inputs.map((input) => {
    checkInput(input)
    const { accountId, deviceId, cloudBound } = input
    const isBound = (device: LocalDevice) =>
      device.accountId === accountId && device.cloudDeviceId === deviceId.trim()
    const stored = (cloudBound && known.find(isBound)) || known.find(({ id }) => id === deviceId)
    return { input, ...mirrorOf(input, stored ?? null) }
  })
  if (mirrors.some(({ input, stored }) => stored && stored.yardId !== input.yardId)) return null

  const news = mirrors.filter(tellsNews)
  if (news.length > 0) await writeMirrors(transaction, news, now)
  const ids = mirrors.map(({ id }) => id)
  const saved = await selectDevices(transaction, `id IN (${marks(ids)})`, ids)
  const savedById = new Map(saved.map((device) => [device.id, device]))
  return mirrors.map(({ id }) => {
    const device = savedById.get(id)
    if (!device) return { status: 'rejected', reason: new Error('local_device_save_failed') }
    return { status: 'fulfilled', value: { saved: device, departure: null } }
  })
}

function checkInput({ deviceId, accountId, yardId, displayName }: CloudDeviceSyncInput) {
  if (!deviceId.trim()) throw new Error('cloud_device_id_required')
  if (!accountId.trim()) throw new Error('account_id_required')
  if (!yardId.trim()) throw new Error('yard_id_required')
  if (!displayName.trim()) throw new Error('device_name_required')
}

async function sync(transaction: SqlExecutor, input: CloudDeviceSyncInput, now: number): Promise<Synced> {
  checkInput(input)
  const { accountId, deviceId, cloudBound } = input
  const bound = cloudBound ? await findDeviceByCloudId(transaction, accountId, deviceId) : null
  const { id, stored } = mirrorOf(input, bound ?? (await findDeviceById(transaction, deviceId)))
  const write = async () => {
    await writeMirrors(transaction, [{ input, id, stored }], now)
    const saved = await findDeviceInYard(transaction, input.accountId, input.yardId, id)
    if (!saved) throw new Error('local_device_save_failed')
    return saved
  }
  if (!stored || stored.yardId === input.yardId) return { saved: await write(), departure: null }

  return asWhole(transaction, async () => {
    const departure = await leaveYard(transaction, stored, input.yardId)
    return { saved: await write(), departure }
  })
}

/** Undoes every step when one fails, and leaves the rest of the transaction alone. */
async function asWhole<Result>(transaction: SqlExecutor, work: () => Promise<Result>): Promise<Result> {
  await transaction.execute('SAVEPOINT device')
  try {
    return await work()
  } catch (failure) {
    await transaction.execute('ROLLBACK TO device')
    throw failure
  } finally {
    await transaction.execute('RELEASE device')
  }
}

type Mirror = {
  /** The local one. */
  id: string
  /** As it was before. */
  stored: LocalDevice | null
}

/** Takes the device with this cloud id, or else with this id. */
function mirrorOf(
  { accountId, yardId, deviceId, cloudBound, kind, driverId }: CloudDeviceSyncInput,
  stored: LocalDevice | null,
): Mirror {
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

function tellsNews({ input, stored }: Mirror & { input: CloudDeviceSyncInput }): boolean {
  if (!stored) return true
  const { deviceId, areaId, model, displayName, cloudBound, capabilities = {}, homeVisible } = input
  const isOther = (told: unknown, known: unknown) => JSON.stringify(told) !== JSON.stringify(known)
  const hardwareId = hardwareIdOf(input) ?? stored.hardwareId
  return (
    areaId !== stored.areaId ||
    displayName.trim() !== stored.displayName ||
    (stored.identityQuality === 'provisional' &&
      (model !== stored.model || hardwareId !== stored.hardwareId)) ||
    (cloudBound ? 'bound' : 'pending') !== stored.cloudBindingStatus ||
    (cloudBound ? deviceId.trim() : null) !== stored.cloudDeviceId ||
    (homeVisible ?? stored.homeVisible) !== stored.homeVisible ||
    Object.entries(capabilities).some(([name, told]) => isOther(told, stored.capabilities[name]))
  )
}

const hardwareIdOf = ({ hardwareId }: CloudDeviceSyncInput) =>
  hardwareId?.trim() ? normalizeHardwareId(hardwareId) : null

async function writeMirrors(
  executor: SqlExecutor,
  mirrors: readonly (Mirror & { input: CloudDeviceSyncInput })[],
  now: number,
) {
  const row = `(?, ?, ?, ?, ?, ?, ?, ?, ?, 'provisional', 1, ?, ?, ?, ?, ?, ?)`
  await executor.execute(
    `INSERT INTO local_devices (
      id, account_id, yard_id, area_id, kind, driver_id, model, display_name, hardware_id, identity_quality,
      capability_schema_version, capability_json, home_visible, cloud_device_id, cloud_binding_status,
      created_at, updated_at
    ) VALUES ${mirrors.map(() => row).join()}
    ON CONFLICT (id) DO UPDATE SET
      yard_id = excluded.yard_id,
      area_id = excluded.area_id,
      model = CASE identity_quality WHEN 'provisional' THEN excluded.model ELSE model END,
      display_name = excluded.display_name,
      hardware_id = CASE identity_quality
        WHEN 'provisional' THEN COALESCE(excluded.hardware_id, hardware_id) ELSE hardware_id END,
      capability_json = excluded.capability_json,
      home_visible = excluded.home_visible,
      cloud_device_id = excluded.cloud_device_id,
      cloud_binding_status = excluded.cloud_binding_status,
      updated_at = excluded.updated_at`,
    mirrors.flatMap(({ id, input, stored }) => [
      id,
      input.accountId,
      input.yardId,
      input.areaId,
      input.kind,
      input.driverId,
      input.model,
      input.displayName.trim(),
      hardwareIdOf(input),
      JSON.stringify(input.capabilities ?? stored?.capabilities ?? {}),
      Number(input.homeVisible ?? stored?.homeVisible ?? true),
      input.cloudBound ? input.deviceId.trim() : null,
      input.cloudBound ? 'bound' : 'pending',
      now,
      now,
    ]),
  )
}
