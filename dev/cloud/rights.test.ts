/*
 * Checks what each role may do in the seeded garden. Two tables pair a description with an
 * attempt, one for what is left to the owner and one for what members may do as well, and the
 * tests run them through differently signed-in clouds. namesOfAllowed lists the attempts that were
 * not turned down as forbidden, so an empty list means that the role may do none of them. The last
 * test removes a member and repeats both tables in the session that member still has.
 */
import { expect, test } from 'vitest'
import { createRequestId } from '../../src/cloud/requests/request-id'
import { ask, startGarden } from './garden.fixture'
import { seeded } from './seed'

const { yardId, guest, member, shelf, controllerId, lampIds } = seeded
const [deviceId] = seeded.stripIds
/**
 * Built once when the module loads, so each run of the attempt that spreads it sends the same
 * values.
 */
const groupChange = ask({ controllerId, expectedRevision: 0 })
/**
 * A copy, because the seeded ids are a readonly tuple and don't fit where a mutable array is asked
 * for.
 */
const membershipDeviceIds = [...lampIds]

/**
 * Unwraps two promises, that of startGarden and that of signIn, so the type follows the fixture
 * without being written out.
 */
type Cloud = Awaited<ReturnType<Awaited<ReturnType<typeof startGarden>>['signIn']>>
type Attempts = Record<string, (cloud: Cloud) => Promise<unknown>>

const forOwners: Attempts = {
  'rename a device': ({ devices }) =>
    devices.settings.update(ask({ deviceId, name: 'Mine', areaId: null, visible: true })),
  'remove a device': ({ devices }) =>
    devices.removal.remove(ask({ deviceId, confirmation: 'Patio', physicalRemovalConfirmed: true })),
  'look for a strip': ({ devices }) =>
    devices.lightStripOnboarding.lookupBySerialNumber(ask({ serialNumber: shelf.strip.serialNumber })),
  'look for a controller': ({ controllers }) =>
    controllers.lookupBySerialNumber(ask({ serialNumber: shelf.controller.serialNumber })),
  'look for lamps': ({ controllers }) => controllers.discover(ask({ controllerId })),
  'add a controller': ({ controllerOnboarding }) =>
    controllerOnboarding.bind(ask({ thingId: shelf.controller.thingId, name: 'Box', areaId: null })),
  'take lamps out of foreign groups': ({ controllerGroups }) =>
    controllerGroups.sync({ ...groupChange, replaceExistingMemberships: true, membershipDeviceIds }),
  'add a member': ({ members }) => members.addByEmail(yardId, guest.email, 'user'),
  'change a role': ({ members }) => members.updateRole(yardId, member.id, 'user'),
  'remove a member': ({ members }) => members.remove(yardId, guest.id),
  'hand the garden over': ({ ownership }) => ownership.assignExistingMember(yardId, member.id),
  'delete the garden': ({ yards }) => yards.remove(yardId),
}

const forMembers: Attempts = {
  'switch a strip': ({ light }) => light.setPower(ask({ deviceId, on: true })),
  'switch a controller': ({ controllerControl }) => controllerControl.master(ask({ controllerId, on: true })),
  'save a scene': ({ appScenes }) => {
    const actions = [{ deviceId, targetKind: 'device', on: true } as const]
    const scene = { id: createRequestId(), name: 'Evening', icon: '☾', actions } as const
    return appScenes.save(ask({ expectedRevision: null, scene }))
  },
  'add an area': ({ areas }) => areas.create(yardId, { name: 'West' }),
}

/**
 * Runs the attempts one after another, so a later one meets what an earlier one changed. Success
 * is listed as "switch a strip: null" and another failure as "switch a strip: not_found"; showing
 * the code keeps a wrong failure from passing as a refusal.
 */
const namesOfAllowed = async (cloud: Cloud, attempts: Attempts) => {
  const allowed: string[] = []
  for (const [name, attempt] of Object.entries(attempts)) {
    // Both outcomes become a value, so a rejected attempt doesn't end the loop.
    const refusal = await attempt(cloud).then(
      () => null,
      ({ code }) => code,
    )
    if (refusal !== 'forbidden') allowed.push(`${name}: ${refusal}`)
  }
  return allowed
}

test('members use the garden and its owner alone decides who and what is in it', async () => {
  const { signIn } = await startGarden()
  expect(await namesOfAllowed(await signIn('member'), forOwners)).toEqual([])
  expect(await namesOfAllowed(await signIn('guest'), { ...forOwners, ...forMembers })).toEqual([])
  // Expecting null for each name demands that the attempts succeed; merely not being forbidden
  // isn't enough.
  expect(await namesOfAllowed(await signIn('member'), forMembers)).toEqual(
    Object.keys(forMembers).map((name) => `${name}: null`),
  )
})

test('whoever was removed sees and does nothing any more, with the session still open', async () => {
  const { signIn } = await startGarden()
  const cloud = await signIn('member')
  // Comes after the member's sign-in, so `cloud` holds a session from before the removal.
  await (await signIn()).members.remove(yardId, member.id)
  expect(await cloud.yards.list()).toEqual([])
  expect(await cloud.areas.list(yardId)).toEqual([])
  // The code differs from the guest's: someone with a lesser role gets forbidden, someone with no
  // role is told that there is nothing there.
  for (const attempt of [...Object.values(forOwners), ...Object.values(forMembers)]) {
    await expect(attempt(cloud)).rejects.toMatchObject({ code: 'not_found' })
  }
})
