// The lighting of a controller's lamps and lamp groups: what is saved, and what last played.

import {
  type ControllerLightingRequest,
  type ControllerLightingTarget,
  type ControllerOperation,
  type ControllerPreviewSettings,
  controllerBusinessId,
  parseControllerLightingTarget,
  parseControllerPreview,
} from '../../domain/controller'
import type { PlainRecord } from '../../domain/plain-values'
import {
  asChoice,
  asCount,
  asList,
  asRecord,
  asText,
  demand,
  demandDistinct,
  ifPresent,
  orNull,
} from '../requests/answer'
import {
  type ControllerRef,
  demandSameController,
  isSameRecord,
  mapControllerOperation,
} from './controller-operation'

export type ControllerSavedLighting = ControllerRef & {
  target: ControllerLightingTarget
  /** 0 while nothing is saved: then `settings` is null and `syncStatus` is "empty". */
  revision: number
  syncStatus: 'empty' | 'pending' | 'in_sync' | 'blocked'
  settings: ControllerPreviewSettings | null
  application?: ControllerLightingApplication
}

type ControllerLightingApplication = {
  kind: 'default' | 'legacy'
  overriddenMemberIds: string[]
}

export type ControllerLightingPreviewAcceptance = {
  accepted: true
  requestId: string
  commandExecutionId: string
}

export type ControllerLastLighting = ControllerRef & {
  target: ControllerLightingTarget
  /** At most one operation of each kind, and one that set the whole lighting. */
  records: ControllerOperation[]
}

export type ControllerLastLightingRequest = ControllerRef & {
  requestId: string
  target: ControllerLightingTarget
}

export function mapPreviewAcceptance(
  answer: unknown,
  request: ControllerLightingRequest,
): ControllerLightingPreviewAcceptance {
  const { accepted, requestId, commandExecutionId } = asRecord(answer)
  demand(accepted === true && requestId === request.requestId)
  return { accepted, requestId: request.requestId, commandExecutionId: asText(commandExecutionId) }
}

/** Keeps members that the app doesn't know. */
export function mapSavedLighting(
  answer: unknown,
  request: ControllerLightingRequest,
): ControllerSavedLighting {
  const lighting = asRecord(answer)
  const target = mapTarget(lighting, request)
  const revision = asCount(lighting.revision)
  const syncStatus = asChoice(lighting.syncStatus, ['empty', 'pending', 'in_sync', 'blocked'])
  const settings = orNull(lighting.settings, parseControllerPreview)
  const isEmpty = revision === 0
  demand(isEmpty === (settings === null) && isEmpty === (syncStatus === 'empty'))
  return {
    ...lighting,
    yardId: request.yardId,
    controllerId: request.controllerId,
    target,
    revision,
    syncStatus,
    settings,
    ...ifPresent(lighting, 'application', (application) => mapApplication(application, target)),
  }
}

function mapApplication(answer: unknown, target: ControllerLightingTarget): ControllerLightingApplication {
  const application = asRecord(answer)
  const overriddenMemberIds = asList(application.overriddenMemberIds).map(controllerBusinessId)
  demandDistinct(overriddenMemberIds)
  demand(target.kind === 'group' || overriddenMemberIds.every((id) => id === target.childDeviceId))
  return {
    ...application,
    kind: asChoice(application.kind, ['default', 'legacy']),
    overriddenMemberIds,
  }
}

export function mapLastLighting(
  answer: unknown,
  request: ControllerLastLightingRequest,
): ControllerLastLighting {
  const { yardId, controllerId } = request
  const lighting = asRecord(answer)
  const target = mapTarget(lighting, request)
  const records = asList(lighting.records).map((record) => mapControllerOperation(record, request))
  demand(records.length <= 5)
  demand(records.every((record) => hasLit(record, target)))
  demandDistinct(records.map(lightingPart))
  demandDistinct(records.map(({ operationId }) => operationId))
  return { yardId, controllerId, target, records }
}

function mapTarget(
  lighting: PlainRecord,
  request: ControllerRef & { target: ControllerLightingTarget },
): ControllerLightingTarget {
  const { yardId, controllerId } = lighting
  demandSameController({ yardId, controllerId }, request)
  const target = parseControllerLightingTarget(lighting.target)
  demand(isSameRecord(target, parseControllerLightingTarget(request.target)))
  return target
}

function hasLit({ terminal, executionStatus, target }: ControllerOperation, lit: ControllerLightingTarget) {
  const isTarget =
    lit.kind === 'child'
      ? target.kind === 'child' && target.childDeviceId === lit.childDeviceId
      : target.kind === 'group' && target.groupId === lit.groupId
  return terminal && executionStatus === 'succeeded' && isTarget
}

/** What of the lighting an operation set. */
function lightingPart({ action }: ControllerOperation): string {
  demand(action.kind !== 'power')
  return action.kind === 'preview' || action.kind === 'effect' ? 'complete' : action.kind
}
