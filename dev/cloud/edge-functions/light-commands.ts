/*
 * Sends commands and questions to light strips and tells what has become of them. Both are
 * accepted at once with a command id, with which the client asks again later. A question travels
 * as a command without changes and carries the request along, and its answer is put together only
 * when the result is fetched after success. The state of a command follows from the time of
 * asking.
 */
import { createHash } from 'node:crypto'
import type { LightCommandAccepted, LightCommandStatus, StripQueryResult } from '../../../src/cloud'
import type { PlainRecord } from '../../../src/domain'
import { type Call, enterYard, type Operation, once, oneOfSeveral } from '../call'
import { type DeviceCommand, sendCommand, stateOf } from '../devices/deliveries'
import { isOnline, type LightState } from '../devices/devices'
import { controlState, findStrip, storedScenes, stripReports } from '../devices/strip-controls'
import { type StripOperation, stripOperations } from '../devices/strip-operations'
import { asCount, asRecord, asUuid, asVisibleText, ifPresent, readFields, type Shape } from '../fields'
import { Refusal } from '../refusal'

const stripFields = { operation: asVisibleText, yardId: asUuid, deviceId: asUuid, requestId: asUuid }

/**
 * The strip operations are spread in first, so a member written out below would win over one of
 * the same name.
 */
export const lightCommands = oneOfSeveral('operation', {
  ...Object.fromEntries(Object.entries(stripOperations).map(([name, told]) => [name, command(told)])),

  refreshStripRecipe: question({}),
  querySceneMembership: question({ groupId: asCount }),
  queryScene: question({ scene: asRecord }),

  getStripQueryResult(body, call): StripQueryResult {
    const { yardId, deviceId, commandExecutionId } = readFields(body, {
      ...stripFields,
      commandExecutionId: asVisibleText,
    })
    enterYard(call, yardId, 'guest')
    const command = findCommand(call, commandExecutionId)
    const state = stateOf(command, call.now)
    if (state === 'pending') return { commandExecutionId, status: 'pending', kind: null }
    // Anything neither pending nor succeeded is reported as failed, an ambiguous outcome included.
    if (state !== 'succeeded') {
      return { commandExecutionId, status: 'failed', kind: null, errorCode: 'cloud_control_unavailable' }
    }
    // The recipe is the one the strip has when the result is fetched, not the one it had when the
    // question was put.
    const { recipe } = findStrip(call, yardId, deviceId).state
    return { commandExecutionId, status: 'succeeded', ...answerQuestion(command, recipe) }
  },

  getControlState(body, call) {
    const { yardId, deviceId } = readFields(body, {
      ...stripFields,
      contractRevision: ifPresent(asVisibleText),
    })
    enterYard(call, yardId, 'guest')
    return controlState(findStrip(call, yardId, deviceId))
  },

  getStatus(body, call) {
    const { commandExecutionId } = readFields(body, {
      operation: asVisibleText,
      commandExecutionId: asVisibleText,
      requestId: asUuid,
    })
    // The request carries only a command id; yard and strip are taken from the command that is
    // found.
    const command = findCommand(call, commandExecutionId)
    const status = stateOf(command, call.now)
    const strip = findStrip(call, command.yardId, command.deviceId)
    return {
      commandExecutionId,
      status,
      connectorStatus: isOnline(call, strip) ? status : 'offline',
      ...stripReports(strip),
    } satisfies LightCommandStatus
  },
})

function command({ shape, change }: StripOperation): Operation {
  return once((body, call) => {
    // The strip's fields are spread last, so an operation's own shape can't replace how yard and
    // device are read.
    const { yardId, deviceId } = readFields(body, { ...shape, ...stripFields })
    enterYard(call, yardId, 'user')
    const strip = findStrip(call, yardId, deviceId)
    // The parameters are laid over the body, so the change finds all its values on one level.
    // Where a name is in both, the one from the parameters counts: level 10 beside parameters with
    // level 40 gives 40. Without parameters the body stands as it is.
    const state = change({ ...body, ...(body.parameters as object | undefined) })
    return accepted(sendCommand(call, strip, [{ deviceId, state }]))
  })
}

/** The strip answers later, so a question is accepted like a command. The shape is that of the members beside the strip. */
function question(shape: Shape): Operation {
  return once((body, call) => {
    const { yardId, deviceId } = readFields(body, { ...shape, ...stripFields })
    enterYard(call, yardId, 'guest')
    // The empty list makes it a command that changes no device, so a guest may ask where a command
    // takes a user.
    const asked = sendCommand(call, findStrip(call, yardId, deviceId), [])
    // The whole request is kept on the command, because answerQuestion later needs its operation
    // and the group or scene asked about.
    return accepted(Object.assign(asked, { question: body }))
  })
}

const accepted = ({ id }: DeviceCommand): LightCommandAccepted => ({
  commandExecutionId: id,
  status: 'accepted',
})

/**
 * The yard is known only from the command, so the role is checked after the search. Every caller
 * gets a command whose yard the account may look into.
 */
function findCommand(call: Call, commandId: string): DeviceCommand {
  const command = call.world.commands.find(({ id }) => id === commandId)
  if (!command) throw new Refusal(404, 'not_found', 'No such command')
  enterYard(call, command.yardId, 'guest')
  return command
}

/**
 * A command without a question has an empty one here and falls through to the recipe, as
 * refreshStripRecipe does.
 */
function answerQuestion(
  { id, question = {} }: DeviceCommand,
  recipe: LightState['recipe'],
): PlainRecord & Pick<StripQueryResult, 'kind' | 'recipeState'> {
  const { operation, groupId, scene } = question
  switch (operation) {
    case 'querySceneMembership':
      // A group with no stored scenes gives an empty list and not a refusal.
      return { kind: 'membership', membership: { groupId, sceneIds: storedScenes[Number(groupId)] ?? [] } }
    case 'queryScene': {
      // The hash is taken over the JSON text, so the same scene with its members in another order
      // gives another hash.
      const hash = createHash('sha256').update(JSON.stringify(scene)).digest('hex')
      return { kind: 'scene', scene: { ref: scene, source: { commandExecutionId: id, hash } } }
    }
    default: {
      const known = { reason: null, snapshot: null }
      // Both branches carry the recipe, and it is its presence that decides between editable and
      // unavailable.
      const recipeState = recipe
        ? { ...known, status: 'editable' as const, recipe }
        : { ...known, status: 'unavailable' as const, recipe }
      return { kind: 'recipe', recipeState }
    }
  }
}
