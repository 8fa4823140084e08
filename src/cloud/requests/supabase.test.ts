import { afterEach, expect, test, vi } from 'vitest'
import { createSupabaseNetworkProbe } from '../account/network'
import { connect, sessionAnswer, startBackend } from '../backend.fixture'

afterEach(() => vi.restoreAllMocks())

/** A backend that takes every request and answers none, for an app whose patience lasts for a moment. */
async function silentBackend() {
  const limit = AbortSignal.timeout
  vi.spyOn(AbortSignal, 'timeout').mockImplementation(() => limit(20))
  return startBackend(() => 'silent')
}

test.each<{ what: string; ask: (cloud: ReturnType<typeof connect>) => Promise<unknown> }>([
  { what: 'a procedure', ask: ({ yards }) => yards.list() },
  { what: 'a function', ask: ({ devices }) => devices.getByThingId({ thingId: 't', requestId: 'r' }) },
  {
    what: 'a sign-in',
    ask: ({ auth }) => auth.signInWithPassword({ email: 'ana@example.com', password: 's' }),
  },
])('$what that nobody answers ends as a network failure', async ({ ask }) => {
  await expect(ask(connect(await silentBackend()))).rejects.toMatchObject({
    code: 'runtime_unavailable',
    status: undefined,
    retryable: true,
  })
})

test('an answer that broke off before its first word is no empty list', async () => {
  const backend = await startBackend(() => ({ text: '' }))
  await expect(connect(backend).yards.list()).rejects.toMatchObject({ code: 'runtime_unavailable' })
})

// A hotel's network or a router that wants its password: that is no news of the user's session, nor of a garden.
test.each([200, 401, 403])(
  "a page that answers in the backend's place with %i is a network failure",
  async (status) => {
    const cloud = connect(
      await startBackend(() => ({ status, text: '\n<!doctype html><title>Sign in</title>' })),
    )
    const failure = { code: 'runtime_unavailable', status: undefined }
    await expect(cloud.yards.list()).rejects.toMatchObject(failure)
    await expect(cloud.devices.getByThingId({ thingId: 't', requestId: 'r' })).rejects.toMatchObject(failure)
  },
)

test('a backend that never answers the probe counts as out of reach', async () => {
  const { url } = await silentBackend()
  expect(await createSupabaseNetworkProbe(url, 'key')()).toBe(false)
  expect(AbortSignal.timeout).toHaveBeenLastCalledWith(4_000)
})

test('a password that is sent elsewhere stays with the backend', async () => {
  const stranger = await startBackend(() => ({ json: sessionAnswer() }))
  const backend = await startBackend(({ path }) => ({ status: 307, location: stranger.url + path }))
  const signIn = connect(backend).auth.signInWithPassword({ email: 'ana@example.com', password: 's' })
  await expect(signIn).rejects.toMatchObject({ code: 'runtime_unavailable' })
  expect(stranger.requests).toEqual([])
})
