// Stores a device that was added on this phone. When the same device is stored already, under its hardware id
// or its cloud id, that record takes the new values.

import type {
  CloudBindingStatus,
  IdentityQuality,
  LocalDevice,
  LocalDeviceEndpoint,
  LocalDeviceKind,
  PlainRecord,
} from '../domain'
import type { SqlExecutor } from '../platform/sqlite'
import {
  findDeviceByCloudId,
  findDeviceByHardwareId,
  findDeviceById,
  findDeviceInYard,
  normalizeHardwareId,
} from './device-rows'
import type { LocalDatabase } from './local-database'
import { createLocalUuid } from './local-ids'

/**
 * What saveDevice takes from its caller. Text may arrive with stray spaces and optional fields may
 * be missing; checkInput settles both before anything reaches the database.
 */
export type LocalDeviceSaveInput = {
  /** For a device that is not stored yet. */
  id?: string
  accountId: string
  yardId: string
  areaId: string | null
  kind: LocalDeviceKind
  driverId: string
  model: string
  displayName: string
  /** A stable device needs one. */
  hardwareId?: string | null
  /**
   * Only "stable" lets the hardware id find a stored record. With any other quality the hardware
   * id is still written to the row, but never used for matching.
   */
  identityQuality: IdentityQuality
  capabilitySchemaVersion: number
  capabilities: PlainRecord
  homeVisible: boolean
  peripheralLocator: string
  credentialAlias: string | null
  /** Goes with the status "bound", and only with it. */
  cloudDeviceId?: string | null
  /**
   * Left out, it counts as "local-only".
   */
  cloudBindingStatus?: CloudBindingStatus
  /** Replace the stored ones, even when there are none; left out, the stored ones stay. */
  endpoints?: readonly Omit<LocalDeviceEndpoint, 'deviceId'>[]
}

/** The input with its names and ids in the form in which they are stored. */
type DeviceToSave = LocalDeviceSaveInput & {
  hardwareId: string | null
  cloudDeviceId: string | null
  cloudBindingStatus: CloudBindingStatus
}

/**
 * Checks the input first, so bad input fails before a transaction is opened. Looking up, writing
 * and reading back then share one transaction, so that the record found is still the one being
 * written.
 */
export async function saveDevice(
  database: LocalDatabase,
  input: LocalDeviceSaveInput,
  now: number,
): Promise<LocalDevice> {
  const device = checkInput(input)
  return database.transaction(async (transaction) => {
    const stored = await findSameDevice(transaction, device)
    // A stored record's id wins over the one passed in: if the device is stored as "a" and the
    // input says "b", row "a" is updated and "b" is ignored. A new id is made only when neither
    // exists.
    const id = stored?.id ?? device.id ?? createLocalUuid()
    // Has to come before the write. The insert turns into an update when the id is taken, and
    // would otherwise put this device's values into a row of another account or yard.
    await assertIdIsOurs(transaction, id, device)

    await writeDevice(transaction, id, device, now)
    await writeBleBinding(transaction, id, device, now)
    // An empty list is truthy, so [] removes the stored endpoints, while undefined leaves them
    // alone.
    if (device.endpoints) await replaceEndpoints(transaction, id, device.endpoints)

    // Read back rather than built from the input, because an updated row keeps values the input
    // doesn't have, such as its creation time.
    const saved = await findDeviceInYard(transaction, device.accountId, device.yardId, id)
    if (!saved) throw new Error('local_device_save_failed')
    return saved
  })
}

function checkInput(input: LocalDeviceSaveInput): DeviceToSave {
  const displayName = input.displayName.trim()
  const peripheralLocator = input.peripheralLocator.trim()
  // With || instead of ??, a blank id such as "  " becomes null too and counts as no cloud id in
  // the checks below.
  const cloudDeviceId = input.cloudDeviceId?.trim() || null
  const cloudBindingStatus = input.cloudBindingStatus ?? 'local-only'

  if (!input.accountId.trim()) throw new Error('account_id_required')
  if (!input.yardId.trim()) throw new Error('yard_id_required')
  if (!displayName) throw new Error('device_name_required')
  if (!peripheralLocator) throw new Error('peripheral_locator_required')
  if (input.identityQuality === 'stable' && !input.hardwareId?.trim()) {
    throw new Error('stable_hardware_id_required')
  }
  // These two checks tie id and status together: "bound" without an id fails, and so does
  // "local-only" with the id "c1".
  if (cloudBindingStatus === 'bound' && !cloudDeviceId) throw new Error('cloud_device_id_required')
  if (cloudBindingStatus !== 'bound' && cloudDeviceId) throw new Error('cloud_binding_status_invalid')
  assertEndpointIds(input.endpoints ?? [])

  const hardwareId = input.hardwareId ? normalizeHardwareId(input.hardwareId) : null
  // The spread comes first so that the cleaned values replace the raw ones.
  return { ...input, displayName, peripheralLocator, hardwareId, cloudDeviceId, cloudBindingStatus }
}

/**
 * Ids are compared trimmed, so "left" and " left " count as duplicates. A blank one is refused as
 * well.
 */
function assertEndpointIds(endpoints: readonly { endpointId: string }[]) {
  const seen = new Set<string>()
  for (const { endpointId } of endpoints) {
    const id = endpointId.trim()
    if (!id) throw new Error('endpoint_id_required')
    if (seen.has(id)) throw new Error('duplicate_endpoint_id')
    seen.add(id)
  }
}

/**
 * Looks for the device under both of its identities and returns the record to update, or null for
 * a new device. It throws where updating the record found would turn it into something else.
 */
async function findSameDevice(executor: SqlExecutor, device: DeviceToSave) {
  const byHardware =
    device.hardwareId && device.identityQuality === 'stable'
      ? await findDeviceByHardwareId(executor, device.accountId, device.hardwareId)
      : null
  const byCloud = device.cloudDeviceId
    ? await findCloudDevice(executor, device.accountId, device.cloudDeviceId)
    : null
  // Each id leads to a different record. One save can't update both, and picking either would
  // leave two records claiming the same device.
  if (byHardware && byCloud && byHardware.id !== byCloud.id) {
    throw new Error('local_device_cloud_identity_conflict')
  }

  const stored = byHardware ?? byCloud
  if (!stored) return null
  // Saving never moves a device to another yard; that has to be refused here, since the lookups go
  // by account and not by yard.
  if (stored.yardId !== device.yardId) throw new Error('stable_device_owned_by_another_workspace')
  if (stored.kind !== device.kind || stored.driverId !== device.driverId) {
    throw new Error('stable_device_driver_conflict')
  }
  return stored
}

/** A device that came from the cloud first has its cloud id as its local id too, on this phone's first account. */
async function findCloudDevice(executor: SqlExecutor, accountId: string, cloudDeviceId: string) {
  // The bound record comes first; a row whose local id equals the cloud id is the fallback. If
  // that row belongs to another account the result is null, and the device is saved as a new one.
  const bound = await findDeviceByCloudId(executor, accountId, cloudDeviceId)
  if (bound) return bound
  const mirrored = await findDeviceById(executor, cloudDeviceId)
  return mirrored?.accountId === accountId ? mirrored : null
}

/**
 * Passes when the id is free or its row is in the same account and yard. So an id given by the
 * caller can also update a row that neither identity led to.
 */
async function assertIdIsOurs(executor: SqlExecutor, id: string, { accountId, yardId }: DeviceToSave) {
  const holder = await findDeviceById(executor, id)
  if (!holder) return
  if (holder.accountId !== accountId) throw new Error('local_device_id_owned_by_another_account')
  if (holder.yardId !== yardId) throw new Error('local_device_id_owned_by_another_workspace')
}

/**
 * Inserts the row or, if the id exists, overwrites it. account_id and created_at are missing from
 * the update list on purpose: they stay as first stored. Everything else is replaced, nulls
 * included, so a save without a hardware id clears the stored one.
 */
async function writeDevice(executor: SqlExecutor, id: string, device: DeviceToSave, now: number) {
  await executor.execute(
    `INSERT INTO local_devices (
      id, account_id, yard_id, area_id, kind, driver_id, model, display_name, hardware_id, identity_quality,
      capability_schema_version, capability_json, home_visible, cloud_device_id, cloud_binding_status,
      created_at, updated_at
    ) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?, ?)
    ON CONFLICT (id) DO UPDATE SET
      yard_id = excluded.yard_id,
      area_id = excluded.area_id,
      kind = excluded.kind,
      driver_id = excluded.driver_id,
      model = excluded.model,
      display_name = excluded.display_name,
      hardware_id = excluded.hardware_id,
      identity_quality = excluded.identity_quality,
      capability_schema_version = excluded.capability_schema_version,
      capability_json = excluded.capability_json,
      home_visible = excluded.home_visible,
      cloud_device_id = excluded.cloud_device_id,
      cloud_binding_status = excluded.cloud_binding_status,
      updated_at = excluded.updated_at`,
    [
      id,
      device.accountId,
      device.yardId,
      device.areaId,
      device.kind,
      device.driverId,
      device.model,
      device.displayName,
      device.hardwareId,
      device.identityQuality,
      device.capabilitySchemaVersion,
      JSON.stringify(device.capabilities),
      Number(device.homeVisible),
      device.cloudDeviceId,
      device.cloudBindingStatus,
      now,
      now,
    ],
  )
}

/**
 * A device has one row per route, so adding it again replaces the locator, the credential alias
 * (even with null) and the time of discovery.
 */
async function writeBleBinding(executor: SqlExecutor, deviceId: string, device: DeviceToSave, now: number) {
  await executor.execute(
    `INSERT INTO local_transport_bindings (
      device_id, route, peripheral_locator, credential_alias, last_discovered_at
    ) VALUES (?, 'ble', ?, ?, ?)
    ON CONFLICT (device_id, route) DO UPDATE SET
      peripheral_locator = excluded.peripheral_locator,
      credential_alias = excluded.credential_alias,
      last_discovered_at = excluded.last_discovered_at`,
    [deviceId, device.peripheralLocator, device.credentialAlias, now],
  )
}

async function replaceEndpoints(
  executor: SqlExecutor,
  deviceId: string,
  endpoints: readonly Omit<LocalDeviceEndpoint, 'deviceId'>[],
) {
  // Deleting first drops endpoints that are no longer listed and keeps the inserts from meeting
  // old rows with the same ids.
  await executor.execute('DELETE FROM local_device_endpoints WHERE device_id = ?', [deviceId])
  for (const endpoint of endpoints) {
    await executor.execute(
      `INSERT INTO local_device_endpoints (
        device_id, endpoint_id, display_name, area_id, sort_order, enabled, metadata_json
      ) VALUES (?, ?, ?, ?, ?, ?, ?)`,
      [
        deviceId,
        endpoint.endpointId,
        endpoint.displayName,
        endpoint.areaId,
        endpoint.sortOrder,
        Number(endpoint.enabled),
        JSON.stringify(endpoint.metadata),
      ],
    )
  }
}
