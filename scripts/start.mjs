// npm start: sets up what is missing, then opens the app in a browser, with a local backend beside it.

import { createServer } from 'node:net'
import { installDependencies } from './dependencies.mjs'
import { main, start } from './run.mjs'

const port = process.env.PORT ?? '8081'
const cloudPort = process.env.CLOUD_PORT ?? '54321'

// A signal reaches the program itself only where it takes the place of the shell that starts it.
const exec = process.platform === 'win32' ? '' : 'exec '

await main(async () => {
  installDependencies()
  await expectFree('PORT', port)
  await expectFree('CLOUD_PORT', cloudPort, '127.0.0.1')

  console.log(
    `\nThe app opens at http://localhost:${port} (the first time takes a moment). Ctrl+C ends it.\n`,
  )
  runTogether([
    start(`${exec}tsx dev/cloud/main.ts`, { stdio: 'inherit', env: { CLOUD_PORT: cloudPort } }),
    start(`${exec}expo start --web --port ${port}`, {
      stdio: 'inherit',
      env: {
        EXPO_OFFLINE: '1',
        EXPO_NO_TELEMETRY: '1',
        EXPO_PUBLIC_SUPABASE_URL: `http://127.0.0.1:${cloudPort}`,
        EXPO_PUBLIC_SUPABASE_PUBLISHABLE_KEY: 'sb_publishable_local',
      },
    }),
  ])
})

/** Some systems let two programs share a port on different addresses, so it tries the address that will be used. */
async function expectFree(variable, wantedPort, host) {
  const server = createServer()
  await new Promise((resolve, reject) => {
    server.once('error', reject).listen({ port: wantedPort, host }, resolve)
  }).catch(() => {
    throw new Error(
      `Port ${wantedPort} is in use. End the program that uses it, or choose another port: ${variable}=… npm start`,
    )
  })
  await new Promise((resolve) => server.close(resolve))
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
