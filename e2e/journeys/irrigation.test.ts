// A controller with four valves in the raised beds.

import type { Page } from '@playwright/test'
import { expect, test } from './garden'

const pin = '2468'

/** Ends on the controller's own screen. */
async function addController(page: Page, name: string) {
  await page.getByRole('button', { name: 'Add device' }).first().tap()
  await page.getByPlaceholder('Search by model or name').fill('RQ164')
  await page.getByRole('button', { name: 'Add', exact: true }).tap()
  await page.getByRole('textbox', { name: 'Device name' }).fill(name)
  await page.getByRole('textbox', { name: /device PIN/ }).fill(pin)
  await page.getByRole('button', { name: 'Connect and add' }).tap()
  // Connecting and reading take a while, and so does the first look at a screen.
  await expect(page.getByRole('button', { name: 'Open Zone 2' })).toBeEnabled({ timeout: 15_000 })
}

test('zone 2 waters while the app is closed, and is stopped after the link was lost', async ({
  page,
  garden,
}) => {
  await garden.openAs('owner')
  await garden.devices(({ irrigation }) => {
    irrigation.state.pin = '2468'
  })
  await addController(page, 'Raised beds')
  await page.getByRole('button', { name: 'Open Zone 2' }).tap()
  await expect(page.getByText(/Irrigating · 4:5\d left/)).toBeVisible()
  await expect(page.getByRole('button', { name: 'Open Zone 3' })).toBeDisabled()
  expect(await garden.devices(({ irrigation }) => irrigation.openSiteMask)).toBe(0b0010)

  await page.reload()
  await page.getByText('Raised beds').first().tap()
  // A browser forgets PINs with its page.
  await page.getByRole('textbox', { name: '4-digit PIN' }).fill(pin)
  await page.getByRole('button', { name: 'Connect device' }).last().tap()
  await expect(page.getByText(/Irrigating · 4:\d\d left/)).toBeVisible({ timeout: 15_000 })

  await garden.devices(({ irrigation, radio }) => {
    irrigation.loseLink()
    radio.remove(irrigation.id)
  })
  await expect(page.getByText('Device not connected')).toBeVisible()
  await expect(page.getByText('closed')).toHaveCount(0)
  await garden.devices(({ irrigation, radio }) => radio.add(irrigation))
  await page.getByRole('button', { name: 'Connect device' }).tap()

  await page.getByRole('button', { name: 'Stop running zones' }).tap()
  await expect(page.getByText('Zone 2 · closed')).toBeVisible()
  expect(await garden.devices(({ irrigation }) => irrigation.openSiteMask)).toBe(0)
  await page.getByRole('tab', { name: 'History' }).tap()
  await expect(page.getByText('Cancelled manually')).toBeVisible()
})

test('a bed gets its name and its minutes, and another one a rest', async ({ page, garden }) => {
  await garden.openAs('owner')
  await garden.devices(({ irrigation }) => {
    irrigation.state.pin = '2468'
  })
  await addController(page, 'Raised beds')
  await page.getByRole('tab', { name: 'Sites' }).tap()

  await page.getByRole('button', { name: 'View Zone 1 details' }).tap()
  await page.getByRole('textbox', { name: 'Zone name' }).fill('Tomatoes')
  await page.getByRole('button', { name: /Manual duration/ }).tap()
  await page.getByRole('button', { name: 'Min 04' }).tap()
  await page.getByRole('button', { name: 'Save', exact: true }).tap()
  await page.getByRole('button', { name: 'Save zone details' }).tap()
  await expect(page.getByText('Zone details saved')).toBeVisible()
  await garden.shown(page.getByRole('button', { name: 'Back' })).tap()
  await expect(page.getByText('Manual 4:00')).toBeVisible()

  await page.getByRole('button', { name: 'Zone 3 actions' }).tap()
  await page.getByRole('button', { name: 'Disable zone' }).tap()
  await expect(page.getByText('Zone 3 disabled')).toBeVisible()
  expect(await garden.devices(({ irrigation }) => irrigation.state.settings.disabledSiteMask)).toBe(0b0100)

  await page.getByRole('tab', { name: 'Control' }).tap()
  await expect(page.getByRole('button', { name: 'Open Tomatoes' })).toBeVisible()
  await expect(page.getByRole('button', { name: 'Open Zone 3' })).toHaveCount(0)
})
