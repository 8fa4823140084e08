import { isOneOf, isPlainRecord } from '../../domain/plain-values'

const refusals = ['bad_request', 'unauthenticated', 'forbidden', 'not_found']

/** Whether the cloud turned the request down. After any other failure it may have carried it out. */
export const isRefused = (failure: unknown) => isPlainRecord(failure) && isOneOf(failure.code, refusals)

/** Whether it's no use to repeat the request. One for an outdated revision would be turned down every time. */
export const isSettledBy = (failure: unknown) =>
  isRefused(failure) || (isPlainRecord(failure) && failure.serverCode === 'revision_conflict')
