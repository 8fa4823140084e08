// Builds the pages and runs the browser tests on them: npm run test:browser
// Options go to Playwright, and with --project=NAME only that page is built: npm run test:browser -- --project=showroom sheet

import { buildShowroom } from './build-showroom.mjs'
import { buildWeb } from './build-web.mjs'
import { provideChromium } from './chromium.mjs'
import { installDependencies } from './dependencies.mjs'
import { all, main, run, runExpo, start } from './run.mjs'

const pages = {
  app: buildWeb,
  showroom: buildShowroom,
  platform: () =>
    runExpo('platform page build', 'export --platform web --output-dir ../../dist/platform e2e/platform'),
}

/** Fails without Chromium only after the builds, which are a check of their own. */
export async function testInBrowser() {
  await all(Object.values(pages).map((build) => build()))
  const env = { CHROMIUM_PATH: provideChromium() }
  await run('browser tests', 'playwright test --reporter=dot', { env, alone: 'npm run test:browser' })
}

if (import.meta.filename === process.argv[1]) {
  await main(async () => {
    installDependencies()
    const options = process.argv.slice(2)
    const chosen = Object.keys(pages).filter((name) => options.includes(`--project=${name}`))
    const names = chosen.length > 0 ? chosen : Object.keys(pages)
    await all(names.map((name) => pages[name]()))

    const quoted = options.map((option) => JSON.stringify(option)).join(' ')
    const env = { CHROMIUM_PATH: provideChromium() }
    const tests = start(`playwright test ${quoted}`, { stdio: 'inherit', env })
    process.exitCode = await new Promise((resolve) => tests.on('close', resolve))
  })
}
