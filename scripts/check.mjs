// npm test: sets up what is missing, then runs every check.

import { testInBrowser } from './browser-tests.mjs'
import { installDependencies } from './dependencies.mjs'
import { all, main, run } from './run.mjs'

await main(async () => {
  installDependencies()
  await all([
    run('types', 'tsc'),
    run('format and lint', 'biome ci --colors=off --error-on-warnings', { alone: 'npm run format' }),
    run('unit tests', 'vitest run --reporter=minimal'),
    testInBrowser(),
  ])
  console.log('\nEvery check passed.')
})
