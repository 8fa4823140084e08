/*
 * Runs calls of the connected cloud against backends that each test scripts: silent, cut off,
 * replaced by a page, or redirecting. The tests look at the failure that the caller gets, or at
 * the requests that arrived, and so cover the time limits, the reading of answers and the renewal
 * of the token. Where time matters, timers or the date are replaced, and `afterEach` puts the real
 * ones back.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { startClock } from '../../platform/clock'
import { createPlaces } from '../../platform/queue'
import { system } from '../../platform/system'
import { createSupabaseNetworkProbe } from '../account/network'
import { connect, sessionAnswer, startBackend } from '../backend.fixture'

afterEach(() => void vi.useRealTimers())

/** A backend that takes every request and answers none. */
async function silentBackend() {
  // Has to come before the call, so that its time limit is set on a timer that the test can move.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  let ask = () => {}
  const isAsked = new Promise<void>((resolve) => {
    ask = resolve
  })
  const backend = await startBackend(() => {
    ask()
    return 'silent'
  })
  return { backend, isAsked }
}

// The seconds follow `answerLimitOf`: an address with `/functions/v1/` gets 30, the others here
// 15.
test.each<{ what: string; seconds: number; ask: (cloud: ReturnType<typeof connect>) => Promise<unknown> }>([
  { what: 'a procedure', seconds: 15, ask: ({ yards }) => yards.list() },
  {
    what: 'a function',
    seconds: 30,
    ask: ({ devices }) => devices.getByThingId({ thingId: 't', requestId: 'r' }),
  },
  {
    what: 'a sign-in',
    seconds: 15,
    ask: ({ auth }) => auth.signInWithPassword({ email: 'ana@example.com', password: 's' }),
  },
])('$what that nobody answers ends as a network failure', async ({ seconds, ask }) => {
  const { backend, isAsked } = await silentBackend()
  // Listens for the rejection from the start: it comes while the time is moved on, and would
  // otherwise count as unhandled.
  const failure = expect(ask(connect(backend))).rejects.toMatchObject({
    code: 'runtime_unavailable',
    status: undefined,
    retryable: true,
  })
  // Time moved on before the limit has begun would be lost, and the call would never end.
  await isAsked
  await vi.advanceTimersByTimeAsync(seconds * 1_000)
  await failure
})

// Ten unanswered reads would fill the five places below if all went out at once. With the three of
// `askAsOneOfMany`, two stay free for the press.
test('on Android a press does not wait for what is read of ten strips', async () => {
  const { platform } = system
  system.platform = 'android'
  const realFetch = globalThis.fetch
  const inPlace = createPlaces(5)
  vi.stubGlobal('fetch', (...request: Parameters<typeof fetch>) => inPlace(() => realFetch(...request)))
  onTestFinished(() => {
    system.platform = platform
    vi.unstubAllGlobals()
  })
  const data = { commandExecutionId: 'execution-1', status: 'accepted' }
  const { light } = connect(
    await startBackend(({ path }) =>
      path.endsWith('light-schedule-v1') ? 'silent' : { json: { ok: true, data } },
    ),
  )
  const strip = (number: number) => ({ yardId: 'y', deviceId: `strip-${number}`, requestId: 'r' })
  // Nobody awaits these reads, so a late failure is caught here.
  for (let number = 0; number < 10; number++) light.calendarSchedules.list(strip(number)).catch(() => {})
  expect(await light.setPower({ ...strip(0), on: true })).toEqual(data)
})

test('an answer that broke off before its first word is no empty list', async () => {
  const backend = await startBackend(() => ({ text: '' }))
  await expect(connect(backend).yards.list()).rejects.toMatchObject({ code: 'runtime_unavailable' })
})

// A hotel's network or a router that wants its password: that is no news of the user's session, nor of a garden.
test.each([200, 401, 403])(
  "a page that answers in the backend's place with %i is a network failure",
  async (status) => {
    // The line break before the page checks that `fetchInTime` looks past white space for the `<`.
    const cloud = connect(
      await startBackend(() => ({ status, text: '\n<!doctype html><title>Sign in</title>' })),
    )
    const failure = { code: 'runtime_unavailable', status: undefined }
    await expect(cloud.yards.list()).rejects.toMatchObject(failure)
    await expect(cloud.devices.getByThingId({ thingId: 't', requestId: 'r' })).rejects.toMatchObject(failure)
  },
)

test('a backend that never answers the probe counts as out of reach', async () => {
  const { backend, isAsked } = await silentBackend()
  const isThere = createSupabaseNetworkProbe(backend.url, 'key')()
  await isAsked
  await vi.advanceTimersByTimeAsync(4_000)
  expect(await isThere).toBe(false)
})

test('a phone that learns that it is late renews its token, and asks once more', async () => {
  const backend = await startBackend(({ path, headers }) => {
    if (path.startsWith('/auth/')) return { json: sessionAnswer({ token: 'second' }) }
    return headers.authorization?.includes('second')
      ? { json: [] }
      : { status: 401, json: { message: 'JWT expired' } }
  })
  const { secrets, yards } = connect(backend)
  const minute = 60_000
  // The token ran out five minutes ago, but to a phone that is ten minutes late it has five left,
  // so it is sent as it is.
  const expires_at = Math.floor((Date.now() - 5 * minute) / 1_000)
  await secrets.setItem('garden.session', JSON.stringify({ ...sessionAnswer(), expires_at }))
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() - 10 * minute })
  onTestFinished(startClock())

  expect(await yards.list()).toEqual([])
  // The 401 for the old token, the renewal and the repeated read make three. The next read carries
  // the new token and adds just one.
  expect(backend.requests).toHaveLength(3)
  await yards.list()
  expect(backend.requests).toHaveLength(4)
})

test('a password that is sent elsewhere stays with the backend', async () => {
  const stranger = await startBackend(() => ({ json: sessionAnswer() }))
  // Status 307 keeps method and body, so a client that followed it would hand the password to the
  // stranger.
  const backend = await startBackend(({ path }) => ({ status: 307, location: stranger.url + path }))
  const signIn = connect(backend).auth.signInWithPassword({ email: 'ana@example.com', password: 's' })
  await expect(signIn).rejects.toMatchObject({ code: 'runtime_unavailable' })
  expect(stranger.requests).toEqual([])
})
