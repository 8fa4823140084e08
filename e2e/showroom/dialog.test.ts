/*
 * Drives the 'Dialogs' page by keyboard, touch and back navigation, and reads the outcome from the
 * `answer` text, which the page writes when a button or a dismissal is handled. Time passes
 * through `page.clock`, so a pause between taps is a step of the page's clock and not a real wait.
 * The text keeps its last value, so the steps within a test are ordered to make each expected
 * answer differ from the one before it wherever a change has to be proved.
 */
import { expect, type Page, test } from '@playwright/test'
import { placeOf, visit } from './phone'

/**
 * The role is matched exactly, which keeps these dialogs apart from the bottom sheet, whose role
 * is `dialog`.
 */
const dialog = (page: Page) => page.getByRole('alertdialog')
const answer = (page: Page) => page.getByTestId('answer')
/** A tap that follows another at once counts as its second half. */
const settle = (page: Page) => page.clock.runFor(400)

test('the keyboard answers a dialog, and Enter alone removes nothing', async ({ page }) => {
  await visit(page, 'Dialogs')
  const opener = page.getByRole('button', { name: 'removal' })
  await opener.focus()
  await page.keyboard.press('Enter')
  await expect(dialog(page)).toHaveAccessibleName('Confirm Irrigation')
  await expect(dialog(page)).toHaveAccessibleDescription(/sensitive action/)

  // Enter goes to whichever button has the focus when the dialog opens, and that must be the
  // cancelling one. Reaching `Delete` takes a Tab first.
  await page.keyboard.press('Enter')
  await expect(dialog(page)).toBeHidden()
  await expect(answer(page)).toHaveText('Cancel')
  // The returned focus also carries the test on: the next Enter reopens the dialog without another
  // call to `focus`.
  await expect(opener).toBeFocused()

  await page.keyboard.press('Enter')
  await page.keyboard.press('Tab')
  await page.keyboard.press('Enter')
  await expect(answer(page)).toHaveText('Delete')

  // The answer reads 'Delete' at this point, so its change to 'Cancel' can only come from Escape.
  await page.keyboard.press('Enter')
  await page.keyboard.press('Escape')
  await expect(answer(page)).toHaveText('Cancel')
})

/**
 * `requestClose` raises the element's `cancel` event before it closes, as a close request from the
 * platform does; `close` would skip that event.
 */
const waysBack = {
  'the back gesture of a phone': (page: Page) =>
    dialog(page).evaluate((element: HTMLDialogElement) => element.requestClose()),
  'the browser’s Back button': (page: Page) => page.goBack(),
}
for (const [name, goBack] of Object.entries(waysBack)) {
  test(`${name} gives an answer too`, async ({ page }) => {
    await visit(page, 'Dialogs')
    await page.getByRole('button', { name: 'removal' }).tap()
    await goBack(page)
    await expect(answer(page)).toHaveText('Cancel')

    // Without this pause the tap on `notice` could count as the second half of the tap on
    // `removal` and be ignored.
    await settle(page)
    await page.getByRole('button', { name: 'notice' }).tap()
    await goBack(page)
    await expect(answer(page)).toHaveText('dismissed')
  })
}

test('only a dismissable dialog goes at a tap beside it', async ({ page }) => {
  await visit(page, 'Dialogs')
  await page.getByRole('button', { name: 'removal' }).tap()
  await settle(page)
  // Lands beside the dialog, which must stay: the tap on `Delete` that follows needs it to be open
  // still.
  await page.touchscreen.tap(10, 10)
  await page.getByRole('button', { name: 'Delete' }).tap()
  await expect(answer(page)).toHaveText('Delete')

  await settle(page)
  await page.getByRole('button', { name: 'notice' }).tap()
  // No pause precedes this tap, so it belongs to the one that opened the dialog and must not
  // dismiss it. The same tap after a pause does.
  await page.touchscreen.tap(10, 10)
  await settle(page)
  // The position counts from the dialog's own corner, so this tap falls 4 px inside its left edge
  // and must not pass for one beside it.
  await dialog(page).tap({ position: { x: 4, y: 40 } })
  await expect(dialog(page)).toBeVisible()
  await page.touchscreen.tap(10, 10)
  await expect(dialog(page)).toBeHidden()
  await expect(answer(page)).toHaveText('dismissed')
})

test('the second half of a double tap neither answers a dialog nor reaches what was below', async ({
  page,
}) => {
  await visit(page, 'Dialogs')
  const removal = page.getByRole('button', { name: 'removal' })
  // Measured while the page is uncovered, because the later taps go to bare coordinates whatever
  // lies on top.
  const opener = await placeOf(removal)
  await removal.tap()
  const remove = await placeOf(dialog(page).getByRole('button', { name: 'Delete' }))
  await page.touchscreen.tap(remove.x + 10, remove.y + 10)
  await expect(dialog(page)).toBeVisible()

  await settle(page)
  await page.touchscreen.tap(remove.x + 10, remove.y + 10)
  await expect(answer(page)).toHaveText('Delete')
  // Follows the answer at once, where the opener lies under the closed dialog. It must not open
  // the dialog again.
  await page.touchscreen.tap(opener.x + 10, opener.y + 10)
  await expect(dialog(page)).toBeHidden()

  // The same tap after a pause does open the dialog, which proves that the coordinates above
  // really hit the opener.
  await settle(page)
  await page.touchscreen.tap(opener.x + 10, opener.y + 10)
  await expect(dialog(page)).toBeVisible()
})

test('above a sheet, a dialog takes the back key for itself', async ({ page }) => {
  await visit(page, 'Dialogs')
  await page.getByRole('button', { name: 'above a sheet' }).tap()
  await page.clock.runFor(400)
  const remove = page.getByRole('dialog').getByRole('button', { name: 'Delete' })
  await remove.tap()
  await expect(dialog(page)).toBeVisible()
  await page.keyboard.press('Tab')
  await expect(dialog(page).locator(':focus')).toHaveCount(1)

  // The first Escape may close only the dialog; the sheet's own button stays in view until the
  // second.
  await page.keyboard.press('Escape')
  await page.clock.runFor(400)
  await expect(dialog(page)).toBeHidden()
  await expect(remove).toBeInViewport()

  await page.keyboard.press('Escape')
  await page.clock.runFor(400)
  await expect(remove).toBeHidden()
})
