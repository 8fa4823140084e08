import { expect, type Locator, type Page } from '@playwright/test'

/** Finds what can be seen: covered screens stay in the page, hidden. */
export const onScreen = (page: Page) => ({
  button: (name: string | RegExp) => page.getByRole('button', { name }).filter({ visible: true }),
  field: (name: string) => page.getByRole('textbox', { name, exact: true }).filter({ visible: true }),
  heading: (name: string) => page.getByRole('heading', { name, exact: true }).filter({ visible: true }),
  text: (text: string | RegExp) => page.getByText(text).filter({ visible: true }),
  tab: (name: string) => page.getByRole('tab', { name, exact: true }),
  /** A button of the sheet that lies above the screen. */
  sheetButton: (name: string | RegExp) => page.getByRole('dialog').getByRole('button', { name, exact: true }),
})

/** From a list of one's own effects: a new one, as it comes. Its editor stays open. */
export async function saveNewEffect(page: Page, name: string) {
  const { button, field, sheetButton } = onScreen(page)
  await button('New effect').tap()
  await button('Save').tap()
  await field('Effect name').fill(name)
  await sheetButton('Save effect').tap()
}

/** Nothing comes of it but the reason why. */
export async function tapGrey(button: Locator) {
  // New buttons take no press for a moment, and a forced one doesn't wait.
  await button.hover()
  await button.tap({ force: true })
}

/** From the slider's middle on, in steps that the app can follow. */
export async function dragTo(slider: Locator, share: number, { release = true } = {}) {
  await expect(slider).toBeEnabled()
  const box = await slider.boundingBox()
  if (!box) throw new Error('the slider is hidden')
  const { mouse } = slider.page()
  const y = box.y + box.height / 2
  await mouse.move(box.x + box.width / 2, y)
  await mouse.down()
  await mouse.move(box.x + box.width * share, y, { steps: 6 })
  if (release) await mouse.up()
}

/** The browser's way of leaving an app and coming back. */
export const show = (page: Page, visibility: DocumentVisibilityState) =>
  page.evaluate((state) => {
    Object.defineProperty(document, 'visibilityState', { configurable: true, get: () => state })
    document.dispatchEvent(new Event('visibilitychange'))
  }, visibility)
