// What has the focus is what a screen reader says.

import { expect, test } from './garden'
import { onScreen } from './on-screen'

test('a page that opens says where one is, and Back returns to what opened it', async ({ page, garden }) => {
  const { button, heading, tab } = onScreen(page)
  await garden.openAs('owner')
  await expect(page).toHaveTitle('Home · Tidro Rudidev')
  await expect(page.getByRole('heading', { level: 1 })).toBeFocused()
  // An image without a name would match this empty pattern. The focused heading before it makes
  // sure that the page is drawn.
  await expect(page.getByRole('img', { name: /^$/ })).toHaveCount(0)

  const strip = page.getByRole('button', { name: 'Patio strip', exact: true })
  // press() focuses the button before it sends the key, so Back has a place to return to.
  await strip.press('Enter')
  await expect(heading('Patio strip')).toBeFocused()
  await expect(page).toHaveTitle('Patio strip · Tidro Rudidev')
  await button('Back').press('Enter')
  await expect(strip).toBeFocused()
  await expect(page).toHaveTitle('Home · Tidro Rudidev')

  await tab('Automation').press('Enter')
  await expect(heading('Automation')).toBeFocused()
  // No longer where the strip was left.
  await tab('Home').press('Enter')
  await expect(page.getByRole('heading', { level: 1 })).toBeFocused()
})

test('the pages of an editor do as all others', async ({ page, garden }) => {
  const { button, heading, sheetButton, tab } = onScreen(page)
  await garden.openAs('owner')
  await tab('Automation').press('Enter')
  await button('Create automation').press('Enter')
  await sheetButton(/^Time/).press('Enter')
  await expect(heading('Create timer')).toBeFocused()

  await button('Start by choosing a target').press('Enter')
  await expect(heading('Select device')).toBeFocused()
  await button('Back').press('Enter')
  // Back must return to the button that opened the page, not to the editor's heading.
  await expect(button('Start by choosing a target')).toBeFocused()
})

test('a button keeps the focus while its work runs', async ({ page, garden }) => {
  // The token request gets no answer, so the button stays in its running state long enough to be
  // looked at.
  garden.switches.faults.set('token', 'swallowed')
  // Signs in by hand because the sign-in button itself is what is tested.
  await page.goto('/')
  await page.getByRole('textbox', { name: 'Email address' }).fill('owner@example.com')
  await page.getByRole('textbox', { name: 'Password' }).fill('garden-2026')
  await page.getByRole('button', { name: 'Sign in' }).press('Enter')
  const running = page.getByRole('button', { name: 'Signing in…' })
  await expect(running).toBeDisabled()
  // The button has to be disabled and focused at once, or somebody on a keyboard would lose their
  // place during the wait.
  await expect(running).toBeFocused()
})
