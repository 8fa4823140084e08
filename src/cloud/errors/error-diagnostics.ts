// The latest errors that the app handled, kept in memory for the diagnostic archive.

import { redactBleDiagnosticText } from '../../ble/ble-error'
import { trueNow } from '../../platform/clock'
import { CorvaneError } from './errors'
import { DeviceOnboardingError } from './onboarding-error'
import { failureMessage, userErrorCode, userErrorMessage } from './user-messages'

export type ErrorDiagnostic = {
  /** Epoch milliseconds. */
  at: number
  code: string | null
  message: string
  stack?: string
  requestId?: string
  status?: number
  details?: string
  hint?: string
  /** The Bluetooth failure behind a failed onboarding, as JSON. */
  nativeDetails?: string
}

const maxDiagnostics = 50
const maxTextLength = 4_000

let diagnostics: ErrorDiagnostic[] = []
// One error is often reported by several screens on its way up.
let recorded = new WeakSet<object>()

/** For failures of the cloud: keeps the error for support, then gives the user's message. */
export function cloudErrorMessage(error: unknown, fallback?: string): string {
  recordErrorDiagnostic(error)
  return userErrorMessage(error, fallback)
}

/** The same for work that adds no device. */
export function cloudFailureMessage(error: unknown, fallback?: string): string {
  recordErrorDiagnostic(error)
  return failureMessage(error, fallback)
}

export function recordErrorDiagnostic(error: unknown, now = trueNow()): void {
  if (error === null || error === undefined) return
  if (typeof error === 'object') {
    if (recorded.has(error)) return
    recorded.add(error)
  }
  diagnostics = [...diagnostics, describe(error, now)].slice(-maxDiagnostics)
}

export const getErrorDiagnostics = (): ErrorDiagnostic[] =>
  diagnostics.map((diagnostic) => ({ ...diagnostic }))

export function clearErrorDiagnostics(): void {
  diagnostics = []
  recorded = new WeakSet()
}

function describe(error: unknown, at: number): ErrorDiagnostic {
  const diagnostic: ErrorDiagnostic = {
    at,
    code: userErrorCode(error),
    message: keepable(messageOf(error)),
  }
  if (error instanceof Error && error.stack) diagnostic.stack = keepable(error.stack)
  if (error instanceof CorvaneError) {
    const { requestId, status, details, hint } = error
    if (requestId) diagnostic.requestId = requestId
    if (status !== undefined) diagnostic.status = status
    if (details) diagnostic.details = keepable(details)
    if (hint) diagnostic.hint = keepable(hint)
  }
  if (error instanceof DeviceOnboardingError && error.bleDebugFailure) {
    diagnostic.nativeDetails = keepable(JSON.stringify(error.bleDebugFailure))
  }
  return diagnostic
}

function messageOf(error: unknown): string {
  if (error instanceof Error) return error.message
  return typeof error === 'object' ? '[record]' : String(error)
}

/** Secrets go before the text is cut: half of one would no longer be recognised. */
function keepable(text: string): string {
  return redactBleDiagnosticText(text)
    .replace(/\bBearer\s+[^\s,;]+/gi, 'Bearer [REDACTED]')
    .slice(0, maxTextLength)
}
