/*
 * Reads and changes the profile of whoever is signed in. Both calls first require a user, whose id
 * picks the row, and both give back the whole profile as the backend then holds it. Email and
 * phone come from the signed-in user, the rest from the table.
 */
import type { User } from '@supabase/supabase-js'
import type { AccountProfile } from '../../domain'
import { answerOf, asRecord } from '../requests/answer'
import { exactChoice, optionalText, type RowOf, text } from '../requests/rows'
import type { BackendClient } from '../requests/supabase'
import { requireUser } from './auth'

/** Only the members that are there are written; blank text and null clear one. */
export type ProfileChanges = { displayName?: string | null; avatarUrl?: string | null }

const profileColumns = 'id,account_type,display_name,avatar_url,created_at,updated_at'

export function createProfileApi(client: BackendClient) {
  return {
    async get(): Promise<AccountProfile> {
      const user = await requireUser(client)
      const row = await answerOf(client.from('profiles').select(profileColumns).eq('id', user.id).single())
      return mapProfile(asRecord(row), user)
    },

    async update(changes: ProfileChanges): Promise<AccountProfile> {
      const user = await requireUser(client)
      // `in` tells an absent member from an empty one: spreading `false` adds nothing, so that
      // column stays untouched. ' Ana ' is written as 'Ana', '  ' as null. A member that is
      // present but undefined also becomes null and clears the column.
      const values = {
        ...('displayName' in changes && { display_name: changes.displayName?.trim() || null }),
        ...('avatarUrl' in changes && { avatar_url: changes.avatarUrl?.trim() || null }),
      }
      const written = client.from('profiles').update(values).eq('id', user.id).select(profileColumns).single()
      return mapProfile(asRecord(await answerOf(written)), user)
    },
  }
}

export function mapProfile(
  row: RowOf<typeof profileColumns>,
  user: Pick<User, 'email' | 'phone'>,
): AccountProfile {
  return {
    id: text(row.id),
    accountType: exactChoice(row.account_type, 'installer', 'consumer'),
    displayName: optionalText(row.display_name),
    avatarUrl: optionalText(row.avatar_url),
    email: user.email ?? null,
    phone: user.phone ?? null,
    createdAt: text(row.created_at),
    updatedAt: text(row.updated_at),
  }
}
