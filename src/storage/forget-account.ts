// Clears away what a deleted account has on this phone: nobody could ever sign in again to see or remove it.

import type { LocalDatabase } from './local-database'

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

export async function forgetAccount(database: LocalDatabase, accountId: string) {
  await database.transaction(async (transaction) => {
    for (const table of tables) {
      await transaction.execute(`DELETE FROM ${table} WHERE account_id = ?`, [accountId])
    }
  })
}
