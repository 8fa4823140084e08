/*
 * Runs sign-up, sign-in, renewal and sign-out of the app's client against backends that the tests
 * control. `startBackend` gives canned answers, while `startGarden` keeps users and sessions of
 * its own and can be told to fail. Connecting again with the same `secrets` plays a restart of the
 * app, as that store is what the two clients share. Where a phone is locked or full, one method of
 * the store is replaced by one that rejects, either once or for good.
 */
import { afterEach, expect, test, vi } from 'vitest'
import { passTime, startGarden } from '../../../dev/cloud/garden.fixture'
import { seeded, seededPassword } from '../../../dev/cloud/seed'
import {
  type BackendAnswer,
  type BackendRequest,
  connect,
  sessionAnswer,
  startBackend,
} from '../backend.fixture'
import { isUnsent } from '../requests/supabase'

// Fake clocks and spies on the global `fetch` would otherwise reach into the next test.
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

/**
 * The stray spaces and capitals are deliberate: the address must be normalized, but the password
 * must arrive untouched, since a space may belong to it.
 */
const credentials = { email: ' Ana@Example.com ', password: ' secret ' }

/**
 * A sign-in yields the token `first` and a renewal `second`, so the bearer header of a later
 * request shows whether the session was renewed in between.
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

test('a registration waits for its code, which signs in', async () => {
  // Signing up is answered with a bare user and no session, which is what makes `signUpWithEmail`
  // report that a confirmation is required.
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
  // The flag goes out as an explicit false instead of being left out, so the outcome doesn't hang
  // on a default of the service.
  expect(backend.requests[0]?.body).toMatchObject({ create_user: false })
})

test('a session outlives a restart and is signed out on this phone only', async () => {
  // The name holds characters outside Latin-1 and one that takes two UTF-16 units, so a store that
  // mangles either would fail the comparison after the restart.
  const backend = await startBackend((request) =>
    request.path === '/auth/v1/token'
      ? { json: sessionAnswer({ name: '庭院🌿' }) }
      : answerAsBackend(request),
  )
  const { auth, secrets } = connect(backend)
  const { session } = await auth.signInWithPassword(credentials)

  const restarted = connect(backend, secrets)
  expect(await restarted.auth.getSession()).toEqual(session)
  await restarted.auth.signOut()
  // With any wider scope, the service would end the user's sessions on other devices as well.
  expect(backend.requests.at(-1)?.query.get('scope')).toBe('local')
  expect(await connect(backend, secrets).auth.getSession()).toBeNull()
})

// A clock that was set back two hours makes the token look younger than it is, so its remaining
// life can't be trusted and it has to be renewed like an expired one.
test.each([
  { what: 'has run out', passedMs: 3_600_000 },
  { what: 'may have run out, as the phone’s clock was set back', passedMs: -7_200_000 },
])('a token that $what is refreshed before the next call', async ({ passedMs }) => {
  // Only the date is faked; timers stay real, so that requests can finish by themselves.
  vi.useFakeTimers({ toFake: ['Date'] })
  const backend = await startBackend(answerAsBackend)
  const { auth, yards } = connect(backend)
  await auth.signInWithPassword(credentials)

  vi.setSystemTime(Date.now() + passedMs)
  await yards.list()
  expect(backend.requests.at(-1)?.headers.authorization).toBe('Bearer header.second.signature')
})

// The rows fail at different points: the service refuses, the request gets no answer at all, and a
// successful answer lacks the session that `signIn` needs. All three must surface as a
// `CorvaneError`, and only the first two come from `mapError`.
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
  const { auth } = connect(await startBackend(() => answer))
  await expect(auth.signInWithPassword(credentials)).rejects.toMatchObject({
    name: 'CorvaneError',
    ...failure,
  })
})

test('being signed out is an answer for the session, a failure for the profile', async () => {
  const { auth, profile } = connect(await startBackend(answerAsBackend))
  // With no session held, `readUser` returns null before it sends anything.
  expect(await auth.getSession()).toBeNull()
  expect(await auth.getUser()).toBeNull()
  await expect(profile.get()).rejects.toMatchObject({ code: 'unauthenticated' })
})

// A lifetime of -1 second gives a token that is expired on arrival, so this sign-out can't count
// on a usable token or on renewing one.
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
  const { auth } = connect(backend, secrets)
  const events: string[] = []
  auth.onAuthStateChange((event) => events.push(event))
  // No clock is faked here, so the test runner's own time limit is what holds the sign-out to
  // seconds.
  await auth.signOut()
  expect(events).toContain('SIGNED_OUT')
  expect(await auth.getSession()).toBeNull()
})

test('a session that was ended elsewhere is over when the app starts', async () => {
  // The expired token forces a renewal at the restart. Its refusal carries a code by which the
  // service itself ends the session, hence null and not an error.
  const backend = await startBackend(({ query }) =>
    query.get('grant_type') === 'refresh_token'
      ? { status: 400, json: { error_code: 'refresh_token_not_found', msg: 'Invalid Refresh Token' } }
      : { json: sessionAnswer({ lifetimeSeconds: -1 }) },
  )
  const { auth, secrets } = connect(backend)
  await auth.signInWithPassword(credentials)
  expect(await connect(backend, secrets).auth.getSession()).toBeNull()
})

test('without a network an expired session is neither lost nor taken for a sign-out, and the first call after it works', async () => {
  const { backend, switches, signIn } = await startGarden()
  const { secrets } = await signIn()
  passTime(2 * 3_600_000)
  switches.faults.set('*', 'dropped')
  const { auth, yards, light } = connect(backend, secrets)
  const events: unknown[] = []
  auth.onAuthStateChange((event) => events.push(event))

  const offline = { code: 'runtime_unavailable', status: undefined, retryable: true }
  await expect(auth.getSession()).rejects.toMatchObject(offline)
  await expect(yards.list()).rejects.toMatchObject(offline)
  const command = { yardId: seeded.yardId, deviceId: seeded.stripIds[0], requestId: 'r', on: true }
  // The token has to be renewed before the command can go out, and that already fails. `isUnsent`
  // lets a caller tell this from a command whose outcome is unknown.
  const failure = await light.setPower(command).catch((error) => error)
  expect(failure).toMatchObject(offline)
  expect(isUnsent(failure)).toBe(true)
  // A `SIGNED_OUT` here would throw the user out for a mere lack of network.
  expect(events).toEqual([])

  switches.faults.clear()
  expect(await yards.list()).toHaveLength(1)
  expect(events).toEqual(['TOKEN_REFRESHED'])
})

test('an app that was opened without a network gets its session when the network returns', async () => {
  const { backend, switches, signIn } = await startGarden()
  const { secrets } = await signIn()
  passTime(2 * 3_600_000)
  switches.faults.set('*', 'dropped')
  // Faked before `connect`, so that the timers of the new client are under the test's control from
  // the start.
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  const { auth } = connect(backend, secrets)
  const events: string[] = []
  auth.onAuthStateChange((event) => events.push(event))
  await expect(auth.getSession()).rejects.toThrow()

  switches.faults.clear()
  await vi.advanceTimersByTimeAsync(30_000)
  // Advancing the timers only starts the renewal; its answer takes real time, so the event is
  // waited for.
  await vi.waitFor(() => expect(events).toEqual(['TOKEN_REFRESHED']))
})

test.each([
  { what: 'a session', hasSession: true },
  { what: 'that there is none', hasSession: false },
])('what a locked phone couldn’t read is told once it can: $what', async ({ hasSession }) => {
  const { backend, signIn } = await startGarden()
  const { auth: before, secrets } = await signIn()
  if (!hasSession) await before.signOut()
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  // Only the first read fails; later ones go to the real store. `getSession` must reject on it,
  // because null would claim that nobody is signed in.
  const getItem = vi.fn(secrets.getItem).mockRejectedValueOnce(new Error('store_locked'))
  const { auth } = connect(backend, { ...secrets, getItem })
  const told: unknown[] = []
  auth.onAuthStateChange((_, session) => told.push(session?.user.id ?? 'nobody'))
  await expect(auth.getSession()).rejects.toThrow()
  await vi.advanceTimersByTimeAsync(10_000)
  expect(told).toEqual([hasSession ? seeded.owner.id : 'nobody'])
})

test('while the phone can store nothing, a renewed session goes on for as long as the app runs', async () => {
  const { backend, signIn } = await startGarden()
  const { secrets } = await signIn()
  const isFull = { ...secrets, setItem: () => Promise.reject(new Error('storage_full')) }
  const { auth, yards } = connect(backend, isFull)
  // Three rounds, because each renewal has to build on the one before it, which exists in memory
  // only: the store still holds the session from the first sign-in.
  for (let hour = 1; hour <= 3; hour++) {
    passTime(3_600_000)
    expect(await yards.list()).toHaveLength(1)
  }
  await auth.signOut()
  expect(await auth.getSession()).toBeNull()
  expect(await connect(backend, secrets).auth.getSession()).toBeNull()
})

test('a renewed session that found no room on the phone is stored once there is some', async () => {
  const { backend, signIn } = await startGarden()
  const { secrets } = await signIn()
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  const setItem = vi.fn(secrets.setItem).mockRejectedValueOnce(new Error('storage_full'))
  const { auth } = connect(backend, { ...secrets, setItem })
  passTime(3_600_000)
  // The renewal succeeds although storing it fails. The restart below must find this session, not
  // the older one that was in the store.
  const renewed = await auth.getSession()
  await vi.advanceTimersByTimeAsync(30_000)
  expect(await connect(backend, secrets).auth.getSession()).toEqual(renewed)
})

test('whoever signs in on a full phone is in, and still is after a restart once there was room', async () => {
  const { backend } = await startGarden()
  const { secrets } = connect(backend)
  vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'] })
  const setItem = vi.fn(secrets.setItem).mockRejectedValueOnce(new Error('storage_full'))
  const { auth, yards } = connect(backend, { ...secrets, setItem })
  const { session } = await auth.signInWithPassword({ email: seeded.owner.email, password: seededPassword })
  expect(await yards.list()).toHaveLength(1)
  // Has to be checked before the timers advance: it proves that the first write really failed and
  // that the later restart owes its session to a second attempt.
  expect(await connect(backend, secrets).auth.getSession()).toBeNull()
  await vi.advanceTimersByTimeAsync(30_000)
  expect(await connect(backend, secrets).auth.getSession()).toEqual(session)
})

test('whoever signs out stays signed out, also when the phone couldn’t read the session', async () => {
  const { backend, signIn } = await startGarden()
  const { secrets } = await signIn()
  // Reading fails for good, so signing out can't depend on knowing which session it ends.
  const isLocked = { ...secrets, getItem: () => Promise.reject(new Error('store_locked')) }
  await connect(backend, isLocked).auth.signOut()
  expect(await connect(backend, secrets).auth.getSession()).toBeNull()
})

test('a session that the phone couldn’t delete is worth nothing after signing out', async () => {
  const { backend, signIn } = await startGarden()
  const { secrets } = await signIn()
  const removeItem = vi.fn(secrets.removeItem).mockRejectedValueOnce(new Error('store_locked'))
  // The failed deletion is reported, yet it mustn't keep the service from ending its side. The
  // copy left in the store then refers to a session that no longer exists.
  await expect(connect(backend, { ...secrets, removeItem }).auth.signOut()).rejects.toThrow('store_locked')
  expect(backend.world.sessions).toEqual([])
  await expect(connect(backend, secrets).yards.list()).rejects.toMatchObject({ code: 'unauthenticated' })
})

test('a session that the service has ended is over, also where the phone can’t delete it', async () => {
  const { backend, signIn } = await startGarden()
  const { secrets } = await signIn()
  backend.world.sessions = []
  const removeItem = vi.fn(secrets.removeItem).mockRejectedValueOnce(new Error('store_locked'))
  const { auth } = connect(backend, { ...secrets, removeItem })
  const events: string[] = []
  auth.onAuthStateChange((event) => events.push(event))
  // The rejection comes from the store, not from the service's verdict, and listeners must hear of
  // the end all the same.
  await expect(auth.checkSession()).rejects.toThrow('store_locked')
  expect(events).toEqual(['SIGNED_OUT'])
})

test('whatever else answers in place of the service signs nobody out', async () => {
  // The token is expired from the start, so `getSession` has to ask for a renewal and meets each
  // stranger in turn.
  let answer: BackendAnswer = { json: sessionAnswer({ lifetimeSeconds: -1 }) }
  const { auth } = connect(await startBackend(() => answer))
  await auth.signInWithPassword(credentials)
  const strangers: BackendAnswer[] = [
    { text: 'Welcome to our hotel' },
    { status: 403, text: 'Forbidden' },
    { status: 401, json: { code: 'no_authorization', message: 'Unauthorized' } },
    { status: 429 },
    { status: 500, json: { code: 'unexpected_failure' } },
  ]
  // The loop assigns the outer `answer`, which the backend reads anew for each request.
  for (answer of strangers) {
    await expect(auth.getSession()).rejects.toMatchObject({ code: 'runtime_unavailable' })
    await expect(auth.checkSession()).rejects.toMatchObject({ code: 'runtime_unavailable' })
  }
  answer = { json: sessionAnswer() }
  expect(await auth.getSession()).toMatchObject({ user: { id: 'user-1' } })
  // The session is valid again, so the request for the user itself gets this text. It isn't JSON,
  // so `createAuthService` passes on an empty record, in which `readUser` finds no user; it throws
  // instead of returning null.
  answer = { text: 'Welcome to our hotel' }
  await expect(auth.getUser()).rejects.toMatchObject({ code: 'runtime_unavailable' })
})

test('a token shortly before its end is renewed beside the calls that still use it', async () => {
  const { backend, signIn } = await startGarden()
  const { auth, yards } = await signIn()
  const first = await auth.getSession()
  // After 59 minutes of an hour, the token is due for renewal but still good, so a failing renewal
  // mustn't disturb the calls.
  passTime(3_540_000)
  backend.switches.faults.set('token', 'unavailable')
  expect(await yards.list()).toHaveLength(1)
  expect(await auth.getSession()).toEqual(first)

  backend.switches.faults.clear()
  // The renewal runs in the background and calls get the old session until it is done, so the new
  // refresh token shows up only after a while.
  await vi.waitFor(async () =>
    expect((await auth.getSession())?.refresh_token).not.toBe(first?.refresh_token),
  )
})

test('a token that ran out while the phone slept over its answer is renewed again', async () => {
  const { signIn } = await startGarden()
  const { yards } = await signIn()
  passTime(3_600_000)
  // Taken before the spy is set, so that the replacement can reach the real network without
  // calling itself.
  const network = globalThis.fetch
  // The first request is the renewal, as the token has run out. An hour passes before its answer
  // is handed over, so the new token is already spent when it arrives.
  vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
    const answer = await network(...request)
    passTime(3_600_000)
    return answer
  })
  await expect(yards.list()).rejects.toMatchObject({ code: 'runtime_unavailable' })
  expect(await yards.list()).toHaveLength(1)
})

test('a late refusal of the previous user leaves the next one signed in', async () => {
  const { backend, signIn } = await startGarden()
  const { auth, profile } = await signIn('member')
  const network = globalThis.fetch
  // Holds back the member's request until the owner has signed in, so it reaches the backend with
  // the token of a session that has ended. Requests made within go through, as the replacement
  // serves one call only.
  const change = vi.spyOn(globalThis, 'fetch').mockImplementationOnce(async (...request) => {
    await auth.signOut()
    await auth.signInWithPassword({ email: seeded.owner.email, password: seededPassword })
    return network(...request)
  })
  await expect(profile.get()).rejects.toThrow()
  // Without this, a `profile.get` that failed before sending anything would pass the test with no
  // change of user.
  expect(change).toHaveBeenCalled()
  expect(backend.world.sessions).toHaveLength(1)
  expect((await auth.getSession())?.user.id).toBe(seeded.owner.id)
})
