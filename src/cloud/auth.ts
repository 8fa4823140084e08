import {
  AuthInvalidTokenResponseError,
  type AuthResponse,
  type AuthTokenResponsePassword,
  type EmailOtpType,
  type Session,
  type SupabaseClient,
  type User,
} from '@supabase/supabase-js'
import { answerOf } from './answer'
import { CorvaneError, isMissingSession, mapError } from './errors'

export type { Session, User }

export type AuthStateListener = (event: string, session: Session | null) => void

export type EmailSignUp = {
  email: string
  password: string
  displayName?: string
  /** Where the link of the confirmation mail leads. */
  emailRedirectTo?: string
}

export type AuthApi = ReturnType<typeof createAuthApi>

/** Every address that names an account passes through here. */
export const normalizeEmail = (email: string) => email.trim().toLowerCase()

/**
 * An expired token is refreshed before the session is given, and without a network the library keeps trying for half
 * a minute. The app shall open its offline copy sooner; a refresh that still succeeds arrives as an event.
 */
const sessionWaitMs = 5_000

export function createAuthApi(
  { auth }: Pick<SupabaseClient, 'auth'>,
  options: { sessionWaitMs?: number } = {},
) {
  const readSession = async () => (await answerOf(auth.getSession())).session

  return {
    getSession: () => within(options.sessionWaitMs ?? sessionWaitMs, readSession()),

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
      const { error } = await auth.signOut({ scope: 'local' }).catch((error: unknown) => ({ error }))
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

async function within<Result>(limitMs: number, work: Promise<Result>): Promise<Result> {
  let timer: ReturnType<typeof setTimeout> | undefined
  const limit = new Promise<never>((_, reject) => {
    timer = setTimeout(() => reject(mapError(new Error('session_refresh_pending'))), limitMs)
  })
  try {
    return await Promise.race([work, limit])
  } finally {
    clearTimeout(timer)
  }
}
