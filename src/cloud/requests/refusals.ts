// Was a write turned down, or may it have happened? What was turned down is over: the next try is a new request. After
// any other failure the same request has to go out again (unanswered-writes.ts), or the write might happen twice.
//
// The services of the backend refuse in different ways, so there are several answers, and all of them stand here. They
// differ most in a conflict (HTTP status 409).

import { isOneOf, isPlainRecord } from '../../domain'
import { CorvaneError } from '../errors/errors'

const refusals = ['bad_request', 'unauthenticated', 'forbidden', 'not_found']

/** A conflict isn't among these: what is in the way may have come of the request's own first attempt. */
export const isRefused = (failure: unknown) => isPlainRecord(failure) && isOneOf(failure.code, refusals)

/** Perhaps somebody has lost a garden, or a right there. To strangers it doesn't exist. */
export const isShutOut = (failure: unknown) =>
  failure instanceof CorvaneError && (failure.code === 'forbidden' || failure.code === 'not_found')

/** What the request was about isn't there any more. Also of a receipt's failure. */
export const isGone = (failure: unknown) =>
  isPlainRecord(failure) &&
  [failure.code, failure.serverCode].some((code) => isOneOf(code, ['not_found', ...goneCodes]))

const goneCodes = ['device_not_found', 'device_binding_missing', 'controller_not_found', 'gone_meanwhile']

/** For a press on what somebody else has deleted or changed since it was read. */
export const refusedMeanwhile = (reason: 'gone_meanwhile' | 'changed_before_press', cause: unknown) =>
  new CorvaneError(reason === 'gone_meanwhile' ? 'not_found' : 'conflict', reason, {
    serverCode: reason,
    cause,
  })

/** The request was made for something that has changed since. */
export const isRevisionConflict = (failure: unknown) =>
  isPlainRecord(failure) && [failure.code, failure.serverCode].includes('revision_conflict')

/** Before the cloud was asked at all. */
const unsentCodes = ['controller_cloud_action_unsupported', 'controller_cloud_binding_missing']

/** For most writes: the same request would be turned down every time. */
export const isDeterministicFailure = (failure: unknown) =>
  isRefused(failure) ||
  isRevisionConflict(failure) ||
  (isPlainRecord(failure) && isOneOf(failure.code, unsentCodes))

/**
 * For changes of a controller's lamp groups. An unanswered one holds up all others, so it also ends with a conflict that
 * won't pass, such as a lamp that is in another group.
 */
export const isGroupChangeRefused = (failure: unknown) =>
  isDeterministicFailure(failure) ||
  (isPlainRecord(failure) && failure.code === 'conflict' && failure.retryable === false)

/** For groups of strips, and of lamps on several controllers: those who keep them refuse with any conflict. */
export const isGroupRefused = (failure: unknown) =>
  failure instanceof CorvaneError && isOneOf(failure.code, [...refusals, 'conflict'])

/** For schedules of controllers. A change that the cloud only puts off (408, 429, or marked as retryable) isn't over. */
export function isScheduleRefused(failure: unknown): boolean {
  if (!(failure instanceof CorvaneError) || failure.retryable) return false
  const { status = 0 } = failure
  return isClientError(status) && status !== 408 && status !== 429
}

/** For commands to strips. Too many of them at once (429) make the cloud unavailable, which refuses nothing. */
export const isStripCommandRefused = ({ code, status = 0 }: CorvaneError) =>
  code === 'unauthenticated' ||
  code === 'forbidden' ||
  (code !== 'runtime_unavailable' && isClientError(status))

/**
 * For effects, which nobody can edit while a save is unanswered: any answer ends it, unless the backend broke down over
 * the request. `garden-core/` judges its commands to lights in the same way.
 */
export const isAnsweredWithRefusal = (failure: unknown) =>
  isPlainRecord(failure) && typeof failure.status === 'number' && failure.status < 500

const isClientError = (status: number) => status >= 400 && status < 500
