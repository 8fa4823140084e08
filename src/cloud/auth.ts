// Signing up, in and out, and the session that lasts between them.

import {
  AuthInvalidTokenResponseError,
  type AuthResponse,
  type AuthTokenResponsePassword,
  type EmailOtpType,
  type Session,
  type SupabaseClient,
  type User,
} from '@supabase/supabase-js'
import { within } from '../platform/wait'
import { answerOf } from './answer'
import { CorvaneError, isMissingSession, mapError } from './errors'
import type { BackendClient } from './supabase'

export type { Session, User }

export type AuthStateListener = (event: string, session: Session | null) => void

export type EmailSignUp = {
  email: string
  password: string
  displayName?: string
  /** Where the link of the confirmation mail leads. */
  emailRedirectTo?: string
}

/** Every address that names an account passes through here. */
export const normalizeEmail = (email: string) => email.trim().toLowerCase()

/** Without a network the library tries for half a minute to refresh an expired token. The app can't wait that long. */
type RefreshWaits = {
  /** Then the app opens its offline copy. A refresh that still succeeds arrives as an event. */
  sessionWaitMs?: number
  /** Then the user is signed out without the backend being told. */
  signOutWaitMs?: number
}

export function createAuthApi(
  { auth, forgetSession }: Pick<BackendClient, 'auth' | 'forgetSession'>,
  { sessionWaitMs = 5_000, signOutWaitMs = 2_000 }: RefreshWaits = {},
) {
  const askForSession = async () => (await answerOf(auth.getSession())).session

  async function readSession(): Promise<Session | null> {
    try {
      return await askForSession()
    } catch (error) {
      if (error instanceof CorvaneError && error.code === 'runtime_unavailable') throw error
      // A refusal to refresh the token has ended the session, as the next answer tells.
      return askForSession()
    }
  }

  const readSessionWithin = (limitMs: number) =>
    within(limitMs, readSession(), () => mapError(new Error('session_refresh_pending')))

  async function endSession() {
    const session = await readSessionWithin(signOutWaitMs).catch(() => null)
    if (!session) await forgetSession()
    return auth.signOut({ scope: 'local' })
  }

  return {
    getSession: () => readSessionWithin(sessionWaitMs),

    async getUser(): Promise<User | null> {
      try {
        return (await answerOf(auth.getUser())).user
      } catch (error) {
        if (error instanceof CorvaneError && isMissingSession(error.cause)) return null
        throw error
      }
    },

    /** Gives the function that ends the subscription. */
    onAuthStateChange(listener: AuthStateListener): () => void {
      const { data } = auth.onAuthStateChange((event, session) => {
        // The first event says "no session" also where an expired one only waits for the network. Whoever is signed
        // out from the start learns it from `getSession`.
        if (event === 'INITIAL_SESSION' && !session) return
        listener(event, session)
      })
      return () => data.subscription.unsubscribe()
    },

    async signUpWithEmail({ email, password, displayName, emailRedirectTo }: EmailSignUp) {
      const { user, session } = await answerOf(
        auth.signUp({
          email: normalizeEmail(email),
          password,
          options: {
            ...linkTarget(emailRedirectTo),
            ...(displayName ? { data: { display_name: displayName.trim() } } : {}),
          },
        }),
      )
      return { user, session, emailConfirmationRequired: user !== null && session === null }
    },

    async resendSignupEmail(email: string, emailRedirectTo?: string): Promise<void> {
      const options = linkTarget(emailRedirectTo)
      await answerOf(auth.resend({ type: 'signup', email: normalizeEmail(email), options }))
    },

    async signInWithPassword({ email, password }: { email: string; password: string }) {
      return signIn(auth.signInWithPassword({ email: normalizeEmail(email), password }), '登录未建立有效会话')
    },

    async sendEmailOtp(
      email: string,
      { createUser = false, emailRedirectTo }: { createUser?: boolean; emailRedirectTo?: string } = {},
    ): Promise<void> {
      const options = { shouldCreateUser: createUser, ...linkTarget(emailRedirectTo) }
      await answerOf(auth.signInWithOtp({ email: normalizeEmail(email), options }))
    },

    async verifyEmailOtp(email: string, code: string, type: EmailOtpType = 'email') {
      const request = auth.verifyOtp({ email: normalizeEmail(email), token: code.trim(), type })
      return signIn(request, '验证码未建立有效会话')
    },

    async requestPasswordReset(email: string, redirectTo?: string): Promise<void> {
      await answerOf(auth.resetPasswordForEmail(normalizeEmail(email), redirectTo ? { redirectTo } : {}))
    },

    async updatePassword(password: string): Promise<void> {
      await answerOf(auth.updateUser({ password }))
    },

    /** On this phone only; the user's other devices stay signed in. */
    async signOut(): Promise<void> {
      const { error } = await endSession().catch((error: unknown) => ({ error }))
      // Without a network the backend isn't told, but the session is gone from the phone all the same.
      if (error && (await readSession())) throw mapError(error)
    },
  }
}

/** The signed-in user; being signed out is a failure. */
export async function requireUser({ auth }: Pick<SupabaseClient, 'auth'>): Promise<User> {
  const { user } = await answerOf(auth.getUser())
  if (user) return user
  throw new CorvaneError('unauthenticated', '请先登录')
}

const linkTarget = (emailRedirectTo?: string) => (emailRedirectTo ? { emailRedirectTo } : {})

/** An answer without a user or a session signs nobody in. */
async function signIn(request: Promise<AuthResponse | AuthTokenResponsePassword>, missingText: string) {
  try {
    const { user, session } = await answerOf(request)
    if (user && session) return { user, session }
  } catch (error) {
    const isIncomplete = error instanceof CorvaneError && error.cause instanceof AuthInvalidTokenResponseError
    if (!isIncomplete) throw error
  }
  throw new CorvaneError('unauthenticated', missingText)
}
