// Tell a developer on the console why a strip can't be reached through the cloud. Off unless built on.

import { CorvaneError } from '../../cloud'
import { type ConsoleTracerOptions, consoleLogger } from '../../cloud/console-tracer'
import { ControlAdapterError } from '../../device-control'
import type { PlainRecord } from '../../domain/plain-values'

export type LightCloudCommandTracer = {
  info(phase: LightCloudCommandPhase, fields: PlainRecord): void
  failure(phase: 'execute_failure' | 'status_failure', fields: PlainRecord, error: unknown): void
}

export type LightCloudCommandPhase =
  | 'probe_result'
  | 'execute_start'
  | 'dispatch_start'
  | 'dispatch_accepted'
  | 'status_result'
  | 'execute_result'

/** Writes refused probes and failures; all that goes well is left out. */
export function createLightCloudCommandTracer({
  enabled = false,
  logger = consoleLogger,
}: ConsoleTracerOptions = {}): LightCloudCommandTracer {
  const record = (phase: string, fields: PlainRecord) =>
    recordText('[LIGHT CLOUD COMMAND]', {
      event: 'light_cloud_command',
      endpoint: 'light-command-v1',
      ...fields,
      phase,
    })

  return {
    info(phase, fields) {
      const isRefusal = fields.available !== true || fields.readiness === 'unavailable'
      if (enabled && phase === 'probe_result' && isRefusal) logger.info(record(phase, fields))
    },
    failure(phase, fields, error) {
      if (enabled) logger.warn(record(phase, { ...fields, ...errorFields(error) }))
    },
  }
}

export const lightCloudCommandTracer = createLightCloudCommandTracer()

/** Writes the reads of a strip's control state that were skipped. */
export function createLightCloudStateTracer({
  enabled = false,
  logger = consoleLogger,
}: ConsoleTracerOptions = {}) {
  return {
    skip(localDeviceId: string, reason: string) {
      if (!enabled) return
      const record = {
        event: 'light_cloud_state_poll',
        endpoint: 'light-command-v1',
        operation: 'getControlState',
        phase: 'skipped',
        localDeviceId,
        reason,
      }
      logger.info(recordText('[LIGHT CLOUD STATE]', record))
    },

    /** Reads that take place leave no record. */
    trace: <Result>(_fields: PlainRecord, run: () => Result): Result => run(),
  }
}

export const lightCloudStateTracer = createLightCloudStateTracer()

const recordText = (tag: string, record: PlainRecord) => `${tag}\n${JSON.stringify(record, null, 2)}`

/** Codes only: other messages may hold names or addresses. */
function errorFields(error: unknown): PlainRecord {
  if (error instanceof ControlAdapterError) {
    return { errorCode: error.code, deliveryPhase: error.deliveryPhase, retryable: false }
  }
  if (error instanceof CorvaneError) {
    const { code, serverCode, status, requestId, retryable } = error
    return { errorCode: code, serverCode, httpStatus: status, serverRequestId: requestId, retryable }
  }
  const isCode = error instanceof Error && /^[\w.:-]{1,80}$/.test(error.message)
  return { errorCode: isCode ? error.message : 'unexpected_error', retryable: false }
}
