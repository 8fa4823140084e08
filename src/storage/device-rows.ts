// Reads devices out of their tables; the columns take the names of the records' fields on the way.

import {
  type BleBinding,
  isPlainRecord,
  type LocalDevice,
  type LocalDeviceEndpoint,
  type PlainRecord,
} from '../domain'
import type { SqlExecutor, SqlValue } from '../platform/sqlite'
import { parseStored } from './stored-json'

/**
 * The row as SQLite hands it over: capabilities is still JSON text and homeVisible a number. The
 * other fields keep the types of LocalDevice, so each column must be selected under its field's
 * exact name; the cast in selectDevices would hide a wrong alias.
 */
type DeviceRow = Omit<LocalDevice, 'capabilities' | 'homeVisible'> & {
  capabilities: string
  homeVisible: number
}

/**
 * Here the JSON column has a name of its own, metadataJson, and the record's metadata is built
 * from it in selectEndpoints.
 */
type EndpointRow = Omit<LocalDeviceEndpoint, 'enabled' | 'metadata'> & {
  enabled: number
  metadataJson: string
}

/** The condition is SQL over "local_devices" and may end with an order. */
export async function selectDevices(
  executor: SqlExecutor,
  condition: string,
  params: readonly SqlValue[],
): Promise<LocalDevice[]> {
  // The condition becomes part of the SQL text, and only params are bound, in the order of its
  // question marks. Values therefore belong in params, not in the condition. The JSON column is
  // named capabilities from the start, so the parsed record can simply take the text's place in
  // the same row object.
  const { rows } = await executor.execute(
    `SELECT id, account_id AS accountId, yard_id AS yardId, area_id AS areaId, kind, driver_id AS driverId, model,
      display_name AS displayName, hardware_id AS hardwareId, identity_quality AS identityQuality,
      capability_schema_version AS capabilitySchemaVersion, capability_json AS capabilities,
      home_visible AS homeVisible, cloud_device_id AS cloudDeviceId, cloud_binding_status AS cloudBindingStatus,
      created_at AS createdAt, updated_at AS updatedAt
    FROM local_devices WHERE ${condition}`,
    params,
  )
  // The rows are ours: to copy a thousand of them takes longer than to read them.
  return (rows as DeviceRow[]).map((row) =>
    Object.assign(row, { capabilities: parseRecord(row.capabilities), homeVisible: row.homeVisible === 1 }),
  )
}

/**
 * LIMIT 1 is put after the whole condition, so an ORDER BY in it decides which of several rows is
 * given. A condition that ends with a LIMIT of its own would make the SQL invalid. Without a match
 * the result is null.
 */
async function selectDevice(executor: SqlExecutor, condition: string, params: readonly SqlValue[]) {
  const [device] = await selectDevices(executor, `${condition} LIMIT 1`, params)
  return device ?? null
}

/**
 * Looks in all accounts and yards; findDeviceInYard is the one that keeps to a single yard.
 */
export function findDeviceById(executor: SqlExecutor, id: string) {
  return selectDevice(executor, 'id = ?', [id])
}

/** Takes the device's cloud id as well: controllers are known by it everywhere. */
export function findDeviceInYard(executor: SqlExecutor, accountId: string, yardId: string, id: string) {
  // If the id is one device's own and another's cloud id, the first must win: "id = ?" gives 1 for
  // it and 0 for the other, and DESC puts the 1 first. This is why the id is bound three times.
  // The brackets keep the account and yard tests valid for both sides of the OR.
  return selectDevice(
    executor,
    '(id = ? OR cloud_device_id = ?) AND account_id = ? AND yard_id = ? ORDER BY id = ? DESC',
    [id, id, accountId, yardId, id],
  )
}

/**
 * Hardware ids that aren't marked stable find nothing. A blank id throws at once, before there is
 * a promise that could reject.
 */
export function findDeviceByHardwareId(executor: SqlExecutor, accountId: string, hardwareId: string) {
  return selectDevice(executor, `account_id = ? AND hardware_id = ? AND identity_quality = 'stable'`, [
    accountId,
    normalizeHardwareId(hardwareId),
  ])
}

/**
 * Only trimmed: unlike a hardware id, a cloud id keeps its case.
 */
export function findDeviceByCloudId(executor: SqlExecutor, accountId: string, cloudDeviceId: string) {
  return selectDevice(executor, 'account_id = ? AND cloud_device_id = ?', [accountId, cloudDeviceId.trim()])
}

/** Several devices may share a locator; the one changed last is given. */
export function findDeviceByLocator(
  executor: SqlExecutor,
  locator: string,
  condition: string,
  params: readonly SqlValue[],
) {
  // The caller's question marks come before the locator's in the text, so params must come first
  // here too. The condition is joined by AND, so one with an OR needs brackets around it.
  return selectDevice(
    executor,
    `${condition} AND id IN (
      SELECT device_id FROM local_transport_bindings WHERE route = 'ble' AND LOWER(peripheral_locator) = LOWER(?)
    ) ORDER BY updated_at DESC`,
    [...params, locator.trim()],
  )
}

/**
 * Takes the first binding if there is one; no order is asked for.
 */
export async function findBleBinding(executor: SqlExecutor, deviceId: string): Promise<BleBinding | null> {
  const [binding] = await selectBleBindings(executor, 'device_id = ?', [deviceId])
  return binding ?? null
}

/**
 * An OR in the condition needs brackets, or rows of other routes would slip past the test for
 * 'ble'.
 */
export async function selectBleBindings(
  executor: SqlExecutor,
  condition: string,
  params: readonly SqlValue[],
): Promise<BleBinding[]> {
  const { rows } = await executor.execute(
    `SELECT device_id AS deviceId, route, peripheral_locator AS peripheralLocator,
      credential_alias AS credentialAlias, last_discovered_at AS lastDiscoveredAt
    FROM local_transport_bindings WHERE route = 'ble' AND ${condition}`,
    params,
  )
  // Nothing is converted here: the aliases alone make the rows into bindings.
  return rows as BleBinding[]
}

export async function selectEndpoints(
  executor: SqlExecutor,
  deviceId: string,
): Promise<LocalDeviceEndpoint[]> {
  // The endpoint id settles the order between endpoints with an equal sort_order, so that a list
  // doesn't change from one read to the next.
  const { rows } = await executor.execute(
    `SELECT device_id AS deviceId, endpoint_id AS endpointId, display_name AS displayName, area_id AS areaId,
      sort_order AS sortOrder, enabled, metadata_json AS metadataJson
    FROM local_device_endpoints WHERE device_id = ? ORDER BY sort_order, endpoint_id`,
    [deviceId],
  )
  // Taking metadataJson out of the rest keeps the raw text off the returned endpoint.
  return (rows as EndpointRow[]).map(({ enabled, metadataJson, ...endpoint }) => ({
    ...endpoint,
    enabled: enabled === 1,
    metadata: parseRecord(metadataJson),
  }))
}

/** One for each value of an "IN (…)". */
export const marks = (values: readonly unknown[]) => values.map(() => '?').join()

/** Hardware ids are stored and looked up trimmed and in upper case. */
export function normalizeHardwareId(hardwareId: string): string {
  // For example " ab12 " becomes "AB12". An id of nothing but spaces throws, so it can't be looked
  // up as if it named a device.
  const normal = hardwareId.trim().toUpperCase()
  if (!normal) throw new Error('hardware_id_empty')
  return normal
}

/**
 * Capabilities and metadata are read as records, so another JSON value, such as a bare number,
 * becomes an empty one.
 */
function parseRecord(json: string): PlainRecord {
  const value = parseStored(json)
  return isPlainRecord(value) ? value : {}
}
