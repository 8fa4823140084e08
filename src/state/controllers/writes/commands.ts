// Switches and lights what belongs to a controller. The commands go through the device hub.

import {
  atRest,
  type ControllerActionKind,
  canControlControllerTarget,
  controllerTargetKey,
} from '../../../cloud-control'
import {
  type CommandParameters,
  type CommandReceipt,
  type ControllerCommandAction,
  can,
} from '../../../device-control'
import type { Wished } from '../../../device-hub'
import type { ControllerCommandTarget, ControllerPreviewSettings } from '../../../domain'
import type { ControllersContext } from '../context'
import type { ControllerCommands } from '../contract'
import { groupRevision } from '../controller-groups'
import { canSetControllerMaster } from '../controller-views'
import { mergeLatestControllerOperations } from '../operation-statuses'
import { carryOut } from './carry-out'
import { switchGroup } from './switch-group'

export function createControllerCommands(context: ControllersContext): ControllerCommands {
  // Hands carryOut a `send` that runs when the press gets its turn, and a second time if the group
  // had changed but kept its lamps. Whatever depends on the controller's state therefore belongs
  // inside `send`, which is given the controller as it is then.
  function control<Action extends PartAction>(
    controllerId: string,
    target: ControllerCommandTarget,
    wished: Wished,
    action: Action,
    parameters: CommandParameters[Action],
  ): Promise<CommandReceipt> {
    // The same key serves as the part that carryOut follows and as the endpoint the command is
    // addressed to.
    const endpointId = controllerTargetKey(target)
    return carryOut(context, {
      controllerId,
      part: endpointId,
      wished,
      async send(controller, requestId, wish) {
        // A group may have changed while the press waited for its turn.
        const revision =
          target.kind === 'group' ? { expectedRevision: groupRevision(controller, target.groupId) } : {}
        // Ability and role are checked when sending, not when pressing, as both may change during
        // the wait. Throwing here fails the press before the command reaches the hub.
        const { kind, refusal } = partActions[action]
        if (
          !canControlControllerTarget(atRest(controller), context.role(), { ...target, ...revision }, kind)
        ) {
          throw new Error(refusal)
        }
        const { execute } = context.hub.getState()
        // The revision must come last to replace the placeholder: { expectedRevision: 0, percent:
        // 40 } and { expectedRevision: 7 } give revision 7 with 40 percent. For outputs and lamps
        // it's empty and adds nothing.
        const command = { ...parameters, ...revision }
        return execute({ deviceId: controllerId, endpointId }, action, command, 'auto', requestId, wish)
      },
    })
  }

  return {
    // The master switch has no target of its own kind, so it doesn't go through `control`: it has
    // its own check, and its command names the device without an endpoint.
    setMaster: (controllerId, on) =>
      carryOut(context, {
        controllerId,
        part: 'master',
        wished: { on },
        async send(controller, requestId, wish) {
          if (!canSetControllerMaster(controller, context.role())) {
            throw new Error('controller_master_unavailable')
          }
          const { execute } = context.hub.getState()
          const target = { deviceId: controllerId }
          return execute(target, 'controller.power.set', { on }, 'auto', requestId, wish)
        },
      }),

    setOutput: (controllerId, outputId, on) =>
      control(controllerId, { kind: 'output', outputId }, { on }, 'controller.output.power.set', { on }),

    setChild: (controllerId, childDeviceId, on) =>
      control(controllerId, lamp(childDeviceId), { on }, 'controller.child.power.set', { on }),

    // The wish is marked as a look, so its success is judged by the statuses of its operations.
    // That the lamp is on wouldn't show that it took these settings.
    setChildPreview: (controllerId, childDeviceId, settings) =>
      control(controllerId, lamp(childDeviceId), lookOf(settings), 'controller.child.preview.set', {
        settings,
      }),

    setGroup: (controllerId, groupId, on) => switchGroup(context, controllerId, groupId, on),

    // This wish says nothing about `on`, so here too the operations' statuses decide whether it
    // was obeyed, not the power of the lamps.
    setGroupBrightness: (controllerId, groupId, percent) =>
      control(controllerId, group(groupId), { brightness: percent }, 'controller.group.brightness.set', {
        ...anyRevision,
        percent,
      }),

    setGroupPreview: (controllerId, groupId, settings) =>
      control(controllerId, group(groupId), lookOf(settings), 'controller.group.preview.set', {
        ...anyRevision,
        settings,
      }),

    setGroupEffect: (controllerId, groupId, recipe) =>
      control(controllerId, group(groupId), lookOf(recipe), 'controller.group.effect.set', {
        ...anyRevision,
        recipe,
      }),

    // Ends the watch on an operation whose outcome is unclear. It doesn't go through carryOut, as
    // nothing is switched: the port is asked directly and the operation it returns is merged into
    // the controller's list.
    async closeObservation(controllerId, operationId) {
      const session = context.session()
      const operation = session
        ?.find(controllerId)
        ?.operations?.find((candidate) => candidate.operationId === operationId)
      // An operation that is terminal, or has any status other than ambiguous, is refused below,
      // and so is one that isn't in the list.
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

      // The key contains the operation, so closing one is told apart from closing another on the
      // same controller. The `finally` below ends the write after a failure as well, or it would
      // stay marked as running.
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

/** Replaced by the group's revision when the command leaves. */
const anyRevision = { expectedRevision: 0 }

const lamp = (childDeviceId: string) => ({ kind: 'child', childDeviceId }) as const
/**
 * Carries the placeholder revision because the target's type asks for one; `control` lays the real
 * revision over it before the check.
 */
const group = (groupId: string) => ({ kind: 'group', groupId, ...anyRevision }) as const

/** Lamps come on with what they're given. */
export const lookOf = ({ brightness }: Pick<ControllerPreviewSettings, 'brightness'>): Wished => ({
  on: true,
  look: true,
  brightness,
})

/**
 * The two power commands left out don't pass through `control`. As partActions is a Record over
 * this type, a new command action doesn't compile until it has an entry there or is excluded here.
 */
type PartAction = Exclude<ControllerCommandAction, 'controller.power.set' | 'controller.group.power.set'>

/** What a part must be able to do, and the failure when it can't. */
const partActions: Record<PartAction, { kind: ControllerActionKind; refusal: string }> = {
  'controller.output.power.set': { kind: 'power', refusal: 'controller_output_unavailable' },
  'controller.child.power.set': { kind: 'power', refusal: 'controller_child_unavailable' },
  'controller.child.preview.set': { kind: 'preview', refusal: 'controller_child_preview_unavailable' },
  'controller.group.brightness.set': {
    kind: 'brightness',
    refusal: 'controller_group_brightness_unavailable',
  },
  'controller.group.preview.set': { kind: 'preview', refusal: 'controller_group_preview_unavailable' },
  'controller.group.effect.set': { kind: 'effect', refusal: 'controller_group_effect_unavailable' },
}
