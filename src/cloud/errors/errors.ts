// Every failure of the backend, whichever of its services or the network it came from, becomes a CorvaneError.

import { isPlainRecord, type PlainRecord } from '../../domain'

export type CorvaneErrorCode =
  | 'bad_request'
  | 'unauthenticated'
  | 'forbidden'
  | 'not_found'
  | 'conflict'
  | 'runtime_unavailable'
  | 'internal_error'

export type CorvaneErrorOptions = {
  retryable?: boolean
  /** The backend's own code: an SQLSTATE, or a code of its authentication service or of an edge function. */
  serverCode?: string
  /** HTTP status. Absent when no HTTP answer came: that is how callers know a network failure. */
  status?: number
  requestId?: string
  details?: string
  hint?: string
  cause?: unknown
}

export class CorvaneError extends Error {
  override readonly name = 'CorvaneError'
  readonly code: CorvaneErrorCode
  readonly retryable: boolean
  readonly serverCode?: string
  readonly status?: number
  readonly requestId?: string
  readonly details?: string
  readonly hint?: string

  constructor(code: CorvaneErrorCode, message: string, options: CorvaneErrorOptions = {}) {
    super(message, { cause: options.cause })
    this.code = code
    this.retryable = options.retryable ?? false
    this.serverCode = options.serverCode
    this.status = options.status
    this.requestId = options.requestId
    this.details = options.details
    this.hint = options.hint
  }
}

/**
 * By which a receipt tells why a command failed. The backend's own code says more, but it has several for a session that is
 * over, and whoever hears of that has to ask the user to sign in again.
 */
export const receiptCodeOf = ({ code, serverCode = code }: CorvaneError): string =>
  code === 'unauthenticated' ? code : serverCode

const requestFailed = '请求失败'

/** `status` is for services that report the HTTP status beside the failure instead of in it. */
export function mapError(failure: unknown, status?: number): CorvaneError {
  if (failure instanceof CorvaneError) return failure

  const fields = isPlainRecord(failure) ? failure : {}
  const httpStatus = statusOf(status) ?? statusOf(fields.status)
  const code = typeof fields.code === 'string' ? fields.code : ''
  const ownMessage = typeof fields.message === 'string' && fields.message ? fields.message : requestFailed
  const error = (kind: CorvaneErrorCode, message: string, retryable = false) =>
    new CorvaneError(kind, message, { ...causeOf(fields), status: httpStatus, retryable, cause: failure })

  // An expired token is forbidden by the authentication service where the others answer 401.
  if (httpStatus === 401 || code === 'bad_jwt' || isMissingSession(failure)) {
    return error('unauthenticated', '登录状态已失效，请重新登录')
  }
  if (httpStatus === 403 || code === '42501') return error('forbidden', '没有权限执行此操作')
  if (httpStatus === 404 || code === 'P0002') return error('not_found', '请求的数据不存在')
  if (httpStatus === 409 || code === '23505') return error('conflict', '数据已存在或发生冲突')
  if (httpStatus === 400 || httpStatus === 422 || code === '22023') return error('bad_request', ownMessage)
  if (httpStatus === 429) return error('runtime_unavailable', '请求过于频繁，请稍后再试', true)
  if (httpStatus === undefined ? code : httpStatus < 500) return error('internal_error', ownMessage)
  return error('runtime_unavailable', '网络或服务暂时不可用', true)
}

export function isMissingSession(failure: unknown): boolean {
  if (!isPlainRecord(failure)) return false
  const { name, code, message } = failure
  return (
    name === 'AuthSessionMissingError' ||
    code === 'session_not_found' ||
    (typeof message === 'string' && /session missing/i.test(message))
  )
}

/** How every edge function answers. Nothing in it has been checked. */
export type EdgeResponseEnvelope = { ok?: unknown; data?: unknown; error?: unknown; requestId?: unknown }

/** The error that an edge function describes in its answer; null when it describes none. */
export function structuredEdgeError(
  envelope: EdgeResponseEnvelope,
  status?: number,
  cause?: unknown,
): CorvaneError | null {
  const { error } = envelope
  if (!isPlainRecord(error)) return null

  const isTemporary = status !== undefined && (status === 429 || status >= 500)
  return new CorvaneError(edgeErrorCode(status), trimmed(error.message) ?? requestFailed, {
    ...causeOf(error),
    retryable: typeof error.retryable === 'boolean' ? error.retryable : isTemporary,
    requestId: trimmed(envelope.requestId),
    status,
    cause,
  })
}

function edgeErrorCode(status?: number): CorvaneErrorCode {
  if (status === undefined) return 'internal_error'
  if (status === 400 || status === 422) return 'bad_request'
  if (status === 401) return 'unauthenticated'
  if (status === 403) return 'forbidden'
  if (status === 404) return 'not_found'
  if (status === 409) return 'conflict'
  return status === 429 || status >= 500 ? 'runtime_unavailable' : 'internal_error'
}

const causeOf = (fields: PlainRecord) => ({
  serverCode: trimmed(fields.code),
  details: trimmed(fields.details),
  hint: trimmed(fields.hint),
})

// The library reports status 0 for a request that got no answer.
const statusOf = (status: unknown) => (typeof status === 'number' && status !== 0 ? status : undefined)

/** Undefined for anything but text with more than white space in it. */
export function trimmed(value: unknown): string | undefined {
  return (typeof value === 'string' && value.trim()) || undefined
}
