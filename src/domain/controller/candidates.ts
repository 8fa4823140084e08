// Devices that a lookup or a discovery found and that can be bound or imported.

import {
  asString,
  asThingId,
  asVisibleText,
  canonicalControllerSerialNumber,
  checked,
  oneOf,
  recordOf,
} from './fields'
import { controllerProductKinds } from './products'

const candidate = { thingId: asThingId, kind: oneOf(...controllerProductKinds), name: asVisibleText }

export const parseControllerCandidate = recordOf(candidate)
export type ControllerCandidate = ReturnType<typeof parseControllerCandidate>

export const parseControllerSerialCandidate = recordOf({
  ...candidate,
  kind: oneOf('multi-channel-controller'),
  serialNumber: checked(
    asString,
    (serialNumber) => canonicalControllerSerialNumber(serialNumber) === serialNumber,
  ),
})
/** Only controllers are found by serial number, and the cloud gives it back without surrounding space. */
export type ControllerSerialCandidate = ReturnType<typeof parseControllerSerialCandidate>
