// npm test: sets up what is missing, then runs every check.

import { buildShowroom } from './build-showroom.mjs'
import { provideChromium } from './chromium.mjs'
import { installDependencies } from './dependencies.mjs'
import { all, main, run, runExpo } from './run.mjs'

await main(async () => {
  const chromium = provideChromium()
  installDependencies()

  await all([
    run('types', 'tsc'),
    run('format and lint', 'biome ci --error-on-warnings'),
    run('unit tests', 'vitest run'),
    browserTests(chromium),
  ])
  console.log('\nEvery check passed.')
})

async function browserTests(chromium) {
  await all([
    runExpo('web build', 'export --platform web --output-dir dist/web'),
    runExpo('storage page build', 'export --platform web --output-dir ../../dist/storage e2e/storage'),
    buildShowroom(),
  ])
  await run('browser tests', 'playwright test', { CHROMIUM_PATH: chromium })
}
