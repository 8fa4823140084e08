/*
 * Tests the sheet of execution issues on the showroom's Updates page, whose made-up issues supply
 * the names and counts expected here. The component and its page wait on timers, so the tests move
 * the page's clock forward themselves after a tap.
 */
import { expect, type Page, test } from '@playwright/test'
import { visit } from './phone'

/**
 * One count for each of the four issues: the wall, the path that is still pending, the night scene
 * and the steps.
 */
const summary = 'Devices to check: 1 · Waiting for devices: 1 · Scenes to check: 1 · Groups to check: 1'
const line = (page: Page) => page.getByRole('button', { name: /View execution status: / })
const sheet = (page: Page) => page.getByRole('dialog', { name: 'Execution status' })
const button = (page: Page, name: string | RegExp) => sheet(page).getByRole('button', { name })
const settle = (page: Page) => page.clock.runFor(1000)

async function open(page: Page) {
  await line(page).tap()
  await settle(page)
  await expect(sheet(page)).toBeVisible()
}

test.beforeEach(({ page }) => visit(page, 'Updates'))

test('the details of one issue open at a time', async ({ page }) => {
  await expect(line(page)).toHaveAccessibleName(`View execution status: ${summary}`)
  await open(page)
  const more = button(page, 'Show all actions (3)')
  // Only the wall and the night scene have three actions; the steps have two.
  await expect(more).toHaveCount(2)
  await expect(sheet(page)).toContainText('On · Failed or not sent')
  await expect(sheet(page)).toContainText('No network')
  await expect(sheet(page)).not.toContainText('Morning')
  await more.first().tap()
  await expect(sheet(page)).toContainText('Morning')
  // The opened issue's button now reads "Show less", so this locator matches just the other one.
  await more.tap()
  await expect(sheet(page)).toContainText('Noon')
  await expect(sheet(page)).not.toContainText('Morning')
  await button(page, 'Show less').tap()
  await expect(more).toHaveCount(2)
})

test('a refresh goes on until everything has answered, and says so', async ({ page }) => {
  await open(page)
  const refresh = button(page, 'Refresh status')
  await refresh.tap()
  // Looked at before the clock moves on, while the refresh is still running.
  await expect(refresh).toBeDisabled()
  await expect(refresh).toHaveText('Refreshing…')
  await settle(page)
  await expect(sheet(page)).toContainText('unavailable for 1 operation.')
  await expect(sheet(page)).toContainText('Off · Waiting for cloud execution')
  await refresh.tap()
  await settle(page)
  await expect(sheet(page)).toContainText('Execution confirmed')
  await button(page, /^Close$/).tap()
  await settle(page)
  await expect(sheet(page)).toBeHidden()
  await expect(line(page)).toBeHidden()
})

for (const event of ['Leave soon', 'Change garden soon']) {
  test(`nobody finds the sheet open after "${event}"`, async ({ page }) => {
    await page.getByRole('button', { name: event }).tap()
    await open(page)
    await button(page, 'Show all actions (3)').first().tap()
    // The event comes 5000 ms after its button was tapped; opening used up 1000, and this goes
    // well past the rest.
    await page.clock.runFor(6000)
    await expect(sheet(page)).toBeHidden()
    await open(page)
    // Two buttons again means that the opened details were forgotten too.
    await expect(button(page, 'Show all actions (3)')).toHaveCount(2)
  })
}
