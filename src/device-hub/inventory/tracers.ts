// Every read of the cloud's devices passes here. One that takes place leaves no record; why a detail wasn't read is told
// to developers on the console, in builds that turn this on.

import { type ConsoleTracerOptions, consoleLogger } from '../../cloud/requests/console-tracer'
import type { PlainRecord } from '../../domain'

type DetailSkipReason =
  'cloud_unconfigured' | 'cloud_binding_missing' | 'workspace_mismatch' | 'thing_id_missing'

const trace = <Result>(_fields: PlainRecord, read: () => Result): Result => read()

export const createDeviceCloudListTracer = () => ({ trace })

export const deviceCloudListTracer = createDeviceCloudListTracer()

export function createDeviceCloudDetailTracer({
  enabled = false,
  logger = consoleLogger,
}: ConsoleTracerOptions = {}) {
  return {
    trace,
    skip(localDeviceId: string, reason: DetailSkipReason, cloudDeviceId?: string) {
      if (!enabled) return
      const record = {
        event: 'device_cloud_detail_api',
        endpoint: 'device-detail-v1',
        operation: 'getByThingId',
        phase: 'skipped',
        localDeviceId,
        ...(cloudDeviceId !== undefined && { cloudDeviceId }),
        reason,
      }
      logger.info(`[DEVICE CLOUD DETAIL]\n${JSON.stringify(record, null, 2)}`)
    },
  }
}

export const deviceCloudDetailTracer = createDeviceCloudDetailTracer()
