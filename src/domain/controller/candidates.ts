// Devices that a lookup or a discovery found and that can be bound or imported.

import {
  canonicalControllerSerialNumber,
  demand,
  readOneOf,
  readRecord,
  readThingId,
  readVisibleText,
} from './fields'
import { type ControllerProductKind, controllerProductKinds } from './products'

export type ControllerCandidate = {
  thingId: string
  kind: ControllerProductKind
  name: string
}

export type ControllerSerialCandidate = ControllerCandidate & {
  kind: 'multi-channel-controller'
  serialNumber: string
}

export function parseControllerCandidate(value: unknown): ControllerCandidate {
  const { thingId, kind, name } = readRecord(value)
  return {
    thingId: readThingId(thingId),
    kind: readOneOf(kind, controllerProductKinds),
    name: readVisibleText(name),
  }
}

/** Only controllers are found by serial number, and the cloud gives it back without surrounding space. */
export function parseControllerSerialCandidate(value: unknown): ControllerSerialCandidate {
  const { thingId, kind, name } = parseControllerCandidate(value)
  const { serialNumber } = readRecord(value)
  const canonical = canonicalControllerSerialNumber(serialNumber)
  demand(kind === 'multi-channel-controller' && canonical === serialNumber)
  return { thingId, kind, name, serialNumber: canonical }
}
