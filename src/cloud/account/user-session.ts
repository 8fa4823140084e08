// Who is signed in on this phone. The session outlives the app; its token lasts for an hour and is renewed by whoever
// needs it next.

import type { Session } from '@supabase/supabase-js'
import { isOneOf, isPlainRecord, type PlainRecord } from '../../domain'
import { createAsking } from '../../platform/ask-again'
import { steadyNow, trueNow } from '../../platform/clock'
import { callListeners } from '../../platform/listeners'
import { createQueue } from '../../platform/queue'
import type { SecureStorage } from '../../platform/secure-storage'
import { within } from '../../platform/wait'
import { CorvaneError, mapError } from '../errors/errors'
import type { AuthService } from './auth-service'

type AuthStateEvent = 'SIGNED_IN' | 'TOKEN_REFRESHED' | 'SIGNED_OUT'

export type AuthStateListener = (event: AuthStateEvent, session: Session | null) => void

export type UserSession = ReturnType<typeof createUserSession>

const storageKey = 'garden.session'

/** So long before its end a token is renewed beside the call that uses it, and so long before it, ahead of the call. */
const renewBesideMs = 90_000
const renewAheadMs = 10_000

const renewAgainMs = 30_000
const readAgainMs = 2_000

/** Whoever signs out doesn't wait longer for a backend that must be told. */
const revocationLimitMs = 2_000
/** Nor does the sign-in form, for the reason of its coming. */
const reasonLimitMs = 2_000

export function createUserSession(ask: AuthService, storage: SecureStorage) {
  const listeners = new Set<AuthStateListener>()
  const inTurn = createQueue()
  let renewal: Promise<Session | null> | null = null
  /** The network comes back, a full phone gets room, a locked one is unlocked: then the session is as it should be. */
  const missingRenewal = createAsking(setRight, renewAgainMs)
  const missingSession = createAsking(setRight, readAgainMs)
  /** A session that the phone couldn't store, as when it's full. What the storage still has doesn't hold any more. */
  let unstored: Session | null = null
  /** Somebody asked while the phone couldn't read it, as before it was first unlocked after a restart. */
  let isMissed = false
  const goneUserIds = new Set<string>()

  async function read(): Promise<Session | null> {
    if (unstored) return unstored
    const text = await storage.getItem(storageKey).catch((failure) => {
      throw mapError(failure)
    })
    try {
      return text === null ? null : sessionOf(JSON.parse(text))
    } catch {
      return null
    }
  }

  /** Gives the session that holds from now on. An answer for an earlier one comes too late and changes nothing. */
  const replace = (event: AuthStateEvent, next: Session | null, earlier?: Session) =>
    inTurn(async () => {
      const held = earlier && (await read())
      if (earlier && held?.refresh_token !== earlier.refresh_token) return held ?? null
      try {
        await store(next)
      } catch (failure) {
        // It's over, whether the phone can delete it or not.
        if (!next) callListeners(listeners, event, next)
        throw failure
      }
      callListeners(listeners, event, next)
      return next
    })

  async function store(session: Session | null) {
    unstored = session
    try {
      await (session ? storage.setItem(storageKey, JSON.stringify(session)) : storage.removeItem(storageKey))
      unstored = null
      missingRenewal.end()
    } catch (failure) {
      if (!session) throw failure
      missingRenewal.begin()
    }
  }

  async function requestRenewal({ refresh_token }: Session): Promise<Session> {
    // The phone may sleep for hours while the answer is on its way.
    const askedAt = steadyNow()
    const answer = await ask('token?grant_type=refresh_token', { body: { refresh_token } })
    const session = newSession(answer, askedAt)
    if (session) return session
    // Something else has answered, such as the sign-in page of a hotel's network.
    throw mapError(new Error('session_renewal_unanswered'))
  }

  async function revoke(session: Session) {
    const { access_token } = lifeLeftMs(session) > renewAheadMs ? session : await requestRenewal(session)
    await ask('logout?scope=local', { accessToken: access_token })
  }

  async function renew(session: Session): Promise<Session | null> {
    try {
      return await replace('TOKEN_REFRESHED', await requestRenewal(session), session)
    } catch (error) {
      if (isOver(error)) {
        await learnWhy(session)
        return replace('SIGNED_OUT', null, session)
      }
      missingRenewal.begin()
      // Whatever was answered, and whoever did: nobody has said that the session is over.
      throw isUnavailable(error) ? error : mapError(new Error('session_renewal_unanswered', { cause: error }))
    }
  }

  /** A renewal is refused in the same words whether only the session is over or the whole account is gone. */
  async function learnWhy({ access_token, user }: Session) {
    const asking = ask('user', { method: 'GET', accessToken: access_token })
    await within(reasonLimitMs, asking, () => new Error('session_end_unexplained')).catch((failure) => {
      if (isUserGone(failure)) goneUserIds.add(user.id)
    })
  }

  const renewOnce = (session: Session) => {
    renewal ??= renew(session).finally(() => {
      renewal = null
    })
    return renewal
  }

  async function setRight() {
    await inTurn(async () => unstored && store(unstored))
    await current().catch(() => {})
  }

  /** Null when signed out. Fails where the token has run out and can't be renewed now. */
  async function current(): Promise<Session | null> {
    const session = await read().catch((failure) => {
      isMissed = true
      missingSession.begin()
      throw failure
    })
    missingSession.end()
    if (!session) missingRenewal.end()
    if (isMissed) callListeners(listeners, session ? 'SIGNED_IN' : 'SIGNED_OUT', session)
    isMissed = false
    if (!session || lifeLeftMs(session) > renewBesideMs) return session
    const renewed = renewOnce(session)
    if (lifeLeftMs(session) <= renewAheadMs) return renewed
    renewed.catch(() => {})
    return session
  }

  return {
    current,

    async open(session: Session): Promise<void> {
      await replace('SIGNED_IN', session)
    },

    /** Asks the service whether it still holds. Null once that has said that it's over, of which everybody is told. */
    async check(): Promise<Session | null> {
      const session = await read()
      return session ? renewOnce(session) : replace('SIGNED_OUT', null)
    },

    isKnownGone: (userId: string) => goneUserIds.has(userId),

    /** Ends it on this phone at once. The backend is told where it can be reached. */
    async signOut(): Promise<void> {
      const session = await read().catch(() => null)
      try {
        await replace('SIGNED_OUT', null)
      } finally {
        // Also where the phone couldn't delete it: then nobody can use what is left there.
        const timeUp = () => new Error('session_revocation_timeout')
        if (session) await within(revocationLimitMs, revoke(session), timeUp).catch(() => {})
      }
    },

    /** Gives the function that ends the subscription. */
    follow(listener: AuthStateListener): () => void {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}

/** The session that a sign-in was answered with; null where the answer holds none. `askedAt` is by `steadyNow`. */
export function newSession(answer: PlainRecord, askedAt = steadyNow()): Session | null {
  const session = sessionOf(answer)
  const begunAt = trueNow() - (steadyNow() - askedAt)
  return session && { ...session, expires_at: Math.floor(begunAt / 1_000) + session.expires_in }
}

function sessionOf(value: unknown): Session | null {
  if (!isPlainRecord(value)) return null
  const { access_token, refresh_token, expires_in, user } = value
  const isSession =
    typeof access_token === 'string' &&
    typeof refresh_token === 'string' &&
    typeof expires_in === 'number' &&
    isPlainRecord(user)
  return isSession ? (value as unknown as Session) : null
}

/** More than a whole life means that a clock was wrong: nobody knows how much is left. */
function lifeLeftMs({ expires_at = 0, expires_in }: Session): number {
  const leftMs = expires_at * 1_000 - trueNow()
  return leftMs > expires_in * 1_000 ? 0 : leftMs
}

/** Whether the service itself has said so. What a proxy or a broken service refuses may pass. */
const isOver = (error: unknown) =>
  error instanceof CorvaneError && error.status !== undefined && isOneOf(error.serverCode, endings)

export const isUserGone = (error: unknown) =>
  error instanceof CorvaneError && error.serverCode === 'user_not_found'

const endings = [
  'invalid_grant',
  'refresh_token_not_found',
  'refresh_token_already_used',
  'session_not_found',
  'session_expired',
  'user_not_found',
  'user_banned',
]

const isUnavailable = (error: unknown) =>
  error instanceof CorvaneError && error.code === 'runtime_unavailable'
