// A phone may ask its user for network access at the app's first request. Signing in therefore knocks first, so that
// the password isn't sent into a network that is still closed.

import { buildConfig } from '../../platform/build-config'
import { steadyNow } from '../../platform/clock'
import { abortAfter, wait } from '../../platform/wait'
import { CorvaneError } from '../errors/errors'
import { isSupabaseConfigured } from '../requests/supabase'

const retryPauseMs = 750

/** A phone without network access fails within this time. What takes longer was swallowed on its way, and would be again. */
const quickFailureMs = 2_000

/** Two probes stand between a tap on "Sign in" and the news that nobody answers. */
const probeLimitMs = 4_000

/** Whether the backend answered at all. */
export type NetworkProbe = () => Promise<boolean>

export function createSupabaseNetworkProbe(
  url: string,
  publishableKey: string,
  request: typeof fetch = fetch,
): NetworkProbe {
  const address = `${url.replace(/\/+$/, '')}/auth/v1/health`
  const headers = { apikey: publishableKey, Accept: 'application/json', 'Cache-Control': 'no-cache' }
  return async () => {
    try {
      await abortAfter(probeLimitMs, (signal) => request(address, { headers, signal }))
      return true
    } catch {
      return false
    }
  }
}

export function createNetworkWarmUp(probe: NetworkProbe, delay = wait, now = steadyNow) {
  let isWarm = false
  let runningProbe: Promise<boolean> | null = null

  async function warmUp(): Promise<boolean> {
    if (isWarm) return true
    runningProbe ??= probe().then((isReachable) => {
      isWarm = isReachable
      runningProbe = null
      return isReachable
    })
    return runningProbe
  }

  async function prepareForLogin(): Promise<void> {
    const begunAt = now()
    if ((await warmUp()) || now() - begunAt > quickFailureMs) return
    await delay(retryPauseMs)
    await warmUp()
  }

  async function recoverForLoginRetry(): Promise<void> {
    isWarm = false
    await delay(retryPauseMs)
    await prepareForLogin()
  }

  return { warmUp, prepareForLogin, recoverForLoginRetry }
}

const sharedWarmUp = createNetworkWarmUp(
  isSupabaseConfigured
    ? createSupabaseNetworkProbe(buildConfig.supabaseUrl, buildConfig.supabasePublishableKey)
    : async () => false,
)

export const warmUpSupabaseNetwork = sharedWarmUp.warmUp
export const prepareSupabaseNetworkForLogin = sharedWarmUp.prepareForLogin
/** Forgets an earlier success, then prepares again. */
export const recoverSupabaseNetworkForLoginRetry = sharedWarmUp.recoverForLoginRetry

/** The mark of a network failure: nothing answered, so there is no HTTP status. */
export function isStatuslessRuntimeUnavailable(error: unknown): boolean {
  return error instanceof CorvaneError && error.code === 'runtime_unavailable' && error.status === undefined
}

/** Also when only the gateway before the backend answers. */
export function isBackendOutOfReach(error: unknown): boolean {
  const isUnavailable = error instanceof CorvaneError && error.code === 'runtime_unavailable'
  return isUnavailable && (error.status === undefined || error.status > 500)
}

/** Runs `operation` once more, after `recover`, when the network let it down at once. */
export async function withStatuslessNetworkRetry<Result>(
  operation: () => Promise<Result>,
  recover: () => Promise<void>,
  now = steadyNow,
): Promise<Result> {
  const begunAt = now()
  try {
    return await operation()
  } catch (error) {
    if (!isStatuslessRuntimeUnavailable(error) || now() - begunAt > quickFailureMs) throw error
    await recover()
    return operation()
  }
}
