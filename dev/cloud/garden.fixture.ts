import { onTestFinished, vi } from 'vitest'
import { connect } from '../../src/cloud/backend.fixture'
import { createRequestId } from '../../src/cloud/requests/request-id'
import { seeded, seededPassword, seedWorld } from './seed'
import { startLocalBackend } from './server'

type Person = 'owner' | 'member' | 'guest' | 'installer'

/** A backend of the test's own, and the app's real client for each of its people. */
export async function startGarden() {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const backend = await startLocalBackend({ seed: seedWorld })
  onTestFinished(backend.stop)

  async function signIn(who: Person = 'owner') {
    const app = connect(backend)
    await app.auth.signInWithPassword({ email: seeded[who].email, password: seededPassword })
    return app
  }
  return { backend, switches: backend.switches, signIn }
}

export const passTime = (ms: number) => vi.setSystemTime(Date.now() + ms)

/** What every request to a garden's device carries. */
export const ask = <Fields extends object>(fields: Fields) => ({
  yardId: seeded.yardId,
  requestId: createRequestId(),
  ...fields,
})
