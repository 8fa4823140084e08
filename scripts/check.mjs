// npm test: sets up what is missing, then runs every check.

import { provideChromium } from './chromium.mjs'
import { installDependencies } from './dependencies.mjs'
import { all, main, run } from './run.mjs'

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
  await run('web build', 'expo export --platform web --output-dir dist/web', {
    CI: '1',
    EXPO_OFFLINE: '1',
    EXPO_NO_TELEMETRY: '1',
  })
  await run('browser tests', 'playwright test', { CHROMIUM_PATH: chromium })
}
