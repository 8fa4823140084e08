// How much work something is for the page's main thread. Counted in processor time, it is the same however busy the machine
// is, and a phone that is six times slower takes six times as long.

import type { CDPSession, Page } from '@playwright/test'

export const slowness = 6

export type Work = {
  /** From the touch until what it asked for is drawn. */
  untilThereMs: number
  /** The longest that a finger would have waited, from the touch on. */
  longestMs: number
}

/** What a slow phone has to do from the next touch on, until this text can be seen and `act` has ended. */
export async function measureWork(page: Page, text: string, act: () => Promise<unknown>): Promise<Work> {
  const browser = await page.context().newCDPSession(page)
  const events = await trace(browser, async () => {
    const there = page.evaluate(markMoments, text)
    await act()
    await there
    // What comes later may stand in a finger's way, too.
    await page.waitForTimeout(600)
  })
  await browser.detach()

  const [touched, there] = ['app-touched', 'app-there'].map((mark) =>
    events.find(({ name }) => name === mark),
  )
  if (!touched || !there) throw new Error('The trace lacks its marks')
  const tasks = events
    .filter(({ name, pid, tid }) => name === 'RunTask' && pid === touched.pid && tid === touched.tid)
    .filter(({ ts, dur = 0 }) => ts + dur >= touched.ts)
    .map(({ ts, tdur = 0 }) => ({ isBefore: ts <= there.ts, ms: (tdur / 1000) * slowness }))
  return {
    untilThereMs: tasks.reduce((sum, { isBefore, ms }) => sum + (isBefore ? ms : 0), 0),
    longestMs: Math.max(...tasks.map(({ ms }) => ms)),
  }
}

type TraceEvent = { name: string; pid: number; tid: number; ts: number; dur?: number; tdur?: number }

async function trace(browser: CDPSession, act: () => Promise<void>): Promise<TraceEvent[]> {
  const events: TraceEvent[] = []
  browser.on('Tracing.dataCollected', ({ value }) => events.push(...(value as unknown as TraceEvent[])))
  const complete = new Promise((resolve) => browser.once('Tracing.tracingComplete', resolve))
  await browser.send('Tracing.start', {
    transferMode: 'ReportEvents',
    categories: 'disabled-by-default-devtools.timeline,devtools.timeline,blink.user_timing',
  })
  await act()
  await browser.send('Tracing.end')
  await complete
  return events
}

/** Runs in the page: marks the next touch, and the frame in which this text can be seen. */
async function markMoments(text: string) {
  let isTouched = false
  addEventListener(
    'pointerdown',
    () => {
      isTouched = true
      performance.mark('app-touched')
    },
    { capture: true, once: true },
  )
  for (let isThere = false; !isThere; ) {
    await new Promise(requestAnimationFrame)
    if (!isTouched) continue
    const found = document.evaluate(
      `//*[text()="${text}"]`,
      document,
      null,
      XPathResult.ORDERED_NODE_SNAPSHOT_TYPE,
    )
    for (let place = 0; place < found.snapshotLength; place++) {
      const element = found.snapshotItem(place) as Element
      isThere ||= element.checkVisibility({ visibilityProperty: true })
    }
  }
  await new Promise(requestAnimationFrame)
  performance.mark('app-there')
}
