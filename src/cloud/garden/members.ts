/*
 * Lists a yard's members, finds and adds them by e-mail address, and changes or removes them.
 * Whatever involves an address goes to the `memberDirectory` edge function, the rest to database
 * procedures through `client`. Both sides answer with rows in snake case, so a member added by
 * address and one from the list pass through the same mapper.
 */
import type { SupabaseClient } from '@supabase/supabase-js'
import { isPlainRecord, type PlainRecord, type YardRole } from '../../domain'
import { normalizeEmail } from '../account/auth'
import { mapInstallerContact } from '../account/installer'
import { CorvaneError } from '../errors/errors'
import { answerOf, asRecord } from '../requests/answer'
import type { EdgeInvoker } from '../requests/edge'
import { createRequestId } from '../requests/request-id'
import { choice, exactChoice, optionalText, type RowOf, rowsOf, text } from '../requests/rows'

/**
 * Unknown values fall to the lesser side: a role other than `owner` or `user` becomes `guest`, and
 * an account type other than `installer` becomes `consumer`. An organisation that isn't a record
 * is left out as null instead of failing the whole member.
 */
export function mapYardMember(row: RowOf<typeof YARD_MEMBER_RPC_SELECT>) {
  const organization = row.installer_organization
  return {
    userId: text(row.user_id),
    displayName: optionalText(row.display_name),
    avatarUrl: optionalText(row.avatar_url),
    maskedEmail: optionalText(row.masked_email),
    role: choice(row.role, ['owner', 'user'], 'guest'),
    accountType: exactChoice(row.account_type, 'installer', 'consumer'),
    installerOrganization: isPlainRecord(organization) ? mapInstallerContact(organization) : null,
    joinedAt: text(row.joined_at),
  }
}

export type YardMember = ReturnType<typeof mapYardMember>

/**
 * Here the masked address is always a string, empty if missing, whereas `mapYardMember` gives
 * null. `already_member` is taken by truthiness, so 1 counts as true.
 */
export function mapMemberDirectoryMatch(row: PlainRecord) {
  return {
    userId: text(row.user_id),
    displayName: optionalText(row.display_name),
    avatarUrl: optionalText(row.avatar_url),
    maskedEmail: text(row.masked_email),
    accountType: exactChoice(row.account_type, 'installer', 'consumer'),
    alreadyMember: Boolean(row.already_member),
  }
}

/** The user whom the directory found for an e-mail address. */
export type MemberDirectoryMatch = ReturnType<typeof mapMemberDirectoryMatch>

/**
 * Names the columns asked of the procedure and gives `mapYardMember` its row type, so the two have
 * to change together.
 */
export const YARD_MEMBER_RPC_SELECT =
  'user_id,display_name,avatar_url,masked_email,role,account_type,installer_organization,joined_at'

export function createMembersApi(client: SupabaseClient, memberDirectory: EdgeInvoker) {
  async function list(yardId: string): Promise<YardMember[]> {
    const rows = client.rpc('list_yard_members_v1', { target_yard_id: yardId }).select(YARD_MEMBER_RPC_SELECT)
    return rowsOf(await answerOf(rows)).map(mapYardMember)
  }

  return {
    list,

    async findByEmail(yardId: string, email: string): Promise<MemberDirectoryMatch> {
      const found = await memberDirectory({ action: 'find', yardId, email: normalizeEmail(email) })
      return mapMemberDirectoryMatch(asRecord(found))
    },

    async addByEmail(
      yardId: string,
      email: string,
      role: YardRole,
      requestId = createRequestId(),
    ): Promise<YardMember> {
      const added = await memberDirectory({
        action: 'add',
        yardId,
        email: normalizeEmail(email),
        role,
        requestId,
      })
      return mapYardMember(asRecord(added))
    },

    async updateRole(
      yardId: string,
      userId: string,
      role: YardRole,
      requestId = createRequestId(),
    ): Promise<YardMember> {
      // The answer is awaited only for its errors; a refused change throws here and the list isn't
      // read.
      await answerOf(
        client.rpc('update_yard_member_role_v1', {
          target_yard_id: yardId,
          target_user_id: userId,
          target_role: role,
          request_id: requestId,
        }),
      )
      // The member is read back, so the result shows the role as it now stands, which may differ
      // from the one requested if someone else changed it in between.
      const member = (await list(yardId)).find((candidate) => candidate.userId === userId)
      if (member) return member
      // The member left between the two requests, or wasn't in the yard. The change itself had
      // already been answered without an error, so this doesn't mean that it was refused.
      throw new CorvaneError('not_found', '成员不存在')
    },

    async remove(yardId: string, userId: string, requestId = createRequestId()): Promise<void> {
      await answerOf(
        client.rpc('remove_yard_member_v1', {
          target_yard_id: yardId,
          target_user_id: userId,
          request_id: requestId,
        }),
      )
    },
  }
}
