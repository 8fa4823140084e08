// npm test: sets up what is missing, then runs every check.

import { buildShowroom } from './build-showroom.mjs'
import { provideChromium } from './chromium.mjs'
import { installDependencies } from './dependencies.mjs'
import { all, main, run } from './run.mjs'

const expo = { CI: '1', EXPO_OFFLINE: '1', EXPO_NO_TELEMETRY: '1' }

await main(async () => {
  installDependencies()
  const chromium = provideChromium()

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
    run('web build', 'expo export --platform web --output-dir dist/web', expo),
    run(
      'storage page build',
      'cd e2e/storage && expo export --platform web --output-dir ../../dist/storage',
      expo,
    ),
    buildShowroom(),
  ])
  await run('browser tests', 'playwright test', { CHROMIUM_PATH: chromium })
}
