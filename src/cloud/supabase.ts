import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { isPlainRecord } from '../domain/plain-values'
import { buildConfig } from '../platform/build-config'
import { type SecureStorage, secureStorage } from '../platform/secure-storage'
import type { CorvaneError } from './errors'
import { createSessionStorage } from './session-storage'

/** Fixed for the life of the process. Without it the app runs with the cloud switched off. */
export const isSupabaseConfigured = Boolean(buildConfig.supabaseUrl && buildConfig.supabasePublishableKey)

export type BackendSettings = {
  url: string
  publishableKey: string
  /** Keeps the signed-in session across restarts. */
  secrets?: SecureStorage
}

/** The library's client, and what it doesn't offer. */
export type BackendClient = SupabaseClient & {
  /** Takes the session off the phone, whatever the library is doing with it. */
  forgetSession(): Promise<void>
}

let sharedClient: BackendClient | null = null

export function getSupabaseClient(): BackendClient {
  if (!isSupabaseConfigured) throw new Error('Supabase public configuration is missing')
  sharedClient ??= createSupabaseClient({
    url: buildConfig.supabaseUrl,
    publishableKey: buildConfig.supabasePublishableKey,
  })
  return sharedClient
}

const sessionKey = 'garden.session'

export function createSupabaseClient({
  url,
  publishableKey,
  secrets = secureStorage,
}: BackendSettings): BackendClient {
  const storage = createSessionStorage(secrets)
  const client = createClient(url, publishableKey, {
    auth: {
      storage,
      storageKey: sessionKey,
      persistSession: true,
      detectSessionInUrl: false,
      // The library's own start refreshes an expired token first. Without a network that holds every call, signing
      // out included, for half a minute.
      skipAutoInitialize: true,
    },
    // Repeating a read is up to the caller: the library's own attempts would hold an offline screen for seconds.
    db: { retry: false },
    global: { fetch: fetchAsUser(publishableKey, () => storage.getItem(sessionKey)) },
  })
  void client.auth.startAutoRefresh()
  return Object.assign(client, { forgetSession: () => storage.removeItem(sessionKey) })
}

/**
 * Phones wait for an answer for ever. The database and the authentication service give up after ten seconds
 * themselves; a function may have to ask the cloud of a device first.
 */
export const answerLimitMs = 15_000
const functionAnswerLimitMs = 30_000

const refreshPending = 'session_refresh_pending'

/** Whether a call to a function ended before it left the phone: nothing can have come of it. */
export function isUnsent({ cause }: CorvaneError): boolean {
  const { context } = isPlainRecord(cause) ? cause : {}
  return isPlainRecord(context) && context.message === refreshPending
}

/** Keeps the library from taking a signed-in user for a signed-out one. */
function fetchAsUser(publishableKey: string, storedSession: () => Promise<string | null>): typeof fetch {
  return async (input, init) => {
    const address = String(input)
    const token = new Headers(init?.headers).get('authorization')?.replace('Bearer ', '') ?? publishableKey
    // While the network keeps the library from refreshing an expired token, and for a minute after, it sends
    // requests without one. The backend's refusal would tell the user to sign in again; it is a network failure.
    const isAnonymous = token === publishableKey && !address.includes('/auth/v1/')
    if (isAnonymous && (await storedSession()) !== null) throw new Error(refreshPending)

    const limitMs = address.includes('/functions/v1/') ? functionAnswerLimitMs : answerLimitMs
    const answer = await fetch(input, { ...init, signal: AbortSignal.timeout(limitMs) })
    // When this request is refused, the library ends the session, also that of whoever has signed in since.
    const endsSession = !answer.ok && address.endsWith('/auth/v1/user')
    if (endsSession && (await storedSession())?.includes(token) === false) throw new Error('session_replaced')
    return answer
  }
}
