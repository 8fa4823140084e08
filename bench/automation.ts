// How soon the Automation tab of a garden with three hundred schedules is filled in Chromium, when it is opened for the
// first time: the phone has yet to read the schedules of every strip and to store them.

import type { Page } from '@playwright/test'
import { seeded } from '../dev/cloud/seed'
import { tellGoal } from './goals'
import { seedManyDevices } from './many-devices'
import { withOwnerSignedIn } from './signed-in'

const deviceCount = 50
const scheduleCount = 300

type Filling = { firstMs: number; allMs: number }

async function main() {
  const { firstMs, allMs } = await measure(1)
  const onSlowProcessor = await measure(4)

  console.log(`The automation tab of a garden with ${deviceCount} devices and ${scheduleCount} schedules`)
  tellGoal('the first schedules of a strip', `${firstMs.toFixed(0)} ms`, {
    goal: 'within a second',
    isMet: firstMs <= 1000,
  })
  tellGoal('all schedules', `${allMs.toFixed(0)} ms`, { goal: 'within three seconds', isMet: allMs <= 3000 })
  console.log(`  all schedules on a slow processor: ${onSlowProcessor.allMs.toFixed(0)} ms`)
}

const measure = (slowness: number) =>
  withOwnerSignedIn({ seed: seedManySchedules, context: { hasTouch: true, isMobile: true } }, (page) =>
    measureFilling(page, slowness),
  )

function seedManySchedules(now: number) {
  const world = seedManyDevices(now, deviceCount)
  const table = world.stripSchedules[seeded.stripIds[0]]
  const pattern = table?.schedules.find(({ name }) => name === 'Lights out')
  if (!table || !pattern) throw new Error('The garden has no schedule to copy')

  const stripIds = world.devices.flatMap(({ kind, binding }) =>
    kind === 'light-strip' && binding ? [binding.deviceId] : [],
  )
  const ofControllers = Object.values(world.controllers).flatMap(({ schedules }) => schedules)
  const numbers = Array.from({ length: scheduleCount - ofControllers.length }, (_, index) => index)
  for (const [place, stripId] of stripIds.entries()) {
    const own = numbers.filter((number) => number % stripIds.length === place)
    const schedules = own.map((number) => {
      const digits = String(number).padStart(4, '0')
      return { ...pattern, id: `20000000-0000-4000-9000-00000000${digits}`, name: `Schedule ${digits}` }
    })
    world.stripSchedules[stripId] = { ...table, schedules }
  }
  return world
}

async function measureFilling(page: Page, slowness: number): Promise<Filling> {
  await page
    .getByText(/^Strip \d{4}$/)
    .first()
    .waitFor()
  // What follows the start is over by then.
  await page.waitForTimeout(5000)
  const browser = await page.context().newCDPSession(page)
  await browser.send('Emulation.setCPUThrottlingRate', { rate: slowness })
  const filled = page.evaluate(watchFilling, scheduleCount)
  await page.getByRole('tab', { name: 'Automation' }).tap()
  return filled
}

/** Runs in the page: how long after the next touch the first schedule of a strip is drawn, and all are counted. */
async function watchFilling(count: number): Promise<Filling> {
  let touchedAt = Number.POSITIVE_INFINITY
  addEventListener(
    'touchend',
    ({ timeStamp }) => {
      touchedAt = timeStamp
    },
    { capture: true, once: true },
  )
  let firstMs = 0
  for (;;) {
    await new Promise(requestAnimationFrame)
    const text = document.getElementById('root')?.textContent ?? ''
    const passedMs = performance.now() - touchedAt
    if (/Schedule \d{4}/.test(text)) firstMs ||= passedMs
    if (text.includes(`Time automations · ${count}`)) return { firstMs, allMs: passedMs }
  }
}

void main()
