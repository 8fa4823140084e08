// The authentication service: accounts, their sessions, and the codes that go out by mail.

import { randomBytes, randomInt, randomUUID } from 'node:crypto'
import { isPlainRecord, type PlainRecord } from '../../src/domain'
import { isoTime } from './devices/devices'
import type { Answer, Backend, Request, Service } from './http'
import { Refusal } from './refusal'
import { hashPassword, matchesPassword, readToken, signToken } from './tokens'
import type { Account, AuthSession, MailPurpose, World } from './world'

/**
 * A code lasts an hour in milliseconds, like `now`; a token's hour is in seconds, like the `exp`
 * claim.
 */
const codeLifeMs = 3_600_000
const tokenLifeSeconds = 3_600
const betweenMailsMs = 60_000

/**
 * Finds the endpoint by method and path, such as "POST token". The functions below report failures
 * by throwing a `Refusal`, which `refuse` turns into the JSON that goes out; an expired token,
 * thrown with 401, leaves as 403.
 */
export const authService: Service = {
  answer(request, backend) {
    const endpoint = endpoints[`${request.method} ${request.path}`]
    if (!endpoint) throw new Refusal(404, 'not_found', 'No such endpoint')
    return endpoint(request, backend)
  },
  refuse: ({ status, code, message }) => ({
    // Where the other services call a token unauthenticated, this one forbids its use.
    status: ['bad_jwt', 'user_not_found'].includes(code) ? 403 : status,
    json: { code, error_code: code, msg: message },
  }),
}

/** The account that the request's access token was given to. */
export function signedInAccount({ headers }: Request, { world, now }: Backend) {
  const token = headers.authorization?.replace(/^Bearer /, '') ?? ''
  const claims = readToken(world.tokenKey, token)
  // Whoever isn't signed in sends the public key, which is no token. One of an earlier world has lost its session with it.
  if (!claims && !token.includes('.')) {
    throw new Refusal(401, 'no_authorization', 'This needs a signed-in user')
  }
  // With a dot it looks like a token, but this world's key doesn't yield its claims, so it is
  // treated like one whose session is over.
  if (!claims) throw new Refusal(401, 'session_not_found', 'The session is over')
  // `exp` is in seconds and `now` in milliseconds: with an `exp` of 1,000, the token is refused
  // from 1,000,000 on, that moment included.
  if (claims.exp * 1_000 <= now) throw new Refusal(401, 'bad_jwt', 'JWT expired')

  // A valid signature isn't enough. Signing out removes the session, which ends its access tokens
  // before their hour is up.
  const session = world.sessions.find(({ id }) => id === claims.session_id)
  const account = world.accounts.find(({ id }) => id === claims.sub)
  if (!account) throw new Refusal(401, 'user_not_found', 'The account is gone')
  if (!session) throw new Refusal(401, 'session_not_found', 'The session is over')
  return { account, session }
}

/**
 * Builds the account without adding it to the world, which is left to the caller; `signUp` also
 * uses one just to fill an answer.
 */
export function newAccount(email: string, now: number): Account {
  const time = isoTime(now)
  return {
    id: randomUUID(),
    email,
    passwordHash: null,
    isConfirmed: false,
    accountType: 'consumer',
    displayName: null,
    avatarUrl: null,
    createdAt: time,
    updatedAt: time,
  }
}

/**
 * A token request that doesn't ask for "refresh_token" is taken as a sign-in with a password.
 */
const endpoints: Record<string, (request: Request, backend: Backend) => Answer> = {
  'GET health': () => ({ status: 200, json: { name: 'local backend' } }),
  'POST signup': signUp,
  'POST resend': ({ body }, backend) => mailCode(body, 'signup', backend),
  'POST recover': ({ body }, backend) => mailCode(body, 'recovery', backend),
  'POST otp': sendSignInCode,
  'POST verify': verifyCode,
  'POST token': (request, backend) =>
    request.query.get('grant_type') === 'refresh_token'
      ? refreshSession(request, backend)
      : signInWithPassword(request, backend),
  'GET user': (request, backend) => ({
    status: 200,
    json: userOf(signedInAccount(request, backend).account),
  }),
  'PUT user': changePassword,
  'POST logout': signOut,
}

function signUp({ body }: Request, backend: Backend): Answer {
  const { world, now } = backend
  const email = readText(body, 'email')
  const password = readText(body, 'password')
  if (password.length < 6) throw new Refusal(422, 'weak_password', 'The password is too short')

  // An account that isn't confirmed yet is used again: it keeps its id, while password and name
  // are replaced.
  const known = findAccount(world, email)
  // Whether an address has an account is nobody's business. Only the missing identities tell that this user is made up.
  if (known?.isConfirmed) return { status: 200, json: { ...userOf(newAccount(email, now)), identities: [] } }

  // Nobody has proven yet that the address is theirs, so the latest registration counts.
  const account = known ?? newAccount(email, now)
  if (!known) world.accounts.push(account)
  // Comes before the password is set, because it throws within a minute of the last mail. The
  // account then keeps its earlier password and name.
  mailCode({ email }, 'signup', backend)
  account.passwordHash = hashPassword(password)
  const name = isPlainRecord(body.data) ? body.data.display_name : null
  account.displayName = typeof name === 'string' ? name : null
  return { status: 200, json: userOf(account) }
}

function signInWithPassword({ body }: Request, backend: Backend): Answer {
  const email = readText(body, 'email')
  const password = readText(body, 'password')
  const account = findAccount(backend.world, email)
  // An unknown address and a wrong password get the same refusal. That an address is unconfirmed
  // is told only to those who know the password.
  if (!account || !matchesPassword(password, account.passwordHash)) {
    throw new Refusal(400, 'invalid_credentials', 'Invalid login credentials')
  }
  if (!account.isConfirmed) throw new Refusal(400, 'email_not_confirmed', 'Email not confirmed')
  return openSession(account, backend)
}

function refreshSession({ body }: Request, backend: Backend): Answer {
  const { world } = backend
  const token = readText(body, 'refresh_token')
  // The list holds the used tokens as well, newest first, so that an old one can still be traced
  // to its session.
  const session = world.sessions.find(({ refreshTokens }) => refreshTokens.includes(token))
  const account = world.accounts.find(({ id }) => id === session?.accountId)
  if (!session || !account) throw new Refusal(400, 'refresh_token_not_found', 'Invalid Refresh Token')

  // The one before the newest may come again: the answer that brought the newest can have been lost.
  const age = session.refreshTokens.indexOf(token)
  // With the tokens C, B, A from newest to oldest, C brings a new D, B is answered with C again,
  // and A ends the session for everyone who holds one of its tokens.
  if (age > 1) {
    world.sessions = world.sessions.filter((candidate) => candidate !== session)
    throw new Refusal(400, 'refresh_token_already_used', 'Invalid Refresh Token: Already Used')
  }
  if (age === 0) session.refreshTokens.unshift(newRefreshToken())
  return sessionAnswer(account, session, backend)
}

function sendSignInCode({ body }: Request, backend: Backend): Answer {
  const email = readText(body, 'email')
  if (!findAccount(backend.world, email)) {
    // Only an explicit `true` creates an account. It stays unconfirmed until `verifyCode` accepts
    // the code.
    if (body.create_user !== true) throw new Refusal(422, 'otp_disabled', 'Signups not allowed for otp')
    backend.world.accounts.push(newAccount(email, backend.now))
  }
  return mailCode(body, 'email', backend)
}

/** The answer is the same for addresses without an account. */
function mailCode(body: PlainRecord, purpose: MailPurpose, { world, now, log }: Backend): Answer {
  const email = readText(body, 'email')
  const account = findAccount(world, email)
  // Nothing is sent to an address without an account, nor a sign-up code to a confirmed one.
  if (account && !(purpose === 'signup' && account.isConfirmed)) {
    // Mails are kept newest first, so this finds the latest. The wait counts per address and
    // purpose: a recovery mail doesn't delay a sign-in code.
    const last = world.mails.find((mail) => mail.to === email && mail.purpose === purpose)
    if (last && now < Date.parse(last.sentAt) + betweenMailsMs) {
      throw new Refusal(429, 'over_email_send_rate_limit', 'The last mail went out less than a minute ago')
    }
    // The number lies between 0 and 999,999 and is filled up to six digits: 42 becomes "000042".
    const code = String(randomInt(1_000_000)).padStart(6, '0')
    // Must go to the front, as the search above and `verifyCode` take the first match for the
    // latest.
    world.mails.unshift({ to: email, purpose, code, sentAt: isoTime(now), isUsed: false })
    log(`Mail to ${email}: your code is ${code}`)
  }
  return { status: 200, json: {} }
}

function verifyCode({ body }: Request, backend: Backend): Answer {
  const { world, now } = backend
  const email = readText(body, 'email')
  const account = findAccount(world, email)
  // Only the latest code counts.
  const mail = world.mails.find(({ to, purpose }) => to === email && purpose === body.type)
  const isValid =
    mail && !mail.isUsed && mail.code === body.token && now < Date.parse(mail.sentAt) + codeLifeMs
  if (!account || !isValid) throw new Refusal(403, 'otp_expired', 'Token has expired or is invalid')

  // The used mail stays in the list as the latest one, so neither its code nor an older one works
  // afterwards.
  mail.isUsed = true
  // Any accepted code proves that the address is theirs, including one for recovery or sign-in.
  account.isConfirmed = true
  return openSession(account, backend)
}

function changePassword(request: Request, backend: Backend): Answer {
  // After a recovery code, `verifyCode` has opened a session, and its token is what allows the new
  // password here; the old one isn't asked for.
  const { account, session } = signedInAccount(request, backend)
  const { world } = backend
  const password = readText(request.body, 'password')
  if (matchesPassword(password, account.passwordHash)) {
    throw new Refusal(422, 'same_password', 'The new password is the old one')
  }
  account.passwordHash = hashPassword(password)
  // Whoever has a phone that was lost knows only the old one.
  world.sessions = world.sessions.filter((other) => other === session || other.accountId !== account.id)
  return { status: 200, json: userOf(account) }
}

function signOut(request: Request, backend: Backend): Answer {
  const { session } = signedInAccount(request, backend)
  // Ends this session alone; those on the account's other devices go on.
  backend.world.sessions = backend.world.sessions.filter((candidate) => candidate !== session)
  return { status: 204 }
}

function openSession(account: Account, backend: Backend): Answer {
  // The session must be in the world before its tokens are of use: `signedInAccount` and
  // `refreshSession` both look it up there.
  const session = { id: randomUUID(), accountId: account.id, refreshTokens: [newRefreshToken()] }
  backend.world.sessions.push(session)
  return sessionAnswer(account, session, backend)
}

const newRefreshToken = () => randomBytes(12).toString('base64url')

function sessionAnswer(
  account: Account,
  { id, refreshTokens }: AuthSession,
  { world, now }: Backend,
): Answer {
  // Rounded down to whole seconds: at 5,999 ms the token expires at 5 + 3,600 = 3,605.
  const expiresAt = Math.floor(now / 1_000) + tokenLifeSeconds
  // `signedInAccount` reads these back: `sub` leads to the account and `session_id` to the
  // session.
  const claims = { sub: account.id, session_id: id, exp: expiresAt, role: 'authenticated' } as const
  const json = {
    access_token: signToken(world.tokenKey, claims),
    token_type: 'bearer',
    expires_in: tokenLifeSeconds,
    expires_at: expiresAt,
    refresh_token: refreshTokens[0],
    user: userOf(account),
  }
  return { status: 200, json }
}

/**
 * Picks the fields one by one, which keeps the password hash out of the answers.
 */
function userOf({ id, email, displayName, isConfirmed, createdAt, updatedAt }: Account) {
  return {
    id,
    aud: 'authenticated',
    role: 'authenticated',
    email,
    phone: '',
    email_confirmed_at: isConfirmed ? updatedAt : null,
    app_metadata: {},
    identities: [{ id, user_id: id, provider: 'email' }],
    user_metadata: displayName === null ? {} : { display_name: displayName },
    created_at: createdAt,
    updated_at: updatedAt,
  }
}

const findAccount = ({ accounts }: World, email: string) =>
  accounts.find((account) => account.email === email)

function readText(body: PlainRecord, name: string): string {
  const value = body[name]
  // An empty text counts as missing, just like a value of another type.
  if (typeof value === 'string' && value) return value
  throw new Refusal(400, 'validation_failed', `"${name}" is missing`)
}
