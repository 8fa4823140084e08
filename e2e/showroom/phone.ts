import type { Locator, Page } from '@playwright/test'

/** Opens a room of the showroom with its clock stopped: time passes only in `page.clock.runFor`. */
export async function visit(page: Page, room: string) {
  await page.clock.install({ time: 0 })
  await page.goto(`/#${room}`)
  await page.clock.pauseAt(60_000)
}

type Move = { right?: number; down?: number; steps?: number; stepMs?: number }

/** A real finger on the glass: the browser makes its own touch and pointer events of it, and scrolls if it may. */
export async function putFingerOn(page: Page, target: Locator) {
  const { x, y, width, height } = await placeOf(target)
  const point = { x: x + width / 2, y: y + height / 2 }
  const devtools = await page.context().newCDPSession(page)
  // The browser has to see the test's pace too: after what it takes for a flick it ignores the next tap.
  let timestamp = Date.now() / 1000 - 60
  const send = (type: 'touchStart' | 'touchMove' | 'touchEnd' | 'touchCancel') => {
    const touchPoints = type === 'touchEnd' || type === 'touchCancel' ? [] : [point]
    return devtools.send('Input.dispatchTouchEvent', { type, touchPoints, timestamp })
  }

  await send('touchStart')

  return {
    async move({ right = 0, down = 0, steps = 5, stepMs = 50 }: Move) {
      for (let step = 0; step < steps; step++) {
        point.x += right / steps
        point.y += down / steps
        await page.clock.runFor(stepMs)
        timestamp += stepMs / 1000
        await send('touchMove')
      }
    },
    lift: () => send('touchEnd'),
    /** As when a call comes in. */
    loseTouch: () => send('touchCancel'),
  }
}

export async function placeOf(target: Locator) {
  await target.scrollIntoViewIfNeeded()
  const box = await target.boundingBox()
  if (!box) throw new Error('nothing to see')
  return box
}

/** Slowly, so that letting go is no flick. */
export async function drag(page: Page, target: Locator, move: Move) {
  const finger = await putFingerOn(page, target)
  await finger.move(move)
  await finger.lift()
}
