import { defineConfig } from '@playwright/test'
import { findChromium } from './scripts/chromium.mjs'

const port = 8090

export default defineConfig({
  testDir: 'e2e',
  outputDir: 'test-results',
  fullyParallel: true,
  forbidOnly: Boolean(process.env.CI),
  reporter: 'list',
  use: {
    baseURL: `http://127.0.0.1:${port}`,
    viewport: { width: 390, height: 844 },
    locale: 'en-US',
    screenshot: 'only-on-failure',
    launchOptions: { executablePath: findChromium() ?? undefined },
  },
  webServer: {
    command: `node scripts/serve-web.mjs dist/web ${port}`,
    port,
    reuseExistingServer: !process.env.CI,
  },
})
