// How soon the sign-in form is there in Chromium, beside the text of the least that an Expo app with our navigator can
// be. The processor is slowed down to a quarter, as on an old phone.

import { type Browser, chromium } from '@playwright/test'
import { findChromium } from '../scripts/chromium.mjs'
import { median, tellGoal } from './goals'
import { serveBuild } from './site'

const rounds = 15

async function main() {
  const app = await serveBuild('dist/web')
  const blank = await serveBuild('dist/blank-app')
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })
  const appMs: number[] = []
  const blankMs: number[] = []
  try {
    // In turn, so that whatever else the machine does slows down both.
    for (let round = 0; round < rounds; round++) {
      appMs.push(await measureStart(browser, app.address))
      blankMs.push(await measureStart(browser, blank.address))
    }
  } finally {
    await browser.close()
    for (const { server } of [app, blank]) server.kill()
  }
  const share = median(appMs) / median(blankMs)
  console.log('The start in Chromium, on a slow processor')
  tellGoal(
    'sign-in form',
    `${median(appMs).toFixed(0)} ms, ${share.toFixed(1)} times as long as a blank app's text`,
    { goal: 'at most 1.5 times', isMet: share <= 1.5 },
  )
}

/** From the page's first byte to the frame with the text. */
async function measureStart(browser: Browser, address: string): Promise<number> {
  const context = await browser.newContext({ viewport: { width: 390, height: 844 }, locale: 'en-US' })
  const page = await context.newPage()
  const tools = await context.newCDPSession(page)
  await tools.send('Emulation.setCPUThrottlingRate', { rate: 4 })
  await page.goto(address, { waitUntil: 'commit' })
  const signInMs = await page.evaluate(async () => {
    while (!document.getElementById('root')?.textContent.includes('Sign in')) {
      await new Promise(requestAnimationFrame)
    }
    await new Promise(requestAnimationFrame)
    return performance.now()
  })
  await context.close()
  return signInMs
}

void main()
