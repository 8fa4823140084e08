// Takes the README's pictures from the running app, with a garden of their own. After npm start, in another terminal:
//   npx tsx scripts/take-pictures.mts

import { mkdir } from 'node:fs/promises'
import { chromium, type Page } from '@playwright/test'
import { seeded, seededPassword } from '../dev/cloud/seed'
import { startLocalBackend } from '../dev/cloud/server'
import { findChromium } from './chromium.mjs'

const [address = 'http://localhost:8081'] = process.argv.slice(2)
const folder = new URL('../docs/pictures/', import.meta.url)
await mkdir(folder, { recursive: true })

/**
 * The pictures get a backend of their own, so the one that npm start runs keeps its data as it
 * was.
 */
const backend = await startLocalBackend()
/**
 * findChromium gives null when it finds nothing; undefined makes Playwright look for its own
 * browser instead.
 */
const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })
try {
  // All pictures come from this one page, so each step starts on the screen that the step before
  // left open. Moving one means taking its way there and back along.
  const page = await openGarden()
  await take('home')

  await page.getByText('Patio strip').tap()
  await page.getByText('Lighting presets').waitFor()
  await take('light')
  await back()

  await page.getByRole('tab', { name: 'Automation' }).tap()
  await page.getByText('Pool in the evening').waitFor()
  await take('automation')
  await page.getByRole('tab', { name: 'Home' }).tap()

  await addIrrigationController(page)
  await page.getByRole('button', { name: 'Open Zone 2' }).tap()
  await page.getByText(/Irrigating/).waitFor()
  await take('irrigation')

  async function back() {
    await page.getByRole('button', { name: 'Back' }).filter({ visible: true }).tap()
  }

  // The name becomes the file, so home is written to docs/pictures/home.jpg in place of an earlier
  // picture.
  async function take(name: string) {
    // Pictures inside the app fade in, and messages leave.
    await page.waitForTimeout(4_000)
    const path = new URL(`${name}.jpg`, folder).pathname
    await page.screenshot({ path, type: 'jpeg', quality: 80 })
    console.log(path)
  }
} finally {
  await browser.close()
  await backend.stop()
}

async function openGarden(): Promise<Page> {
  // At this scale a picture is 585 by 1266 pixels. tap() fails without hasTouch, and the English
  // locale goes with the English texts by which the steps find their way.
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    deviceScaleFactor: 1.5,
    hasTouch: true,
    locale: 'en-US',
  })
  const page = await context.newPage()
  page.setDefaultTimeout(60_000)
  // The app still comes from the given address, but its calls go to the backend started here: the
  // path and query stay, and only the origin changes.
  await page.route(/\/(auth|rest|functions)\/v1\//, (route) => {
    const { pathname, search } = new URL(route.request().url())
    return route.continue({ url: backend.url + pathname + search })
  })
  // Nobody's edits may reload the page.
  await page.routeWebSocket(/./, () => {})
  await page.goto(address)
  await page.getByRole('textbox', { name: 'Email address' }).fill(seeded.owner.email)
  await page.getByRole('textbox', { name: 'Password' }).fill(seededPassword)
  await page.getByRole('button', { name: 'Sign in' }).tap()
  await page.getByText('Patio strip').waitFor()
  return page
}

/**
 * Expects a screen that offers Add device, and returns once Zone 2 can be opened, which is what
 * the caller taps next.
 */
async function addIrrigationController(page: Page) {
  await page.getByRole('button', { name: 'Add device' }).first().tap()
  await page.getByPlaceholder('Search by model or name').fill('RQ164')
  await page.getByRole('button', { name: '· Add' }).tap()
  await page.getByRole('textbox', { name: 'Device name' }).fill('Raised beds')
  await page.getByRole('button', { name: 'Connect and add' }).tap()
  await page.getByRole('button', { name: 'Open Zone 2' }).waitFor()
}
