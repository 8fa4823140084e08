/*
 * Checks how long toasts last, what they let through, and how the page and an open sheet share
 * one. The clock is stopped, so the waits in a test add up to the exact age of a toast. The listen
 * helper records what a screen reader would say, to catch a message that is said twice or not at
 * all.
 */
import { expect, type Page, test } from '@playwright/test'
import { placeOf, visit } from './phone'

const pass = (page: Page, ms: number) => page.clock.runFor(ms)
const notify = (page: Page, variant: string) => page.getByRole('button', { name: variant }).tap()

test('a toast lasts its time, a newer one replaces it and lasts its own', async ({ page }) => {
  await visit(page, 'Toasts')
  await notify(page, 'success')
  // Brackets the end: still there at 1800 ms, gone by 2000.
  await pass(page, 1800)
  await expect(page.getByText('Strip updated')).toBeVisible()
  await pass(page, 200)
  await expect(page.getByText('Strip updated')).toBeHidden()

  await notify(page, 'success')
  await pass(page, 1800)
  // The first toast has 200 ms or less to go. If its timer were still running, it would take the
  // warning down long before the 4900 ms checked below.
  await notify(page, 'warning')
  await expect(page.getByText('Strip updated')).toBeHidden()
  await pass(page, 4900)
  await expect(page.getByText('2 of 3 lights responded')).toBeVisible()
  await pass(page, 200)
  await expect(page.getByText('2 of 3 lights responded')).toBeHidden()
})

test('touches go through a toast, except on its action', async ({ page }) => {
  await visit(page, 'Toasts')
  await notify(page, 'error')
  const text = page.getByText("We couldn't load your gardens.")
  const { x, y } = await placeOf(text)
  // Gives the topmost element that takes touches at a point just inside the text, so a toast that
  // lets them through is passed over for what lies beneath.
  const touched = await page.evaluate(([left, top]) => document.elementFromPoint(left, top)?.textContent, [
    x + 5,
    y + 5,
  ] as const)
  expect(touched).not.toContain("We couldn't load")

  // The last match is taken because the toast host comes after the room in the page, and a button
  // in the room may match the name too.
  await page.getByRole('button', { name: 'Retry' }).last().tap()
  await expect(text).toBeHidden()
  await expect(page.getByText('Done')).toBeVisible()
})

test('an open sheet takes the toast over and gives it back, and its time runs on', async ({ page }) => {
  await visit(page, 'Sheets')
  await page.getByRole('button', { name: 'plain' }).tap()
  await pass(page, 400)
  const sheet = page.getByRole('dialog')
  await sheet.getByRole('button', { name: 'New light group' }).tap()
  const toast = page.locator('[aria-live]').getByText('New light group')
  await pass(page, 1000)
  await expect(sheet.locator(toast)).toBeVisible()
  // One match in the whole page: the page's own host must not show the toast while the sheet has
  // it.
  await expect(toast).toHaveCount(1)
  const { y, height } = await placeOf(toast)
  const panelTop = (await placeOf(page.getByRole('heading', { name: 'Add to this garden' }))).y - 26
  expect(y + height).toBeLessThan(panelTop)

  // On its way out the sheet has let go of it already.
  await page.keyboard.press('Escape')
  await pass(page, 100)
  await expect(sheet).toBeVisible()
  // Measured during the sheet's way out, when the toast is already back on the page. It must not
  // jump once the sheet is gone.
  const restingPlace = await placeOf(toast)
  await pass(page, 300)
  await expect(sheet).toBeHidden()
  expect(await placeOf(toast)).toEqual(restingPlace)
  await pass(page, 400)
  // 1000, 100, 300 and 400 make 1800 ms since the tap, and the next 200 end it at 2000. Changing
  // windows has neither restarted nor stopped its time.
  await expect(toast).toBeVisible()
  await pass(page, 200)
  await expect(toast).toBeHidden()
})

test('a toast is said once, by the window that keeps it', async ({ page }) => {
  await visit(page, 'Sheets')
  // Has to follow visit, since loading a page would discard the observer, and to precede the
  // sheet, so that the page's live regions are known before anything is said.
  const said = await listen(page)
  await page.getByRole('button', { name: 'plain' }).tap()
  await pass(page, 400)
  const message = page.getByRole('dialog').getByRole('button', { name: 'New light group' })
  await message.tap()
  await pass(page, 500)
  expect(await said()).toEqual(['New light group in the sheet'])
  await page.keyboard.press('Escape')
  await pass(page, 400)
  await expect(page.getByRole('dialog')).toBeHidden()
  await pass(page, 1500)
  expect(await said()).toHaveLength(1)

  await page.getByRole('button', { name: 'plain' }).tap()
  await pass(page, 400)
  await message.tap()
  // No time passes between the two taps, so the sheet starts to leave before it has said the
  // message, and the page says it instead.
  await page.getByRole('button', { name: 'Save' }).tap()
  await pass(page, 1000)
  expect(await said()).toEqual(['New light group in the sheet', 'New light group on the page'])

  // Another sheet takes it along and gives it back.
  await page.getByRole('button', { name: 'plain' }).tap()
  await pass(page, 200)
  await page.keyboard.press('Escape')
  await pass(page, 300)
  await expect(page.locator('[aria-live]').getByText('New light group')).toBeVisible()
  expect(await said()).toHaveLength(2)
})

/** As screen readers do: to what comes up or changes within a live region that was there before. */
async function listen(page: Page) {
  // A handle keeps the list in the page, where the observer goes on adding to it. A plain evaluate
  // would return a copy, still empty.
  const heard = await page.evaluateHandle(() => {
    const said: string[] = []
    const known = new Map<Element, string>()
    function read() {
      for (const region of document.querySelectorAll('[aria-live]')) {
        const texts = [...region.querySelectorAll('[dir=auto]')].filter(
          (text) => !text.closest('[aria-hidden=true]'),
        )
        const text = texts.map(({ textContent }) => textContent).join()
        // A region that arrives with its text already in it is not news, nor is one that is
        // emptied or unchanged.
        const isNews = text !== '' && known.has(region) && known.get(region) !== text
        // The text is remembered below even when the region is not polite, so turning it polite
        // later does not make old text news.
        if (isNews && region.ariaLive === 'polite') {
          said.push(`${text} ${region.closest('[role=dialog]') ? 'in the sheet' : 'on the page'}`)
        }
        known.set(region, text)
      }
    }
    // Learns the regions that are there from the start, without saying anything.
    read()
    new MutationObserver(read).observe(document, { subtree: true, childList: true, attributes: true })
    return said
  })
  // Copies the list as it stands at each call, so a test can ask again later.
  return () => heard.jsonValue()
}

test('a sheet with a message of its own shows no toast', async ({ page }) => {
  await visit(page, 'Sheets')
  await page.getByRole('button', { name: 'fixed toast' }).tap()
  await pass(page, 400)
  await page.getByRole('button', { name: 'New light group' }).tap()
  // Far longer than a toast lasts, so the sheet's own message is shown not to expire. The list of
  // one text below also rules out a second message beside it.
  await pass(page, 20_000)
  await expect(page.locator('[aria-live=polite]').getByText(/./)).toHaveText([
    "Couldn't control the light group",
  ])

  await page.getByRole('button', { name: 'Save' }).tap()
  await pass(page, 400)
  // The toast sent 20 seconds earlier comes up only now, so its time did not run while the sheet
  // held it back.
  await expect(page.locator('[aria-live=polite]').getByText(/./)).toHaveText(['New light group'])
})
