import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { buildConfig } from '../platform/build-config'
import { type SecureStorage, secureStorage } from '../platform/secure-storage'
import { createSessionStorage } from './session-storage'

/** Fixed for the life of the process. Without it the app runs with the cloud switched off. */
export const isSupabaseConfigured = Boolean(buildConfig.supabaseUrl && buildConfig.supabasePublishableKey)

export type BackendSettings = {
  url: string
  publishableKey: string
  /** Keeps the signed-in session across restarts. */
  secrets?: SecureStorage
}

let sharedClient: SupabaseClient | null = null

export function getSupabaseClient(): SupabaseClient {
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
}: BackendSettings): SupabaseClient {
  const storage = createSessionStorage(secrets)
  const isSessionStored = async () => (await storage.getItem(sessionKey)) !== null

  return createClient(url, publishableKey, {
    auth: {
      storage,
      storageKey: sessionKey,
      persistSession: true,
      autoRefreshToken: true,
      detectSessionInUrl: false,
    },
    // Repeating a read is up to the caller: the library's own attempts would hold an offline screen for seconds.
    db: { retry: false },
    global: { fetch: fetchAsUser(publishableKey, isSessionStored) },
  })
}

/**
 * While the network keeps the library from refreshing an expired token, and for a minute after, it sends requests
 * without one. The backend's refusal would tell a signed-in user to sign in again; it is a network failure.
 */
function fetchAsUser(publishableKey: string, isSessionStored: () => Promise<boolean>): typeof fetch {
  return async (input, init) => {
    const token = new Headers(init?.headers).get('authorization')
    const isAnonymous = token === null || token === `Bearer ${publishableKey}`
    const isSigningIn = String(input).includes('/auth/v1/')
    if (isAnonymous && !isSigningIn && (await isSessionStored())) throw new Error('session_refresh_pending')
    return fetch(input, init)
  }
}
