/*
 * Runs the authentication calls, and some that depend on a session, against local servers. Most
 * tests script the server's answers and look at the requests it received; the last one uses the
 * seeded local backend. Connecting again with the same `secrets` plays a restart of the app, since
 * the stored session is all that is carried over. Tests on expiry move only the date, so that real
 * network traffic and timers go on.
 */
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { seeded, seededPassword } from '../../dev/cloud/seed'
import { startLocalBackend } from '../../dev/cloud/server'
import { createAuthApi } from './auth'
import { type BackendRequest, connect, sessionAnswer, startBackend } from './backend.fixture'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * The spaces and capitals are deliberate: the email should arrive trimmed and in lower case, the
 * password untouched.
 */
const credentials = { email: ' Ana@Example.com ', password: ' secret ' }

/**
 * Signing in gives the token 'first' and a refresh gives 'second', so a request's authorization
 * header shows which of them it used.
 */
function answerAsBackend({ path, query }: BackendRequest) {
  if (path === '/auth/v1/token') {
    return {
      json: sessionAnswer({ token: query.get('grant_type') === 'refresh_token' ? 'second' : 'first' }),
    }
  }
  if (path === '/auth/v1/user') return { json: sessionAnswer().user }
  return { status: path === '/auth/v1/logout' ? 204 : 200, json: [] }
}

/** The library tries for half a minute to refresh a token. With the clock moved on, it gives up at once. */
function dropAfterHalfAMinute() {
  vi.spyOn(console, 'warn').mockReturnValue()
  // One second more than the library's half minute, so its next look at the clock ends the
  // attempts.
  vi.setSystemTime(Date.now() + 31_000)
  return 'dropped' as const
}

test('a registration waits for its code, which signs in', async () => {
  // Signing up is answered with a bare user and the verification with a session, which is why only
  // the second step signs in.
  const backend = await startBackend(({ path }) => ({
    json: path === '/auth/v1/signup' ? sessionAnswer().user : sessionAnswer(),
  }))
  const { auth } = connect(backend)

  const registration = await auth.signUpWithEmail({ ...credentials, displayName: ' Ana ' })
  expect(registration).toMatchObject({ session: null, emailConfirmationRequired: true })
  expect((await auth.verifyEmailOtp(' Ana@example.com', ' 123456 ', 'signup')).user.id).toBe('user-1')

  const [signUp, verification] = backend.requests.map(({ body }) => body)
  expect(signUp).toMatchObject({
    email: 'ana@example.com',
    password: ' secret ',
    data: { display_name: 'Ana' },
  })
  expect(verification).toMatchObject({ email: 'ana@example.com', token: '123456', type: 'signup' })
})

test('a sign-in code makes no account unless asked to', async () => {
  const backend = await startBackend(() => ({ json: {} }))
  await connect(backend).auth.sendEmailOtp('ana@example.com')
  expect(backend.requests[0]?.body).toMatchObject({ create_user: false })
})

test('a session larger than the phone keeps in one piece outlives a restart and is signed out everywhere in it', async () => {
  // The name alone has 3,600 UTF-16 units, or 9,000 bytes in UTF-8: 900 times two characters of
  // three bytes and one of four. It also shows whether a character is damaged where the stored
  // text is divided.
  const backend = await startBackend((request) =>
    request.path === '/auth/v1/token'
      ? { json: sessionAnswer({ name: '庭院🌿'.repeat(900) }) }
      : answerAsBackend(request),
  )
  const { auth, secrets } = connect(backend)
  const { session } = await auth.signInWithPassword(credentials)

  const restarted = connect(backend, secrets)
  expect(await restarted.auth.getSession()).toEqual(session)
  await restarted.auth.signOut()
  expect(backend.requests.at(-1)?.query.get('scope')).toBe('local')
  // A third start finds nothing, so no piece of the large session is left that could be read as
  // one.
  expect(await connect(backend, secrets).auth.getSession()).toBeNull()
})

test('an expired token is refreshed before the next call', async () => {
  // Only `Date` is faked. With faked timers as well, the requests to the local server could hang.
  vi.useFakeTimers({ toFake: ['Date'] })
  const backend = await startBackend(answerAsBackend)
  const { auth, yards } = connect(backend)
  await auth.signInWithPassword(credentials)

  // Moves on by an hour, after which the first token no longer serves. The list call must then
  // carry the refreshed one.
  vi.setSystemTime(Date.now() + 3_600_000)
  await yards.list()
  expect(backend.requests.at(-1)?.headers.authorization).toBe('Bearer header.second.signature')
})

test.each([
  {
    what: 'refused credentials',
    answer: {
      status: 400,
      json: { code: 'invalid_credentials', error_code: 'invalid_credentials', msg: 'No' },
    },
    failure: { code: 'bad_request', serverCode: 'invalid_credentials', status: 400, message: 'No' },
  },
  {
    what: 'no network',
    answer: 'dropped' as const,
    failure: { code: 'runtime_unavailable', status: undefined, retryable: true },
  },
  {
    what: 'a user without a session',
    answer: { json: { user: sessionAnswer().user } },
    failure: { code: 'unauthenticated', message: '登录未建立有效会话' },
  },
])('signing in with $what', async ({ answer, failure }) => {
  // The server gives the same answer to whatever is asked, so the outcome rests on the sign-in
  // alone.
  const { auth } = connect(await startBackend(() => answer))
  await expect(auth.signInWithPassword(credentials)).rejects.toMatchObject({
    name: 'CorvaneError',
    ...failure,
  })
})

test('being signed out is an answer for the session, a failure for the profile', async () => {
  const { auth, profile } = connect(await startBackend(answerAsBackend))
  expect(await auth.getSession()).toBeNull()
  expect(await auth.getUser()).toBeNull()
  await expect(profile.get()).rejects.toMatchObject({ code: 'unauthenticated' })
})

// A lifetime of -1 second makes a token that has already run out when it is issued, so no clock
// needs to be moved.
test.each([
  { token: 'a valid token', lifetimeSeconds: 3_600 },
  { token: 'an expired token', lifetimeSeconds: -1 },
])('an app started without a network signs out in seconds with $token', async ({ lifetimeSeconds }) => {
  let isOnline = true
  const backend = await startBackend(() =>
    isOnline ? { json: sessionAnswer({ lifetimeSeconds }) } : 'dropped',
  )
  const { auth: online, secrets } = connect(backend)
  await online.signInWithPassword(credentials)

  isOnline = false
  const { client } = connect(backend, secrets)
  // Built on the same client but with no wait at sign-out, so that the test needn't sit through
  // the usual one for a server that drops everything.
  const auth = createAuthApi(client, { signOutWaitMs: 0 })
  const events: string[] = []
  // Subscribed before signing out, or the event would be missed.
  auth.onAuthStateChange((event) => events.push(event))
  await auth.signOut()
  expect(events).toContain('SIGNED_OUT')
  expect(await auth.getSession()).toBeNull()
})

test('a session that was ended elsewhere is over when the app starts', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  // The sign-in hands out a token that has already run out, so the next start has to refresh it
  // and meets the refusal. That refusal means signed out: null, not an error.
  const backend = await startBackend(({ query }) =>
    query.get('grant_type') === 'refresh_token'
      ? { status: 400, json: { error_code: 'refresh_token_not_found', msg: 'Invalid Refresh Token' } }
      : { json: sessionAnswer({ lifetimeSeconds: -1 }) },
  )
  const { auth, secrets } = connect(backend)
  await auth.signInWithPassword(credentials)
  expect(await connect(backend, secrets).auth.getSession()).toBeNull()
})

test('an expired session without a network is neither lost nor taken for a sign-out', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  let isOnline = true
  const backend = await startBackend((request) =>
    isOnline ? answerAsBackend(request) : dropAfterHalfAMinute(),
  )
  const first = connect(backend)
  await first.auth.signInWithPassword(credentials)

  isOnline = false
  // The hour passes while the app is closed; the new connection starts with an expired token and
  // no network.
  vi.setSystemTime(Date.now() + 3_600_000)
  const { client, auth, yards } = connect(backend, first.secrets)
  const events: unknown[] = []
  auth.onAuthStateChange((event, session) => events.push({ event, session }))
  // With no time to wait, the call fails before any answer has come, hence no status. The plain
  // `getSession` below waits for the library and must fail with the same code.
  await expect(createAuthApi(client, { sessionWaitMs: 0 }).getSession()).rejects.toMatchObject({
    code: 'runtime_unavailable',
    status: undefined,
  })
  await expect(auth.getSession()).rejects.toMatchObject({ code: 'runtime_unavailable' })
  // Not even a SIGNED_OUT with a null session may be announced, since listeners would take the
  // user for signed out.
  expect(events).toEqual([])

  // Back in the network, the library waits a minute before it refreshes again.
  isOnline = true
  await expect(yards.list()).rejects.toMatchObject({ code: 'runtime_unavailable', retryable: true })
  // One second past the library's minute. The stored session was kept, so the list works without a
  // new sign-in.
  vi.setSystemTime(Date.now() + 61_000)
  expect(await yards.list()).toEqual([])
})

test('a late refusal of the previous user leaves the next one signed in', async () => {
  const backend = await startLocalBackend()
  onTestFinished(backend.stop)
  const { auth, profile } = connect(backend)
  await auth.signInWithPassword({ email: seeded.member.email, password: seededPassword })
  // Taken before the spy is set, so that the delayed request can still be sent for real.
  const network = globalThis.fetch
  // Holds back the first request of `profile.get()` while the user changes. The replacement serves
  // once only, so the sign-out and sign-in inside it already use the real network.
  const change = vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
    await auth.signOut()
    await auth.signInWithPassword({ email: seeded.owner.email, password: seededPassword })
    // Sent only now, still with the credentials of the member who has signed out meanwhile.
    return network(...request)
  })
  // The refusal belongs to a session that no longer counts, so it is reported as a passing failure
  // instead of ending the owner's session.
  await expect(profile.get()).rejects.toMatchObject({ code: 'runtime_unavailable' })
  expect(change).toHaveBeenCalled()
  expect((await auth.getSession())?.user.id).toBe(seeded.owner.id)
})
