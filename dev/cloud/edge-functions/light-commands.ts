import { createHash } from 'node:crypto'
import { type Call, enterYard, type Operation, once, oneOfSeveral } from '../call'
import { type DeviceCommand, sendCommand, stateOf } from '../devices/deliveries'
import { isOnline, type LightState } from '../devices/devices'
import {
  compatibleStrip,
  controlState,
  findStrip,
  reportedPower,
  storedScenes,
  stripChange,
} from '../devices/strip-controls'
import { anything, count, optional, readFields, record, type Shape, text, uuid } from '../fields'
import { Refusal } from '../refusal'

const stripFields = { operation: text, yardId: uuid, deviceId: uuid, requestId: uuid }

export const lightCommands = oneOfSeveral('operation', {
  setPower: command({ parameters: record }),
  setBrightness: command({ parameters: record }),
  setGlobalColor: command({ parameters: record }),
  paintSegments: command({
    parameters: record,
    compatibility: optional(compatibleStrip),
    sourceEffect: optional(record),
  }),
  applyPreset: command({ key: text, catalogRevision: text, parameters: record }),
  applyRecipe: command({
    recipe: anything,
    compatibility: compatibleStrip,
    sourceEffect: optional(record),
  }),
  configureMusic: command({ configuration: anything }),
  stopColorShow: command({}),

  refreshStripRecipe: question({}),
  querySceneMembership: question({ groupId: count }),
  queryScene: question({ scene: record }),

  getStripQueryResult(body, call) {
    const { yardId, deviceId, commandExecutionId } = readFields(body, {
      ...stripFields,
      commandExecutionId: text,
    })
    enterYard(call, yardId, 'guest')
    const command = findCommand(call, commandExecutionId)
    const state = stateOf(command, call.now)
    if (state === 'pending') return { commandExecutionId, status: 'pending', kind: null }
    if (state !== 'succeeded') {
      return { commandExecutionId, status: 'failed', kind: null, errorCode: 'cloud_control_unavailable' }
    }
    const { recipe } = findStrip(call, yardId, deviceId).state
    return { commandExecutionId, status: 'succeeded', ...answerQuestion(command, recipe) }
  },

  getControlState(body, call) {
    const { yardId, deviceId } = readFields(body, { ...stripFields, contractRevision: optional(text) })
    enterYard(call, yardId, 'guest')
    return controlState(findStrip(call, yardId, deviceId))
  },

  getStatus(body, call) {
    const { commandExecutionId } = readFields(body, {
      operation: text,
      commandExecutionId: text,
      requestId: uuid,
    })
    const command = findCommand(call, commandExecutionId)
    const status = stateOf(command, call.now)
    const strip = findStrip(call, command.yardId, command.deviceId)
    return {
      commandExecutionId,
      status,
      connectorStatus: isOnline(call, strip) ? status : 'offline',
      reportedPower: reportedPower(strip),
    }
  },
})

/** The shape is that of the members beside the strip. */
function command(shape: Shape): Operation {
  return once((body, call) => {
    const { operation, yardId, deviceId } = readFields(body, { ...shape, ...stripFields })
    enterYard(call, yardId, 'user')
    const strip = findStrip(call, yardId, deviceId)
    const state = stripChange(operation, { ...body, ...(body.parameters as object | undefined) })
    return accepted(sendCommand(call, strip, [{ deviceId, state }]))
  })
}

/** The strip answers later, so a question is accepted like a command. */
function question(shape: Shape): Operation {
  return once((body, call) => {
    const { yardId, deviceId } = readFields(body, { ...shape, ...stripFields })
    enterYard(call, yardId, 'guest')
    const asked = sendCommand(call, findStrip(call, yardId, deviceId), [])
    return accepted(Object.assign(asked, { question: body }))
  })
}

const accepted = ({ id }: DeviceCommand) => ({ commandExecutionId: id, status: 'accepted' })

function findCommand(call: Call, commandId: string): DeviceCommand {
  const command = call.world.commands.find(({ id }) => id === commandId)
  if (!command) throw new Refusal(404, 'not_found', 'No such command')
  enterYard(call, command.yardId, 'guest')
  return command
}

function answerQuestion({ id, question = {} }: DeviceCommand, recipe: LightState['recipe']) {
  const { operation, groupId, scene } = question
  switch (operation) {
    case 'querySceneMembership':
      return { kind: 'membership', membership: { groupId, sceneIds: storedScenes[Number(groupId)] ?? [] } }
    case 'queryScene': {
      const hash = createHash('sha256').update(JSON.stringify(scene)).digest('hex')
      return { kind: 'scene', scene: { ref: scene, source: { commandExecutionId: id, hash } } }
    }
    default: {
      const status = recipe ? 'editable' : 'unavailable'
      return { kind: 'recipe', recipeState: { status, recipe, reason: null, snapshot: null } }
    }
  }
}
