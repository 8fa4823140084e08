// The lighting of a controller's lamps and lamp groups: what is saved, and what last played.

import {
  type ControllerLightingRequest,
  type ControllerLightingTarget,
  type ControllerOperation,
  controllerBusinessId,
  parseControllerLightingTarget,
  parseControllerOperation,
  parseControllerPreview,
} from '../../domain'
import {
  asCount,
  asString,
  asText,
  checked,
  demand,
  demandDistinct,
  distinctListOf,
  ifPresent,
  oneOf,
  orNull,
  recordOf,
  withAllMembers,
} from '../requests/answer'
import { type ControllerRef, demandSameController, isSameRecord } from './controller-operation'

const asApplication = withAllMembers(
  recordOf({
    kind: oneOf('default', 'legacy'),
    overriddenMemberIds: distinctListOf(controllerBusinessId),
  }),
)

/**
 * Revision, settings and sync status must agree on whether anything is saved. Revision 0 with null
 * settings and "empty" passes; revision 3 with null settings fails, and so does revision 3 with
 * "empty".
 */
const asSavedLighting = withAllMembers(
  checked(
    recordOf({
      yardId: asString,
      controllerId: asString,
      target: parseControllerLightingTarget,
      /** 0 while nothing is saved: then `settings` is null and `syncStatus` is "empty". */
      revision: asCount,
      syncStatus: oneOf('empty', 'pending', 'in_sync', 'blocked'),
      settings: orNull(parseControllerPreview),
      application: ifPresent(asApplication),
    }),
    ({ revision, settings, syncStatus }) =>
      (revision === 0) === (settings === null) && (revision === 0) === (syncStatus === 'empty'),
  ),
)
export type ControllerSavedLighting = ReturnType<typeof asSavedLighting>

const asPreviewAcceptance = recordOf({
  accepted: oneOf(true),
  requestId: asString,
  commandExecutionId: asText,
})
export type ControllerLightingPreviewAcceptance = ReturnType<typeof asPreviewAcceptance>

const asLastLighting = recordOf({
  yardId: asString,
  controllerId: asString,
  target: parseControllerLightingTarget,
  /** At most one operation of each kind, and one that set the whole lighting. */
  records: checked(
    distinctListOf(parseControllerOperation, ({ operationId }) => operationId),
    (records) => records.length <= 5,
  ),
})
export type ControllerLastLighting = ReturnType<typeof asLastLighting>

export type ControllerLastLightingRequest = ControllerRef & {
  requestId: string
  target: ControllerLightingTarget
}

/**
 * The acceptance names no yard or controller, so the request id is what ties it to the request.
 */
export function mapPreviewAcceptance(
  answer: unknown,
  request: ControllerLightingRequest,
): ControllerLightingPreviewAcceptance {
  const acceptance = asPreviewAcceptance(answer)
  demand(acceptance.requestId === request.requestId)
  return acceptance
}

export function mapSavedLighting(
  answer: unknown,
  request: ControllerLightingRequest,
): ControllerSavedLighting {
  const lighting = asSavedLighting(answer)
  const { target, application } = lighting
  demandSameTarget(lighting, request)
  // For a single lamp, the overridden members may name no lamp but the target itself. A missing
  // `application` counts as an empty list and passes. For a group the ids aren't compared here.
  demand(
    target.kind === 'group' ||
      (application?.overriddenMemberIds ?? []).every((id) => id === target.childDeviceId),
  )
  return lighting
}

export function mapLastLighting(
  answer: unknown,
  request: ControllerLastLightingRequest,
): ControllerLastLighting {
  const lighting = asLastLighting(answer)
  const { target, records } = lighting
  demandSameTarget(lighting, request)
  // Each record carries its own yard and controller, so a match on the outer answer says nothing
  // about them.
  for (const record of records) demandSameController(record, request)
  demand(records.every((record) => hasLit(record, target)))
  // Two records may not set the same part. A preview and an effect both count as "complete", so an
  // answer holding one of each is refused.
  demandDistinct(records.map(lightingPart))
  return lighting
}

type LightingSubject = ControllerRef & { target: ControllerLightingTarget }

function demandSameTarget(answer: LightingSubject, request: LightingSubject) {
  demandSameController(answer, request)
  // The comparison is of JSON text, where the order of members counts. The requested target
  // therefore goes through the reader that the answer's target went through.
  demand(isSameRecord(answer.target, parseControllerLightingTarget(request.target)))
}

/**
 * An operation counts as having lit the target once it has ended in success and was aimed at that
 * very lamp or group. One aimed at a group doesn't match a lamp target, whatever the group's
 * members.
 */
function hasLit({ terminal, executionStatus, target }: ControllerOperation, lit: ControllerLightingTarget) {
  const isTarget =
    lit.kind === 'child'
      ? target.kind === 'child' && target.childDeviceId === lit.childDeviceId
      : target.kind === 'group' && target.groupId === lit.groupId
  return terminal && executionStatus === 'succeeded' && isTarget
}

/** What of the lighting an operation set. */
function lightingPart({ action }: ControllerOperation): string {
  // Power isn't a part of the lighting, so a single power operation among the records fails the
  // whole answer.
  demand(action.kind !== 'power')
  return action.kind === 'preview' || action.kind === 'effect' ? 'complete' : action.kind
}
