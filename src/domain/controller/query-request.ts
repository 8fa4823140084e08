// Questions about a yard's controllers: the inventory, a device by its id or serial number, lamps to import.

import { asThingId, asUuid, canonicalControllerSerialNumber, orNull, variantOf } from './fields'

const identity = { yardId: asUuid, requestId: asUuid }

export const parseControllerQueryRequest = variantOf('action', {
  /** The cursor is null for the first page, then the one that came with the page before. */
  list: { ...identity, cursor: orNull(asUuid) },
  lookup: { ...identity, thingId: asThingId },
  lookupBySerialNumber: { ...identity, serialNumber: canonicalControllerSerialNumber },
  discover: { ...identity, controllerId: asUuid },
})
export type ControllerQueryRequest = ReturnType<typeof parseControllerQueryRequest>
