import { type BrowserContextOptions, chromium, type Page } from '@playwright/test'
import { askLocalBackend } from '../dev/cloud/browser'
import { seedGardenInUse } from '../dev/cloud/garden-in-use'
import { seeded, seededPassword } from '../dev/cloud/seed'
import { startLocalBackend } from '../dev/cloud/server'
import type { World } from '../dev/cloud/world'
import { findChromium } from '../scripts/chromium.mjs'
import { serveBuild } from './site'

type Options = { seed: (now: number) => World; context?: BrowserContextOptions }

/**
 * Lets `measure` use the app as the owner of a garden. The app is the one at the address given on the command line, or
 * else the build in dist/web, which `npm run test:browser` leaves behind.
 */
export async function withOwnerSignedIn({ seed, context }: Options, measure: (page: Page) => Promise<void>) {
  const backend = await startLocalBackend({ seed })
  const site = process.argv[2] ? { address: process.argv[2] } : await serveBuild()
  const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })
  try {
    const page = await browser.newPage({
      viewport: { width: 390, height: 844 },
      locale: 'en-US',
      ...context,
    })
    await askLocalBackend(page, backend.url)
    await page.routeWebSocket(/./, () => {})
    await page.goto(site.address)
    await page.getByRole('textbox', { name: 'Email address' }).fill(seeded.owner.email)
    await page.getByRole('textbox', { name: 'Password' }).fill(seededPassword)
    await page.getByRole('button', { name: 'Sign in' }).click()
    await measure(page)
  } finally {
    await browser.close()
    await backend.stop()
    if ('server' in site) site.server.kill()
  }
}

/** The strip in the simulated radio's range belongs to the garden, as "Hedge strip". */
export function seedStripNearby(now: number) {
  const world = seedGardenInUse(now)
  const nearby = world.devices.find(({ thingId }) => thingId === seeded.shelf.strip.thingId)
  const pattern = world.devices.find(({ binding }) => binding?.deviceId === seeded.stripIds[1])?.binding
  if (!nearby || !pattern) throw new Error('The garden has no strip to copy')
  const ids = { deviceId: crypto.randomUUID(), bindingId: crypto.randomUUID() }
  nearby.binding = { ...pattern, ...ids, name: 'Hedge strip' }
  return world
}
