// Questions about a yard's controllers: the inventory, a device by its id or serial number, lamps to import.

import {
  canonicalControllerSerialNumber,
  controllerBusinessId,
  readExactRecord,
  readNullable,
  readOneOf,
  readRecord,
  readThingId,
} from './fields'

type QueryIdentity = { yardId: string; requestId: string }

/** The cursor is null for the first page, then the one that came with the page before. */
export type ControllerQueryRequest =
  | (QueryIdentity & { action: 'list'; cursor: string | null })
  | (QueryIdentity & { action: 'lookup'; thingId: string })
  | (QueryIdentity & { action: 'lookupBySerialNumber'; serialNumber: string })
  | (QueryIdentity & { action: 'discover'; controllerId: string })

const queryActions = ['list', 'lookup', 'lookupBySerialNumber', 'discover'] as const

export function parseControllerQueryRequest(value: unknown): ControllerQueryRequest {
  const { action: givenAction, yardId, requestId } = readRecord(value)
  const action = readOneOf(givenAction, queryActions)
  const identity = { yardId: controllerBusinessId(yardId), requestId: controllerBusinessId(requestId) }

  const identityKeys = ['action', 'yardId', 'requestId'] as const
  switch (action) {
    case 'list': {
      const { cursor } = readExactRecord(value, [...identityKeys, 'cursor'])
      return { ...identity, action, cursor: readNullable(cursor, controllerBusinessId) }
    }
    case 'lookup': {
      const { thingId } = readExactRecord(value, [...identityKeys, 'thingId'])
      return { ...identity, action, thingId: readThingId(thingId) }
    }
    case 'lookupBySerialNumber': {
      const { serialNumber } = readExactRecord(value, [...identityKeys, 'serialNumber'])
      return { ...identity, action, serialNumber: canonicalControllerSerialNumber(serialNumber) }
    }
    case 'discover': {
      const { controllerId } = readExactRecord(value, [...identityKeys, 'controllerId'])
      return { ...identity, action, controllerId: controllerBusinessId(controllerId) }
    }
  }
}
