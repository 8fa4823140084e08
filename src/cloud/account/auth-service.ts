// The HTTP of the authentication service.

import { isPlainRecord, type PlainRecord } from '../../domain'
import { mapError } from '../errors/errors'

type AuthRequest = {
  method?: 'GET' | 'POST' | 'PUT'
  body?: PlainRecord
  /** Where the link in a mail leads. */
  redirectTo?: string
  /** For what only a signed-in user may ask. */
  accessToken?: string
}

/** Gives the answer unchecked. Every failure is a CorvaneError. */
export type AuthService = (path: string, request?: AuthRequest) => Promise<PlainRecord>

export function createAuthService(url: string, publishableKey: string, request: typeof fetch): AuthService {
  return async (path, { method = 'POST', body, redirectTo, accessToken } = {}) => {
    const address = `${url.replace(/\/+$/, '')}/auth/v1/${path}`
    const query = redirectTo ? `?redirect_to=${encodeURIComponent(redirectTo)}` : ''
    const headers = {
      apikey: publishableKey,
      'Content-Type': 'application/json',
      ...(accessToken && { Authorization: `Bearer ${accessToken}` }),
    }
    try {
      const response = await request(address + query, { method, headers, body: body && JSON.stringify(body) })
      // A gateway answers in words of its own, and some answers have none.
      const answer: unknown = await response.json().catch(() => null)
      const fields = isPlainRecord(answer) ? answer : {}
      if (response.ok) return fields
      throw {
        status: response.status,
        code: fields.error_code ?? fields.code ?? fields.error,
        message: fields.msg ?? fields.message,
      }
    } catch (failure) {
      throw mapError(failure)
    }
  }
}
