/*
 * Leads a page of 320 by 640 with large text through the listed showroom rooms, once per language,
 * and looks in each room for texts that do not fit. What the page logs as an error or warning, or
 * throws, is gathered from before the first load on and has to be empty at the end.
 */
import { expect, test } from '@playwright/test'

const rooms = [
  'Buttons',
  'Cards',
  'Forms',
  'Choices',
  'Pictures',
  'Photographs',
  'States',
  'DeviceParts',
  'Headers',
  'Toasts',
  'Sheets',
  'Dialogs',
  'Updates',
  'LightSliders',
  'LightColors',
  'LightSegments',
  'LightDoodles',
  'LightMusic',
  'LightScenes',
  'LightEffects',
]

for (const language of ['en', 'es', 'zh']) {
  test(`nothing is cut off on the smallest phone with large text (${language})`, async ({ page }) => {
    const complaints: string[] = []
    page.on('console', (message) => {
      if (message.type() === 'error' || message.type() === 'warning') complaints.push(message.text())
    })
    page.on('pageerror', (error) => complaints.push(error.message))
    await page.setViewportSize({ width: 320, height: 640 })
    await page.goto(`/?language=${language}&text=2`)

    for (const room of rooms) {
      await page.getByRole('radio', { name: room }).tap()
      const cut = await page.evaluate(() =>
        [...document.querySelectorAll('[dir=auto]')]
          .filter((text) => {
            // One pixel of slack allows for rounding, as both widths are whole numbers: in a box
            // of 100 a text of 101 passes and one of 102 is cut.
            if (text.scrollWidth > text.clientWidth + 1) return true
            // What a row holds beyond the screen can be scrolled there sideways.
            let view = text.parentElement
            while (view && getComputedStyle(view).overflowX !== 'auto') view = view.parentElement
            const { left, right } = text.getBoundingClientRect()
            // The climb ends at null when no ancestor scrolls sideways, and only then does
            // crossing a screen edge count.
            return !view && (left < 0 || right > innerWidth)
          })
          .map((text) => text.textContent),
      )
      // The room stands on both sides so that a failure names it next to its cut texts.
      expect({ room, cut }).toEqual({ room, cut: [] })
    }
    expect(complaints).toEqual([])
  })
}
