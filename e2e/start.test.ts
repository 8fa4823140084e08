/*
 * Starts the app in a Spanish browser whose stored settings can't be read, and expects Spanish
 * texts and page language all the same.
 */
import { expect, test } from '@playwright/test'
import { auth } from '../src/i18n/es/auth'

test.describe('on a Spanish phone', () => {
  test.use({ locale: 'es-MX' })

  test('the app starts in Spanish when nothing that was stored can be read', async ({ page }) => {
    // Runs before the page's own scripts, so even their first read fails.
    await page.addInitScript(() => {
      Storage.prototype.getItem = (key) => {
        // The backend's library asks for its own setting while it is loaded.
        if (key.startsWith('supabase.')) return null
        throw new Error('disk_failed')
      }
    })
    await page.goto('/')
    await expect(page.getByRole('heading', { name: auth.signIn })).toBeVisible()
    await expect(page.locator('html')).toHaveAttribute('lang', 'es')
  })
})
