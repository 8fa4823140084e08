// How soon the home tab of a garden with a thousand lights is there in Chromium, and whether it scrolls without dropped
// frames.

import type { Page } from '@playwright/test'
import { tellGoal } from './goals'
import { seedManyDevices } from './many-devices'
import { withOwnerSignedIn } from './signed-in'

const deviceCount = 1000
const frameMs = 1000 / 60

async function measure(page: Page) {
  // The phone has stored all of them before it shows the first.
  await page
    .getByText(/^Strip \d{4}$/)
    .first()
    .waitFor({ timeout: 120_000 })
  const startedMs = await measureRestart(page)
  // The app has compared its devices with the cloud's by then.
  await page.waitForTimeout(5000)
  const openedMs = await measureOpening(page)
  const { cards, frames } = await measureScrolling(page)
  const late = frames.filter((ms) => ms > 1.5 * frameMs)
  const longest = Math.max(...frames).toFixed(0)

  console.log(`The home tab of a garden with ${deviceCount.toLocaleString('en')} lights`)
  tellGoal('there after the app was started again', `${startedMs.toFixed(0)} ms`, {
    goal: 'within a second',
    isMet: startedMs <= 1000,
  })
  console.log(`  there again ${openedMs.toFixed(0)} ms after its area was chosen, with ${cards} cards drawn`)
  tellGoal(
    'frames late while it is scrolled',
    `${late.length} of ${frames.length}, the longest ${longest} ms`,
    { goal: 'at most one in fifty', isMet: late.length <= frames.length / 50 },
  )
}

/** From the page's first byte to the first light. */
async function measureRestart(page: Page): Promise<number> {
  await page.reload({ waitUntil: 'commit' })
  return page.evaluate(async () => {
    while (!/Strip \d{4}/.test(document.getElementById('root')?.textContent ?? '')) {
      await new Promise(requestAnimationFrame)
    }
    await new Promise(requestAnimationFrame)
    return performance.now()
  })
}

/** From an area without lights to all of them: every card is made anew. */
async function measureOpening(page: Page): Promise<number> {
  await page.getByRole('radio', { name: 'Patio' }).click()
  await page
    .getByText(/^Strip \d{4}$/)
    .first()
    .waitFor({ state: 'detached' })
  return page.evaluate(async () => {
    const all = [...document.querySelectorAll<HTMLElement>('[role=radio]')].find(
      (chip) => chip.textContent === 'All',
    )
    const startedAt = performance.now()
    all?.click()
    while (!/Strip \d{4}/.test(document.body.textContent)) await new Promise(requestAnimationFrame)
    return performance.now() - startedAt
  })
}

async function measureScrolling(page: Page): Promise<{ cards: number; frames: number[] }> {
  const cards = await page.getByText(/^Strip \d{4}$/).count()
  const frames = page.evaluate(async () => {
    const lengths: number[] = []
    let before = performance.now()
    for (const end = before + 4000; before < end; ) {
      await new Promise(requestAnimationFrame)
      const now = performance.now()
      lengths.push(now - before)
      before = now
    }
    return lengths
  })
  await page.mouse.move(195, 500)
  for (let step = 0; step < 120; step++) {
    await page.mouse.wheel(0, 160)
    await page.waitForTimeout(25)
  }
  return { cards, frames: await frames }
}

void withOwnerSignedIn({ seed: (now) => seedManyDevices(now, deviceCount) }, measure)
