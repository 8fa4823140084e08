// Binding a controller to a yard, and importing a child lamp under a controller that is bound already.

import { asName, asThingId, asUuid, oneOf, orNull, variantOf } from './fields'

const device = {
  yardId: asUuid,
  requestId: asUuid,
  thingId: asThingId,
  name: asName,
  areaId: orNull(asUuid),
}

export const parseControllerImportRequest = variantOf('action', {
  bind: { ...device, controllerId: oneOf(null) },
  importChild: { ...device, controllerId: asUuid },
})
export type ControllerImportRequest = ReturnType<typeof parseControllerImportRequest>
