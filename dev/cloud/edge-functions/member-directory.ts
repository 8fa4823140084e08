/*
 * Finds a registered person by email and adds them to a garden. Both calls pass `manageMembers`
 * before they search, so somebody it turns away doesn't learn who is registered. `find` reports an
 * existing membership as a flag, while `add` refuses it with a conflict.
 */
import { type Call, once, oneOfSeveral } from '../call'
import { isoTime } from '../devices/devices'
import { asUuid, asVisibleText, oneOf, readFields } from '../fields'
import { manageMembers, memberRow, personOf } from '../procedures/members'
import { Refusal } from '../refusal'
import type { Account } from '../world'

export const memberDirectory = oneOfSeveral('action', {
  find(body, call) {
    const { yardId, email } = readFields(body, {
      action: asVisibleText,
      yardId: asUuid,
      email: asVisibleText,
    })
    const yard = manageMembers(call, yardId)
    const account = findPerson(call, email)
    return {
      ...personOf(account),
      already_member: yard.members.some(({ accountId }) => accountId === account.id),
    }
  },

  add: once((body, call) => {
    const { yardId, email, role } = readFields(body, {
      action: asVisibleText,
      yardId: asUuid,
      email: asVisibleText,
      role: oneOf('user', 'guest'),
      requestId: asUuid,
    })
    const yard = manageMembers(call, yardId)
    const account = findPerson(call, email)
    // Keeps an account from appearing twice in `members`, where it could hold two roles.
    if (yard.members.some(({ accountId }) => accountId === account.id)) {
      throw new Refusal(409, 'conflict', 'Already a member')
    }
    const member = { accountId: account.id, role, joinedAt: isoTime(call.now) }
    yard.members.push(member)
    return memberRow(call, member)
  }),
})

/**
 * The address must match exactly, capitals included. An unconfirmed account gets the same 404 as
 * an unknown address. Handing over a garden by email uses this search too.
 */
export function findPerson({ world }: Call, email: string): Account {
  const account = world.accounts.find((candidate) => candidate.email === email && candidate.isConfirmed)
  if (account) return account
  throw new Refusal(404, 'not_found', 'Nobody is registered with this address')
}
