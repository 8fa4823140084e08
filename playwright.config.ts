import { defineConfig } from '@playwright/test'
import { findChromium } from './scripts/chromium.mjs'

// Some folders of tests bring a page of their own. All others test the app itself.
const sites = [
  { name: 'app', port: 8090, folder: 'dist/web', testIgnore: ['**/showroom/**', '**/storage/**'] },
  { name: 'showroom', port: 8091, folder: 'dist/showroom', testMatch: '**/showroom/*.test.ts' },
  { name: 'storage', port: 8092, folder: 'dist/storage', testMatch: '**/storage/*.test.ts' },
]

export default defineConfig({
  testDir: 'e2e',
  outputDir: 'test-results',
  fullyParallel: true,
  forbidOnly: Boolean(process.env.CI),
  reporter: 'list',
  use: {
    viewport: { width: 390, height: 844 },
    hasTouch: true,
    locale: 'en-US',
    screenshot: 'only-on-failure',
    launchOptions: { executablePath: findChromium() ?? undefined },
  },
  projects: sites.map(({ port, folder, ...project }) => ({
    ...project,
    use: { baseURL: `http://127.0.0.1:${port}` },
  })),
  webServer: sites.map(({ port, folder }) => ({
    command: `node scripts/serve-web.mjs ${folder} ${port}`,
    port,
    reuseExistingServer: !process.env.CI,
  })),
})
