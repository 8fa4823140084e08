// How the screens of a garden with ten devices feel on a phone whose processor is six times slower: how much work stands
// between a touch and what it asked for, and the longest that a finger waits for a frame.

import type { Locator, Page } from '@playwright/test'
import { median, tellGoal } from './goals'
import { seedManyDevices } from './many-devices'
import { withOwnerSignedIn } from './signed-in'
import { measureWork, slowness, type Work } from './work'

const rounds = 3
/** A busy machine takes its time; only the work counts. */
const patienceMs = 120_000
/**
 * Measurements by description, one for each round. `measure` fills it during both visits, and
 * `main` reads it once they are over.
 */
const works = new Map<string, Work[]>()

async function main() {
  const context = { hasTouch: true, isMobile: true }
  await withOwnerSignedIn({ seed: (now) => seedManyDevices(now, 10), context }, measureScreens)
  await withOwnerSignedIn({ seed: (now) => seedManyDevices(now, 1000), context }, measureLargeGroup)

  console.log(`On a processor ${slowness} times slower`)
  for (const [what, measured] of works) {
    const thereMs = median(measured.map(({ untilThereMs }) => untilThereMs))
    const longestMs = median(measured.map(({ longestMs }) => longestMs))
    // Under a finger the longest task counts, as it holds up a frame; after a tap it is the sum of
    // the work until the text is there.
    const goal = isDragged(what) ? { ms: longestMs, most: 50 } : { ms: thereMs, most: 300 }
    tellGoal(`${what} (longest task ${longestMs.toFixed(0)} ms)`, `${goal.ms.toFixed(0)} ms`, {
      goal: `at most ${goal.most} ms`,
      isMet: goal.ms <= goal.most,
    })
  }
}

/**
 * The beginning of the description chooses the goal, so rewording one can change what it is held
 * to.
 */
const isDragged = (what: string) => what.startsWith('under the finger')

/**
 * Adds to the earlier rounds' results for the same description, so descriptions must be the same
 * in every round and differ between steps.
 */
async function measure(page: Page, what: string, text: string, act: () => Promise<unknown>) {
  const work = await measureWork(page, text, act)
  works.set(what, [...(works.get(what) ?? []), work])
}

async function measureScreens(page: Page) {
  page.setDefaultTimeout(patienceMs)
  const strip = page.getByText('Patio strip').first()
  // Whoever reloads before is not signed in yet.
  await strip.waitFor()
  for (let round = 0; round < rounds; round++) {
    // A fresh start drops the screens of the last round; otherwise the tabs wouldn't be opened for
    // the first time again.
    await page.reload()
    await strip.waitFor()
    // What follows the start is over by then.
    await page.waitForTimeout(3000)
    await measureTabs(page)
    await measureWheels(page)
    await measureEffectEditor(page)
  }
}

/**
 * Takes the last match that can be seen, because the same name may also stand on a screen that is
 * hidden.
 */
const shown = (found: Locator) => found.filter({ visible: true }).last()
const button = (page: Page, name: string | RegExp) => shown(page.getByRole('button', { name }))
/**
 * Names match by part and without regard to case unless `exact` is set: "Me" would find "Home",
 * too.
 */
const tab = (page: Page, name: string) => page.getByRole('tab', { name, exact: true }).last()

/** The tabs' names stand in their bar all the time. */
const textOnTab = { Scenes: 'Starred groups appear on Home', Automation: 'Weekend morning', Me: 'Settings' }

async function measureTabs(page: Page) {
  for (const [name, text] of Object.entries(textOnTab)) {
    await measure(page, `the tab "${name}", opened the first time`, text, () => tab(page, name).tap())
  }
  // Home has been drawn since the reload, so this measures a return and not a first opening.
  await measure(page, 'back on the tab "Home"', 'Patio strip', () => tab(page, 'Home').tap())
}

async function measureWheels(page: Page) {
  await tab(page, 'Automation').tap()
  await button(page, 'Weekend morning').tap()
  const time = button(page, /^Edit On time/)
  // Waiting for the button here keeps the opening of its screen out of the measured work.
  await time.waitFor()
  await measure(page, 'the wheels of a time', '07', () => time.tap())
  await page.keyboard.press('Escape')
  await page.waitForTimeout(500)
  await button(page, 'Back').tap()
  // `measureEffectEditor` begins at the strip on Home.
  await tab(page, 'Home').tap()
}

async function measureEffectEditor(page: Page) {
  await page.getByText('Patio strip').first().tap()
  await page.getByRole('tab', { name: 'My effects' }).tap()
  await button(page, 'New effect').tap()
  const choice = button(page, /^Choose effect/)
  await choice.waitFor()
  await page.waitForTimeout(500)
  await measure(page, 'the choice of an effect', 'Whole strip jump', () => choice.tap())
  await page.keyboard.press('Escape')
  await page.waitForTimeout(500)
  const speed = shown(page.getByRole('slider', { name: 'Move speed' }))
  // The drag swings no further than 0.85 of the width and ends at 0.9, so "90%" comes with its
  // last move.
  await measure(page, 'under the finger: a slider in the effect editor', '90%', () => drag(page, speed))

  // On a busy machine a tap may last so long that it lifts the colour.
  await shown(page.getByRole('radio', { name: 'Edit color 1' })).press('Enter')
  const wheel = shown(page.getByRole('slider', { name: 'Color wheel' }))
  await wheel.waitFor()
  await page.waitForTimeout(500)
  await measure(page, 'under the finger: its colour wheel', 'Drag the wheel, or set RGB values', () =>
    drag(page, wheel),
  )
  await page.keyboard.press('Escape')
  await page.waitForTimeout(500)
}

async function measureLargeGroup(page: Page) {
  page.setDefaultTimeout(patienceMs)
  // Only a name with four digits will do, such as "Strip 1000", so the wait lasts until the large
  // garden is on the screen.
  await page
    .getByText(/^Strip \d{4}$/)
    .first()
    .waitFor({ timeout: 120_000 })
  await page.waitForTimeout(5000)
  await page.getByRole('button', { name: 'Fence and pool' }).first().tap()
  for (let round = 0; round < rounds; round++) {
    await page.waitForTimeout(500)
    await measure(page, 'the editor of a group among 1,000 lights', 'Choose members', () =>
      button(page, 'Edit group').tap(),
    )
    const light = page.getByRole('checkbox').first()
    await measure(page, 'under the finger: one of them', '3 selected', () => light.tap())
    // Takes the choice back, so that the next round's tap leads to "3 selected" again.
    await light.tap()
    await button(page, 'Back').tap()
  }
}

/** To and fro, and away from it at nine tenths. */
async function drag(page: Page, control: Locator) {
  const box = await control.boundingBox()
  // Playwright gives no box for an element that can't be seen.
  if (!box) throw new Error('Nothing to drag there')
  const browser = await page.context().newCDPSession(page)
  // Shares run from 0 at the left edge to 1 at the right. Without one, the list of touches is
  // empty, as the end of a touch requires.
  const touch = (type: 'touchStart' | 'touchMove' | 'touchEnd', share?: number) =>
    browser.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: share === undefined ? [] : [{ x: box.x + box.width * share, y: box.y + box.height / 2 }],
    })
  await touch('touchStart', 0.5)
  for (let step = 0; step < 60; step++) {
    // Swings between 0.15 and 0.85 of the width. The last step, 59, reaches 11.8 radians, almost
    // two full swings.
    await touch('touchMove', 0.5 + 0.35 * Math.sin(step / 5))
    await page.waitForTimeout(16)
  }
  await touch('touchMove', 0.9)
  await touch('touchEnd')
  await browser.detach()
}

void main()
