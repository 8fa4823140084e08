import { isOneOf, isPlainRecord } from '../../domain/plain-values'

const refusals = ['bad_request', 'unauthenticated', 'forbidden', 'not_found']

/** Whether the cloud turned the request down. After any other failure it may have carried it out. */
export const isRefused = (failure: unknown) => isPlainRecord(failure) && isOneOf(failure.code, refusals)
