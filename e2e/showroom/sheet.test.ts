/*
 * Drives the bottom sheet of the Sheets room with real touches and keys, on a clock that moves
 * only when a test runs it. Most tests open a kind of sheet, let it settle, act on it, and then
 * read its place from the title and its callbacks from the text marked heard. That text is cleared
 * whenever a button opens a sheet, so what it holds belongs to the latest opening.
 */
import { expect, type Page, test } from '@playwright/test'
import { drag, placeOf, putFingerOn, visit } from './phone'

const sheet = (page: Page) => page.getByRole('dialog', { name: 'Add to this garden' })
const title = (page: Page) => page.getByRole('heading', { name: 'Add to this garden' })
const step = (page: Page) => page.getByRole('heading', { name: 'Add device' })
const heard = (page: Page) => page.getByTestId('heard')
const tapOutside = (page: Page) => page.touchscreen.tap(200, 40)
/**
 * Rounded, so that fractions of a pixel left by an animation do not matter. A title without a box
 * reads as 0, which is why open first makes sure that it is on the screen.
 */
const top = async (page: Page) => Math.round((await title(page).boundingBox())?.y ?? 0)

/** Longer than any of the sheet's ways takes. */
const settle = (page: Page) => page.clock.runFor(1000)

/**
 * The name has to match exactly, as Playwright otherwise accepts any name that contains the word.
 * The clock stands still after the tap, so without settle the sheet would stay where its way in
 * begins.
 */
async function open(page: Page, kind: string) {
  await page.getByRole('button', { name: kind, exact: true }).tap()
  await settle(page)
  await expect(title(page)).toBeInViewport()
}

test.beforeEach(({ page }) => visit(page, 'Sheets'))

test('it slides in from below and out again', async ({ page }) => {
  await page.getByRole('button', { name: 'plain' }).tap()
  // Visible to Playwright means having a box, even one off the screen. Together with the next line
  // this pins the start: rendered, but still below the edge.
  await expect(sheet(page)).toBeVisible()
  await expect(title(page)).not.toBeInViewport()
  await settle(page)
  await expect(title(page)).toBeInViewport()

  await tapOutside(page)
  await page.clock.runFor(150)
  // At 150 ms the sheet is still leaving and the caller has heard nothing. By 250 ms it is gone,
  // and both callbacks have come in order.
  await expect(heard(page)).toHaveText('')
  await page.clock.runFor(100)
  await expect(sheet(page)).toBeHidden()
  await expect(heard(page)).toHaveText('closed, dismissed')
})

test('a caller that hides it hears of the end only', async ({ page }) => {
  await open(page, 'plain')
  await page.getByRole('button', { name: 'Save' }).tap()
  await settle(page)
  await expect(sheet(page)).toBeHidden()
  await expect(heard(page)).toHaveText('dismissed')
})

test('the second half of a slow double tap reaches nothing below', async ({ page }) => {
  // Measured before the sheet covers it, because the later taps go to a bare point on the glass.
  // Tapping the locator would wait until the button can be reached and so hide what is tested.
  const below = await placeOf(page.getByRole('button', { name: 'plain', exact: true }))
  await open(page, 'plain')
  await page.getByRole('button', { name: 'Save' }).tap()
  await page.clock.runFor(300)
  await expect(sheet(page)).toBeHidden()
  await page.touchscreen.tap(below.x + 40, below.y + 20)
  await settle(page)
  await expect(sheet(page)).toBeHidden()

  // The same point opens the sheet a second later, which proves that the earlier tap was swallowed
  // and had not merely missed the button.
  await page.touchscreen.tap(below.x + 40, below.y + 20)
  await settle(page)
  await expect(title(page)).toBeInViewport()
})

test('a double tap opens it', async ({ page }) => {
  const opener = await placeOf(page.getByRole('button', { name: 'plain', exact: true }))
  await page.touchscreen.tap(opener.x + 40, opener.y + 20)
  await expect(sheet(page)).toBeVisible()
  // After 200 ms the sheet is already over the button, so the second tap lands on the sheet's side
  // and must not count as a tap outside.
  await page.clock.runFor(200)
  await page.touchscreen.tap(opener.x + 40, opener.y + 20)
  await settle(page)
  await expect(title(page)).toBeInViewport()

  await tapOutside(page)
  await settle(page)
  await expect(sheet(page)).toBeHidden()
})

test('the header follows a finger down, and closes it from 108 on or by a flick', async ({ page }) => {
  await open(page, 'plain')
  const shownTop = await top(page)

  const finger = await putFingerOn(page, title(page))
  await finger.move({ down: 100 })
  // Polled, as the page may draw the last touch a little after it was sent.
  await expect.poll(() => top(page)).toBe(shownTop + 100)
  // The finger is now 100 above where it began, yet the sheet stops at its resting place. The next
  // move of 200 brings it to 100 below, short of 108, so letting go returns the sheet.
  await finger.move({ down: -200 })
  await expect.poll(() => top(page)).toBe(shownTop)
  await finger.move({ down: 200 })
  await finger.lift()
  await settle(page)
  expect(await top(page)).toBe(shownTop)
  await expect(heard(page)).toHaveText('')

  // 109 in 250 ms is about 436 a second, so here the distance closes it. The later drag covers
  // only 60, but in 50 ms, which is 1200 a second and counts as a flick.
  await drag(page, title(page), { down: 109 })
  await settle(page)
  await expect(heard(page)).toHaveText('closed, dismissed')

  await open(page, 'plain')
  await drag(page, title(page), { down: 60, stepMs: 10 })
  await settle(page)
  await expect(heard(page)).toHaveText('closed, dismissed')
})

test('nothing else drags it', async ({ page }) => {
  await open(page, 'plain')
  const shownTop = await top(page)

  await drag(page, title(page), { down: -150 })
  expect(await top(page)).toBe(shownTop)
  await drag(page, sheet(page).getByText('Email address'), { down: 150 })
  expect(await top(page)).toBe(shownTop)
  const finger = await putFingerOn(page, title(page))
  // A touch that starts sideways stays without effect, even when it then goes down far enough to
  // close the sheet.
  await finger.move({ right: 60 })
  await finger.move({ down: 200 })
  expect(await top(page)).toBe(shownTop)
})

test('a caller can keep it', async ({ page }) => {
  await open(page, 'kept')
  const shownTop = await top(page)
  // The drag, the tap outside and Escape would each close a plain sheet. This kind refuses them
  // through onRequestClose, so neither callback may be heard.
  await drag(page, title(page), { down: 200 })
  await tapOutside(page)
  await page.keyboard.press('Escape')
  await settle(page)
  expect(await top(page)).toBe(shownTop)
  await expect(heard(page)).toHaveText('')
})

test('opened again on its way out, it stays and can be closed', async ({ page }) => {
  await open(page, 'plain')
  const shownTop = await top(page)
  // This button hides the sheet and shows it again 100 ms later, while it is still on its way out.
  // The caller hears no end, since the sheet never got there.
  await page.getByRole('button', { name: 'Reload' }).tap()
  await settle(page)
  expect(await top(page)).toBe(shownTop)
  await expect(heard(page)).toHaveText('')

  await tapOutside(page)
  await settle(page)
  await expect(heard(page)).toHaveText('closed, dismissed')
})

test('a finger on the header cannot hold up a close', async ({ page }) => {
  await open(page, 'plain')
  const holding = await putFingerOn(page, title(page))
  await holding.move({ down: 50 })
  // Sent straight to the button, because a tap would be another touch while the first finger is
  // still down.
  await page.getByRole('button', { name: 'Save' }).dispatchEvent('click')
  await holding.move({ down: -20 })
  await holding.lift()
  await settle(page)
  await expect(sheet(page)).toBeHidden()
  await expect(heard(page)).toHaveText('dismissed')

  await open(page, 'plain')
  await tapOutside(page)
  await page.clock.runFor(60)
  // The drag starts 60 ms into the way out and takes 25 ms, so it catches the header while it is
  // moving.
  await drag(page, title(page), { down: 20, stepMs: 5 })
  await settle(page)
  await expect(sheet(page)).toBeHidden()
  await expect(heard(page)).toHaveText('closed, dismissed')
})

// Escape and a tap outside both end the step alone, and only the next Escape reaches the sheet.
// The events add up because the sheet was opened just once.
test('going back leaves the step first, then the sheet', async ({ page }) => {
  await open(page, 'stepped')
  await page.getByRole('button', { name: 'Add device' }).tap()
  await settle(page)
  await expect(step(page)).toBeInViewport()
  await expect(page.getByRole('button', { name: 'Save' })).toBeHidden()
  await page.keyboard.press('Escape')
  await settle(page)
  await expect(step(page)).toBeHidden()
  await expect(heard(page)).toHaveText('step closed')

  await page.getByRole('button', { name: 'Add device' }).tap()
  await settle(page)
  await tapOutside(page)
  await settle(page)
  await expect(step(page)).toBeHidden()
  await expect(heard(page)).toHaveText('step closed, step closed')

  await page.keyboard.press('Escape')
  await settle(page)
  await expect(heard(page)).toHaveText('step closed, step closed, closed, dismissed')
})

test('long content scrolls inside it, above the keyboard', async ({ page }) => {
  await open(page, 'long')
  const field = sheet(page).getByText('Email address')
  const last = sheet(page).getByRole('button', { name: 'Reload' })
  const tallest = 0.88 * 844
  // The tallest sheet is 742.72 of 844, so its upper edge is at 101.28 or lower, and the title
  // inside it lower still.
  expect((await top(page)) + tallest).toBeGreaterThan(844)

  await expect(last).not.toBeInViewport()
  await drag(page, field, { down: -300 })
  await expect(field).not.toBeInViewport()

  await page.evaluate(() => {
    // No keyboard opens in the test browser, so the visual viewport is given a smaller height by
    // hand and told to announce it. That leaves 544 of 844.
    Object.defineProperty(window.visualViewport, 'height', { value: innerHeight - 300 })
    window.visualViewport?.dispatchEvent(new Event('resize'))
  })
  const { y, height } = await placeOf(last)
  expect(y + height).toBeLessThan(544)
  // The limit of 88 percent now applies to 544, which keeps the title below 65.28. The last
  // button, scrolled into view by placeOf, has to end above the keyboard.
  expect(await top(page)).toBeGreaterThan(0.12 * 544)

  // The browser moves the page up behind the keyboard, to a field further down.
  await page.evaluate(() => {
    Object.defineProperty(window.visualViewport, 'offsetTop', { value: 100 })
    window.visualViewport?.dispatchEvent(new Event('scroll'))
  })
  expect((await placeOf(last)).y).toBe(y + 100)
})

test('the focus stays in it and returns to its opener', async ({ page }) => {
  const opener = page.getByRole('button', { name: 'plain' })
  await opener.focus()
  await page.keyboard.press('Enter')
  await settle(page)
  // Twelve presses go past the two rows, the field and the two buttons of a plain sheet, so
  // leaving at the end would show.
  for (let press = 0; press < 12; press++) {
    await page.keyboard.press('Tab')
    await expect(sheet(page).locator(':focus')).toHaveCount(1)
  }
  await page.keyboard.press('Escape')
  await settle(page)
  await expect(opener).toBeFocused()
})
