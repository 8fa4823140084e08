/*
 * Checks which kind of error `mapError` makes of a failure. Many cases carry two signs that
 * disagree or only one of them, because the order of the checks decides: status 401 wins over the
 * code '23505', and 'bad_jwt' wins over status 403.
 */
import { expect, test } from 'vitest'
import { mapError } from './errors'

// Status 0 counts as no status. With an empty code nothing but a lost connection is left, hence a
// retryable error; with the code 'odd' and no status it is an internal one.
test.each([
  { failure: { status: 401, code: '23505' }, code: 'unauthenticated' },
  { failure: { status: 500, message: 'Auth Session Missing!' }, code: 'unauthenticated' },
  { failure: { status: 403, code: 'bad_jwt' }, code: 'unauthenticated' },
  { failure: { code: '42501' }, status: 403, code: 'forbidden' },
  { failure: { code: 'P0002' }, status: 500, code: 'not_found' },
  { failure: { code: '23505' }, status: 409, code: 'conflict' },
  {
    failure: { code: '22023', message: 'Name too long' },
    status: 400,
    code: 'bad_request',
    message: 'Name too long',
  },
  { failure: { code: 'PGRST301' }, status: 401, code: 'unauthenticated' },
  { failure: { code: 'PGRST116' }, status: 406, code: 'internal_error', message: '请求失败' },
  { failure: { code: 'odd' }, code: 'internal_error' },
  { failure: { status: 429 }, code: 'runtime_unavailable', retryable: true },
  { failure: { status: 503, code: 'odd' }, code: 'runtime_unavailable', retryable: true },
  { failure: { code: '' }, status: 0, code: 'runtime_unavailable', retryable: true, leftStatus: undefined },
  { failure: new TypeError('fetch failed'), code: 'runtime_unavailable', retryable: true },
])(
  '$failure under status $status becomes $code',
  ({ failure, status, code, message, retryable = false, ...rest }) => {
    const error = mapError(failure, status)
    expect(error).toMatchObject({ code, retryable, cause: failure })
    if (message) expect(error.message).toBe(message)
    // Only the case with status 0 has this key, so its presence alone switches the check on.
    if ('leftStatus' in rest) expect(error.status).toBeUndefined()
    // An error that is already mapped comes back as the same object, and the 404 is ignored.
    expect(mapError(error, 404)).toBe(error)
  },
)
