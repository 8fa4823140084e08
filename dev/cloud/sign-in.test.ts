/*
 * Runs the app's sign-in against a local backend and follows accounts through sign-up, mailed
 * codes, restarts, renewal, sign-out and a change of password. The tests connect one or more apps
 * to a backend and compare what an app reports with what the backend's world holds. Apps connected
 * with the same secrets share a stored session, which is how a test restarts an app. Tests bring
 * about expiry and failures themselves, by moving the clock and setting faults.
 */
import { mkdtempSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { connect } from '../../src/cloud/backend.fixture'
import { createSecureStorage } from '../../src/platform/secure-storage.node'
import { passTime, startGarden } from './garden.fixture'
import { seeded, seededPassword } from './seed'
import { startLocalBackend } from './server'

const ana = { email: 'ana@example.com', password: 'watering-can-1' }

async function latestCode({ url }: { url: string }) {
  // Takes the first entry, so it relies on the newest mail standing at the front. The address is
  // checked next, which also makes an empty list fail there.
  const [mail] = (await (await fetch(`${url}/mails`)).json()) as { to: string; code: string }[]
  expect(mail?.to).toBe(ana.email)
  return mail?.code ?? ''
}

test('an account is created, confirmed, kept across restarts of app and backend, refreshed and signed out', async () => {
  // Fakes the date alone. Timers stay real, because the HTTP server and fetch still need them to
  // get on.
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const folder = mkdtempSync(join(tmpdir(), 'cloud-'))
  // These hooks run in reverse order, also after a failure, so the second backend has stopped
  // before its folder is deleted.
  onTestFinished(() => rmSync(folder, { recursive: true }))
  const file = join(folder, 'world.json')

  const first = await startLocalBackend({ file })
  const { auth, secrets } = connect(first)
  const registration = await auth.signUpWithEmail({ ...ana, displayName: 'Ana' })
  expect(registration).toMatchObject({ session: null, emailConfirmationRequired: true })
  await expect(auth.signInWithPassword(ana)).rejects.toMatchObject({ serverCode: 'email_not_confirmed' })
  // Signing up has just sent a mail, so another at once is too early; 60,000 ms later the same
  // call goes through.
  await expect(auth.resendSignupEmail(ana.email)).rejects.toMatchObject({ status: 429 })
  passTime(60_000)
  await auth.resendSignupEmail(ana.email)
  // A wrong try doesn't use up the code: the right one is still accepted afterwards.
  await expect(auth.verifyEmailOtp(ana.email, 'wrong', 'signup')).rejects.toMatchObject({ status: 403 })
  await auth.verifyEmailOtp(ana.email, await latestCode(first), 'signup')
  // Stops before the next backend opens the same file, so that two of them don't write to it.
  await first.stop()

  const second = await startLocalBackend({ file })
  onTestFinished(second.stop)
  // A new app with the old secrets and no password. Reading the profile shows that both the
  // account and its session outlived the restarts.
  const restarted = connect(second, secrets)
  expect(await restarted.profile.get()).toMatchObject({ displayName: 'Ana', email: ana.email })
  const session = await restarted.auth.getSession()

  // Two hours on, the access token has run out. The next request has to renew it, which the
  // comparison with the session read before the jump proves.
  vi.setSystemTime(Date.now() + 2 * 3_600_000)
  expect(await restarted.yards.list()).toEqual([])
  expect((await restarted.auth.getSession())?.access_token).not.toBe(session?.access_token)

  await restarted.auth.signOut()
  expect(await connect(second, secrets).auth.getSession()).toBeNull()
  expect(second.world.sessions).toEqual([])
})

test('signing out works offline too', async () => {
  const { backend, signIn } = await startGarden()
  const { auth, secrets } = await signIn()
  // With every request dropped, the backend can't learn of the sign-out, so what is checked is
  // that the app clears its own storage.
  backend.switches.faults.set('*', 'dropped')
  await auth.signOut()
  expect(await connect(backend, secrets).auth.getSession()).toBeNull()
})

test('a forgotten password is replaced with the help of a code, which works once', async () => {
  const { backend, signIn } = await startGarden()
  const { auth } = connect(backend)
  await auth.sendEmailOtp(seeded.member.email)
  const code = backend.world.mails[0]?.code ?? ''
  await auth.verifyEmailOtp(seeded.member.email, code)
  await auth.updatePassword('new-password-1')

  await expect(signIn('member')).rejects.toMatchObject({ serverCode: 'invalid_credentials' })
  const again = connect(backend).auth
  await again.signInWithPassword({ email: seeded.member.email, password: 'new-password-1' })
  expect(await again.getUser()).toMatchObject({ id: seeded.member.id })
  await expect(again.verifyEmailOtp(seeded.member.email, code)).rejects.toThrow()
})

test('codes go to known addresses only, unless an account shall be made', async () => {
  const { backend } = await startGarden()
  const { auth } = connect(backend)
  await expect(auth.sendEmailOtp(ana.email)).rejects.toMatchObject({ serverCode: 'otp_disabled' })
  await auth.requestPasswordReset(ana.email)
  // The two calls differ in what they say, as the first is refused and the second resolves, but
  // neither may leave a mail.
  expect(backend.world.mails).toEqual([])
  await auth.sendEmailOtp(ana.email, { createUser: true })
  await auth.verifyEmailOtp(ana.email, await latestCode(backend))
  await expect(auth.signUpWithEmail(ana)).rejects.toMatchObject({ serverCode: 'user_already_exists' })
})

test('every renewal replaces the refresh token; one that is used again later ends the session', async () => {
  const { backend, switches, signIn } = await startGarden()
  const { auth, secrets } = await signIn()
  const key = 'garden.session'
  const stolen = createSecureStorage()
  // Copied before any renewal, so this storage keeps the very first refresh token while the app
  // moves on.
  await stolen.setItem(key, (await secrets.getItem(key)) ?? '')
  // Each call first passes two hours, so getSession finds an expired access token and has to
  // renew.
  const renewed = async (app: { auth: typeof auth }) => {
    passTime(2 * 3_600_000)
    return (await app.auth.getSession())?.refresh_token
  }

  const first = await renewed({ auth })
  // The backend carries out the renewal but its answer is lost, so the app still holds a token
  // that has already been replaced. The next renewal must succeed with it all the same.
  switches.faults.set('token', 'answer-lost')
  await expect(renewed({ auth })).rejects.toMatchObject({ code: 'runtime_unavailable' })
  switches.faults.clear()
  const second = await renewed({ auth })
  expect(new Set([first, second]).size).toBe(2)

  // The copy's token was replaced several steps ago. Using it ends the session for both sides, so
  // the app's own renewal below finds nothing either.
  expect(await renewed(connect(backend, stolen))).toBeUndefined()
  expect(backend.world.sessions).toEqual([])
  expect(await renewed({ auth })).toBeUndefined()
})

test('an app with another key is refused, whoever uses it', async () => {
  const { backend, signIn } = await startGarden()
  const { secrets } = await signIn()
  // The secrets belong to a signed-in user, so the 401 comes from the key and not from a missing
  // session.
  const { auth, yards } = connect({ url: backend.url, publishableKey: 'sb_publishable_other' }, secrets)
  await expect(yards.list()).rejects.toMatchObject({ status: 401 })
  await expect(auth.sendEmailOtp(seeded.owner.email)).rejects.toMatchObject({ status: 401 })
})

test.each([
  { end: 'was signed out elsewhere', world: { sessions: [] } },
  { end: 'meets a backend that begins anew', world: { sessions: [], tokenKey: 'another' } },
])('whoever $end has to sign in again', async ({ world }) => {
  const { backend, signIn } = await startGarden()
  const { auth, yards } = await signIn()
  // Changes the world under the running backend without moving the clock, so access tokens that
  // haven't expired must be refused as well.
  Object.assign(backend.world, world)
  await expect(yards.list()).rejects.toMatchObject({ code: 'unauthenticated' })
  expect(await auth.getUser()).toBeNull()
  expect(await auth.getSession()).toBeNull()
  // The added "!" makes the password wrong. Getting invalid_credentials shows that the app reaches
  // the sign-in again instead of stumbling over its lost session.
  await expect(
    auth.signInWithPassword({ email: seeded.owner.email, password: `${seededPassword}!` }),
  ).rejects.toMatchObject({ serverCode: 'invalid_credentials' })
})
