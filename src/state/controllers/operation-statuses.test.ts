/*
 * Follows the answers about commands and groups from the question to the list of controllers.
 * Operations are merged by id, a tracker lets go of requests whose operations have ended, and keys
 * name what is still awaited. The later tests ask through a port made up of a few functions and
 * then apply what came back, often to a controller that has changed in between.
 */
import { expect, test } from 'vitest'
import type { MultiChannelController } from '../../cloud-control'
import {
  controllerId,
  controllerView,
  groupId,
  id,
  lampIds,
  operation,
  snapshotGroup,
  snapshotOf,
  unfinished,
  yardId,
} from '../../cloud-control/controller/controller.fixture'
import type { ControllerGroupSnapshot, ControllerOperation, ControllerSnapshotGroup } from '../../domain'
import {
  applyControllerStatuses,
  type ControllerStatusPort,
  mergeLatestControllerOperations,
  mobileControllerObservationKeys,
  refreshControllerOperationStatuses,
} from './operation-statuses'
import { ControllerRequestTracker } from './writes/request-tracker'

const closed = operation({
  executionStatus: 'ambiguous',
  confirmationStatus: 'not_confirmed',
  observationClosedAt: '2026-05-01T10:00:00Z',
})
/**
 * Has ended like the closed one, but without a closing time. It is kept for another reason: an
 * ended operation with an ambiguous execution is never replaced.
 */
const unclear = operation({ executionStatus: 'ambiguous', confirmationStatus: 'not_confirmed' })
const confirmed = operation()
const awaited = operation({ confirmationStatus: 'pending' })
const underWay = unfinished()

// The second row has ended already and only lacks its confirmation, so a later record may still
// replace it. In the last row the known one has ended and the incoming one hasn't, so the incoming
// one must be older.
test.each<[string, known: ControllerOperation, incoming: ControllerOperation, kept: 'known' | 'incoming']>([
  ['an open one by its end', underWay, confirmed, 'incoming'],
  ['one by its confirmation', awaited, confirmed, 'incoming'],
  ['none that was closed', closed, confirmed, 'known'],
  ['none that ended unclear', unclear, confirmed, 'known'],
  ['none by an older answer', confirmed, underWay, 'known'],
])('an operation is replaced: %s', (_, known, incoming, kept) => {
  const other = operation({ operationId: id(201) })
  const merged = mergeLatestControllerOperations(
    [known, other],
    [operation({ operationId: id(202) }), incoming],
  )
  // A replaced operation keeps its place, and new ones go to the end: 202 comes last although it
  // stood first among the incoming.
  expect(merged.map(({ operationId }) => operationId)).toEqual([id(200), id(201), id(202)])
  // Compared by identity: one record is taken whole, and the two are never blended.
  expect(merged[0]).toBe(kept === 'known' ? known : incoming)
})

test('a request is kept until all its operations have ended', () => {
  const requests = new ControllerRequestTracker()
  const request = {
    fingerprint: '',
    requestId: id(1),
    beganAt: 0,
    send: async () => Promise.reject(),
    uncertain: false,
  }
  // Unless told otherwise, the request id is another one than that of the request, so "master" can
  // be recognized by its operation ids alone.
  const ended = (number: number, requestId = id(50 + number)) =>
    operation({ operationId: id(number), requestId })
  // A switch of all outputs: each operation has a request id of its own.
  requests.retain('master', { ...request, operationIds: [id(10), id(11)] })
  // Without operation ids, this request can only be found by the request id that its operations
  // carry.
  requests.retain('lamp', { ...request, operationIds: [] })

  requests.observe([ended(10), unfinished({ operationId: id(11) })])
  // Operation 11 is missing from this list. That doesn't mean that it has ended, so the request
  // stays.
  requests.observe([ended(10)])
  expect(requests.get('master')).not.toBeNull()
  requests.observe([ended(10), ended(11)])
  expect(requests.get('master')).toBeNull()

  requests.observe([ended(12, id(1)), unfinished({ operationId: id(13), requestId: id(1) })])
  expect(requests.get('lamp')).not.toBeNull()
  // Here 13 is missing too, but its id was never noted with the request. What is listed under the
  // request id has ended, and that is enough.
  requests.observe([ended(12, id(1))])
  expect(requests.get('lamp')).toBeNull()
})

const configurationSync = {
  targetHash: 'a',
  observationKey: 'b',
  devices: [{ deviceId: lampIds[0], status: 'pending', errorCode: null }],
} as const
const syncing = (blockedReason: ControllerSnapshotGroup['blockedReason']) =>
  controllerView({
    group: {
      configurationSync: { ...configurationSync, devices: [...configurationSync.devices] },
      blockedReason,
    },
  })

test('commands, groups on their way to their lamps and groups on their way out are waited for', () => {
  // Only the first still has a lamp to let go of. The second has none left and gets no key.
  const retirements = [
    { id: id(7), name: '', unresolvedMemberIds: [lampIds[0]] },
    { id: id(8), name: '', unresolvedMemberIds: [] },
  ]
  const view = syncing('membership_pending')
  const controller = {
    ...view,
    operations: [underWay, confirmed],
    groupSnapshot: { ...snapshotOf(), revision: 3, retirements },
  }
  // The ended command gives no key. The key of a group ends with its `observationKey`, that of a
  // retirement with the revision of the snapshot, here 3.
  expect(mobileControllerObservationKeys([controller])).toEqual([
    `operation:${id(200)}`,
    `membership:${controllerId}:${groupId}:b`,
    `membership-retirement:${controllerId}:${id(7)}:3`,
  ])
  // This reason waits for the owner and not for a lamp, so asking again wouldn't help.
  expect(mobileControllerObservationKeys([syncing('membership_binding_changed')])).toEqual([])
})

const ask = (controller: MultiChannelController, port: ControllerStatusPort) =>
  refreshControllerOperationStatuses({
    controllers: [controller],
    yardId,
    port,
    createRequestId: () => id(1),
  })

test('an answer joins the list as it is by then, and brings nothing back', async () => {
  const asked = { ...syncing('membership_pending'), operations: [underWay] }
  const newer = snapshotOf({ ...snapshotGroup, name: 'New' })
  const statuses = await ask(asked, {
    recentOperations: async () => [confirmed, operation({ operationId: id(9), requestId: id(8) })],
    readGroups: async () => newer,
  })
  // The controller has gone since the question was asked, and the answer doesn't bring it back.
  expect(applyControllerStatuses([], statuses)).toEqual([])

  const renamed = { ...asked, name: 'Renamed' }
  const [joined] = applyControllerStatuses([renamed], statuses)
  // The name comes from the list as it is now, the operation and the group from the answer.
  // Operation 9 was never awaited and has been dropped while reading.
  expect(joined).toMatchObject({ name: 'Renamed', operations: [confirmed], groups: [{ name: 'New' }] })
  expect(joined?.operations).toHaveLength(1)
  // Revision 2 is later than that of the answer, so the groups have to stay the very same array.
  const later = { ...asked, groupSnapshot: { ...snapshotOf(), revision: 2 } }
  expect(applyControllerStatuses([later], statuses)[0]?.groups).toBe(later.groups)
})

test('questions without an answer, and answers about something else, change nothing', async () => {
  const asked = { ...syncing('membership_pending'), operations: [underWay] }
  const noNetwork = async () => Promise.reject(new Error('no network'))
  const nothing = { operations: [], groupSnapshots: [] }
  const elsewhere: ControllerGroupSnapshot = { ...snapshotOf(), yardId: id(99) }

  expect(await ask(asked, {})).toEqual(nothing)
  expect(await ask(asked, { recentOperations: noNetwork, readGroups: noNetwork })).toEqual(nothing)
  // With no list of recent ones, the command is asked for by name, and that fails. The groups do
  // get an answer, but its yard is another one, so it is thrown away.
  expect(await ask(asked, { operationStatus: noNetwork, readGroups: async () => elsewhere })).toEqual(nothing)
})

test('a command that newer ones have pushed off the list is asked for by name', async () => {
  const asked = controllerView({ operations: [underWay, unfinished({ operationId: id(201) })] })
  const named: string[] = []
  const { operations } = await ask(asked, {
    recentOperations: async () => [operation({ operationId: id(201) })],
    operationStatus: async (request) => {
      named.push(request.operationId)
      expect(request).toMatchObject({ yardId, controllerId })
      return confirmed
    },
  })
  // Both commands are awaited, but 201 is on the list of recent ones already. Only 200 costs a
  // question of its own.
  expect(named).toEqual([id(200)])
  expect(operations).toHaveLength(2)
})
