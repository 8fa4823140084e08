// npm run showroom: opens the page that shows every component of src/ui.

import { buildShowroom } from './build-showroom.mjs'
import { installDependencies } from './dependencies.mjs'
import { openPage } from './open-page.mjs'
import { expectFree, main, start } from './run.mjs'

const port = process.env.PORT ?? '8091'

await main(async () => {
  installDependencies()
  await expectFree('PORT', port, '127.0.0.1')
  await buildShowroom()
  start(`node scripts/serve-web.mjs dist/showroom ${port}`, { stdio: 'inherit' })
  openPage(`http://127.0.0.1:${port}`)
})
