// Runs the backend by itself: npm start

import { seeded, seededPassword } from './seed'
import { startLocalBackend } from './server'

const port = Number(process.env.CLOUD_PORT ?? 54_321)

startLocalBackend({ port, file: '.cache/cloud.json', log: console.log }).then(
  ({ url, switches }) => {
    // About as long as a real device takes.
    switches.delayMs = 400
    console.log(`The local backend answers at ${url}. Its mails stand at ${url}/mails.`)
    console.log(`Sign in as ${seeded.owner.email} with the password ${seededPassword}, or create an account.`)
  },
  (error: Error) => {
    console.error(`The local backend can't start: ${error.message}`)
    // What watches its files would wait for the next change.
    process.kill(process.ppid)
  },
)
