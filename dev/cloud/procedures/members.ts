/*
 * Lists a garden's members and lets its owner change their roles or remove them. Listing asks only
 * for 'guest'. Both changes pass manageMembers and then findMember, so the caller's role, an open
 * handover and the owner's own entry are settled before anything is written.
 */
import { type Call, enterYard, type Operation, once } from '../call'
import { asUuid, oneOf, readFields } from '../fields'
import { protectedHandover } from '../handovers'
import { Refusal } from '../refusal'
import type { Account, Member, Yard } from '../world'

export const memberProcedures: Record<string, Operation> = {
  list_yard_members_v1(body, call) {
    const { target_yard_id } = readFields(body, { target_yard_id: asUuid })
    const yard = enterYard(call, target_yard_id, 'guest')
    return yard.members.map((member) => memberRow(call, member))
  },

  update_yard_member_role_v1: once((body, call) => {
    const { target_yard_id, target_user_id, target_role } = readFields(body, {
      target_yard_id: asUuid,
      target_user_id: asUuid,
      target_role: oneOf('user', 'guest'),
      request_id: asUuid,
    })
    // The reader admits only 'user' and 'guest', so this path can't create a second owner.
    const member = findMember(manageMembers(call, target_yard_id), target_user_id)
    member.role = target_role
    return [memberRow(call, member)]
  }),

  remove_yard_member_v1: once((body, call) => {
    const { target_yard_id, target_user_id } = readFields(body, {
      target_yard_id: asUuid,
      target_user_id: asUuid,
      request_id: asUuid,
    })
    const yard = manageMembers(call, target_yard_id)
    const member = findMember(yard, target_user_id)
    // Compares by identity with the object just found and puts a new array in place of the old
    // one.
    yard.members = yard.members.filter((candidate) => candidate !== member)
  }),
}

/** As long as a handover can be undone, the members stay as they are. */
export function manageMembers(call: Call, yardId: string): Yard {
  // The role is checked first, so only an owner learns that a handover is still open.
  const yard = enterYard(call, yardId, 'owner')
  if (!protectedHandover(call, yardId)) return yard
  throw new Refusal(403, 'forbidden', 'The handover can be undone, so the members stay')
}

export function memberRow({ world }: Call, { accountId, role, joinedAt }: Member) {
  const account = world.accounts.find(({ id }) => id === accountId)
  // A member without an account means the world itself is inconsistent, which is no mistake of the
  // caller, hence a plain Error instead of a Refusal.
  if (!account) throw new Error(`The member ${accountId} has no account`)
  const organization = world.organizations.find((candidate) => candidate.accountId === accountId)
  return {
    ...personOf(account),
    role,
    installer_organization: organization?.row ?? null,
    joined_at: joinedAt,
  }
}

/** What others see of an account. */
export const personOf = ({ id, displayName, avatarUrl, email, accountType }: Account) => ({
  user_id: id,
  display_name: displayName,
  avatar_url: avatarUrl,
  masked_email: email.replace(/^(.).*@/, '$1***@'),
  account_type: accountType,
})

/** The owner keeps that role until the garden is handed over. */
function findMember({ members }: Yard, userId: string): Member {
  const member = members.find(({ accountId }) => accountId === userId)
  if (!member) throw new Refusal(404, 'not_found', 'No such member')
  // Guards both callers: the owner can be neither demoted nor removed, so the garden is never left
  // without one here.
  if (member.role === 'owner') throw new Refusal(403, 'forbidden', 'The owner stays')
  return member
}
