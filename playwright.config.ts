import { existsSync } from 'node:fs'
import { defineConfig } from '@playwright/test'
import { findChromium } from './scripts/chromium.mjs'

// Some folders of tests bring a page of their own. All others test the app itself.
const sites = [
  { name: 'app', folder: 'dist/web', testIgnore: ['**/showroom/**', '**/platform/**'] },
  { name: 'showroom', folder: 'dist/showroom', testMatch: '**/showroom/*.test.ts' },
  { name: 'platform', folder: 'dist/platform', testMatch: '**/platform/*.test.ts' },
]

export default defineConfig({
  testDir: 'e2e',
  outputDir: 'test-results',
  fullyParallel: true,
  forbidOnly: Boolean(process.env.CI),
  // What passes only the second time is told at the end, with its first failure.
  retries: process.env.CI ? 1 : 0,
  reporter: 'list',
  // On a busy machine a journey takes its while, and so does a screen that is opened for the first time.
  timeout: 90_000,
  expect: { timeout: 15_000 },
  use: {
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    locale: 'en-US',
    screenshot: 'only-on-failure',
    launchOptions: { executablePath: findChromium() ?? undefined },
  },
  // Each site that was built has a server, which takes any free port and says its address. Playwright puts that into
  // the environment.
  webServer: sites
    .filter(({ folder }) => existsSync(folder))
    .map(({ name, folder }) => ({
      command: `node scripts/serve-web.mjs ${folder}`,
      wait: { stdout: new RegExp(`(?<${name}_address>http://\\S+)`) },
    })),
  projects: sites.map(({ folder: _, ...project }) => ({
    ...project,
    use: { baseURL: process.env[`${project.name.toUpperCase()}_ADDRESS`] },
  })),
})
