import { readFileSync, writeFileSync } from 'node:fs'
import { afterEach, expect, test } from 'vitest'
import { lightStrip } from './database.fixture'
import { closeLocalDatabaseForTests, getLocalDatabase } from './local-database'
import { LocalDeviceRepository } from './local-device-repository'
import { OfflineWorkspaceRepository } from './offline-workspace-repository'

afterEach(closeLocalDatabaseForTests)

const devices = new LocalDeviceRepository()
const workspaces = new OfflineWorkspaceRepository()

async function storeSomething() {
  const device = await devices.save(lightStrip())
  const yard = { id: 'yard', name: 'Front yard' }
  const workspace = { accountId: 'account', activeYardId: null, profile: null, areasByYard: {}, syncedAt: 1 }
  await workspaces.save({ ...workspace, yards: [yard as never] })
  return device
}

/** Overwrites a page while the app is closed. */
async function damage(pageOf: (numberOf: (table: string) => Promise<number>) => Promise<number>) {
  const database = await getLocalDatabase()
  const read = async (sql: string) => Object.values((await database.execute(sql)).rows[0] ?? {})
  const page = await pageOf(async (table) =>
    Number((await read(`SELECT rootpage FROM sqlite_schema WHERE name = '${table}'`))[0]),
  )
  const pageSize = Number((await read('PRAGMA page_size'))[0])
  const path = String((await read('PRAGMA database_list'))[2])
  await closeLocalDatabaseForTests()
  const bytes = readFileSync(path)
  writeFileSync(path, bytes.fill(0xff, (page - 1) * pageSize, page * pageSize))
}

test('of a damaged database everything stays that can be read', async () => {
  const device = await storeSomething()
  await damage((numberOf) => numberOf('offline_workspace_cache'))

  expect(await workspaces.get('account')).toBeNull()
  expect(await devices.getById(device.id)).toEqual(device)
  await storeSomething()
  expect(await workspaces.get('account')).toMatchObject({ yards: [{ name: 'Front yard' }] })
})

test('a write that meets the damage goes into the new database', async () => {
  const device = await storeSomething()
  await damage((numberOf) => numberOf('offline_workspace_cache'))
  await storeSomething()
  expect(await workspaces.get('account')).toMatchObject({ yards: [{ name: 'Front yard' }] })
  expect(await devices.getById(device.id)).toMatchObject({ id: device.id })
})

test('a file that is no database any more makes room for a new one', async () => {
  const device = await storeSomething()
  await damage(async () => 1)
  expect(await devices.getById(device.id)).toBeNull()
  expect(await devices.save(lightStrip())).toMatchObject({ displayName: 'Hedge' })
})
