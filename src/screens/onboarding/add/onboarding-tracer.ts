// Follows how a device is stored on this phone, in codes, ids and durations only. Off unless it is built with `enabled`.

import { CorvaneError } from '../../../cloud'
import { steadyNow } from '../../../platform/clock'
import { safeDeviceOnboardingFailureReason } from './onboarding-errors'

type ErrorDiagnostics = {
  errorCode: string
  retryable: boolean
  serverCode?: string
  httpStatus?: number
  serverRequestId?: string
  failureReason?: string
}

/**
 * Diagnostics are partial because just the failure record carries them. The start record has no
 * duration either.
 */
export type DeviceOnboardingTraceRecord = {
  event: 'device_onboarding_local'
  endpoint: 'local-device-repository'
  operation: 'local-save'
  requestId: string
  phase: 'start' | 'success' | 'failure'
  durationMs?: number
} & Partial<ErrorDiagnostics>

/**
 * Callers may pass any of the three operations, but `trace` writes records for `local-save` alone.
 */
type TraceContext = { operation: 'lookup' | 'bind' | 'local-save'; requestId: string }

type TraceLogger = Record<'info' | 'warn', (tag: string, record: DeviceOnboardingTraceRecord) => void>

const consoleLogger: TraceLogger = {
  info: (tag, record) => console.info(tag, record),
  warn: (tag, record) => console.info(tag, record),
}

const tag = '[DEVICE ONBOARDING]'

export function createDeviceOnboardingTracer({
  enabled = false,
  logger = consoleLogger,
  now = steadyNow,
}: {
  enabled?: boolean
  logger?: TraceLogger
  now?: () => number
} = {}) {
  return {
    /** Gives what the step gives. The calls to the cloud have a log of their own. */
    async trace<Result>(
      { operation, requestId }: TraceContext,
      step: () => Promise<Result>,
    ): Promise<Result> {
      // The step's promise is returned as it is: no clock is read and nothing is logged.
      if (!enabled || operation !== 'local-save') return step()
      const start = now()
      const base = {
        event: 'device_onboarding_local',
        endpoint: 'local-device-repository',
        operation,
        requestId,
      } as const
      // The clock is read when this is called, so the duration runs up to the moment the closing
      // record is made.
      const sinceStart = () => elapsedMilliseconds(start, now())
      // Written before the step begins, so a step that never settles still leaves a trace.
      logger.info(tag, { ...base, phase: 'start' })
      try {
        // Without `await` here a rejection would pass by the `catch`, and no failure would be
        // logged.
        const result = await step()
        logger.info(tag, { ...base, phase: 'success', durationMs: sinceStart() })
        return result
      } catch (failure) {
        const diagnostics = safeErrorDiagnostics(failure)
        logger.warn(tag, { ...base, phase: 'failure', durationMs: sinceStart(), ...diagnostics })
        // The same object goes on, so the caller can still find its texts by code or class.
        throw failure
      }
    },
  }
}

/**
 * Built without `enabled`, it simply runs the steps it is given.
 */
export const deviceOnboardingTracer = createDeviceOnboardingTracer()

/** Never below 0, also when the clock was put back. */
export const elapsedMilliseconds = (start: number, end: number) => Math.max(0, Math.round(end - start))

/**
 * Of a foreign error the message is kept if it has the form of a code: `local_device_save_failed`
 * stays, while a sentence with spaces becomes `unexpected_error`. A thrown value that is no
 * `Error` counts as an empty message and ends there too. For a `CorvaneError` the message itself
 * is left out, and optional fields without a value are omitted instead of being set to undefined.
 */
export function safeErrorDiagnostics(failure: unknown): ErrorDiagnostics {
  if (!(failure instanceof CorvaneError)) {
    const message = failure instanceof Error ? failure.message : ''
    return { errorCode: isCode(message) ? message : 'unexpected_error', retryable: false }
  }
  const { code, retryable, serverCode, status, requestId } = failure
  const failureReason = safeDeviceOnboardingFailureReason(failure)
  return {
    errorCode: code,
    retryable,
    ...(serverCode && { serverCode }),
    ...(status !== undefined && { httpStatus: status }),
    ...(requestId && { serverRequestId: requestId }),
    ...(failureReason && { failureReason }),
  }
}

/**
 * One to 80 letters, digits, underscores, dots, colons or hyphens. Spaces and the empty string
 * fail.
 */
const isCode = (text: string) => /^[\w.:-]{1,80}$/.test(text)
