// Switches and lights what belongs to a controller. The commands go through the device hub.

import {
  type ControllerActionKind,
  canControlControllerTarget,
  controllerTargetKey,
  type MultiChannelController,
} from '../../../cloud-control'
import type { CommandReceipt, CommandTarget } from '../../../device-control'
import type { ControllerCommandTarget } from '../../../domain/controller'
import type { PlainRecord } from '../../../domain/plain-values'
import type { ControllersContext } from '../context'
import type { ControllerCommands } from '../contract'
import type { ControllerSession } from '../controller-session'
import { canSetControllerMaster, outputWritesAreBlocked } from '../controller-views'
import { mergeLatestControllerOperations } from '../operation-statuses'
import { runTrackedCommand } from './tracked-command'

/** Its parameters are the command's, in the order in which two of them are compared. */
type Order = { action: string; endpointId?: string; parameters: PlainRecord }

export function createControllerCommands(context: ControllersContext): ControllerCommands {
  function open(controllerId: string) {
    const session = context.session()
    const controller = session?.find(controllerId)
    if (!session || !controller) throw new Error('controller_not_found')
    return { session, controller }
  }

  function run(session: ControllerSession, deviceId: string, order: Order): Promise<CommandReceipt> {
    const { action, endpointId, parameters } = order
    const target: CommandTarget = endpointId === undefined ? { deviceId } : { deviceId, endpointId }
    return runTrackedCommand(context, session, {
      controllerId: deviceId,
      targetKey: `${deviceId}:${endpointId ?? 'master'}`,
      fingerprint: JSON.stringify(parameters),
      send: (requestId) => context.hub.getState().execute(target, action, parameters, 'auto', requestId),
    })
  }

  async function control(
    controllerId: string,
    target: ControllerCommandTarget,
    kind: ControllerActionKind,
    parameters: PlainRecord,
  ): Promise<CommandReceipt> {
    const { session, controller } = open(controllerId)
    if (target.kind === 'output') demandFreeOutputs(session, controllerId)
    if (!canControlControllerTarget(controller, context.role(), target, kind)) {
      throw new Error(refusals[`${target.kind}.${kind}`])
    }
    const action = `controller.${target.kind}.${kind}.set`
    return run(session, controllerId, { action, endpointId: controllerTargetKey(target), parameters })
  }

  async function controlGroup(
    controllerId: string,
    groupId: string,
    kind: ControllerActionKind,
    parameters: PlainRecord,
  ): Promise<CommandReceipt> {
    const expectedRevision = groupRevision(open(controllerId).controller, groupId)
    const target = { kind: 'group', groupId, expectedRevision } as const
    return control(controllerId, target, kind, { expectedRevision, ...parameters })
  }

  return {
    async setMaster(controllerId, on) {
      const { session, controller } = open(controllerId)
      demandFreeOutputs(session, controllerId)
      if (!canSetControllerMaster(controller, context.role(), session.timedOutKeys)) {
        throw new Error('controller_master_unavailable')
      }
      return run(session, controllerId, { action: 'controller.power.set', parameters: { on } })
    },

    setOutput: (controllerId, outputId, on) =>
      control(controllerId, { kind: 'output', outputId }, 'power', { on }),

    setChild: (controllerId, childDeviceId, on) =>
      control(controllerId, { kind: 'child', childDeviceId }, 'power', { on }),

    setChildPreview: (controllerId, childDeviceId, settings) =>
      control(controllerId, { kind: 'child', childDeviceId }, 'preview', { settings }),

    setGroup: (controllerId, groupId, on) => controlGroup(controllerId, groupId, 'power', { on }),

    setGroupBrightness: (controllerId, groupId, percent) =>
      controlGroup(controllerId, groupId, 'brightness', { percent }),

    setGroupPreview: (controllerId, groupId, settings) =>
      controlGroup(controllerId, groupId, 'preview', { settings }),

    setGroupEffect: (controllerId, groupId, recipe) =>
      controlGroup(controllerId, groupId, 'effect', { recipe }),

    async closeObservation(controllerId, operationId) {
      const session = context.session()
      const operation = session
        ?.find(controllerId)
        ?.operations?.find((candidate) => candidate.operationId === operationId)
      const isUnclear = operation && !operation.terminal && operation.executionStatus === 'ambiguous'
      const close = session?.port.closeObservation
      if (
        !session ||
        !close ||
        !isUnclear ||
        operation.target.kind === 'output' ||
        context.role() === 'guest'
      ) {
        throw new Error('controller_observation_close_unavailable')
      }

      const endWrite = session.beginWrite(`${controllerId}:observation:${operationId}`)
      const { yardId } = session
      const requestId = context.createRequestId()
      try {
        await session.withoutReads(async () => {
          const closed = await close({ yardId, controllerId, operationId, requestId })
          session.replace(controllerId, (controller) => ({
            ...controller,
            operations: mergeLatestControllerOperations(controller.operations ?? [], [closed]),
          }))
        })
      } finally {
        endWrite()
      }
    },
  }
}

const refusals: Record<string, string> = {
  'output.power': 'controller_output_unavailable',
  'child.power': 'controller_child_unavailable',
  'child.preview': 'controller_child_preview_unavailable',
  'group.power': 'controller_group_unavailable',
  'group.preview': 'controller_group_preview_unavailable',
  'group.brightness': 'controller_group_brightness_unavailable',
  'group.effect': 'controller_group_effect_unavailable',
}

export function groupRevision({ groups }: MultiChannelController, groupId: string): number {
  const revision = groups.find(({ id }) => id === groupId)?.cloud?.revision
  if (revision === undefined) throw new Error('controller_group_not_found')
  return revision
}

function demandFreeOutputs(session: ControllerSession, controllerId: string) {
  if (outputWritesAreBlocked(session, controllerId)) throw new Error('controller_operation_in_progress')
}
