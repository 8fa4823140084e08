// Tells a developer on the console why a strip can't be reached through the cloud. Off unless built on. What goes well
// leaves no record.

import { CorvaneError } from '../../cloud'
import { type ConsoleTracerOptions, consoleLogger } from '../../cloud/requests/console-tracer'
import { ControlAdapterError } from '../../device-control'
import type { PlainRecord } from '../../domain'

export type LightCloudCommandTracer = {
  info(phase: 'probe_result', fields: PlainRecord): void
  failure(phase: 'execute_failure' | 'status_failure', fields: PlainRecord, error: unknown): void
}

export function createLightCloudCommandTracer({
  enabled = false,
  logger = consoleLogger,
}: ConsoleTracerOptions = {}): LightCloudCommandTracer {
  const record = (phase: string, fields: PlainRecord) => {
    const entry = { event: 'light_cloud_command', endpoint: 'light-command-v1', ...fields, phase }
    return `[LIGHT CLOUD COMMAND]\n${JSON.stringify(entry, null, 2)}`
  }

  return {
    info(phase, fields) {
      const isRefusal = fields.available !== true || fields.readiness === 'unavailable'
      if (enabled && isRefusal) logger.info(record(phase, fields))
    },
    failure(phase, fields, error) {
      if (enabled) logger.warn(record(phase, { ...fields, ...errorFields(error) }))
    },
  }
}

export const lightCloudCommandTracer = createLightCloudCommandTracer()

type StateSkipReason = 'cloud_unconfigured' | 'cloud_binding_missing' | 'workspace_mismatch'

/** For reads of what a strip can do now. How one ends shows on the light's screen, so only those left out are written. */
export function createLightCloudStateTracer({
  enabled = false,
  logger = consoleLogger,
}: ConsoleTracerOptions = {}) {
  return {
    trace: <Result>(_fields: PlainRecord, read: () => Result): Result => read(),
    skip(localDeviceId: string, reason: StateSkipReason) {
      if (!enabled) return
      const record = {
        event: 'light_cloud_state_poll',
        endpoint: 'light-command-v1',
        operation: 'getControlState',
        phase: 'skipped',
        localDeviceId,
        reason,
      }
      logger.info(`[LIGHT CLOUD STATE]\n${JSON.stringify(record, null, 2)}`)
    },
  }
}

export const lightCloudStateTracer = createLightCloudStateTracer()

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
