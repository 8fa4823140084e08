// npm start: sets up what is missing, then opens the app in a browser.

import { installDependencies } from './dependencies.mjs'
import { main, start } from './run.mjs'

const port = process.env.PORT ?? '8081'

await main(async () => {
  installDependencies()
  console.log(
    `\nThe app opens at http://localhost:${port} (the first time takes a moment). Ctrl+C ends it.\n`,
  )
  start(`expo start --web --port ${port}`, {
    stdio: 'inherit',
    env: { EXPO_OFFLINE: '1', EXPO_NO_TELEMETRY: '1' },
  })
})
