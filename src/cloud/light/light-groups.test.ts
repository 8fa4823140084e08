/*
 * Checks the client for light groups against canned answers, looking at both the request bodies
 * and the replies that it takes. A reply must be well formed and must also fit the request: a
 * saved group needs the same id, a run the expected revision, and a status the group asked about.
 * Refusals are expected as an error with a code, unlike those of the single strip's commands.
 * Changing one member of a good reply produces the bad ones.
 */
import { expect, test } from 'vitest'
import { cloudAnswering } from '../cloud-answering.fixture'

const group = {
  id: 'group-1',
  yardId: 'yard-1',
  name: 'Fences',
  areaId: null,
  memberIds: ['strip-1', 'strip-2'],
  homeVisible: true,
  revision: 2,
}
const runItem = {
  deviceId: 'strip-1',
  name: 'Fence',
  requestId: 'command-1',
  commandExecutionId: null,
  status: 'failed',
  errorCode: 'device_offline',
}
/**
 * Both items carry the same command `requestId` and differ only in the device. The run is still
 * valid, because items of a group run are told apart by `deviceId`.
 */
const run = {
  requestId: 'r',
  groupId: 'group-1',
  yardId: 'yard-1',
  revision: 2,
  dispatchComplete: false,
  expired: false,
  items: [runItem, { ...runItem, deviceId: 'strip-2' }],
}
const invalid = { code: 'internal_error', message: 'Invalid light group response' }
/**
 * Serves for removal too, where the `intent` must not reach the body.
 */
const control = {
  yardId: 'yard-1',
  groupId: 'group-1',
  requestId: 'r',
  expectedRevision: 2,
  intent: { operation: 'setPower', on: false },
} as const

test('a group is saved, and must come back as the same group', async () => {
  const { id, name, areaId, memberIds, homeVisible } = group
  // The whole group goes in, including its `yardId` and `revision`. The body must hold only the
  // members that can be edited, with the yard and the expected revision beside them.
  const request = { yardId: 'yard-1', requestId: 'r', expectedRevision: 1, group }
  const { lightGroups, requests } = await cloudAnswering(group)
  expect(await lightGroups.save(request)).toEqual(group)
  expect(requests[0]).toMatchObject({ path: '/functions/v1/light-groups-v1' })
  expect(requests[0]?.body).toEqual({
    ...request,
    action: 'save',
    group: { id, name, areaId, memberIds, homeVisible },
  })

  // The reply is a valid group in itself and is refused only because its id isn't the one that was
  // saved.
  const other = await cloudAnswering({ ...group, id: 'group-2' })
  await expect(other.lightGroups.save(request)).rejects.toMatchObject(invalid)
})

// A null `areaId` is fine, as in `group`, but a missing one isn't. The bad group is the only one
// in the list, and the call rejects instead of returning an empty list.
test.each([
  { memberIds: [] },
  { memberIds: ['strip-1', 'strip-1'] },
  { areaId: undefined },
  { homeVisible: 1 },
])('a group with %j is refused', async (change) => {
  const { lightGroups } = await cloudAnswering([{ ...group, ...change }])
  await expect(lightGroups.list({ yardId: 'yard-1', requestId: 'r' })).rejects.toMatchObject(invalid)
})

test('a command to a group starts one run, with each device once', async () => {
  const { lightGroups, requests } = await cloudAnswering(run)
  expect(await lightGroups.control(control)).toEqual(run)
  expect(requests[0]?.body).toEqual({ action: 'control', ...control })

  // Here the same device appears twice under different command ids, which is refused. The next
  // reply has revision 1 where the request expected 2, so it isn't taken as the run that was
  // started.
  const repeated = await cloudAnswering({ ...run, items: [runItem, { ...runItem, requestId: 'command-2' }] })
  await expect(repeated.lightGroups.control(control)).rejects.toMatchObject(invalid)
  const stale = await cloudAnswering({ ...run, revision: 1 })
  await expect(stale.lightGroups.control(control)).rejects.toMatchObject(invalid)
})

// With `runRequestId` null the request names no particular run, and one with the id `r` is
// accepted. The group still has to match. A null reply is a valid answer and is passed on as null.
test('a status belongs to the group that was asked about', async () => {
  const request = { yardId: 'yard-1', groupId: 'group-1', requestId: 'read', runRequestId: null }
  const { lightGroups } = await cloudAnswering(run)
  expect(await lightGroups.status(request)).toEqual(run)
  await expect(lightGroups.status({ ...request, groupId: 'group-2' })).rejects.toMatchObject(invalid)
  expect(await (await cloudAnswering(null)).lightGroups.status(request)).toBeNull()
})

test('a group is gone only when the cloud says so', async () => {
  const gone = await cloudAnswering({ id: 'group-1', deleted: true })
  await gone.lightGroups.remove(control)
  expect(gone.requests[0]?.body).toEqual({
    action: 'remove',
    yardId: 'yard-1',
    groupId: 'group-1',
    requestId: 'r',
    expectedRevision: 2,
  })
  // Only the boolean `true` confirms a removal; the string `'true'` is refused although the id
  // matches.
  const kept = await cloudAnswering({ id: 'group-1', deleted: 'true' })
  await expect(kept.lightGroups.remove(control)).rejects.toMatchObject(invalid)
})
