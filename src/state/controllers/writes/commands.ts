// Switches and lights what belongs to a controller. The commands go through the device hub.

import {
  type ControllerActionKind,
  canControlControllerTarget,
  controllerTargetKey,
  type MultiChannelController,
} from '../../../cloud-control'
import {
  type CommandParameters,
  type CommandReceipt,
  type CommandTarget,
  type ControllerCommandAction,
  can,
} from '../../../device-control'
import type { ControllerCommandTarget } from '../../../domain'
import type { ControllersContext } from '../context'
import type { ControllerCommands } from '../contract'
import type { ControllerSession } from '../controller-session'
import { canSetControllerMaster, outputWritesAreBlocked } from '../controller-views'
import { mergeLatestControllerOperations } from '../operation-statuses'
import { runTrackedCommand } from './tracked-command'

export function createControllerCommands(context: ControllersContext): ControllerCommands {
  function open(controllerId: string) {
    const session = context.session()
    const controller = session?.find(controllerId)
    if (!session || !controller) throw new Error('controller_not_found')
    return { session, controller }
  }

  function run<Action extends ControllerCommandAction>(
    session: ControllerSession,
    target: CommandTarget,
    action: Action,
    parameters: CommandParameters[Action],
  ): Promise<CommandReceipt> {
    const { deviceId, endpointId = 'master' } = target
    return runTrackedCommand(context, session, {
      controllerId: deviceId,
      targetKey: `${deviceId}:${endpointId}`,
      fingerprint: JSON.stringify(parameters),
      send: (requestId) => context.hub.getState().execute(target, action, parameters, 'auto', requestId),
    })
  }

  async function control<Action extends PartAction>(
    controllerId: string,
    part: ControllerCommandTarget,
    action: Action,
    parameters: CommandParameters[Action],
  ): Promise<CommandReceipt> {
    const { session, controller } = open(controllerId)
    if (part.kind === 'output') demandFreeOutputs(session, controllerId)
    const { kind, refusal } = partActions[action]
    if (!canControlControllerTarget(controller, context.role(), part, kind)) throw new Error(refusal)
    const target = { deviceId: controllerId, endpointId: controllerTargetKey(part) }
    return run(session, target, action, parameters)
  }

  async function controlGroup<Action extends PartAction>(
    controllerId: string,
    groupId: string,
    action: Action,
    parametersFor: (expectedRevision: number) => CommandParameters[Action],
  ): Promise<CommandReceipt> {
    const expectedRevision = groupRevision(open(controllerId).controller, groupId)
    const group = { kind: 'group', groupId, expectedRevision } as const
    return control(controllerId, group, action, parametersFor(expectedRevision))
  }

  return {
    async setMaster(controllerId, on) {
      const { session, controller } = open(controllerId)
      demandFreeOutputs(session, controllerId)
      if (!canSetControllerMaster(controller, context.role(), session.timedOutKeys)) {
        throw new Error('controller_master_unavailable')
      }
      return run(session, { deviceId: controllerId }, 'controller.power.set', { on })
    },

    setOutput: (controllerId, outputId, on) =>
      control(controllerId, { kind: 'output', outputId }, 'controller.output.power.set', { on }),

    setChild: (controllerId, childDeviceId, on) =>
      control(controllerId, { kind: 'child', childDeviceId }, 'controller.child.power.set', { on }),

    setChildPreview: (controllerId, childDeviceId, settings) =>
      control(controllerId, { kind: 'child', childDeviceId }, 'controller.child.preview.set', { settings }),

    setGroup: (controllerId, groupId, on) =>
      controlGroup(controllerId, groupId, 'controller.group.power.set', (expectedRevision) => ({
        expectedRevision,
        on,
      })),

    setGroupBrightness: (controllerId, groupId, percent) =>
      controlGroup(controllerId, groupId, 'controller.group.brightness.set', (expectedRevision) => ({
        expectedRevision,
        percent,
      })),

    setGroupPreview: (controllerId, groupId, settings) =>
      controlGroup(controllerId, groupId, 'controller.group.preview.set', (expectedRevision) => ({
        expectedRevision,
        settings,
      })),

    setGroupEffect: (controllerId, groupId, recipe) =>
      controlGroup(controllerId, groupId, 'controller.group.effect.set', (expectedRevision) => ({
        expectedRevision,
        recipe,
      })),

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
        !can(context.role(), 'device.control')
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

type PartAction = Exclude<ControllerCommandAction, 'controller.power.set'>

/** What a part must be able to do, and the failure when it can't. */
const partActions: Record<PartAction, { kind: ControllerActionKind; refusal: string }> = {
  'controller.output.power.set': { kind: 'power', refusal: 'controller_output_unavailable' },
  'controller.child.power.set': { kind: 'power', refusal: 'controller_child_unavailable' },
  'controller.child.preview.set': { kind: 'preview', refusal: 'controller_child_preview_unavailable' },
  'controller.group.power.set': { kind: 'power', refusal: 'controller_group_unavailable' },
  'controller.group.brightness.set': {
    kind: 'brightness',
    refusal: 'controller_group_brightness_unavailable',
  },
  'controller.group.preview.set': { kind: 'preview', refusal: 'controller_group_preview_unavailable' },
  'controller.group.effect.set': { kind: 'effect', refusal: 'controller_group_effect_unavailable' },
}

export function groupRevision({ groups }: MultiChannelController, groupId: string): number {
  const revision = groups.find(({ id }) => id === groupId)?.cloud?.revision
  if (revision === undefined) throw new Error('controller_group_not_found')
  return revision
}

function demandFreeOutputs(session: ControllerSession, controllerId: string) {
  if (outputWritesAreBlocked(session, controllerId)) throw new Error('controller_operation_in_progress')
}
