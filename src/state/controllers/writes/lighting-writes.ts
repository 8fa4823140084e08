// Tries out and saves the lighting of a lamp or a group, straight with the cloud.

import {
  CorvaneError,
  isBackendOutOfReach,
  isDeterministicFailure,
  isRevisionConflict,
  isUnsent,
  refusedMeanwhile,
} from '../../../cloud'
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
  type ControllerLightReport,
  type ControllerPreviewSettings,
  lightHueToLevel,
  lightKelvinToMireds,
  lightPercentToLevel,
  parseControllerLightingRequest,
} from '../../../domain'
import { within } from '../../../platform/wait'
import type { ControllersContext } from '../context'
import type { ControllerLightingWrites } from '../contract'
import { groupRevision } from '../controller-groups'
import { type CommandedPart, powerOf, wishKeysOf } from '../controller-parts'
import type { ControllerSession } from '../controller-session'
import { refreshControllerGroups, refreshOutdatedGroups } from '../group-reads'
import { noteLoss } from '../reads'
import { silenceMs, untilRead } from './carry-out'
import { lookOf } from './commands'
import { isWholeGroup, readyLamps } from './switch-group'
import { tellEach } from './tell-each'

/**
 * Sends lighting to the cloud in two ways that share `write`, told apart by `expectedRevision`:
 * without it the request is a preview, with it a save. A preview runs as a wish of the hub, may be
 * split into single lamps, and succeeds once the controller's details show the light. A save goes
 * out as one request, which the session's `lightingSaves` holds under the target key until it's
 * settled. For both, `write` checks permission, sends, and repeats once after a revision conflict
 * if the group still has the same lamps.
 */
type LightingWrite = {
  controllerId: string
  target: ControllerLightingTarget
  settings: ControllerPreviewSettings
  /** Left out for a preview. */
  expectedRevision?: number
}

export function createLightingWrites(context: ControllersContext): ControllerLightingWrites {
  async function write(lightingWrite: LightingWrite, mayTryAgain = true) {
    const { controllerId, target } = lightingWrite
    const session = context.session()
    const controller = session?.find(controllerId)
    const sendLighting = session?.port.lighting
    if (!session || !controller || !sendLighting) throw new Error('controller_lighting_unavailable')
    // This runs again on a retry, because `write` starts over with the controller as it's known by
    // then.
    demandAllowed(context, controller, lightingWrite)

    const targetKey = `${controllerId}:${controllerTargetKey(target)}`
    try {
      const request = requestFor(context, session, controller, lightingWrite, targetKey)
      const answer = await sendLighting(request).catch(noteLoss(context, controllerId))
      // The session may have been replaced while the cloud was answering, so this comes before the
      // answer is used.
      session.demandCurrent()
      return { session, answer, targetKey }
    } catch (failure) {
      // A save that certainly failed is let go, so that the next one for this target is built
      // anew. After another failure it stays held, as the cloud may have carried it out. A preview
      // holds nothing.
      if (lightingWrite.expectedRevision !== undefined && isDeterministicFailure(failure)) {
        session.lightingSaves.settle(targetKey)
      }
      if (!isRevisionConflict(failure)) throw failure
      await refreshOutdatedGroups(context, session, controllerId)
      // Looked up again after the refresh: `controller` is still the state from before, and
      // `isRenewed` compares the two.
      const now = session.find(controllerId)
      // Somebody has changed the group. With the same lamps, it's still the one that was meant.
      const isStillMeant = mayTryAgain && now && isRenewed(controller, now, target)
      if (isStillMeant) return write(lightingWrite, false)
      throw failure
    }
  }

  return {
    async previewLighting(controllerId, target, settings) {
      const session = context.session()
      const controller = session?.find(controllerId)
      if (!session || !controller) throw new Error('controller_lighting_unavailable')
      const part = controllerTargetKey(target)
      const keys = wishKeysOf(controller, part)
      const { ask } = context.hub.getState()
      // `taken` travels inside an object, because a bare promise returned from an async function
      // would be awaited there. So the cloud's answer and the lamps' reports can be waited for
      // separately.
      const { answer, taken, isNewest } = await ask(keys, lookOf(settings), async (wish) => {
        // The reports from before sending, which later ones are compared with. Taken any later,
        // they could already hold the news of a quick lamp.
        const before = session.find(controllerId) ?? controller
        const hasTaken = (now: MultiChannelController) => {
          // More lamps may have been found dead: those that can obey count.
          const obedient = keys.filter((key) => wishKeysOf(now, part).includes(key))
          return (
            powerOf(now, obedient) === 'on' &&
            obedient.every((key) => showsNews(lightOf(before, key), lightOf(now, key), settings))
          )
        }
        const follow = () => {
          const taken = readUntil(hasTaken, context, session, controllerId, part)
          wish.staysOpenUntil(taken)
          return taken
        }
        try {
          const answers = await tellEach(
            reachedTargets(context, before, target),
            async (reached) => {
              wish.confirm()
              // A lost request comes back as a value. A rejection would end the `Promise.all` in
              // `tellEach`, and with it the chance to send that one again.
              const written = await write({ controllerId, target: reached, settings }).catch(keepLost)
              if (written instanceof CorvaneError) return written
              if ('revision' in written.answer) throw new Error('controller_lighting_response_invalid')
              return written.answer
            },
            (answer) => answer instanceof CorvaneError,
          )
          // A lamp that is still lost after the repeats fails the whole preview. Otherwise the
          // first answer stands for all of them.
          const [answer] = answers.map(unlessLost)
          return { answer, taken: follow(), isNewest: wish.isNewest }
        } catch (failure) {
          // The lamps may change although no answer came, so they're still watched and the wish
          // stays open meanwhile. After a certain refusal, or a request that never left, there's
          // nothing to watch for.
          const mayHaveArrived =
            failure instanceof CorvaneError && !isDeterministicFailure(failure) && !isUnsent(failure)
          if (mayHaveArrived) void follow()
          throw isRevisionConflict(failure) ? refusedMeanwhile('changed_before_press', failure) : failure
        }
      })
      if (!answer) throw new Error('controller_lighting_unavailable')
      try {
        await within(silenceMs, taken, refused)
      } catch (failure) {
        // A newer wish changes what the lamps show, so the missing light is no refusal then.
        throw isNewest() ? failure : outdatedWish()
      }
      return answer
    },

    async saveLighting(controllerId, target, settings, expectedRevision) {
      const { session, answer, targetKey } = await write({ controllerId, target, settings, expectedRevision })
      // Checked before settling: if the answer has the wrong shape, the save stays held under its
      // key.
      if (!('revision' in answer)) throw new Error('controller_lighting_response_invalid')
      session.lightingSaves.settle(targetKey)

      // The save has succeeded by now, so a failed refresh is kept in the session and doesn't fail
      // it.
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

/**
 * Other failures are thrown on, which makes `tellEach` reject without another round.
 */
function keepLost(failure: unknown): CorvaneError {
  if (failure instanceof CorvaneError && isBackendOutOfReach(failure)) return failure
  throw failure
}

function unlessLost<Answer>(answer: Answer | CorvaneError): Answer {
  if (answer instanceof CorvaneError) throw answer
  return answer
}

/**
 * Without a new revision, a retry would meet the same conflict. A single lamp has no group here,
 * so its conflicts aren't retried. Member ids are compared in order: `a,b` that has become `b,a`
 * counts as changed.
 */
function isRenewed(
  before: MultiChannelController,
  now: MultiChannelController,
  target: ControllerLightingTarget,
): boolean {
  const groupOf = ({ groups }: MultiChannelController) =>
    groups.find(({ id }) => target.kind === 'group' && id === target.groupId)
  const [known, found] = [groupOf(before), groupOf(now)]
  if (!known || !found || known.cloud?.revision === found.cloud?.revision) return false
  return String(known.memberIds) === String(found.memberIds)
}

/**
 * Each pause comes before a read, so the reads start no sooner than 1, 3 and 8 seconds in, and
 * later by what the reads before them took.
 */
const pausesMs = [1_000, 2_000, 5_000]

/** As for a switch, a dead lamp doesn't keep the others of its group from it. */
function reachedTargets(
  context: ControllersContext,
  controller: MultiChannelController,
  target: ControllerLightingTarget,
): ControllerLightingTarget[] {
  if (target.kind === 'child') return [target]
  const { groupId } = target
  const lampIds = readyLamps(context, controller, groupId, 'preview')
  // Without a ready lamp the group itself stays the target, and `demandAllowed` decides about it.
  // So the list is never empty.
  if (lampIds.length === 0 || isWholeGroup(context, controller, groupId, 'preview')) return [target]
  return lampIds.map((childDeviceId) => ({ kind: 'child', childDeviceId }))
}

/**
 * For lamp `l2` of controller `c1` the key is `c1:child:l2`. An unknown lamp gives null just like
 * one without a report, and `showsNews` waits for neither.
 */
const lightOf = ({ id: controllerId, endpoints }: MultiChannelController, key: string) =>
  endpoints.find(({ id }) => key === `${controllerId}:child:${id}`)?.cloud?.reported?.light ?? null

/** A lamp that has taken what is tried out reports its light anew, unless it looked like that before. */
function showsNews(
  before: ControllerLightReport | null,
  now: ControllerLightReport | null,
  settings: ControllerPreviewSettings,
): boolean {
  // Any difference counts as news, even in a value that wasn't asked for.
  if (!now || JSON.stringify(now) !== JSON.stringify(before)) return true
  // From here on the report is unchanged, so it has to match the wish already. Trying the same
  // white at 40 percent twice can pass this way, though the second try changes nothing.
  if (now.level.value !== lightPercentToLevel(settings.brightness)) return false
  if (settings.mode === 'cct') return now.temperatureMireds.value === lightKelvinToMireds(settings.kelvin)
  const [color] = settings.colors
  // Where colours move, nobody knows which one is reported.
  return settings.mode !== 'single' || !color || now.hue.value === lightHueToLevel(color.hue)
}

/** Lamps show what is tried out a second or two later. Only the controller's details tell. */
async function readUntil(
  isSo: (controller: MultiChannelController) => boolean,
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
    // A controller that has gone from the session ends the wait without a refusal.
    if (!controller || isSo(controller)) return
  }
  throw refused()
}

const refused = () => new Error('controller_lighting_refused')

function demandAllowed(
  context: ControllersContext,
  controller: MultiChannelController,
  { target, expectedRevision }: LightingWrite,
) {
  // The gate gets the group's revision as the controller has it now. The `expectedRevision` of a
  // save only goes into the request.
  const gateTarget =
    target.kind === 'group'
      ? { ...target, expectedRevision: groupRevision(controller, target.groupId) }
      : target
  // A preview is judged by the controller at rest, a save by the controller as it stands.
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

  // The request id made above counts only if the function is called. A save held from before keeps
  // its first id.
  return session.lightingSaves.begin(targetKey, { settings, expectedRevision }, () =>
    parseControllerLightingRequest({ ...request, operation: 'lighting-save', expectedRevision }),
  )
}
