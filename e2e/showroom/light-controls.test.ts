/*
 * Plays touches, keys and clicks against the light control pages and checks values, chosen
 * segments and scrolling. Much of it settles who owns a touch: a control that takes the finger
 * must keep the page still, and one that leaves it must let the page scroll. The pages print what
 * their callbacks received into marked texts, which shows the order and number of calls as well as
 * the final value.
 */
import { expect, type Page, test } from '@playwright/test'
import { drag, placeOf, putFingerOn, visit } from './phone'

/**
 * The group's name singles out the selector with 15 segments from the others on the page. Without
 * `exact`, 'Segment 1' would also match 'Segment 10'. Names count from 1, while the page's own
 * indexes count from 0.
 */
const segment = (page: Page, number: number) =>
  page
    .getByRole('group', { name: /15 segments/ })
    .getByRole('button', { name: `Segment ${number}`, exact: true })

/** Expects these among the first ten segments to be the chosen ones, as soon as the page has heard the last touch. */
const expectChosen = (page: Page, numbers: number[]) =>
  expect
    .poll(async () => {
      // Filled in ascending order, so the expected numbers must be given in ascending order too.
      // Segments 11 to 15 are not looked at.
      const chosen = []
      for (let number = 1; number <= 10; number++) {
        if ((await segment(page, number).getAttribute('aria-pressed')) === 'true') chosen.push(number)
      }
      return chosen
    })
    .toEqual(numbers)

/**
 * Takes the largest offset among all `div` elements, so the tests need not know which of them
 * scrolls.
 */
const scrollOf = (page: Page) =>
  page.evaluate(() => Math.max(...[...document.querySelectorAll('div')].map((view) => view.scrollTop)))
/**
 * Hands back the polling expectation, so the caller adds the matcher and it is retried while the
 * page is still moving.
 */
const expectScroll = (page: Page) => expect.poll(() => scrollOf(page))

test('a slider follows the finger at once and ends on its last value', async ({ page }) => {
  await visit(page, 'LightSliders')
  const slider = page.getByRole('slider', { name: 'Sensitivity' })
  const completed = page.getByTestId('completed')
  const { width } = await placeOf(slider)

  // The finger lands in the middle, so the value jumps from 55 to 50 at the touch itself. A
  // quarter of the width further right makes 75, and the 60 downwards must not scroll the page.
  const finger = await putFingerOn(page, slider)
  await expect(slider).toHaveAttribute('aria-valuenow', '50')
  await finger.move({ right: width / 4, down: 60 })
  await expect(slider).toHaveAttribute('aria-valuenow', '75')
  expect(await scrollOf(page)).toBe(0)
  await expect(completed).toHaveText('')
  // Goes far past the right end, where the value stops at 100. Completion is reported only when
  // the finger lifts.
  await finger.move({ right: width })
  await finger.lift()
  await expect(completed).toHaveText('100')

  // From 100 the arrow gives 99 and Home gives 0. Space must add no entry, as the list of
  // completed values shows.
  await slider.press('ArrowLeft')
  await slider.press('Space')
  await slider.press('Home')
  await expect(completed).toHaveText('100 99 0')
})

test('a disabled slider leaves the finger to the page', async ({ page }) => {
  await visit(page, 'LightSliders')
  // This slider shows the same number as the one for sensitivity, which starts at 55, so an
  // unchanged 55 means that the stroke set neither.
  const slider = page.getByRole('slider', { name: 'Intensity' })
  await drag(page, slider, { down: -200 })
  await expect(slider).toHaveAttribute('aria-valuenow', '55')
  await expectScroll(page).toBeGreaterThan(100)
})

test('the wheel picks from the first touch on, also beyond its rim', async ({ page }) => {
  await visit(page, 'LightColors')
  // The disabled picker further down has a wheel as well, hence `first`.
  const wheel = page.getByRole('slider', { name: 'Color wheel' }).first()
  const { width } = await placeOf(wheel)

  const finger = await putFingerOn(page, wheel)
  await expect(wheel).toHaveAttribute('aria-valuetext', /saturation 0%/)
  // A full width from the middle ends half a width outside the rim. The direction still counts
  // there, and the saturation stops at 100%.
  await finger.move({ right: width })
  await expect(wheel).toHaveAttribute('aria-valuetext', 'Hue 90°, saturation 100%')
  await finger.lift()
  await expect(page.getByTestId('reports')).toHaveText('down done 90 up')

  await wheel.press('ArrowRight')
  await expect(wheel).toHaveAttribute('aria-valuetext', /Hue 95°/)
})

test('a colour by numbers counts only once it is applied', async ({ page }) => {
  await visit(page, 'LightColors')
  const values = page.getByRole('button', { name: 'Edit current color values' }).first()
  await values.tap()
  await page.clock.runFor(500)
  // Changes red in the editor without applying it. Closing must drop that, so the button keeps
  // #4E91DC.
  await page.getByRole('slider', { name: 'R', exact: true }).press('End')
  await page.getByRole('button', { name: 'Close' }).first().press('Enter')
  await page.clock.runFor(500)
  await expect(values).toHaveText(/#4E91DC/)

  await values.tap()
  await page.clock.runFor(500)
  // 78 is 4E in hexadecimal: the editor starts again from the color in use, not from the abandoned
  // edit. Blue at 0 then turns DC into 00.
  await expect(page.getByRole('slider', { name: 'R', exact: true })).toHaveAttribute('aria-valuenow', '78')
  await page.getByRole('slider', { name: 'B', exact: true }).press('Home')
  await page.getByRole('button', { name: 'Apply color' }).tap()
  await page.clock.runFor(500)
  await expect(values).toHaveText(/#4E9100/)
})

test('a sideways stroke selects, an upright one scrolls the page', async ({ page }) => {
  await visit(page, 'LightSegments')
  await expectChosen(page, [7, 8, 9, 10])
  const { width } = await placeOf(segment(page, 2))

  // From the second segment to the fourth, then down to the row below.
  const finger = await putFingerOn(page, segment(page, 2))
  // Two widths to the right of segment 2 lies segment 4, and 3 is picked up on the way.
  await finger.move({ right: 2 * width, steps: 2 })
  await expectChosen(page, [2, 3, 4, 7, 8, 9, 10])
  // The step to the next row adds 5 and 6, which joins the stroke to the segments that were chosen
  // from the start.
  await finger.move({ down: 62, steps: 1 })
  await finger.lift()
  await expectChosen(page, [2, 3, 4, 5, 6, 7, 8, 9, 10])

  const before = await scrollOf(page)
  // The stroke starts on segment 1, which is not chosen and must stay so, because an upright
  // stroke belongs to the page.
  await drag(page, segment(page, 1), { down: -150 })
  await expectScroll(page).toBeGreaterThan(before + 80)
  await expectChosen(page, [2, 3, 4, 5, 6, 7, 8, 9, 10])
})

test('single segments answer to taps, mouse, keyboard and screen reader', async ({ page }) => {
  await visit(page, 'LightSegments')
  await placeOf(segment(page, 1))
  await segment(page, 1).tap()
  await segment(page, 2).click()
  await segment(page, 3).press('Space')
  // Sends a bare click with no pointer events before it, the way assistive technology may activate
  // a button.
  await segment(page, 4).dispatchEvent('click')
  // Segment 10 is chosen at the start, so this tap removes it.
  await segment(page, 10).tap()
  await expectChosen(page, [1, 2, 3, 4, 7, 8, 9])
})

test('a doodle is painted in any direction and sent once', async ({ page }) => {
  await visit(page, 'LightDoodles')
  const finger = await putFingerOn(page, segment(page, 2))
  const before = await scrollOf(page)
  // Unlike the selector, the doodle takes an upright stroke for itself. The finger goes straight
  // down from 2, yet the numbers up to 9 are all painted, and the page stays where it was.
  await finger.move({ down: 42, steps: 3, stepMs: 20 })
  await finger.lift()
  await expectChosen(page, [2, 3, 4, 5, 6, 7, 8, 9])
  expect(await scrollOf(page)).toBe(before)
  await expect(page.getByText('Syncing doodle…')).toBeVisible()
  await page.clock.runFor(200)
  // The page appends one number for each sending, so a second sending would show as another number
  // after the 3.
  await expect(page.getByTestId('sent')).toHaveText('3')
  await expect(page.getByText('Doodle synced')).toBeVisible()
})

test('a gesture also ends when the touch is lost or its control disappears', async ({ page }) => {
  await visit(page, 'LightSegments')
  const gesture = page.getByTestId('gesture')
  const wheel = page.getByRole('slider', { name: 'Color wheel' })

  const lost = await putFingerOn(page, wheel)
  await expect(gesture).toHaveText('held')
  await lost.loseTouch()
  await expect(gesture).toHaveText('free')

  await page.getByRole('tab', { name: 'Whole strip' }).tap()
  await putFingerOn(page, wheel)
  await expect(gesture).toHaveText('held')
  // A bare click switches the tab while the finger still rests on the wheel. The wheel then
  // disappears without ever seeing the finger lift, and must still report the end of its gesture.
  await page.getByRole('tab', { name: 'Temperature' }).dispatchEvent('click')
  await expect(wheel).toBeHidden()
  await expect(gesture).toHaveText('free')
})
