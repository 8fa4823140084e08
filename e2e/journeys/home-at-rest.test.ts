// Home on a slow network: whatever can be tapped stays where it is while the rest comes in. More starts than these few:
//
//   STARTS=20 npm run test:browser -- --project=app home-at-rest

import type { Page } from '@playwright/test'
import { backendAddress } from '../../dev/cloud/browser'
import { expect, test } from './garden'
import { onScreen } from './on-screen'

const startCount = Number(process.env.STARTS ?? 2)

test('nothing that can be tapped moves while the app starts, or from one start to the next', async ({
  page,
  garden,
}) => {
  test.setTimeout(60_000 + startCount * 15_000)
  await answerSlowly(page)
  await page.addInitScript(watchControls)
  await garden.openAs('owner')
  const anywhere = expect.any(String)
  const controls = {
    'Pool lights, power': anywhere,
    'Run Evening welcome': anywhere,
    'Toggle Pool lamps': anywhere,
    'Toggle Fence and pool': anywhere,
  }
  const places = await placesAtRest(page, controls)

  for (let start = 1; start <= startCount; start++) {
    await page.reload()
    await placesAtRest(page, places)
  }

  // What somebody else has added comes last, and stands among its like from the next start on.
  garden.bindStripNearby()
  await page.reload()
  await placesAtRest(page, places)
  const heightOf = async (name: string) => (await onScreen(page).text(name).first().boundingBox())?.y ?? 0
  expect(await heightOf('Hedge strip')).toBeGreaterThan(await heightOf('Pool wall'))
  await page.reload()
  await placesAtRest(page, controls)
  expect(await heightOf('Hedge strip')).toBeLessThan(await heightOf('Pool wall'))
})

/** Answers take about 0.4 seconds, and come in another order each time. */
async function answerSlowly(page: Page) {
  await page.route(backendAddress, async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 200 + Math.random() * 400))
    await route.fallback()
  })
}

/** Once all of these are there, and nothing else is on its way. Fails when something has moved meanwhile. */
async function placesAtRest(page: Page, expected: Record<string, unknown>) {
  const watched = () => page.evaluate<ReturnType<typeof watchControls>>('watchedControls')
  await expect.poll(async () => (await watched()).places).toMatchObject(expected)
  await page.waitForLoadState('networkidle')
  const { places, moves } = await watched()
  expect(moves).toEqual([])
  return places
}

/** Runs within the page, and looks with every frame at where the controls are. */
function watchControls() {
  const places: Record<string, string> = {}
  const moves: string[] = []
  const watched = { places, moves }

  function look() {
    requestAnimationFrame(look)
    // The sign-in form goes when the garden comes.
    if (!document.querySelector('[role=tab]')) return
    for (const control of document.querySelectorAll<HTMLElement>('[role=button], [role=radio]')) {
      const isShown = control.checkVisibility({ visibilityProperty: true })
      if (!isShown || control.ariaDisabled === 'true') continue
      // A light's button is named after what the next tap does.
      const name = (control.ariaLabel ?? control.textContent ?? '').replace(/, turn o.+/, ', power')
      const { x, y } = control.getBoundingClientRect()
      const place = `${Math.round(x)}, ${Math.round(y)}`
      const before = places[name]
      if (before && before !== place) moves.push(`${name}: from ${before} to ${place}`)
      places[name] = place
    }
  }
  requestAnimationFrame(look)
  return Object.assign(globalThis, { watchedControls: watched }).watchedControls
}
