// Tries out and saves the lighting of a lamp or a group, straight with the cloud.

import { CorvaneError, isDeterministicFailure, isRevisionConflict } from '../../../cloud'
import {
  atRest,
  canControlControllerTarget,
  canEditControllerLighting,
  controllerTargetKey,
  type MultiChannelController,
} from '../../../cloud-control'
import { outdatedWish } from '../../../device-hub'
import {
  type ControllerLightingRequest,
  type ControllerLightingTarget,
  type ControllerPreviewSettings,
  parseControllerLightingRequest,
} from '../../../domain'
import { within } from '../../../platform/wait'
import type { ControllersContext } from '../context'
import type { ControllerLightingWrites } from '../contract'
import { type CommandedPart, partPower, wishKeysOf } from '../controller-parts'
import type { ControllerSession } from '../controller-session'
import { refreshControllerGroups, refreshOutdatedGroups } from '../group-reads'
import { silenceMs, untilRead } from './carry-out'
import { groupRevision, lookOf } from './commands'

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
    const controller = session?.find(controllerId)
    const sendLighting = session?.port.lighting
    if (!session || !controller || !sendLighting) throw new Error('controller_lighting_unavailable')
    demandAllowed(context, controller, lightingWrite)

    const targetKey = `${controllerId}:${controllerTargetKey(target)}`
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
    }
  }

  return {
    async previewLighting(controllerId, target, settings) {
      const session = context.session()
      const controller = session?.find(controllerId)
      if (!session || !controller) throw new Error('controller_lighting_unavailable')
      const part = controllerTargetKey(target)
      const wasLit = partPower(controller, part) === 'on'
      const keys = wishKeysOf(controller, part)
      const { ask } = context.hub.getState()
      const { answer, lit, isNewest } = await ask(keys, lookOf(settings), async (wish) => {
        const follow = () => {
          const lit = readUntilLit(context, session, controllerId, part)
          wish.staysOpenUntil(lit)
          return lit
        }
        try {
          const { answer } = await write({ controllerId, target, settings })
          if ('revision' in answer) throw new Error('controller_lighting_response_invalid')
          return { answer, lit: follow(), isNewest: wish.isNewest }
        } catch (failure) {
          if (failure instanceof CorvaneError && !isDeterministicFailure(failure)) void follow()
          throw failure
        }
      })
      if (wasLit) return answer
      try {
        await within(silenceMs, lit, silent)
      } catch (failure) {
        throw isNewest() ? failure : outdatedWish()
      }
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

/** Lamps come on with what is tried out, a second or two later. Only the controller's details tell. */
async function readUntilLit(
  context: ControllersContext,
  session: ControllerSession,
  controllerId: string,
  part: CommandedPart,
) {
  await session.until(() => !session.isCommanded(controllerId, part))
  for (const pauseMs of pausesMs) {
    await context.wait(pauseMs)
    await untilRead(context, session, controllerId)
    const controller = session.find(controllerId)
    if (!controller || partPower(controller, part) === 'on') return
  }
  throw silent()
}

const silent = () => new Error('controller_silent')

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
      ? canControlControllerTarget(atRest(controller), context.role(), gateTarget, 'preview')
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
