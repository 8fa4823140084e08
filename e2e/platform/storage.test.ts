/*
 * Checks the local database in a real browser, through the functions that the test page puts on
 * its global object. Each test opens the page, works inside it with page.evaluate, and compares
 * plain values that come back to Node. Reloading the page stands for closing and reopening the
 * app: what is read afterwards must come from storage and not from memory.
 */
import { expect, type Page, test } from '@playwright/test'
import type { LocalDeviceSaveInput } from '../../src/storage/save-device'
import type { PagePlatform } from './page'

/**
 * Exists in the browser only, so it may be used inside page.evaluate callbacks but not in the
 * test's own code.
 */
declare const platform: PagePlatform

/**
 * Holds nothing but plain values, because page.evaluate has to carry it from Node into the page.
 */
const controller: LocalDeviceSaveInput = {
  id: 'controller',
  accountId: 'account',
  yardId: 'yard',
  areaId: null,
  kind: 'irrigation-controller',
  driverId: 'tidro-irrigation',
  model: 'RQ164TN',
  displayName: 'Vegetable beds',
  hardwareId: 'AA:BB:CC:DD:EE:01',
  identityQuality: 'stable',
  capabilitySchemaVersion: 1,
  capabilities: { valves: 4 },
  homeVisible: true,
  peripheralLocator: 'peripheral-1',
  credentialAlias: null,
  endpoints: [
    { endpointId: '1', displayName: 'Peas', areaId: null, sortOrder: 0, enabled: true, metadata: {} },
  ],
}

// Playwright gives each test a fresh browser context, so no test finds devices or tables of
// another.
test.beforeEach(({ page }) => page.goto('/'))

test('a device outlives the page, and takes all that is its own with it when it goes', async ({ page }) => {
  await page.evaluate((input) => platform.devices.save(input), controller)
  await page.reload()

  // One flat input is saved, but it is read back as device, binding and endpoints. The fields that
  // belong to the other two are taken out before the device is compared.
  const { endpoints: _, peripheralLocator: __, credentialAlias: ___, ...record } = controller
  expect(await storedController(page)).toMatchObject({
    device: record,
    binding: { peripheralLocator: 'peripheral-1' },
    endpoints: [{ displayName: 'Peas' }],
  })

  // Only the device is named here, yet its binding and endpoints must be gone too.
  await page.evaluate(() => platform.devices.removeScoped('account', 'yard', 'controller'))
  expect(await storedController(page)).toEqual({ device: null, binding: null, endpoints: [] })
})

test('a statement beside a failing transaction stays', async ({ page }) => {
  const outcome = await page.evaluate(async () => {
    const database = await platform.getLocalDatabase()
    await database.execute('CREATE TABLE notes (text TEXT)')
    // Not awaited, so that the next statement is issued while the transaction is still open.
    // Awaiting it here would test one after the other.
    const failing = database.transaction(async (transaction) => {
      await transaction.execute("INSERT INTO notes VALUES ('undone')")
      throw new Error('out of paper')
    })
    // Called on the database and not on the transaction, so the rollback must not take this row
    // along.
    const beside = database.execute("INSERT INTO notes VALUES ('kept')")
    const reason = await failing.catch((error: Error) => error.message)
    const { rowsAffected } = await beside
    const { rows } = await database.execute('SELECT text FROM notes')
    return { reason, rowsAffected, rows }
  })
  expect(outcome).toEqual({ reason: 'out of paper', rowsAffected: 1, rows: [{ text: 'kept' }] })
})

test('a page reads the database although the page before it was busy with it', async ({ page }) => {
  await page.evaluate(async () => {
    const database = await platform.getLocalDatabase()
    // Counting to a billion lasts far longer than the 300 ms below, so the reload meets a
    // statement that is still running. Its result is of no interest.
    void database.execute(`WITH RECURSIVE counted(number) AS (
      SELECT 1 UNION ALL SELECT number + 1 FROM counted WHERE number < 1000000000
    ) SELECT count(*) FROM counted`)
    // The page may go only once SQLite is counting.
    await new Promise((resolve) => setTimeout(resolve, 300))
  })
  await page.reload()
  // An empty answer is enough: it shows that the new page could open the database and read it.
  expect(await storedController(page)).toEqual({ device: null, binding: null, endpoints: [] })
})

/**
 * Reads the three parts in one visit to the page. Being a constant, it is set only after the tests
 * above are declared, which is early enough because they run later.
 */
const storedController = (page: Page) =>
  page.evaluate(async () => ({
    device: await platform.devices.getById('controller'),
    binding: await platform.devices.getBleBinding('controller'),
    endpoints: await platform.devices.listEndpoints('controller'),
  }))
