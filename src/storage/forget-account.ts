// Clears away what a deleted account has on this phone: nobody could ever sign in again to see or remove it.

import type { LocalDatabase } from './local-database'

/** Of one device, what lies outside the database and is the caller's to clean up. */
export type ForgottenDevice = { id: string; credentialAlias: string | null }

/** All that belongs to a device goes with it, by the tables' own cascades. */
const tables = [
  'offline_workspace_cache',
  'local_devices',
  'light_diy_programs',
  'tidro_program_backups',
  'local_light_groups',
  'local_scenes',
  'local_schedules',
  'device_onboarding_journal',
]

export async function forgetAccount(database: LocalDatabase, accountId: string): Promise<ForgottenDevice[]> {
  return database.transaction(async (transaction) => {
    const { rows } = await transaction.execute(
      `SELECT id, credential_alias AS credentialAlias
      FROM local_devices LEFT JOIN local_transport_bindings ON device_id = id AND route = 'ble'
      WHERE account_id = ?`,
      [accountId],
    )
    for (const table of tables) {
      await transaction.execute(`DELETE FROM ${table} WHERE account_id = ?`, [accountId])
    }
    return rows as ForgottenDevice[]
  })
}
