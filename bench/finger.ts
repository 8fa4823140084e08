// How soon the app follows a finger in Chromium: from its leaving a light's switch on the home tab to the first byte at
// the radio, and from its leaving a tab, a row or a card to the title of the screen that opens, each for the first time.

import type { Locator, Page } from '@playwright/test'
import type { SimulatedDevices } from '../src/simulator/browser-garden'
import { median, tellGoal } from './goals'
import { seedStripNearby, withOwnerSignedIn } from './signed-in'

const taps = 40
const openings = 9

async function measure(page: Page) {
  const switchedMs = await measureSwitch(page)
  const openedMs = await measureScreens(page)

  console.log('From the finger to what it asked for, in Chromium')
  const half = median(switchedMs)
  tellGoal("a light's switch to the first byte", `${half.toFixed(1)} ms`, {
    goal: 'at most 10 ms',
    isMet: half <= 10,
  })
  for (const [title, timesMs] of openedMs) {
    const usual = median(timesMs)
    tellGoal(`the title "${title}"`, `${usual.toFixed(0)} ms`, {
      goal: 'at most 100 ms',
      isMet: usual <= 100,
    })
  }
}

async function measureSwitch(page: Page): Promise<number[]> {
  // Its own screen connects it over Bluetooth.
  await page.getByText('Hedge strip').first().tap()
  await page.getByRole('img', { name: 'Bluetooth' }).filter({ visible: true }).waitFor({ timeout: 60_000 })
  await page.getByRole('button', { name: 'Back' }).filter({ visible: true }).tap()
  const button = page.getByRole('button', { name: /^Hedge strip, turn o/ }).filter({ visible: true })
  const times = await page.evaluateHandle(watchRadio)
  for (let tap = 0; tap < taps; tap++) {
    await button.tap()
    // A person looks whether the light followed.
    await page.waitForTimeout(500)
  }
  const timesMs = await times.jsonValue()
  if (timesMs.length < taps / 2) throw new Error('The taps went another way than over Bluetooth')
  return timesMs
}

/**
 * Runs in the page: notes how long after each touch the radio was first given something to write. It counts from the moment
 * in which the page hears of the touch: Chromium keeps that back until its next frame.
 */
function watchRadio(): number[] {
  const { radio } = (globalThis as unknown as { simulatedDevices: SimulatedDevices }).simulatedDevices
  const timesMs: number[] = []
  let touchedAt: number | null = null
  addEventListener(
    'touchend',
    () => {
      touchedAt = performance.now()
    },
    { capture: true },
  )
  const write = radio.write.bind(radio)
  radio.write = (...args) => {
    if (touchedAt !== null) timesMs.push(performance.now() - touchedAt)
    touchedAt = null
    return write(...args)
  }
  return timesMs
}

async function measureScreens(page: Page): Promise<Map<string, number[]>> {
  const timesMs = new Map<string, number[]>()
  const open = async (touched: Locator, title: string) => {
    const opened = page.evaluate(watchTitle, title)
    await touched.tap()
    timesMs.set(title, [...(timesMs.get(title) ?? []), await opened])
  }
  for (let round = 0; round < openings; round++) {
    await page.reload()
    const strip = page.getByText('Hedge strip').first()
    await strip.waitFor()
    // What follows the start is over by then.
    await page.waitForTimeout(3000)
    for (const tab of ['Scenes', 'Automation', 'Me']) {
      await open(page.getByRole('tab', { name: tab, exact: true }), tab)
    }
    await open(page.getByRole('button', { name: /^Settings/ }), 'Settings')
    await page.getByRole('button', { name: 'Back' }).filter({ visible: true }).tap()
    await page.getByRole('tab', { name: 'Home' }).tap()
    await open(strip, 'Hedge strip')
  }
  return timesMs
}

/** Runs in the page: how long after the next touch the title is drawn. */
async function watchTitle(title: string): Promise<number> {
  let touchedAt = Number.POSITIVE_INFINITY
  addEventListener(
    'touchend',
    ({ timeStamp }) => {
      touchedAt = timeStamp
    },
    { capture: true, once: true },
  )
  for (;;) {
    await new Promise(requestAnimationFrame)
    const isThere = [...document.querySelectorAll('h1, h2, [role=heading]')].some(
      (heading) => heading.textContent === title && heading.checkVisibility({ visibilityProperty: true }),
    )
    if (isThere && touchedAt < Number.POSITIVE_INFINITY) return performance.now() - touchedAt
  }
}

void withOwnerSignedIn({ seed: seedStripNearby, context: { hasTouch: true, isMobile: true } }, measure)
