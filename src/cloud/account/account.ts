/*
 * Reads what the signed-in account may do through a database function, and has the account deleted
 * through an edge function. Neither answer is passed on raw: the row is mapped field by field, and
 * a deletion counts only if the answer says so.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { CorvaneError } from '../errors/errors'
import { answerOf, asRecord } from '../requests/answer'
import type { EdgeInvoker } from '../requests/edge'
import { exactChoice, optionalText, type RowOf, singleRpcRow } from '../requests/rows'

export function mapAccountCapabilities(row: RowOf<typeof ACCOUNT_CAPABILITIES_RPC_SELECT>) {
  return {
    accountType: exactChoice(row.account_type, 'installer', 'consumer'),
    emailVerified: Boolean(row.email_verified),
    installerOrganizationId: optionalText(row.installer_organization_id),
  }
}

export type AccountCapabilities = ReturnType<typeof mapAccountCapabilities>

/**
 * Serves as the query's column list and, through `RowOf`, as the source of the row's type, so this
 * text and `mapAccountCapabilities` have to change together.
 */
export const ACCOUNT_CAPABILITIES_RPC_SELECT = 'account_type,email_verified,installer_organization_id'

export function createAccountApi(client: SupabaseClient, deleteAccount: EdgeInvoker) {
  return {
    async getCapabilities(): Promise<AccountCapabilities> {
      const rows = client.rpc('get_account_capabilities_v1').select(ACCOUNT_CAPABILITIES_RPC_SELECT)
      return mapAccountCapabilities(singleRpcRow(await answerOf(rows)))
    },

    async requestDeletion({ requestId }: { requestId: string }): Promise<{ status: 'deleted' }> {
      // A call that succeeds with any other status still ends in an error, so a caller can take a
      // fulfilled promise as proof of the deletion.
      const { status } = asRecord(await deleteAccount({ requestId }))
      if (status === 'deleted') return { status }
      throw new CorvaneError('internal_error', '服务端未返回预期的账号删除结果')
    },
  }
}
