/*
 * Passes a garden to a new owner and lets the previous one take it back while the handover is
 * protected. An installer delivers to a customer by email, or an owner picks an existing member;
 * both go through `handOver`, which rewrites the members and stores a row together with the former
 * member list. `revoke` puts that list back.
 */
import { randomUUID } from 'node:crypto'
import { type Call, enterYard, once, oneOfSeveral } from '../call'
import { isoTime } from '../devices/devices'
import { asUuid, asVisibleText, readFields } from '../fields'
import { protectedHandover, protectionMs } from '../handovers'
import { manageMembers } from '../procedures/members'
import { Refusal } from '../refusal'
import type { HandoverRow, Yard } from '../world'
import { findPerson } from './member-directory'

export const ownershipHandover = oneOfSeveral('action', {
  deliverByEmail: once((body, call) => {
    const { yardId, email } = readFields(body, {
      action: asVisibleText,
      yardId: asUuid,
      email: asVisibleText,
      requestId: asUuid,
    })
    if (call.account.accountType !== 'installer') throw new Refusal(403, 'forbidden', 'Only for installers')
    const yard = manageMembers(call, yardId)
    const customer = findPerson(call, email)
    const handover = handOver(call, yard, customer.id, 'installer_delivery')
    // Comes after `handOver`, which throws when the customer is the caller; no delivery is
    // recorded then.
    recordDelivery(call, yard)
    return handover
  }),

  assignExistingMember: once((body, call) => {
    const { yardId, userId } = readFields(body, {
      action: asVisibleText,
      yardId: asUuid,
      userId: asUuid,
      requestId: asUuid,
    })
    const yard = manageMembers(call, yardId)
    if (!yard.members.some(({ accountId }) => accountId === userId)) {
      throw new Refusal(404, 'not_found', 'No such member')
    }
    return handOver(call, yard, userId, 'member_owner_change')
  }),

  getProtectionState(body, call) {
    const { yardId } = readFields(body, { action: asVisibleText, yardId: asUuid })
    enterYard(call, yardId, 'guest')
    // Returns the row alone; the former members stored beside it stay inside.
    return protectedHandover(call, yardId)?.row ?? null
  },

  revoke: once((body, call) => {
    const { handoverId, yardNameConfirmation } = readFields(body, {
      action: asVisibleText,
      handoverId: asUuid,
      yardNameConfirmation: asVisibleText,
      requestId: asUuid,
    })
    const { world, account, now } = call
    const known = world.handovers.find(({ row }) => row.id === handoverId)
    const handover = known && protectedHandover(call, known.row.yard_id)
    const yard = world.yards.find(({ id }) => id === handover?.row.yard_id)
    // The handover asked for must be the very one that is protected for its garden now. An older
    // handover of the same garden is found by id but differs from it, and ends in the same 404 as
    // an unknown id.
    if (!handover || handover !== known || !yard) throw new Refusal(404, 'not_found', 'Nothing to take back')
    if (handover.row.from_owner_id !== account.id) throw new Refusal(403, 'forbidden', 'Only for its sender')
    // Compares with the name at the time of the handover, so a later rename doesn't change what
    // has to be typed.
    if (yardNameConfirmation !== handover.row.yard_name_snapshot) {
      throw new Refusal(400, 'bad_request', 'The name differs')
    }
    // Replaces the whole list, so roles and joining dates return to what they were before the
    // handover.
    yard.members = handover.formerMembers
    // `Object.assign` changes the stored row itself, so the record in `world.handovers` is marked
    // as revoked as well as the answer.
    return Object.assign(handover.row, { status: 'revoked', revoked_at: isoTime(now) })
  }),
})

/** A garden that was taken back and delivered again keeps its record. */
function recordDelivery({ world, account, now }: Call, { id: yardId, name: yardName, createdAt }: Yard) {
  const known = world.customers.find(
    (customer) => customer.accountId === account.id && customer.yardId === yardId,
  )
  // A known record keeps its id and service records; the garden's name and the delivery time are
  // renewed below.
  const record = known ?? { id: randomUUID(), accountId: account.id, yardId, createdAt, serviceRecords: [] }
  world.customers = [
    ...world.customers.filter((other) => other !== known),
    { ...record, yardName, deliveredAt: isoTime(now) },
  ]
}

/** The previous owner stays as a guest and can take the garden back for a day. */
function handOver(
  { world, account, now }: Call,
  yard: Yard,
  toId: string,
  kind: HandoverRow['kind'],
): HandoverRow {
  if (toId === account.id) throw new Refusal(409, 'conflict', 'The garden is yours already')
  // A deep copy, taken before the list changes. `others` reuses the same member objects, so
  // without the copy a later change of role would reach into the list kept for `revoke`.
  const formerMembers = structuredClone(yard.members)
  // Leaves out both parties, since they are added again with new roles. If A owns the garden, B is
  // a user and C a guest, handing it to B gives B as owner, A as guest and C unchanged.
  const others = yard.members.filter(({ accountId }) => accountId !== toId && accountId !== account.id)
  const time = isoTime(now)
  yard.members = [
    { accountId: toId, role: 'owner', joinedAt: time },
    { accountId: account.id, role: 'guest', joinedAt: time },
    ...others,
  ]
  const row: HandoverRow = {
    id: randomUUID(),
    yard_id: yard.id,
    kind,
    status: 'applied',
    from_owner_id: account.id,
    to_owner_id: toId,
    yard_name_snapshot: yard.name,
    initiated_at: time,
    protected_until: isoTime(now + protectionMs),
    revoked_at: null,
  }
  world.handovers.push({ row, formerMembers })
  return row
}
