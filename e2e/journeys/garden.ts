// Walks through the real app, with a backend of each test's own and simulated devices in Bluetooth range.
//
//   test('a guest only looks', async ({ page, garden }) => {
//     await garden.openAs('guest')
//     await page.getByRole('button', { name: 'Patio strip, turn off' }).tap()
//     await expect(page.getByText('Guests can view only')).toBeVisible()
//   })
//
// Find things by what is written on the screen. Covered screens stay in the page, hidden: where a text stands on several,
// `onScreen(page).text('Save')` takes the visible one.
//
// What can go wrong: `garden.switches` has the backend's faults (dev/cloud/switches.ts), `garden.world` what it remembers,
// and `garden.devices((devices) => devices.strip.goSilent())` reaches the simulated devices.

import { test as base, expect, type Page, type Request } from '@playwright/test'
import { askLocalBackend } from '../../dev/cloud/browser'
import { seeded, seededPassword } from '../../dev/cloud/seed'
import { startLocalBackend } from '../../dev/cloud/server'
import type { SimulatedDevices } from '../../src/simulator/browser-garden'
import { isAtRest } from './inside-the-app'

export { expect } from '@playwright/test'

/** What waits for `isOpen` goes on once the test calls `open`. */
export function createGate() {
  let open = () => {}
  const isOpen = new Promise<void>((resolve) => {
    open = resolve
  })
  return { isOpen, open }
}

export type Person = 'owner' | 'member' | 'guest' | 'installer'

export const test = base.extend<{ garden: Garden }>({
  // Also for tests that never mention it: the app has no other backend.
  garden: [
    async ({ page }, use) => {
      const backend = await startLocalBackend()
      await use(await prepareGarden(page, backend))
      await backend.stop()
    },
    { auto: true },
  ],
})

export type Garden = Awaited<ReturnType<typeof prepareGarden>>
type Backend = Awaited<ReturnType<typeof startLocalBackend>>

async function prepareGarden(page: Page, backend: Backend) {
  const { url, switches, world } = backend
  await askLocalBackend(page, url)
  // On a development server nobody's edits may reload the page.
  await page.routeWebSocket(/./, () => {})

  const asked = new Set<Request>()
  page.on('request', (request) => asked.add(request))
  page.on('requestfinished', (request) => asked.delete(request))
  page.on('requestfailed', (request) => asked.delete(request))

  async function signIn(person: Person) {
    await page.getByRole('textbox', { name: 'Email address' }).fill(seeded[person].email)
    await page.getByRole('textbox', { name: 'Password' }).fill(seededPassword)
    await page.getByRole('button', { name: 'Sign in' }).tap()
    await page.getByRole('tab', { name: 'Home' }).waitFor()
  }

  return {
    switches,
    world,
    signIn,
    async openAs(person: Person) {
      await page.goto('/')
      await signIn(person)
    },
    /** What is gone while its page is still being read closes it without a press. */
    async untilRead() {
      await expect.poll(() => page.evaluate(isAtRest)).toBe(true)
      await expect.poll(() => asked.size).toBe(0)
    },
    /** Somebody else's phone. */
    async openAnother(person: Person) {
      const context = await page.context().browser()?.newContext()
      if (!context) throw new Error('no browser')
      page.once('close', () => context.close())
      const other = await context.newPage()
      await (await prepareGarden(other, backend)).openAs(person)
      return other
    },
    /** The strip in the simulated radio's range belongs to the garden from now on, as "Hedge strip". */
    bindStripNearby() {
      const nearby = world.devices.find(({ thingId }) => thingId === seeded.shelf.strip.thingId)
      const other = world.devices.find(({ kind, binding }) => kind === 'light-strip' && binding)
      if (!nearby || !other?.binding) throw new Error('the garden lacks a strip')
      const ids = { deviceId: crypto.randomUUID(), bindingId: crypto.randomUUID() }
      nearby.binding = { ...other.binding, ...ids, name: 'Hedge strip' }
    },
    /** The strip in the simulated radio's range is the one on the patio from now on. */
    bringPatioStripNearby() {
      const patio = world.devices.find(({ binding }) => binding?.deviceId === seeded.stripIds[0])
      const nearby = world.devices.find(({ macAddress }) => macAddress === seeded.shelf.strip.macAddress)
      if (patio?.kind !== 'light-strip' || !nearby) throw new Error('the garden lacks a strip')
      nearby.macAddress = patio.macAddress
      patio.macAddress = seeded.shelf.strip.macAddress
      return patio
    },
    async devices<Result>(act: (devices: SimulatedDevices) => Result) {
      // They come a moment after the app's first picture.
      const devices = await page.waitForFunction('globalThis.simulatedDevices')
      return devices.evaluate(act as never) as Promise<Awaited<Result>>
    },
  }
}
