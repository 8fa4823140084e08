// The yards that an installer looks after, and the service records kept of them.

import type { SupabaseClient } from '@supabase/supabase-js'
import { isPlainRecord, type PlainRecord } from '../../domain'
import { CorvaneError } from '../errors/errors'
import { mapOwnershipHandover } from '../garden/ownership'
import { answerOf } from '../requests/answer'
import {
  choice,
  count,
  exactChoice,
  optionalText,
  type RowOf,
  rowsOf,
  singleRpcRow,
  text,
} from '../requests/rows'

/**
 * The row type comes from the select string below, so a column that is read here has to be named
 * there too. `protection` is mapped only when it is a plain record; anything else gives null.
 */
export function mapInstallerPortalYard(row: RowOf<typeof INSTALLER_PORTAL_YARD_RPC_SELECT>) {
  // Null and a missing member become one here, so that having no role stays null and doesn't reach
  // `choice`, whose last argument is a role of its own.
  const role = row.current_role ?? null
  return {
    /** Names the installer's own record of the yard, which outlives the access to it. */
    id: text(row.id),
    yardId: optionalText(row.yard_id),
    yardName: text(row.yard_name),
    customerDisplayName: optionalText(row.customer_display_name),
    relationshipStatus: exactChoice(row.relationship_status, 'removed', 'active'),
    currentRole: role === null ? null : choice(role, ['owner', 'user'], 'guest'),
    deliveredAt: optionalText(row.delivered_at),
    disconnectedAt: optionalText(row.disconnected_at),
    installedDeviceCount: count(row.installed_device_count),
    createdAt: text(row.created_at),
    updatedAt: text(row.updated_at),
    protection: isPlainRecord(row.protection) ? mapOwnershipHandover(row.protection) : null,
    onlineDeviceCount: count(row.online_device_count),
    offlineDeviceCount: count(row.offline_device_count),
    unknownDeviceCount: count(row.unknown_device_count),
  }
}

export type InstallerPortalYard = ReturnType<typeof mapInstallerPortalYard>

/**
 * Takes a plain record, because neither call that uses it names its columns in a select. The
 * compiler therefore can't notice a misspelt column here.
 */
export function mapInstallerServiceRecord(row: PlainRecord) {
  return {
    id: text(row.id),
    yardRecordId: text(row.yard_record_id),
    recordType: choice(row.record_type, ['installation', 'maintenance', 'note'], 'system'),
    serviceDate: text(row.service_date),
    note: optionalText(row.note),
    createdAt: text(row.created_at),
  }
}

export type InstallerServiceRecord = ReturnType<typeof mapInstallerServiceRecord>

/**
 * What a caller may write. The mapper above also knows 'system', which can thus be read but not
 * passed in.
 */
export type ServiceRecordType = 'installation' | 'maintenance' | 'note'

export type ServiceRecordInput = { recordType: ServiceRecordType; serviceDate: string; note: string | null }

/**
 * Serves twice: it is sent as the column list, and `typeof` hands it to the row type. It must stay
 * one literal, since an annotation as `string` would lose the names.
 */
export const INSTALLER_PORTAL_YARD_RPC_SELECT =
  'id,yard_id,yard_name,customer_display_name,relationship_status,current_role,delivered_at,disconnected_at,installed_device_count,created_at,updated_at,protection,online_device_count,offline_device_count,unknown_device_count'

export function createInstallerPortalApi(client: SupabaseClient) {
  async function listYards(): Promise<InstallerPortalYard[]> {
    const rows = client.rpc('list_installer_portal_yards_v1').select(INSTALLER_PORTAL_YARD_RPC_SELECT)
    return rowsOf(await answerOf(rows)).map(mapInstallerPortalYard)
  }

  return {
    listYards,

    // Loads the whole list anew for each call and compares `yardId`, not the `id` of the
    // installer's record. A record whose `yardId` is null can't match, so asking for its yard
    // fails with `not_found`, just as for an unknown one.
    async getYardSummary(yardId: string): Promise<InstallerPortalYard> {
      const yard = (await listYards()).find((candidate) => candidate.yardId === yardId)
      if (yard) return yard
      throw new CorvaneError('not_found', '庭院不存在或已无权访问')
    },

    async listServiceRecords(yardRecordId: string): Promise<InstallerServiceRecord[]> {
      const rows = client.rpc('list_installer_service_records_v1', { target_yard_record_id: yardRecordId })
      return rowsOf(await answerOf(rows)).map(mapInstallerServiceRecord)
    },

    async createServiceRecord(
      yardRecordId: string,
      record: ServiceRecordInput,
    ): Promise<InstallerServiceRecord> {
      // The keys are the parameter names of the database function, by which the call is matched;
      // renaming one here alone breaks it.
      const row = client.rpc('create_installer_service_record_v1', {
        target_yard_record_id: yardRecordId,
        service_record_type: record.recordType,
        target_service_date: record.serviceDate,
        service_note: record.note,
      })
      return mapInstallerServiceRecord(singleRpcRow(await answerOf(row)))
    },
  }
}
