import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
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
 * Lets `measure` use the app as the owner of a garden, in a browser that has never seen it. The app is the one at the
 * address given on the command line, or else the build in dist/web, which `npm run test:browser` leaves behind.
 */
export async function withOwnerSignedIn<Result>(
  { seed, context }: Options,
  measure: (page: Page) => Promise<Result>,
): Promise<Result> {
  const backend = await startLocalBackend({ seed })
  const site = process.argv[2] ? { address: process.argv[2] } : await serveBuild()
  // Without a profile, as in a private window, every page of the database would go through another process.
  const profile = mkdtempSync(join(tmpdir(), 'garden-bench-'))
  const browser = await chromium.launchPersistentContext(profile, {
    executablePath: findChromium() ?? undefined,
    viewport: { width: 390, height: 844 },
    locale: 'en-US',
    ...context,
  })
  try {
    const page = await browser.newPage()
    await askLocalBackend(page, backend.url)
    await page.routeWebSocket(/./, () => {})
    await page.goto(site.address)
    await page.getByRole('textbox', { name: 'Email address' }).fill(seeded.owner.email)
    await page.getByRole('textbox', { name: 'Password' }).fill(seededPassword)
    await page.getByRole('button', { name: 'Sign in' }).click()
    return await measure(page)
  } finally {
    await browser.close()
    rmSync(profile, { recursive: true, force: true })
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
