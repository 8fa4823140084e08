// npm start: sets up what is missing, then opens the app in a browser, with a local backend beside it.

import { createInterface } from 'node:readline'
import { installDependencies } from './dependencies.mjs'
import { openPage } from './open-page.mjs'
import { expectFree, main, start } from './run.mjs'

const port = process.env.PORT ?? '8081'
const cloudPort = process.env.CLOUD_PORT ?? '54321'

// A signal reaches the program itself only where it takes the place of the shell that starts it.
const exec = process.platform === 'win32' ? '' : 'exec '

await main(async () => {
  installDependencies()
  await expectFree('PORT', port)
  await expectFree('CLOUD_PORT', cloudPort, '127.0.0.1')

  runTogether([
    start(`${exec}node --watch --watch-preserve-output --import tsx dev/cloud/main.ts`, {
      stdio: 'inherit',
      env: { CLOUD_PORT: cloudPort },
    }),
    startApp(),
  ])
})

function startApp() {
  const app = start(`${exec}expo start --port ${port}`, {
    stdio: ['ignore', 'pipe', 'inherit'],
    env: {
      EXPO_OFFLINE: '1',
      EXPO_NO_TELEMETRY: '1',
      EXPO_PUBLIC_SUPABASE_URL: `http://127.0.0.1:${cloudPort}`,
      EXPO_PUBLIC_SUPABASE_PUBLISHABLE_KEY: 'sb_publishable_local',
    },
  })
  createInterface({ input: app.stdout }).on('line', (line) => {
    if (line.startsWith('Waiting on')) showAddress()
    else if (!chatter.test(line)) console.log(line)
  })
  return app
}

/** Without the internet, debugging a phone opens a browser's window in place of a program of its own. */
const chatter = /^$|^Starting|Expo Router|React Compiler|^Logs for|latest version of React Native DevTools/

function showAddress() {
  const address = `http://localhost:${port}`
  console.log(`\nThe app is at ${address}. Its first page takes a moment. Ctrl+C ends it.\n`)
  openPage(address)
}

/** When one program ends, or somebody ends this one, all of them end. */
function runTogether(programs) {
  const endAll = () => {
    for (const program of programs) program.kill()
  }
  for (const program of programs) {
    program.on('exit', (exitCode) => {
      if (exitCode) process.exitCode = exitCode
      endAll()
    })
  }
  process.on('SIGINT', endAll).on('SIGTERM', endAll)
}
