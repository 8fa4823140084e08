import { createClient, type SupabaseClient } from '@supabase/supabase-js'
import { isPlainRecord } from '../../domain'
import { buildConfig } from '../../platform/build-config'
import { beginPatience, learnTime, steadyNow } from '../../platform/clock'
import { callListeners } from '../../platform/listeners'
import { network } from '../../platform/network'
import { type SecureStorage, secureStorage } from '../../platform/secure-storage'
import { abortAfter } from '../../platform/wait'
import { type AuthService, createAuthService } from '../account/auth-service'
import { createUserSession, type UserSession } from '../account/user-session'
import { type CorvaneError, mapError } from '../errors/errors'
import { isShutOut } from './refusals'

/** Fixed for the life of the process. Without it the app runs with the cloud switched off. */
export const isSupabaseConfigured = Boolean(buildConfig.supabaseUrl && buildConfig.supabasePublishableKey)

export type BackendSettings = {
  url: string
  publishableKey: string
  /** Keeps the signed-in session across restarts. */
  secrets?: SecureStorage
}

/**
 * The library's client for tables, procedures and functions. Its own `auth` isn't used: after a failed renewal of the
 * token it refuses every call for a minute, also when the network is back.
 */
export type BackendClient = SupabaseClient & {
  authService: AuthService
  userSession: UserSession
  /** Hears whenever somebody may not do what they tried, or isn't known any more. Gives the function that ends it. */
  onShutOut(listener: () => void): () => void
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

export function createSupabaseClient({
  url,
  publishableKey,
  secrets = secureStorage,
}: BackendSettings): BackendClient {
  const authService = createAuthService(url, publishableKey, fetchInTime)
  const userSession = createUserSession(authService, secrets)
  const shutOutListeners = new Set<() => void>()
  /** A phone whose clock is wrong learns only from the answer that its token has run out. Nothing came of the request. */
  async function fetchWithValidToken(...[input, init]: Parameters<typeof fetch>) {
    const isFresh = beginPatience()
    const response = await fetchInTime(input, init)
    const session = response.status === 401 ? await userSession.current().catch(() => null) : null
    const headers = new Headers(init?.headers)
    const authorization = `Bearer ${session?.access_token}`
    if (!session || headers.get('Authorization') === authorization || !isFresh()) return response
    headers.set('Authorization', authorization)
    return fetchInTime(input, { ...init, headers })
  }
  const fetchForUser: typeof fetch = async (input, init) => {
    const response = await fetchWithValidToken(input, init)
    if (!response.ok && (await tellsOfShutOut(response.clone()))) callListeners(shutOutListeners)
    return response
  }
  let isMade = false
  const client = createClient(url, publishableKey, {
    // While it is being made, the library asks for the token of a live channel, which the app doesn't have.
    accessToken: async () => (isMade ? accessTokenOf(userSession) : null),
    realtime: { accessToken: async () => null },
    // Repeating a read is up to the caller: the library's own attempts would hold an offline screen for seconds.
    db: { retry: false },
    global: { fetch: fetchForUser },
  })
  isMade = true
  return Object.assign(client, {
    authService,
    userSession,
    onShutOut(listener: () => void) {
      shutOutListeners.add(listener)
      return () => void shutOutListeners.delete(listener)
    },
  })
}

async function tellsOfShutOut(response: Response): Promise<boolean> {
  const failure = mapError(await response.json().catch(() => null), response.status)
  return isShutOut(failure) || failure.code === 'unauthenticated'
}

/** A request that stayed on the phone: it has no network, or the user's token couldn't be renewed. */
class UnsentRequest extends Error {}

async function accessTokenOf({ current }: UserSession): Promise<string | null> {
  // The phone may sleep while the token is renewed.
  const isFresh = beginPatience()
  const session = await current().catch((cause) => {
    throw new UnsentRequest('session_renewal_failed', { cause })
  })
  if (!isFresh()) throw new UnsentRequest('request_outdated')
  return session?.access_token ?? null
}

/** Whether a call to a function ended before it left the phone: nothing can have come of it. */
export function isUnsent({ cause }: CorvaneError): boolean {
  return isPlainRecord(cause) && cause.context instanceof UnsentRequest
}

/**
 * Phones wait for an answer for ever. The database and the authentication service give up after ten seconds
 * themselves; a function may have to ask the cloud of a device first. A command is only accepted at once, and whoever
 * has tapped a light doesn't wait for long.
 */
const answerLimitMs = 15_000
const functionAnswerLimitMs = 30_000
const commandAnswerLimitMs = 10_000

function answerLimitOf(address: string): number {
  if (address.endsWith('-command-v1')) return commandAnswerLimitMs
  return address.includes('/functions/v1/') ? functionAnswerLimitMs : answerLimitMs
}

const fetchInTime: typeof fetch = (input, init) =>
  abortAfter(answerLimitOf(String(input)), async (signal) => {
    // The backend never sends anybody elsewhere, and passwords and tokens would go along.
    const wasOffline = !(await network.isThere())
    const askedAt = steadyNow()
    const response = await fetch(input, { ...init, redirect: 'error', signal }).catch((cause) => {
      throw wasOffline ? new UnsentRequest('network_missing', { cause }) : cause
    })
    const text = await response.text()
    // Android gives what came before the connection broke for the whole answer, and nothing would read as "no gardens".
    if (response.status === 200 && !text) throw new Error('answer_cut_off')
    // The backend never answers with a page. A router that wants its own sign-in does, with whatever status.
    if (response.status < 500 && /^\s*</.test(text)) throw new Error('answered_by_somebody_else')
    learnTime(response.headers.get('date'), askedAt)
    return new Response(text || null, response)
  })
