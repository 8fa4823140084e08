// What a browser shows: how soon the app is there, beside the least that an Expo app with our navigator can be, and how
// long a tap takes where the database works on a thread of its own, as on a phone. `npm run bench` builds the pages.

import { type Browser, chromium } from '@playwright/test'
import { findChromium } from '../scripts/chromium.mjs'
import { quantile, tellGoal, tellTaps } from './goals'
import { serveBuild } from './site'

const rounds = 15

async function main() {
  const [app, blank, taps] = await Promise.all(
    ['web', 'blank-app', 'taps-page'].map((name) => serveBuild(`dist/${name}`)),
  )
  if (!app || !blank || !taps) throw new Error('A page is missing')
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })
  try {
    await tellStart(browser, { app: app.address, blank: blank.address })
    console.log('From a tap to the first byte at the radio, in Chromium')
    tellTaps(await measureTaps(browser, taps.address))
  } finally {
    await browser.close()
    for (const { server } of [app, blank, taps]) server.kill()
  }
}

async function tellStart(browser: Browser, addresses: { app: string; blank: string }) {
  const app: Start[] = []
  const blank: Start[] = []
  for (let round = 0; round < rounds; round++) {
    app.push(await measureStart(browser, addresses.app))
    blank.push(await measureStart(browser, addresses.blank))
  }
  console.log('The start in Chromium, beside a blank app')
  const firstPicture = compare(app, blank, 'firstPaintMs')
  tellGoal('first picture', firstPicture.text, { goal: 'at most 1.3', isMet: firstPicture.share <= 1.3 })
  console.log(`  sign-in form: ${compare(app, blank, 'signInMs').text}`)
}

function compare(app: Start[], blank: Start[], moment: keyof Start) {
  const appMs = typical(app.map((start) => start[moment]))
  const share = appMs / typical(blank.map((start) => start[moment]))
  return { share, text: `${appMs.toFixed(0)} ms, ${share.toFixed(2)} times as long` }
}

/** Whatever else the machine does only adds to the time, so the quicker ones count. */
const typical = (timesMs: number[]) =>
  quantile(
    timesMs.sort((a, b) => a - b),
    0.25,
  )

type Start = { firstPaintMs: number; signInMs: number }

async function measureStart(browser: Browser, address: string): Promise<Start> {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 }, locale: 'en-US' })
  const page = await context.newPage()
  await page.goto(address, { waitUntil: 'commit' })
  // Without functions of its own: their names would be missing in the page.
  const start = await page.evaluate(async () => {
    while (!document.getElementById('root')?.textContent.includes('Sign in')) {
      await new Promise(requestAnimationFrame)
    }
    await new Promise(requestAnimationFrame)
    const signInMs = performance.now()
    while (performance.getEntriesByName('first-contentful-paint').length === 0) {
      await new Promise(requestAnimationFrame)
    }
    const [paint] = performance.getEntriesByName('first-contentful-paint')
    return { firstPaintMs: paint?.startTime ?? 0, signInMs }
  })
  await context.close()
  return start
}

async function measureTaps(browser: Browser, address: string): Promise<number[]> {
  const page = await browser.newPage()
  await page.goto(address)
  await page.waitForFunction('globalThis.measureTaps')
  return page.evaluate('measureTaps()')
}

void main()
