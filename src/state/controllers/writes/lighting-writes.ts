// Tries out and saves the lighting of a lamp or a group, straight with the cloud.

import { isDeterministicFailure, isRevisionConflict } from '../../../cloud'
import {
  canControlControllerTarget,
  canEditControllerLighting,
  controllerTargetKey,
  type MultiChannelController,
} from '../../../cloud-control'
import {
  type ControllerLightingRequest,
  type ControllerLightingTarget,
  type ControllerPreviewSettings,
  parseControllerLightingRequest,
} from '../../../domain'
import type { ControllersContext } from '../context'
import type { ControllerLightingWrites } from '../contract'
import type { ControllerSession } from '../controller-session'
import { refreshControllerGroups, refreshOutdatedGroups } from '../group-reads'
import { readDetail } from '../reads'
import { groupRevision } from './commands'

type LightingWrite = {
  controllerId: string
  target: ControllerLightingTarget
  settings: ControllerPreviewSettings
  /** Left out for a preview. */
  expectedRevision?: number
}

export function createLightingWrites(context: ControllersContext): ControllerLightingWrites {
  async function write(lightingWrite: LightingWrite) {
    const { controllerId, target } = lightingWrite
    const session = context.session()
    if (session?.pendingGroupChanges.has(controllerId))
      throw new Error('controller_group_request_unconfirmed')
    const controller = session?.find(controllerId)
    const sendLighting = session?.port.lighting
    if (!session || !controller || !sendLighting) throw new Error('controller_lighting_unavailable')
    demandAllowed(context, controller, lightingWrite)

    const targetKey = `${controllerId}:${controllerTargetKey(target)}`
    const endWrite = session.beginWrite(targetKey)
    try {
      const answer = await sendLighting(requestFor(context, session, controller, lightingWrite, targetKey))
      session.demandCurrent()
      return { session, answer, targetKey }
    } catch (failure) {
      if (lightingWrite.expectedRevision !== undefined && isDeterministicFailure(failure)) {
        session.lightingSaves.settle(targetKey)
      }
      if (isRevisionConflict(failure)) refreshOutdatedGroups(context, session, controllerId)
      throw failure
    } finally {
      endWrite()
    }
  }

  return {
    async previewLighting(controllerId, target, settings) {
      const { session, answer } = await write({ controllerId, target, settings })
      if ('revision' in answer) throw new Error('controller_lighting_response_invalid')
      void readUntilLit(context, session, controllerId, target)
      return answer
    },

    async saveLighting(controllerId, target, settings, expectedRevision) {
      const { session, answer, targetKey } = await write({ controllerId, target, settings, expectedRevision })
      if (!('revision' in answer)) throw new Error('controller_lighting_response_invalid')
      session.lightingSaves.settle(targetKey)

      await refreshControllerGroups(context, session, controllerId).catch((failure) =>
        session.keepError(failure),
      )
      session.demandCurrent()
      const groupId = target.kind === 'group' ? target.groupId : undefined
      void session.observation.refresh({ deviceId: controllerId, groupId })
      return answer
    },
  }
}

const pausesMs = [1_000, 2_000, 5_000]

/** Lamps that were off come on with what is tried out, a second or two later. Only the controller's details tell. */
async function readUntilLit(
  context: ControllersContext,
  session: ControllerSession,
  controllerId: string,
  target: ControllerLightingTarget,
) {
  function areLit() {
    const { endpoints = [], groups = [] } = session.find(controllerId) ?? {}
    const lampIds =
      target.kind === 'child'
        ? [target.childDeviceId]
        : (groups.find(({ id }) => id === target.groupId)?.memberIds ?? [])
    return endpoints.every(({ id, on }) => on || !lampIds.includes(id))
  }
  for (const pauseMs of pausesMs) {
    if (areLit()) return
    await context.wait(pauseMs)
    if (session.isOver) return
    await readDetail(context, session, controllerId, false).catch(() => {})
  }
}

function demandAllowed(
  context: ControllersContext,
  controller: MultiChannelController,
  { target, expectedRevision }: LightingWrite,
) {
  const gateTarget =
    target.kind === 'group'
      ? { ...target, expectedRevision: groupRevision(controller, target.groupId) }
      : target
  const isAllowed =
    expectedRevision === undefined
      ? canControlControllerTarget(controller, context.role(), gateTarget, 'preview')
      : canEditControllerLighting(controller, context.role(), gateTarget)
  if (!isAllowed) throw new Error('controller_lighting_unavailable')
}

/** The same save is sent again as it was, until its outcome is known; a preview may run twice. */
function requestFor(
  context: ControllersContext,
  session: ControllerSession,
  controller: MultiChannelController,
  { target, settings, expectedRevision }: LightingWrite,
  targetKey: string,
): ControllerLightingRequest {
  const request = {
    yardId: session.yardId,
    controllerId: controller.id,
    requestId: context.createRequestId(),
    target,
    settings,
    ...(target.kind === 'group' && { groupRevision: groupRevision(controller, target.groupId) }),
  }
  if (expectedRevision === undefined) return { ...request, operation: 'lighting-preview' }

  return session.lightingSaves.begin(targetKey, { settings, expectedRevision }, () =>
    parseControllerLightingRequest({ ...request, operation: 'lighting-save', expectedRevision }),
  )
}
