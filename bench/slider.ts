// How well the brightness slider of a light strip follows a finger in Chromium, with the processor slowed down to a
// quarter, as on an old phone. The strip is a simulated one in Bluetooth range.

import type { Locator, Page } from '@playwright/test'
import { lightLevelToPercent } from '../src/domain'
import type { SimulatedDevices } from '../src/simulator/browser-garden'
import { quantile, tellGoal } from './goals'
import { seedStripNearby, withOwnerSignedIn } from './signed-in'

const dragMs = 2000
const frameMs = 1000 / 60

async function measure(page: Page) {
  await page.getByText('Hedge strip').first().tap()
  await page.getByRole('img', { name: 'Bluetooth' }).filter({ visible: true }).waitFor({ timeout: 60_000 })
  const slider = page.getByRole('slider', { name: 'Brightness' }).filter({ visible: true })
  await page.getByRole('button', { name: 'Dinner' }).tap()
  await page.waitForFunction(() => document.querySelector('[role=slider][aria-valuenow="55"]'))

  const { frames, delays } = await drag(page, slider)
  const shown = Number(await slider.getAttribute('aria-valuenow'))
  const reached = Math.round(lightLevelToPercent(await levelAtRest(page)))
  const late = frames.filter((ms) => ms > 1.5 * frameMs)
  const half = quantile(delays, 0.5)

  console.log('The brightness slider of a light strip, dragged for two seconds on a slow processor')
  // Without a graphics card, painting takes most of a frame.
  console.log(
    `  frames late: ${late.length} of ${frames.length}, the longest ${Math.max(...frames).toFixed(0)} ms`,
  )
  tellGoal('half of the time the thumb is under the finger within', `${half.toFixed(0)} ms`, {
    goal: 'at most 50 ms',
    isMet: half <= 50,
  })
  tellGoal('the strip ends at', `${reached} %`, {
    goal: `${shown} %, where the finger left it`,
    isMet: reached === shown,
  })
}

/** To and fro over the whole slider, and away from it near its end. */
async function drag(page: Page, slider: Locator) {
  const box = await slider.boundingBox()
  if (!box) throw new Error('The slider is hidden')
  const browser = await page.context().newCDPSession(page)
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', share?: number) =>
    browser.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: share === undefined ? [] : [{ x: box.x + box.width * share, y: box.y + box.height / 2 }],
    })
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 4 })

  await touch('touchStart', 0.5)
  const watched = slider.evaluate(watchThumb, dragMs)
  const startedAt = performance.now()
  for (let now = startedAt; now < startedAt + dragMs; now = performance.now()) {
    await touch('touchMove', 0.5 + 0.45 * Math.sin((now - startedAt) / 250))
    await page.waitForTimeout(8)
  }
  const result = await watched
  await touch('touchMove', 0.83)
  await touch('touchEnd')
  await browser.send('Emulation.setCPUThrottlingRate', { rate: 1 })
  return result
}

/** Runs in the page: how long each frame took, and how long after the finger the thumb came to each value. */
async function watchThumb(slider: Element, durationMs: number) {
  const { left, width } = slider.getBoundingClientRect()
  const [minimum, maximum] = [Number(slider.ariaValueMin), Number(slider.ariaValueMax)]
  const touchedAt = new Map<number, number>()
  const delays: number[] = []
  document.addEventListener(
    'pointermove',
    ({ clientX, timeStamp }) => {
      const share = (clientX - left) / width
      touchedAt.set(Math.round(minimum + share * (maximum - minimum)), timeStamp)
    },
    // Before the slider itself hears of the touch: once it has, its thumb may already have moved.
    { capture: true },
  )
  new MutationObserver(() => {
    const at = touchedAt.get(Number(slider.ariaValueNow))
    if (at !== undefined) delays.push(performance.now() - at)
  }).observe(slider, { attributeFilter: ['aria-valuenow'] })

  const frames: number[] = []
  let before = performance.now()
  for (const end = before + durationMs; before < end; ) {
    await new Promise(requestAnimationFrame)
    const now = performance.now()
    frames.push(now - before)
    before = now
  }
  return { frames, delays: delays.sort((one, other) => one - other) }
}

/** Once nothing more arrives at the strip. */
async function levelAtRest(page: Page): Promise<number> {
  await page.waitForTimeout(1500)
  return page.evaluate(
    () =>
      (globalThis as unknown as { simulatedDevices: SimulatedDevices }).simulatedDevices.strip.state.level,
  )
}

void withOwnerSignedIn({ seed: seedStripNearby, context: { hasTouch: true, isMobile: true } }, measure)
