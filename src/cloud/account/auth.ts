// Signing up, in and out, and the session that lasts between them.

import type { EmailOtpType, Session, User } from '@supabase/supabase-js'
import type { PlainRecord } from '../../domain'
import { steadyNow } from '../../platform/clock'
import { within } from '../../platform/wait'
import { CorvaneError, isMissingSession, mapError } from '../errors/errors'
import type { BackendClient } from '../requests/supabase'
import { type AuthStateListener, isUserGone, newSession } from './user-session'

export type { AuthStateListener, Session, User }

export type EmailSignUp = {
  email: string
  password: string
  displayName?: string
  /** Where the link of the confirmation mail leads. */
  emailRedirectTo?: string
}

/** Every address that names an account passes through here. */
export const normalizeEmail = (email: string) => email.trim().toLowerCase()

/** On a bad network the app opens its offline copy after so long. A session that is still renewed arrives as an event. */
const sessionWaitMs = 5_000

type Account = Pick<BackendClient, 'authService' | 'userSession'>

export function createAuthApi({ authService, userSession }: Account) {
  /** An answer without a user or a session signs nobody in. */
  async function signIn(path: string, body: PlainRecord, missingText: string) {
    const askedAt = steadyNow()
    const session = newSession(await authService(path, { body }), askedAt)
    if (!session) throw new CorvaneError('unauthenticated', missingText)
    await userSession.open(session)
    return { user: session.user, session }
  }

  return {
    getSession: (): Promise<Session | null> =>
      within(sessionWaitMs, userSession.current(), () => mapError(new Error('session_renewal_pending'))),

    /** Null once the service itself has said that the session is over, of which `onAuthStateChange` tells, too. */
    checkSession: (): Promise<Session | null> => userSession.check(),

    getUser: () => readUser({ authService, userSession }),

    /** Whether the service has said, when a session ended, that its account doesn't exist any more. */
    isKnownGone: (userId: string): boolean => userSession.isKnownGone(userId),

    /** Gives the function that ends the subscription. */
    onAuthStateChange: (listener: AuthStateListener): (() => void) => userSession.follow(listener),

    async signUpWithEmail({ email, password, displayName, emailRedirectTo }: EmailSignUp) {
      const answer = await authService('signup', {
        body: {
          email: normalizeEmail(email),
          password,
          data: displayName ? { display_name: displayName.trim() } : {},
        },
        redirectTo: emailRedirectTo,
      })
      const session = newSession(answer)
      if (session) await userSession.open(session)
      const user = session?.user ?? userOf(answer)
      // So that strangers can't find out who has an account, a known address is answered with a made-up user.
      if (!session && user?.identities?.length === 0) {
        throw new CorvaneError('conflict', '数据已存在或发生冲突', { serverCode: 'user_already_exists' })
      }
      return { user, session, emailConfirmationRequired: user !== null && session === null }
    },

    async resendSignupEmail(email: string, emailRedirectTo?: string): Promise<void> {
      const body = { type: 'signup', email: normalizeEmail(email) }
      await authService('resend', { body, redirectTo: emailRedirectTo })
    },

    signInWithPassword: ({ email, password }: { email: string; password: string }) =>
      signIn('token?grant_type=password', { email: normalizeEmail(email), password }, '登录未建立有效会话'),

    async sendEmailOtp(
      email: string,
      { createUser = false, emailRedirectTo }: { createUser?: boolean; emailRedirectTo?: string } = {},
    ): Promise<void> {
      const body = { email: normalizeEmail(email), create_user: createUser }
      await authService('otp', { body, redirectTo: emailRedirectTo })
    },

    verifyEmailOtp: (email: string, code: string, type: EmailOtpType = 'email') =>
      signIn('verify', { email: normalizeEmail(email), token: code.trim(), type }, '验证码未建立有效会话'),

    async requestPasswordReset(email: string, redirectTo?: string): Promise<void> {
      await authService('recover', { body: { email: normalizeEmail(email) }, redirectTo })
    },

    async updatePassword(password: string): Promise<void> {
      const session = await userSession.current()
      if (!session) throw signedOut()
      await authService('user', { method: 'PUT', body: { password }, accessToken: session.access_token })
    },

    /** On this phone only; the user's other devices stay signed in. */
    signOut: (): Promise<void> => userSession.signOut(),
  }
}

/** The signed-in user; being signed out is a failure. */
export async function requireUser(account: Account): Promise<User> {
  const user = await readUser(account)
  if (user) return user
  throw signedOut()
}

async function readUser({ authService, userSession }: Account): Promise<User | null> {
  const session = await userSession.current()
  if (!session) return null
  try {
    const user = userOf(await authService('user', { method: 'GET', accessToken: session.access_token }))
    if (user) return user
    // Something else than the service has answered.
    throw mapError(new Error('user_unanswered'))
  } catch (error) {
    const isOver = error instanceof CorvaneError && (isMissingSession(error.cause) || isUserGone(error))
    if (!isOver) throw error
    const held = await userSession.check()
    return held?.user.id === session.user.id ? held.user : null
  }
}

const userOf = (answer: PlainRecord) => (typeof answer.id === 'string' ? (answer as unknown as User) : null)

const signedOut = () => new CorvaneError('unauthenticated', '请先登录')
