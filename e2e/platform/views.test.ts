/*
 * Checks the date picker and the document view as a user meets them, each opened by its hash on
 * the test page. Outcomes are read from the status text that the page shows beside or instead of
 * the view. No real website is needed, since the test answers the requests itself.
 */
import { expect, test } from '@playwright/test'

test('a date is chosen in the browser’s own picker, not before the earliest', async ({ page }) => {
  await page.goto('/#date')
  const dialog = page.getByRole('dialog', { name: 'Start date' })
  const date = dialog.getByLabel('Start date')
  // A date field gives its value as year-month-day, whatever way the browser displays it.
  await expect(date).toHaveValue('2027-03-28')

  await date.fill('2027-02-27')
  await dialog.getByRole('button', { name: 'Done' }).click()
  // 27 February lies before the earliest date, 1 March, so Done must not close the dialog.
  await expect(dialog).toBeVisible()
  await date.fill('2027-04-01')
  await dialog.getByRole('button', { name: 'Done' }).click()
  // The field holds a day only. Noon is the hour of the date that the picker was given.
  await expect(page.getByRole('status')).toContainText('Thu Apr 01 2027 12:00')
})

test('the date picker can be left without a date', async ({ page }) => {
  await page.goto('/#date')
  await expect(page.getByRole('dialog')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('status')).toHaveText('cancelled')
})

test('a document shows without scripts, and leads to https pages only', async ({ page }) => {
  const visited: string[] = []
  // Set on the context rather than the page, so a new tab's requests would be caught and listed as
  // well.
  await page.context().route(/example/, (route) => {
    visited.push(route.request().url())
    return route.fulfill({
      contentType: 'text/html',
      body: `<h1>Terms</h1><a href="http://plain.example">plain</a> <a href="https://next.example">next</a>
        <a href="https://new.example" target="_blank">new</a><script>document.body.append('script ran')</script>`,
    })
  })
  await page.goto('/#document')
  const frame = page.frameLocator('iframe[title="Terms"]')
  await expect(frame.getByRole('heading')).toHaveText('Terms')
  await expect(page.getByRole('status')).toHaveText('loaded')
  await expect(frame.getByText('script ran')).toBeHidden()

  // Comes first because it should change nothing: the link "next" must still be there to click.
  await frame.getByRole('link', { name: 'new' }).click()
  await frame.getByRole('link', { name: 'next' }).click()
  await expect.poll(() => visited).toContain('https://next.example/')
  // Each address gets the same body, so the page behind "next" has this link too.
  await frame.getByRole('link', { name: 'plain' }).click()
  // A blocked link gives no event to wait for, so time is given for a request that should not
  // come.
  await page.waitForTimeout(300)
  expect(visited).toEqual(['https://documents.example/terms.html', 'https://next.example/'])
  expect(page.context().pages()).toHaveLength(1)
})
