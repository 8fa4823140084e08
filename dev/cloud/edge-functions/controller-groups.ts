/*
 * Lists a controller's lamp groups and saves, removes or delivers them again. A list only reads,
 * while each other operation goes through change, which checks the revision of the whole set,
 * alters the records, raises that revision and answers with the same snapshot a list gives. How
 * far a group has reached its lamps is not stored as a status: it follows from the group's
 * delivery and the time of asking.
 */
import { createHash } from 'node:crypto'
import {
  type ControllerGroupRequest,
  type ControllerLampGroup,
  parseControllerGroupRequest,
  parseControllerGroupSnapshot,
} from '../../../src/domain'
import { type Call, expectRevision, type Operation, once } from '../call'
import {
  type ControllerRecords,
  findLampGroup,
  openController,
  type StoredLampGroup,
} from '../devices/controller-records'
import { startDelivery, syncStatus } from '../devices/deliveries'
import { type BoundDevice, findLamps } from '../devices/devices'
import { Refusal } from '../refusal'

export const controllerGroups: Operation = (body, call) => {
  if (body.operation !== 'list') return change(body, call)
  const request = parseControllerGroupRequest(body)
  return snapshot(call, request, openController(call, request, 'guest').records)
}

const change = once((body, call) => {
  const request = parseControllerGroupRequest(body)
  if (request.operation === 'list') throw new Refusal(400, 'bad_request', 'A list changes nothing')
  // Replacing existing memberships takes the owner; the other changes are open to a user.
  const takesLampsOver = request.operation === 'sync' && request.replaceExistingMemberships
  const { controller, records } = openController(call, request, takesLampsOver ? 'owner' : 'user')
  // One revision covers all groups together, so a change to one group also outdates what a client
  // knows of the others. It is compared before anything is altered.
  expectRevision({ revision: records.groupsRevision }, request.expectedRevision)
  const deliver = ({ memberIds }: ControllerLampGroup) =>
    startDelivery(call, findLamps(call, controller, memberIds))

  switch (request.operation) {
    case 'save':
      saveGroup(call, controller, records, request.group)
      break
    case 'remove': {
      const group = findLampGroup(records, request.groupId)
      // The lighting saved under the group's id goes with the group, or it would stay in the
      // records without an owner.
      records.groups = records.groups.filter((other) => other !== group)
      delete records.lighting[group.id]
      break
    }
    case 'sync':
      for (const group of records.groups) group.delivery = deliver(group)
      break
    case 'resync': {
      const group = findLampGroup(records, request.groupId)
      // The client sends back the hash it got as targetHash. It differs as soon as the group has
      // been saved again, even when the members are the same, because the revision is part of it.
      if (hashOf(group) !== request.expectedTargetHash) {
        throw new Refusal(409, 'revision_conflict', 'The group has changed')
      }
      group.delivery = deliver(group)
      break
    }
  }
  records.groupsRevision += 1
  return snapshot(call, request, records)
})

function saveGroup(
  call: Call,
  controller: BoundDevice,
  records: ControllerRecords,
  group: ControllerLampGroup,
) {
  const lamps = findLamps(call, controller, group.memberIds)
  if (lamps.some(({ kind }) => kind !== group.kind))
    throw new Refusal(400, 'bad_request', 'Lamps of two kinds')

  // The group's own earlier version is left out, or it would clash with itself. If A holds lamps 1
  // and 2 and is saved with 2 and 3, lamp 2 is free, and lamp 3 is refused only if another group
  // holds it.
  const others = records.groups.filter(({ id }) => id !== group.id)
  const takenIds = others.flatMap(({ memberIds }) => memberIds)
  if (group.memberIds.some((memberId) => takenIds.includes(memberId))) {
    throw new Refusal(409, 'conflict', 'A lamp is in another group')
  }
  const known = records.groups.find(({ id }) => id === group.id)
  // Reached only when all checks have passed. A new group starts at revision 1 and a known one at
  // 4 becomes 5; either way it moves to the end of the list.
  records.groups = [
    ...others,
    { ...group, revision: (known?.revision ?? 0) + 1, delivery: startDelivery(call, lamps) },
  ]
}

function snapshot(call: Call, { yardId, controllerId }: ControllerGroupRequest, records: ControllerRecords) {
  const groups = records.groups.map((group) => describe(group, call.now))
  return parseControllerGroupSnapshot({ yardId, controllerId, revision: records.groupsRevision, groups })
}

/**
 * A group has one delivery, so all its members show the same status, and until it is in sync all
 * of them count as unresolved and no revision or hash as applied.
 */
function describe(group: StoredLampGroup, now: number) {
  const { id, name, kind, memberIds, revision, delivery } = group
  const sync = syncStatus(delivery, now)
  const status = ({ in_sync: 'ready', pending: 'pending', blocked: 'failed' } as const)[sync]
  const hash = hashOf(group)
  const isReady = status === 'ready'
  return {
    id,
    name,
    kind,
    memberIds,
    revision,
    blockedReason: isReady ? null : `membership_${status}`,
    configuration: {
      status,
      desiredRevision: revision,
      appliedRevision: isReady ? revision : null,
      desiredHash: hash,
      appliedHash: isReady ? hash : null,
      unresolvedMemberIds: isReady ? [] : memberIds,
    },
    configurationSync: {
      targetHash: hash,
      observationKey: md5([hash, delivery.settlesAt]),
      devices: memberIds.map((deviceId) => ({
        deviceId,
        status: sync,
        errorCode: sync === 'blocked' ? 'device_unreachable' : null,
      })),
    },
  }
}

/**
 * The order of the members counts, since the array is hashed as JSON text. The observation key
 * adds the settling time, so a repeated delivery gets a new key while this hash stays the same.
 */
const hashOf = ({ id, revision, memberIds }: StoredLampGroup) => md5([id, revision, memberIds])

const md5 = (content: unknown) => createHash('md5').update(JSON.stringify(content)).digest('hex')
