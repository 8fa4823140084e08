/*
 * Reads the health summary of a yard's devices through a database function and turns its rows into
 * plain objects. The column list serves both the query and the type of the row.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { answerOf } from '../requests/answer'
import { choice, count, optionalText, type RowOf, rowsOf, text } from '../requests/rows'

/**
 * A null `cloud_bound` counts as not bound.
 */
export function mapDeviceHealthSummary(row: RowOf<typeof DEVICE_HEALTH_SUMMARY_RPC_SELECT>) {
  return {
    deviceId: text(row.device_id),
    yardId: text(row.yard_id),
    name: text(row.name),
    kind: text(row.kind),
    cloudBound: Boolean(row.cloud_bound),
    presence: choice(row.presence, ['online', 'offline', 'local-only'], 'unknown'),
    lastUpdatedAt: optionalText(row.last_updated_at),
    issueCount: count(row.issue_count),
  }
}

export type DeviceHealthSummary = ReturnType<typeof mapDeviceHealthSummary>

/**
 * Keep this a single literal: `RowOf` works from its exact text, which a joined string would lose.
 */
export const DEVICE_HEALTH_SUMMARY_RPC_SELECT =
  'device_id,yard_id,name,kind,cloud_bound,presence,last_updated_at,issue_count'

export function createDeviceHealthApi(client: SupabaseClient) {
  return {
    async listHealthSummary(yardId: string): Promise<DeviceHealthSummary[]> {
      // Supabase sends nothing until the query is awaited, which is left to `answerOf`.
      const rows = client
        .rpc('list_device_health_summary_v1', { target_yard_id: yardId })
        .select(DEVICE_HEALTH_SUMMARY_RPC_SELECT)
      return rowsOf(await answerOf(rows)).map(mapDeviceHealthSummary)
    },
  }
}
