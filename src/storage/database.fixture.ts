// For the tests of anything that stores.

import { openDatabase } from '../platform/sqlite'
import { initializeLocalDatabase, type LocalDatabase } from './local-database'
import type { LocalDeviceSaveInput } from './save-device'

/** A new database in memory with the whole schema. */
export async function openTestDatabase(): Promise<LocalDatabase> {
  const database = await openDatabase(':memory:')
  await initializeLocalDatabase(database)
  return database
}

/** From now on there is no room for anything new. */
export async function fillPhone(database: LocalDatabase) {
  const { rows } = await database.execute(
    `SELECT name FROM sqlite_schema WHERE type = 'table' AND name NOT LIKE 'sqlite_%'`,
  )
  for (const { name } of rows) {
    for (const event of ['INSERT', 'UPDATE']) {
      await database.execute(`CREATE TRIGGER full_${name}_${event} AFTER ${event} ON ${name}
        BEGIN SELECT RAISE(ABORT, 'database or disk is full'); END`)
    }
  }
}

/** A light strip in the yard "yard" of the account "account", as it is saved when it was added. */
export function lightStrip(changes: Partial<LocalDeviceSaveInput> = {}): LocalDeviceSaveInput {
  return {
    id: 'strip',
    accountId: 'account',
    yardId: 'yard',
    areaId: null,
    kind: 'light-strip',
    driverId: 'strip-driver',
    model: 'Strip',
    displayName: 'Hedge',
    hardwareId: 'AA:BB:CC:DD:EE:01',
    identityQuality: 'stable',
    capabilitySchemaVersion: 1,
    capabilities: { colorModel: 'rgb' },
    homeVisible: true,
    peripheralLocator: 'peripheral-1',
    credentialAlias: null,
    ...changes,
  }
}
