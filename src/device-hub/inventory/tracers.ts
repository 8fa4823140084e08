// Tell a developer on the console why a device's detail wasn't read. Off unless built on.

import { type ConsoleTracerOptions, consoleLogger } from '../../cloud/console-tracer'
import type { PlainRecord } from '../../domain'

export type DetailSkipReason =
  'cloud_unconfigured' | 'cloud_binding_missing' | 'workspace_mismatch' | 'thing_id_missing'

const runUntraced = <Result>(_fields: PlainRecord, read: () => Result): Result => read()

/** Reads that take place leave no record. */
export const createDeviceCloudListTracer = () => ({ trace: runUntraced })

export const deviceCloudListTracer = createDeviceCloudListTracer()

export function createDeviceCloudDetailTracer({
  enabled = false,
  logger = consoleLogger,
}: ConsoleTracerOptions = {}) {
  return {
    trace: runUntraced,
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
