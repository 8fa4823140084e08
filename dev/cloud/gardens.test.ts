/*
 * Drives gardens, members, handovers, installers and account deletion through the app's real
 * client against a local backend. Every test starts a freshly seeded backend, and the clients
 * signed in to it share one world, so what one person changes another can see. Steps inside a test
 * build on each other and can't be reordered freely. The faked Date lets a test jump past the day
 * in which a handover can be undone.
 */
import { expect, test } from 'vitest'
import { createRequestId } from '../../src/cloud/requests/request-id'
import { passTime, startGarden } from './garden.fixture'
import { seeded } from './seed'

const { yardId, owner, member, guest, installer } = seeded

test('a garden is made, changed and deleted with its areas', async () => {
  const { signIn } = await startGarden()
  const { yards, areas } = await signIn()
  const made = await yards.create({
    name: 'Roof',
    timeZone: 'Europe/Madrid',
    longitude: -3.7,
    latitude: 40.4,
    initialAreas: ['North', 'South'],
  })
  expect(made).toMatchObject({ role: 'owner', ownerId: owner.id, longitude: -3.7 })
  // The seeded garden is the other one.
  expect(await yards.list()).toHaveLength(2)

  const place = { name: 'Terrace', timeZone: 'Europe/Madrid', address: 'Calle 1' }
  // Coordinates left out of an update keep their values, while the nulls in the next call clear
  // them.
  expect(await yards.update(made.id, place)).toMatchObject({ address: 'Calle 1', longitude: -3.7 })
  await yards.update(made.id, { ...place, longitude: null, latitude: null })
  expect(await yards.get(made.id)).toMatchObject({ name: 'Terrace', longitude: null, latitude: null })
  await expect(yards.update(made.id, { ...place, timeZone: 'Nowhere/Land' })).rejects.toMatchObject({
    code: 'bad_request',
  })

  // The initial areas come back in the order they were given. The empty-string fallbacks below
  // only satisfy the type checker, since a destructured entry may be undefined.
  const [north, south] = await areas.list(made.id)
  const west = await areas.create(made.id, { name: 'West' })
  await areas.update(west.id, { name: 'East' })
  await areas.remove(north?.id ?? '')
  // North is gone, so these two ids name every remaining area, which the reordering insists on.
  // East, created as West, moves from last to first.
  await areas.reorder(made.id, [west.id, south?.id ?? ''])
  expect((await areas.list(made.id)).map(({ name }) => name)).toEqual(['East', 'South'])

  await yards.remove(made.id)
  await expect(yards.get(made.id)).rejects.toMatchObject({ code: 'not_found' })
  // A deleted garden's areas read as an empty list, whereas the garden itself is not found.
  expect(await areas.list(made.id)).toEqual([])
})

test('members are found, added, given a role and removed by the owner', async () => {
  const { backend, signIn } = await startGarden()
  const { members, yards } = await signIn()
  // The guest has to leave first, or the lookup would report a member and the adding below would
  // conflict.
  await members.remove(yardId, guest.id)
  // The spaces and the capital letter show that the address is normalised before it is compared.
  expect(await members.findByEmail(yardId, ' Guest@example.com ')).toMatchObject({
    userId: guest.id,
    alreadyMember: false,
    maskedEmail: 'g***@example.com',
  })
  expect(await members.addByEmail(yardId, guest.email, 'guest')).toMatchObject({ role: 'guest' })
  expect(await members.updateRole(yardId, guest.id, 'user')).toMatchObject({ role: 'user' })
  expect((await members.list(yardId)).find(({ userId }) => userId === installer.id)).toMatchObject({
    accountType: 'installer',
    installerOrganization: { name: 'Bright Gardens' },
  })

  await expect(members.addByEmail(yardId, guest.email, 'guest')).rejects.toMatchObject({ code: 'conflict' })
  await expect(members.findByEmail(yardId, 'nobody@example.com')).rejects.toMatchObject({ code: 'not_found' })
  // The owner has the right to manage members, so it is the protected owner role that causes this
  // refusal.
  await expect(members.remove(yardId, owner.id)).rejects.toMatchObject({ code: 'forbidden' })
  // The fault is set on the member list, yet the role change reports it, so the client's
  // updateRole depends on that list too. The garden can still be read afterwards, as the fault
  // covers only the named procedure.
  backend.switches.faults.set('list_yard_members_v1', 'unavailable')
  await expect(members.updateRole(yardId, guest.id, 'guest')).rejects.toMatchObject({ status: 503 })
  expect(await yards.get(yardId)).toMatchObject({ ownerId: owner.id })
})

test('a handover can be taken back for a day, and until then the members stay', async () => {
  const { signIn } = await startGarden()
  const { ownership, members, yards } = await signIn()
  expect(await ownership.getProtectionState(yardId)).toBeNull()
  const { id } = await ownership.assignExistingMember(yardId, member.id)
  // Ownership moves at once and the former owner stays on as a guest; only the way back remains
  // open for a day.
  expect(await yards.get(yardId)).toMatchObject({ role: 'guest', ownerId: member.id })

  const newOwner = await signIn('member')
  // Although now the owner, this person can't remove members or the garden while the handover can
  // be undone.
  await expect(newOwner.members.remove(yardId, guest.id)).rejects.toMatchObject({ code: 'forbidden' })
  await expect(newOwner.yards.remove(yardId)).rejects.toMatchObject({ code: 'forbidden' })
  expect(await newOwner.ownership.getProtectionState(yardId)).toMatchObject({ id, status: 'applied' })

  // Taking a garden back requires its exact name as confirmation.
  await expect(ownership.revoke(id, 'Another garden')).rejects.toMatchObject({ code: 'bad_request' })
  expect(await ownership.revoke(id, 'Garden by the pool')).toMatchObject({ status: 'revoked' })
  // The member is a plain user again, as before the handover.
  expect((await members.list(yardId)).map(({ role }) => role)).toEqual(['owner', 'user', 'guest', 'guest'])

  const second = await ownership.assignExistingMember(yardId, member.id)
  // The guest's account goes while the second handover is open. Revoking must not bring that
  // member back, so three roles remain instead of four.
  await (await signIn('guest')).account.requestDeletion({ requestId: createRequestId() })
  await ownership.revoke(second.id, 'Garden by the pool')
  expect((await members.list(yardId)).map(({ role }) => role)).toEqual(['owner', 'user', 'guest'])

  const third = await ownership.assignExistingMember(yardId, member.id)
  // A full day is exactly protectionMs. The protected time ends before that instant, because
  // protectedHandover compares with a strict less-than.
  passTime(24 * 3_600_000)
  expect(await ownership.getProtectionState(yardId)).toBeNull()
  await expect(ownership.revoke(third.id, 'Garden by the pool')).rejects.toMatchObject({ code: 'not_found' })
})

test('an installer delivers a garden and keeps a record of it', async () => {
  const { signIn } = await startGarden()
  const { yards, ownership, installerPortal, account } = await signIn('installer')
  expect(await account.getCapabilities()).toMatchObject({ accountType: 'installer', emailVerified: true })

  const yard = await yards.create({ name: 'Show garden', timeZone: 'Asia/Shanghai' })
  // An installer can't deliver a garden to themselves.
  await expect(ownership.deliverByEmail(yard.id, installer.email)).rejects.toMatchObject({ code: 'conflict' })
  // The one entry is from the seed: a garden that was made but not delivered is not listed yet.
  expect(await installerPortal.listYards()).toHaveLength(1)
  const { id } = await ownership.deliverByEmail(yard.id, member.email)
  await ownership.revoke(id, 'Show garden')
  // A revoked delivery doesn't block a new one to somebody else, and the garden delivered twice
  // adds a single entry to the list.
  expect(await ownership.deliverByEmail(yard.id, guest.email)).toMatchObject({ toOwnerId: guest.id })
  const customer = await installerPortal.getYardSummary(yard.id)
  expect(customer).toMatchObject({ customerDisplayName: 'Greta', currentRole: 'guest' })
  expect(await installerPortal.listYards()).toHaveLength(2)

  const note = { recordType: 'note', serviceDate: '2026-05-01', note: 'New pump' } as const
  // Service records hang on the customer entry's id, not on the garden's.
  await installerPortal.createServiceRecord(customer.id, note)
  expect(await installerPortal.listServiceRecords(customer.id)).toMatchObject([note])
})

test('an account becomes an installer, edits its organisation and profile, and is deleted with its gardens', async () => {
  const { signIn } = await startGarden()
  const { installer: organizations, profile, account, auth } = await signIn()
  expect(await organizations.getOrganization()).toBeNull()
  const company = { contactName: 'Olivia', serviceEmail: 'help@example.com' }
  await organizations.activate({ organizationName: 'Green', ...company })
  await organizations.updateOrganization({ name: 'Greener', ...company, serviceRegions: ['Pudong'] })
  expect(await organizations.getOrganization()).toMatchObject({ name: 'Greener', serviceRegions: ['Pudong'] })

  await profile.update({ avatarUrl: 'https://example.com/o.png' })
  // Only the name is sent, so the avatar set just before has to survive; the name comes back
  // trimmed.
  expect(await profile.update({ displayName: ' Liv ' })).toMatchObject({
    displayName: 'Liv',
    avatarUrl: 'https://example.com/o.png',
    accountType: 'installer',
  })

  // Deletion also ends the session. The member's list is then empty because the owner's garden,
  // the only one they belonged to, went with the account.
  await account.requestDeletion({ requestId: createRequestId() })
  expect(await auth.getUser()).toBeNull()
  const { yards } = await signIn('member')
  expect(await yards.list()).toEqual([])
})
