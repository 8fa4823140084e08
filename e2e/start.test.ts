import { expect, test } from '@playwright/test'
import { common } from '../src/i18n/en/common'
import { common as spanish } from '../src/i18n/es/common'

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

test.describe('on a Spanish phone', () => {
  test.use({ locale: 'es-MX' })

  test('the app starts in Spanish when the stored language cannot be read', async ({ page }) => {
    await page.addInitScript(() => {
      Storage.prototype.getItem = () => {
        throw new Error('disk_failed')
      }
    })
    await page.goto('/')
    await expect(page.getByRole('img', { name: spanish.brandLogo })).toBeVisible()
    await expect(page.locator('html')).toHaveAttribute('lang', 'es')
  })
})
