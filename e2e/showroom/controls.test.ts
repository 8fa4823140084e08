/*
 * Tries the showroom's controls as a phone user would, by finger and by keyboard. Each test opens
 * one showroom page by name, acts on elements found by role and name, and checks what the page
 * then shows. Several tests pair a press that must do nothing with one that must work, so that a
 * dead page cannot pass.
 */
import { expect, test } from '@playwright/test'
import { drag, placeOf, putFingerOn, visit } from './phone'

test('a finger moves the slider, and so do the arrow keys', async ({ page }) => {
  await visit(page, 'Forms')
  const slider = page.getByRole('slider', { name: 'Brightness' })
  const { width } = await placeOf(slider)

  const finger = await putFingerOn(page, slider)
  // A quarter of the width to the left should land near 25. The text is checked before the finger
  // lifts, so the value has to follow the movement itself.
  await finger.move({ right: -width / 4 })
  const reached = Number(await slider.inputValue())
  expect(reached).toBeGreaterThan(20)
  expect(reached).toBeLessThan(30)
  await expect(page.getByText(`${reached} %`)).toBeVisible()
  // Goes far past the left end, where the slider must stop at its lowest value, 1.
  await finger.move({ right: -width })
  await finger.lift()
  await expect(slider).toHaveValue('1')

  await slider.press('ArrowRight')
  await expect(page.getByText('2 %')).toBeVisible()
})

test('a switch works by touch and space bar, a disabled one not at all', async ({ page }) => {
  await visit(page, 'Forms')
  const on = page.getByRole('switch', { name: 'On' })
  const disabled = page.getByRole('switch', { name: 'Off' })
  await on.tap()
  await expect(on).toBeChecked()
  // The disabled switch shows the same value as the first one, so it changes along without being
  // touched.
  await expect(disabled).toBeChecked()

  await on.press('Space')
  await expect(on).not.toBeChecked()
  await expect(disabled).toBeDisabled()
  await on.press('Tab')
  // Tab passes over the disabled switch and reaches the one after it.
  await expect(page.getByRole('switch', { name: '0.8' })).toBeFocused()
  // Playwright would wait for a disabled element to become enabled, and force makes it tap all the
  // same. The value is off by now, so a tap that worked would turn it on.
  await disabled.tap({ force: true })
  await expect(disabled).not.toBeChecked()
})

test('what is disabled takes neither fingers nor keys', async ({ page }) => {
  await visit(page, 'Buttons')
  const disabled = await page.locator('[aria-disabled=true]').all()
  // Without this, an empty list would skip the loop and the test would pass with nothing tried.
  expect(disabled.length).toBeGreaterThan(8)
  for (const button of disabled) {
    await button.tap({ force: true })
    await button.press('Enter')
    await button.press('Space')
    // Disabled buttons still take the focus, so a keyboard user can find them.
    await expect(button).toBeFocused()
  }
  // A press that got through would have switched the shared state and with it the power buttons'
  // labels.
  await expect(page.getByRole('button', { name: 'Turn off', exact: true })).toHaveCount(0)
  await page.getByRole('button', { name: 'Turn on', exact: true }).first().press('Enter')
  await expect(page.getByRole('button', { name: 'Turn off', exact: true }).first()).toBeVisible()
})

test('chips stay where they are when the choice changes', async ({ page }) => {
  await visit(page, 'Forms')
  const guest = page.getByRole('radio', { name: 'Guest' })
  const before = await placeOf(guest)
  await guest.tap()
  await expect(guest).toBeChecked()
  const after = await placeOf(guest)
  // The chosen text is bolder, and so a little wider.
  expect(Math.abs(after.x - before.x)).toBeLessThan(4)
  // Both position and width may shift by less than 4 pixels, which leaves room for the bolder text
  // but not for a new layout.
  expect(Math.abs(after.width - before.width)).toBeLessThan(4)
})

test('a row of chips opens with the chosen one in view', async ({ page }) => {
  await visit(page, 'Updates')
  // A ratio of 1 asks for the whole chip, not just an edge of it.
  await expect(page.getByRole('radio', { name: 'Updates' })).toBeInViewport({ ratio: 1 })
})

test('a control on a card keeps its presses, also while it is busy', async ({ page }) => {
  await visit(page, 'Cards')
  const presses = page.getByTestId('presses')
  // This is the pending power button on a card. It is forced because Playwright would otherwise
  // wait for it to be ready.
  await page.getByRole('button', { name: 'Status unknown', exact: true }).tap({ force: true })
  await page.getByRole('switch', { name: 'Irrigation' }).tap()
  await expect(page.getByRole('switch', { name: 'Irrigation' })).not.toBeChecked()
  await expect(presses).toHaveText('0')

  // The card's own text does count, which proves that the 0 before was not a broken counter.
  await page.getByText('Simulated').tap()
  await expect(presses).toHaveText('1')
  // The space bar on the switch must not press the row around it either.
  await page.getByRole('switch', { name: 'Irrigation' }).press('Space')
  await expect(presses).toHaveText('1')
})

test('a field shows its error and loses it at once', async ({ page }) => {
  await visit(page, 'Forms')
  const email = page.getByRole('textbox', { name: 'Email address' })
  // The error is the field's accessible description, so a screen reader hears it with the field.
  // Typing must remove it there as well as from view.
  await expect(email).toHaveAccessibleDescription('Some information is invalid. Check it and try again.')
  await email.fill('ana@example.com')
  await expect(page.getByRole('alert')).toBeHidden()
  await expect(email).toHaveAccessibleDescription('')
})

test('the page scrolls under a finger that starts on a control', async ({ page }) => {
  await visit(page, 'Cards')
  const row = page.getByRole('button', { name: /New light group/ })
  await drag(page, row, { down: -200 })
  // The drag starts on a row that can be pressed, yet it must count as scrolling and not as a
  // press.
  await expect(page.getByTestId('presses')).toHaveText('0')
  await expect(page.getByText('GradientView')).toBeInViewport()
})

test('a finger that pulls a page down refreshes it once', async ({ page }) => {
  await visit(page, 'Pictures')
  const subtitle = page.getByText(/^My garden/)
  // 40 pixels are too short a pull and leave the number at 0. The pull of 120 must raise it to
  // exactly 1, so a second refresh in the same pull would be noticed.
  await drag(page, subtitle, { down: 40 })
  await expect(subtitle).toHaveText('My garden 0')
  await drag(page, subtitle, { down: 120 })
  await expect(subtitle).toHaveText('My garden 1')
})
