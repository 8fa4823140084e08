// The home network for the strip. Credentials are sent once: when their answer gets lost, the strip is asked how
// far it is with them.

import {
  createCancelWifiProvisioningCommand,
  createGetWifiProvisioningStateCommand,
  createSetWifiCredentialsCommand,
  OrvoBleProtocolError,
  type OrvoBleResponse,
  OrvoBleResponseFormatError,
  OrvoBleStatus,
  type WifiNetworkCredentials,
  WifiProvisioningProtocolError,
  type WifiProvisioningState,
  wifiProvisioningErrorMessage,
} from '../../../light-protocol'
import { type BeforeWrite, type FrameBuilder, isResponseTimeout, type RequestOptions } from '../command-queue'
import { requireWifiProvisioningCapability } from './capability-guards'
import type { LightStripSession } from './light-strip-session'

/**
 * Bytes of a complete state. A successful answer of any other length is treated as one without a
 * state.
 */
const stateLength = 8
/**
 * Each wait comes before a read, so the reads start after 250 ms, 750 ms more and 1500 ms more,
 * plus the time the earlier reads took.
 */
const recoveryWaitsMs = [250, 750, 1500]
const recoveryReadTimeoutMs = 2000

/**
 * Asks a second time if a successful answer lacks the state. The second answer is decoded whatever
 * its length, so two short ones in a row end in an error instead of a loop.
 */
export async function readWifiProvisioningState(session: LightStripSession): Promise<WifiProvisioningState> {
  requireWifiProvisioningCapability(session)
  const answer = await ask(session, createGetWifiProvisioningStateCommand)
  return decodeWifiProvisioningResponse(
    session,
    lacksState(answer) ? await ask(session, createGetWifiProvisioningStateCommand) : answer,
  )
}

/**
 * `beforeWrite` goes with the cancellation only, not with the read that may follow it.
 */
export async function cancelWifiProvisioning(
  session: LightStripSession,
  beforeWrite?: BeforeWrite,
): Promise<WifiProvisioningState> {
  requireWifiProvisioningCapability(session)
  const answer = await ask(session, createCancelWifiProvisioningCommand, { beforeWrite })
  return lacksState(answer)
    ? readWifiProvisioningState(session)
    : decodeWifiProvisioningResponse(session, answer)
}

export async function setWifiCredentials(
  session: LightStripSession,
  credentials: WifiNetworkCredentials,
  beforeWrite?: BeforeWrite,
): Promise<WifiProvisioningState> {
  requireWifiProvisioningCapability(session)
  // This has to come before the credentials go out: afterwards the strip may already report the
  // new number, and nothing would be left to compare it with.
  const earlierAttemptId = await lastAttemptId(session)
  const build = (sequence: number) => createSetWifiCredentialsCommand(sequence, credentials)
  let failure: unknown
  try {
    const answer = await ask(session, build, { beforeWrite })
    if (!lacksState(answer)) return decodeWifiProvisioningResponse(session, answer)
    // The strip accepted the request but didn't say where it stands. This error is kept for the
    // case that the recovery finds nothing.
    failure = new OrvoBleResponseFormatError(
      'SET_WIFI_CREDENTIALS response did not include provisioning state',
    )
  } catch (error) {
    // Only a timeout leaves open whether the credentials arrived. Other errors go straight to the
    // caller.
    if (!isProvisioningTimeout(error)) throw error
    // The strip may report a timeout and still tell its state; a new attempt in it makes further
    // reads unnecessary.
    if (error instanceof WifiProvisioningProtocolError && isNewAttempt(error.state, earlierAttemptId)) {
      return error.state
    }
    failure = error
  }
  return recoverWifiProvisioningSubmission(session, earlierAttemptId, failure)
}

/** Without it, the strip's state from an earlier network would pass for the answer to a lost submission. */
async function lastAttemptId(session: LightStripSession): Promise<number> {
  // The last decoded state saves a request before the submission.
  if (session.wifiProvisioningState) return session.wifiProvisioningState.attemptId
  try {
    return (await readWifiProvisioningState(session)).attemptId
  } catch (error) {
    // A refusal may tell the state all the same.
    if (error instanceof WifiProvisioningProtocolError) return error.state.attemptId
    throw error
  }
}

/** Looks whether the strip has the credentials; if it doesn't say so in time, the submission has failed. */
export async function recoverWifiProvisioningSubmission(
  session: LightStripSession,
  earlierAttemptId: number,
  failure: unknown,
): Promise<WifiProvisioningState> {
  // The credentials aren't sent again here; the loop only reads, and an unchanged state leads to
  // the next wait.
  for (const waitMs of recoveryWaitsMs) {
    await session.delay(waitMs)
    try {
      const answer = await ask(session, createGetWifiProvisioningStateCommand, {
        timeoutMs: recoveryReadTimeoutMs,
      })
      if (lacksState(answer)) continue
      const state = decodeWifiProvisioningResponse(session, answer)
      if (isNewAttempt(state, earlierAttemptId)) return state
    } catch (error) {
      // A refusal can still show that the credentials arrived, so its state is looked at before
      // its status.
      if (error instanceof WifiProvisioningProtocolError && isNewAttempt(error.state, earlierAttemptId)) {
        return error.state
      }
      // Silence and a busy strip say nothing about the credentials, so the search goes on. Any
      // other error ends it at once.
      if (!isProvisioningTimeout(error) && !hasStatus(error, OrvoBleStatus.busy)) throw error
    }
  }
  throw failure
}

/** Error statuses come back as answers: most of them bring the strip's state along. */
const ask = ({ queue }: LightStripSession, build: FrameBuilder, options?: RequestOptions) =>
  queue.execute(build, { ...options, allowErrorResponse: true })

/**
 * Answers with an error status never count here, even without data; decoding turns those into
 * errors.
 */
const lacksState = ({ isOk, data }: OrvoBleResponse) => isOk && data.length !== stateLength

/**
 * Remembers the decoded state in the session before it looks at the status. A refusal that carries
 * a state therefore updates `wifiProvisioningState` too, and the next submission compares against
 * that.
 */
export function decodeWifiProvisioningResponse(
  session: LightStripSession,
  answer: OrvoBleResponse,
): WifiProvisioningState {
  const { status, opcode, isOk, data } = answer
  if (!isOk && data.length !== stateLength) throw new OrvoBleProtocolError(status, opcode)
  const state = answer.decodeWifiProvisioningState()
  session.wifiProvisioningState = state
  if (isOk) return state
  throw new WifiProvisioningProtocolError(status, opcode, state, wifiProvisioningErrorMessage(state))
}

/**
 * A candidate is enough; otherwise the number must be other than 0 and have changed. With 4 as the
 * earlier number and no candidate, 5 is new, while 4 and 0 are not.
 */
const isNewAttempt = ({ hasCandidate, attemptId }: WifiProvisioningState, earlierAttemptId: number) =>
  hasCandidate || (attemptId !== 0 && attemptId !== earlierAttemptId)

/**
 * Covers both an answer that never came and an answer in which the strip itself reports a timeout.
 */
const isProvisioningTimeout = (error: unknown) =>
  isResponseTimeout(error) || hasStatus(error, OrvoBleStatus.timeout)

/**
 * `WifiProvisioningProtocolError` has to derive from `OrvoBleProtocolError` to match here; the
 * timeout branch in `setWifiCredentials` depends on it.
 */
const hasStatus = (error: unknown, status: number) =>
  error instanceof OrvoBleProtocolError && error.status === status
