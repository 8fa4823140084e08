// What changes later in a device's Bluetooth binding: the peripheral id that it answers to and its PIN.

import type { SqlExecutor } from '../platform/sqlite'
import { normalizeHardwareId } from './device-rows'
import type { LocalDatabase } from './local-database'

/**
 * All three parts must match: an id under another account or yard counts as not found.
 */
export type DeviceKey = { accountId: string; yardId: string; id: string }

/** For a known device that shows up under a new peripheral id. */
export async function updateLocator(
  executor: SqlExecutor,
  { accountId, yardId, id }: DeviceKey,
  locator: string,
  now: number,
) {
  // The subquery yields no id when account or yard differ, and a comparison with NULL matches no
  // row, so nothing is changed for a foreign device.
  const { rowsAffected } = await executor.execute(
    `UPDATE local_transport_bindings SET peripheral_locator = ?, last_discovered_at = ?
    WHERE route = 'ble' AND device_id = (
      SELECT id FROM local_devices WHERE id = ? AND account_id = ? AND yard_id = ?
    )`,
    [requireLocator(locator), now, id, accountId, yardId],
  )
  // Zero rows also means a known device that has no 'ble' binding yet; this function never creates
  // one.
  if (rowsAffected === 0) throw new Error('local_device_not_found')
}

/** For a device that was found again by its hardware id. */
export async function saveRecoveredIdentity(
  database: LocalDatabase,
  { accountId, yardId, id }: DeviceKey,
  identity: { hardwareId: string; locator: string },
  now: number,
) {
  const hardwareId = normalizeHardwareId(identity.hardwareId)
  // Checked before the transaction opens, so a blank locator fails before any statement has run.
  const locator = requireLocator(identity.locator)

  await database.transaction(async (transaction) => {
    // Searches the whole account, not just the yard. The device's own row is left out, so saving
    // the same hardware id again is no conflict.
    const others = await transaction.execute(
      `SELECT id FROM local_devices
      WHERE account_id = ? AND hardware_id = ? AND identity_quality = 'stable' AND id <> ?`,
      [accountId, hardwareId, id],
    )
    if (others.rows.length > 0) throw new Error('stable_device_identity_conflict')

    const { rowsAffected } = await transaction.execute(
      `UPDATE local_devices SET hardware_id = ?, identity_quality = 'stable', updated_at = ?
      WHERE id = ? AND account_id = ? AND yard_id = ?`,
      [hardwareId, now, id, accountId, yardId],
    )
    if (rowsAffected === 0) throw new Error('local_device_not_found')

    // Creates the binding if there is none. On an existing one only the two named columns change,
    // so a stored credential_alias survives.
    await transaction.execute(
      `INSERT INTO local_transport_bindings (device_id, route, peripheral_locator, last_discovered_at)
      VALUES (?, 'ble', ?, ?)
      ON CONFLICT (device_id, route) DO UPDATE SET
        peripheral_locator = excluded.peripheral_locator,
        last_discovered_at = excluded.last_discovered_at`,
      [id, locator, now],
    )
  })
}

/** With null the device has no PIN any more. */
export async function setCredentialAlias(
  database: LocalDatabase,
  { accountId, yardId, id }: DeviceKey,
  alias: string | null,
) {
  // Null stays null and clears the PIN, ' 1234 ' becomes '1234', and a string of blanks becomes ''
  // and is refused below.
  const trimmedAlias = alias?.trim() ?? null
  if (trimmedAlias === '') throw new Error('credential_alias_empty')

  await database.transaction(async (transaction) => {
    // The update below filters by device id alone, so account and yard have to be checked here
    // first.
    const devices = await transaction.execute(
      'SELECT 1 FROM local_devices WHERE id = ? AND account_id = ? AND yard_id = ?',
      [id, accountId, yardId],
    )
    if (devices.rows.length === 0) throw new Error('local_device_not_found')

    const { rowsAffected } = await transaction.execute(
      `UPDATE local_transport_bindings SET credential_alias = ? WHERE device_id = ? AND route = 'ble'`,
      [trimmedAlias, id],
    )
    if (rowsAffected === 0) throw new Error('ble_binding_not_found')
  })
}

/**
 * Returns the trimmed locator, which is what both callers store; blanks alone throw.
 */
function requireLocator(locator: string) {
  const trimmed = locator.trim()
  if (!trimmed) throw new Error('peripheral_locator_required')
  return trimmed
}
