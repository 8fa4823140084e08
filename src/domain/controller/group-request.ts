// Changes to the lamp groups of one controller.

import {
  type ControllerRequestIdentity,
  controllerBusinessId,
  demand,
  readBoolean,
  readCount,
  readDistinctIds,
  readExactRecord,
  readHash,
  readName,
  readOneOf,
  readRecord,
  readRequestIdentity,
} from './fields'
import { type ControllerLampKind, controllerLampKinds } from './products'

export type ControllerLampGroup = {
  id: string
  name: string
  kind: ControllerLampKind
  memberIds: string[]
}

/** `expectedRevision` is that of the controller's whole set of groups. */
type GroupChange = ControllerRequestIdentity & { expectedRevision: number }

export type ControllerGroupRequest =
  | (ControllerRequestIdentity & { operation: 'list' })
  | (GroupChange & { operation: 'resync'; groupId: string; expectedTargetHash: string })
  | (GroupChange & { operation: 'sync'; replaceExistingMemberships: boolean; membershipDeviceIds: string[] })
  | (GroupChange & { operation: 'remove'; groupId: string })
  | (GroupChange & { operation: 'save'; group: ControllerLampGroup })

const identityKeys = ['operation', 'yardId', 'controllerId', 'requestId'] as const
const changeKeys = [...identityKeys, 'expectedRevision'] as const

export function parseControllerGroupRequest(value: unknown): ControllerGroupRequest {
  const record = readRecord(value)
  const identity = readRequestIdentity(record)
  const operation = readOneOf(record.operation, ['list', 'resync', 'sync', 'remove', 'save'])
  if (operation === 'list') {
    readExactRecord(value, identityKeys)
    return { ...identity, operation }
  }

  const expectedRevision = readCount(record.expectedRevision)
  switch (operation) {
    case 'resync': {
      const request = readExactRecord(value, [...changeKeys, 'groupId', 'expectedTargetHash'])
      const groupId = controllerBusinessId(request.groupId)
      const expectedTargetHash = readHash(request.expectedTargetHash)
      return { ...identity, operation, expectedRevision, groupId, expectedTargetHash }
    }
    case 'sync': {
      const request = readExactRecord(value, [
        ...changeKeys,
        'replaceExistingMemberships',
        'membershipDeviceIds',
      ])
      const replaceExistingMemberships = readBoolean(request.replaceExistingMemberships)
      const membershipDeviceIds = readDistinctIds(request.membershipDeviceIds).sort()
      return { ...identity, operation, expectedRevision, replaceExistingMemberships, membershipDeviceIds }
    }
    case 'remove': {
      const { groupId } = readExactRecord(value, [...changeKeys, 'groupId'])
      return { ...identity, operation, expectedRevision, groupId: controllerBusinessId(groupId) }
    }
    case 'save': {
      const { group } = readExactRecord(value, [...changeKeys, 'group'])
      const exactGroup = readExactRecord(group, ['id', 'name', 'kind', 'memberIds'])
      return { ...identity, operation, expectedRevision, group: readLampGroup(exactGroup) }
    }
  }
}

export function readLampGroup(value: unknown): ControllerLampGroup {
  const { id, name, kind, memberIds } = readRecord(value)
  const members = readDistinctIds(memberIds).sort()
  demand(members.length >= 2)
  return {
    id: controllerBusinessId(id),
    name: readName(name),
    kind: readOneOf(kind, controllerLampKinds),
    memberIds: members,
  }
}
