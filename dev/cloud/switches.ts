// What a test, or whoever tries the app, may turn while the backend runs.

/**
 * "answer-lost" carries the request out and then closes the connection; "dropped" closes it at once, and "swallowed" leaves
 * it open without an answer. "broken" is a status of 500, "unavailable" one of 503. "refused" says that the user may not.
 */
export type Fault =
  'answer-lost' | 'dropped' | 'swallowed' | 'broken' | 'unavailable' | 'refused' | 'token-expired' | 'not-ok'

export type Outcome = 'succeeded' | 'failed' | 'cancelled' | 'ambiguous'

export type Switches = {
  /** By the last part of the path, such as "token", "areas" or "light-command-v1"; "*" befalls every request. */
  faults: Map<string, Fault>
  /** How commands and deliveries to devices end, and how long after they were accepted. */
  outcome: Outcome
  delayMs: number
  /** Everything that goes to them fails; with a controller, its lamps are offline too. */
  offlineDeviceIds: Set<string>
  /** They have lost power, but the cloud still has them as online: whatever goes to them stays under way. */
  deadDeviceIds: Set<string>
}

export const usualSwitches = (): Switches => ({
  faults: new Map(),
  outcome: 'succeeded',
  delayMs: 0,
  offlineDeviceIds: new Set(),
  deadDeviceIds: new Set(),
})
