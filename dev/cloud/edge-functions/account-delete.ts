import { once } from '../call'
import { asUuid, readFields } from '../fields'
import { deleteYard } from '../procedures/yards'

/** The account goes with the gardens that it owns. */
export const deleteAccount = once((body, call) => {
  readFields(body, { requestId: asUuid })
  const { world, account } = call
  for (const yard of [...world.yards]) {
    const member = yard.members.find(({ accountId }) => accountId === account.id)
    if (member?.role === 'owner') deleteYard(call, yard)
    yard.members = yard.members.filter((candidate) => candidate !== member)
  }
  // Whoever takes a garden back gets its former members, as far as they still exist.
  for (const handover of world.handovers) {
    handover.formerMembers = handover.formerMembers.filter(({ accountId }) => accountId !== account.id)
  }
  world.accounts = world.accounts.filter((candidate) => candidate !== account)
  world.sessions = world.sessions.filter(({ accountId }) => accountId !== account.id)
  world.organizations = world.organizations.filter(({ accountId }) => accountId !== account.id)
  return { status: 'deleted' }
})
