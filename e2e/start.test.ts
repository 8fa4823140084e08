import { expect, test } from '@playwright/test'
import { common } from '../src/i18n/en/common'

test('the app starts with the brand splash and a clean console', async ({ page }) => {
  const complaints: string[] = []
  page.on('console', (message) => {
    if (message.type() === 'error' || message.type() === 'warning') complaints.push(message.text())
  })
  page.on('pageerror', (error) => complaints.push(error.message))

  await page.goto('/')
  const icon = page.getByRole('img', { name: common.brandLogo })
  await expect(icon).toBeVisible()
  expect(await icon.boundingBox()).toMatchObject({ width: 180, height: 180 })
  expect(complaints).toEqual([])
})
