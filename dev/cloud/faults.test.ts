/*
 * Checks the local backend through the app's own client: how injected faults reach callers, that
 * repeated writes take effect once, and what the roles may do. The tests start a garden of their
 * own with `startGarden`, sign in as seeded people and set faults by name in `switches.faults`.
 * Clearing the faults brings normal answers back within the same test.
 */
import { expect, test } from 'vitest'
import { createRequestId } from '../../src/cloud/requests/request-id'
import { ask, startGarden } from './garden.fixture'
import { seeded } from './seed'
import type { Fault } from './switches'

const { yardId, areaIds, owner } = seeded
const [deviceId] = seeded.stripIds

// The first two rows expect no status, because the caller gets no answer to read one from; the
// others carry the status of the answer. An expired token makes no claim about `retryable`.
test.each<{ fault: Fault; failure: object }>([
  { fault: 'dropped', failure: { code: 'runtime_unavailable', status: undefined, retryable: true } },
  { fault: 'answer-lost', failure: { code: 'runtime_unavailable', status: undefined, retryable: true } },
  { fault: 'broken', failure: { code: 'runtime_unavailable', status: 500, retryable: true } },
  { fault: 'unavailable', failure: { code: 'runtime_unavailable', status: 503, retryable: true } },
  { fault: 'token-expired', failure: { code: 'unauthenticated', status: 401 } },
])('"$fault" befalls tables, procedures and edge functions alike', async ({ fault, failure }) => {
  const { switches, signIn } = await startGarden()
  const { areas, yards, appScenes } = await signIn()
  // The star applies the fault to all calls, so it is set after signing in. One call each to a
  // table, a procedure and an edge function follows.
  switches.faults.set('*', fault)
  await expect(areas.list(yardId)).rejects.toMatchObject(failure)
  await expect(yards.list()).rejects.toMatchObject(failure)
  await expect(appScenes.list(ask({}))).rejects.toMatchObject(failure)
  switches.faults.clear()
  // The same client works again once the fault is gone, so the failure didn't end its session.
  expect(await yards.list()).toHaveLength(1)
})

test('an edge function may fail although its status says otherwise', async () => {
  const { switches, signIn } = await startGarden()
  const { appScenes } = await signIn()
  // Names a single edge function instead of the star. The failure is read from the body, which is
  // why the error has a code but no status.
  switches.faults.set('app-scenes-v1', 'not-ok')
  await expect(appScenes.list(ask({}))).rejects.toMatchObject({ code: 'internal_error', status: undefined })
})

test('a write whose answer was lost runs once, however often it is repeated', async () => {
  const { switches, signIn } = await startGarden()
  const { yards, light, devices } = await signIn()
  switches.faults.set('create_yard_v1', 'answer-lost').set('light-command-v1', 'answer-lost')
  // Both requests are built once and reused below. A repeat is recognised by its request id, so
  // building them anew would make them separate writes.
  const yard = { name: 'Roof', timeZone: 'UTC', requestId: createRequestId() }
  const command = ask({ deviceId, on: true })
  await expect(yards.create(yard)).rejects.toThrow()
  await expect(light.setPower(command)).rejects.toThrow()

  switches.faults.clear()
  const { id } = await yards.create(yard)
  // Exactly two gardens: the seeded one and the new one. Had the create with the lost answer
  // counted separately, there would be a third.
  expect((await yards.list()).map((each) => each.id)).toEqual([yardId, id])
  const first = await light.setPower(command)
  expect(await light.setPower(command)).toEqual(first)
  // The command was sent before the fault was cleared and twice after it, yet the strip's state
  // advanced for one of them.
  expect((await devices.listByYard(ask({}))).items[0]).toMatchObject({ stateVersion: 2 })
  // Reusing a request id with other content is refused, not answered with the stored result.
  await expect(light.setPower({ ...command, on: false })).rejects.toMatchObject({ code: 'conflict' })
})

test('guests only look, members work, and owners decide', async () => {
  const { signIn } = await startGarden()
  const guest = await signIn('guest')
  const member = await signIn('member')
  const forbidden = { code: 'forbidden', status: 403 }
  expect(await guest.areas.list(yardId)).toHaveLength(3)
  // Reading the state shows that a guest can reach this strip, so the refusal of `setPower` below
  // comes from the role.
  expect(await guest.light.getControlState(ask({ deviceId }))).toMatchObject({ reportedPower: { on: false } })
  await expect(guest.areas.update(areaIds[0], { name: 'Mine' })).rejects.toMatchObject(forbidden)
  await expect(guest.light.setPower(ask({ deviceId, on: true }))).rejects.toMatchObject(forbidden)

  await member.areas.update(areaIds[0], { name: 'Ours' })
  // The member has just renamed an area, so these refusals mark the line between working in a
  // garden and deciding about it.
  await expect(member.devices.removal.preview(ask({ deviceId }))).rejects.toMatchObject(forbidden)
  await expect(member.members.remove(yardId, seeded.guest.id)).rejects.toMatchObject(forbidden)
  await expect(member.ownership.assignExistingMember(yardId, owner.id)).rejects.toMatchObject(forbidden)
  // Looking up a strip has a refusal code of its own for people who aren't owners, so `serverCode`
  // is compared here instead of `forbidden`.
  const { serialNumber } = seeded.shelf.strip
  await expect(
    member.devices.lightStripOnboarding.lookupBySerialNumber(ask({ serialNumber })),
  ).rejects.toMatchObject({ serverCode: 'cloud_binding_owner_required' })
})

test('a garden is closed to everybody else', async () => {
  const { signIn } = await startGarden()
  const { yards } = await signIn('installer')
  const { id } = await yards.create({ name: 'Show garden', timeZone: 'UTC', initialAreas: ['Gate'] })
  const stranger = await signIn()
  // A table answers an outsider with an empty list, while the calls below say `not_found`; neither
  // reveals that the garden exists.
  expect(await stranger.areas.list(id)).toEqual([])
  await expect(stranger.yards.get(id)).rejects.toMatchObject({ code: 'not_found' })
  await expect(stranger.members.list(id)).rejects.toMatchObject({ code: 'not_found' })
})

test('pages of the app may call it from their own address', async () => {
  const { backend } = await startGarden()
  // Uses `fetch` directly, since the client doesn't show response headers. `OPTIONS` is what a
  // browser sends first to ask whether a call from another origin is allowed.
  const answer = await fetch(`${backend.url}/rest/v1/areas`, { method: 'OPTIONS' })
  expect(answer.status).toBe(204)
  expect(answer.headers.get('access-control-allow-headers')).toContain('x-supabase-api-version')
  // The ordinary answer needs the origin header as well, or a browser would withhold it from the
  // page even after a successful preflight.
  const health = await fetch(`${backend.url}/auth/v1/health`)
  expect(health.headers.get('access-control-allow-origin')).toBe('*')
})
