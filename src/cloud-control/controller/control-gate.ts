// Whether somebody may act on a part of a controller now, and if not, what stands in the way.

import { can } from '../../device-control'
import {
  type ControllerAction,
  type ControllerCommandTarget,
  type ControllerControlAvailability,
  type ControllerOperation,
  type ControllerSnapshotGroup,
  controllerGroupReady,
  controllerOutputIds,
  type YardRole,
} from '../../domain'
import type { MultiChannelController } from './multi-channel-controller'
import { controllerGroupMembers } from './power'
import { controllerTargetKey } from './target-key'

/**
 * Gates look at the kind of an action only, never at its values, so a brightness or colour needn't
 * be known yet to ask.
 */
export type ControllerActionKind = ControllerAction['kind']

/**
 * The reason tells which other fields there are. A childDeviceId marks a blocker that concerns one
 * lamp, and readyGroupLamps relies on that: a reason that gains this field no longer stops the
 * rest of the group.
 */
export type ControllerBlocker =
  | { reason: 'operation_in_progress'; operation: ControllerOperation }
  | {
      reason:
        | 'child_unavailable'
        | 'child_offline'
        | 'child_connection_unknown'
        | 'child_binding_missing'
        | 'child_binding_unconfirmed'
        | 'child_capabilities_unavailable'
      childDeviceId: string
    }
  /** The lamp's id is missing when an output can't do it. */
  | { reason: 'action_unsupported'; childDeviceId?: string }
  | {
      reason:
        | 'permission_required'
        | 'history_unavailable'
        | 'controller_offline'
        | 'controller_connection_unknown'
        | 'group_unavailable'
        | 'group_changed'
        | GroupObstacle
    }

/**
 * These are the states of a group's own setup, kept apart from those of its lamps. groupObstacle
 * picks exactly one of them.
 */
type GroupObstacle =
  | 'group_setup_required'
  | 'group_binding_changed'
  | 'group_sync_failed'
  | 'group_retiring'
  | 'group_sync_pending'
  | 'group_configuration_unconfirmed'

/**
 * Picks the targets of one kind out of the union, so that each helper gets the ids that its kind
 * has.
 */
type Target<Kind extends ControllerCommandTarget['kind']> = Extract<ControllerCommandTarget, { kind: Kind }>

/** Null when nothing does. */
export function controllerControlBlocker(
  controller: MultiChannelController,
  role: YardRole,
  target: ControllerCommandTarget,
  action: ControllerActionKind,
): ControllerBlocker | null {
  // The first obstacle found is the one reported, so the order of the checks is also their rank.
  // Permission comes first: somebody without it learns nothing about running commands or
  // connections.
  if (!can(role, 'device.control')) return { reason: 'permission_required' }
  // A missing history can't rule out a command under way, so it blocks. An empty list passes,
  // which is what atRest makes use of.
  if (!controller.operations) return { reason: 'history_unavailable' }
  const key = controllerTargetKey(target)
  // Targets are compared by key because equal targets may be different objects. As this comes
  // before the connection checks, a running command is reported even when the controller is
  // offline.
  const sameTarget = unfinished(controller, (other) => controllerTargetKey(other) === key)
  if (sameTarget) return sameTarget

  switch (target.kind) {
    case 'output':
      return outputBlocker(controller, target, action)
    case 'child':
      return childBlocker(controller, target, action)
    case 'group':
      return groupBlocker(controller, role, target, action)
  }
}

/** For presses, which wait for their turn: what is on its way to the controller stands in nobody's way. */
export const atRest = (controller: MultiChannelController): MultiChannelController => ({
  ...controller,
  operations: [],
})

export function canControlControllerTarget(
  controller: MultiChannelController,
  role: YardRole,
  target: ControllerCommandTarget,
  action: ControllerActionKind,
): boolean {
  return controllerControlBlocker(controller, role, target, action) === null
}

/**
 * The lamps of a group that can do it now. One that is away keeps none of the others from it, and neither do lamps that
 * haven't heard of their group yet: each obeys by itself. What else stands in the way of the group does.
 */
export function readyGroupLamps(
  controller: MultiChannelController,
  role: YardRole,
  target: Target<'group'>,
  action: ControllerActionKind,
): string[] {
  // The group is asked first, and its answer is then weighed. With lamps A online and B offline it
  // is child_offline for B, which carries a lamp's id, so the filter runs and leaves A. A command
  // under way to either lamp carries no lamp's id, so it empties the list.
  const blocker = controllerControlBlocker(controller, role, target, action)
  if (blocker && !('childDeviceId' in blocker || isUnheard(blocker))) return []
  // A missing group has already returned above as group_unavailable; the fallback only satisfies
  // the types.
  const { memberIds = [] } = findGroup(controller, target.groupId) ?? {}
  return memberIds.filter((childDeviceId) =>
    canControlControllerTarget(controller, role, { kind: 'child', childDeviceId }, action),
  )
}

const isUnheard = ({ reason }: ControllerBlocker) =>
  reason === 'group_sync_pending' || reason === 'group_sync_failed'

/** Whether all outputs can be switched together. */
export function canControlControllerMaster(controller: MultiChannelController, role: YardRole): boolean {
  // The comparison with true also covers a controller without cloud data. One output that is busy
  // or can't be switched is enough to refuse the master switch.
  return (
    controller.cloud?.control?.master === true &&
    controllerOutputIds.every((outputId) =>
      canControlControllerTarget(controller, role, { kind: 'output', outputId }, 'power'),
    )
  )
}

/**
 * Commands to lamps and outputs don't matter here, only those to a group, whichever group it is.
 */
export function canEditControllerGroups(controller: MultiChannelController, role: YardRole): boolean {
  return (
    can(role, 'device.control') &&
    controller.groupSnapshot !== undefined &&
    unfinished(controller, ({ kind }) => kind === 'group') === null
  )
}

/** Saved lighting can be edited while the lamps are away or busy. */
export function canEditControllerLighting(
  controller: MultiChannelController,
  role: YardRole,
  target: ControllerCommandTarget,
  action: ControllerActionKind = 'preview',
): boolean {
  if (!can(role, 'device.control')) return false
  // Neither the connection nor running commands are looked at. What counts is a confirmed binding
  // and a lamp that offers the action.
  const isEditable = (childDeviceId: string) => {
    const lamp = findLamp(controller, childDeviceId)
    return lamp?.topology === 'bound' && lamp.control !== null && offers(lamp.control, action)
  }

  switch (target.kind) {
    case 'output':
      return false
    case 'child':
      return isEditable(target.childDeviceId)
    case 'group': {
      const group = findGroup(controller, target.groupId)
      // A group that isn't found has no revision and fails the first comparison. The length is
      // checked because every() is true for an empty list, which would make a group without lamps
      // editable. The sync state plays no part, so a group that is still pending can be edited.
      return (
        group?.revision === target.expectedRevision &&
        group.memberIds.length > 0 &&
        group.memberIds.every(isEditable)
      )
    }
  }
}

/** The colour temperatures that all lamps of the group can show; null when there are none. */
export function controllerGroupTemperature(
  controller: MultiChannelController,
  groupId: string,
): { minimumKelvin: number; maximumKelvin: number } | null {
  const { memberIds = [] } = controller.groups.find(({ id }) => id === groupId) ?? {}
  const members = controllerGroupMembers(controller, { memberIds })
  // A lamp without a range adds nothing to the list, which makes the list shorter than the
  // members.
  const ranges = members.flatMap(({ temperatureRange }) => temperatureRange ?? [])
  // One lamp without a range therefore leaves the group without a common one. A group of fewer
  // than two lamps has none either, so the minimum and maximum below are never taken of an empty
  // list.
  if (memberIds.length < 2 || ranges.length < memberIds.length) return null
  // The common range runs from the highest minimum to the lowest maximum: 2700 to 6500 K and 3000
  // to 5000 K give 3000 to 5000 K.
  const minimumKelvin = Math.max(...ranges.map(({ min }) => min))
  const maximumKelvin = Math.min(...ranges.map(({ max }) => max))
  // Equal limits still leave one temperature, so they count as a range.
  return minimumKelvin <= maximumKelvin ? { minimumKelvin, maximumKelvin } : null
}

function outputBlocker(
  { online, cloud }: MultiChannelController,
  { outputId }: Target<'output'>,
  action: ControllerActionKind,
): ControllerBlocker | null {
  if (online === 'offline') return { reason: 'controller_offline' }
  if (online !== 'online') return { reason: 'controller_connection_unknown' }
  // Power is the only action that an output knows; the others are unsupported even where the
  // output can be switched.
  const canSwitch = action === 'power' && cloud?.control?.outputs[outputId] === true
  return canSwitch ? null : { reason: 'action_unsupported' }
}

function childBlocker(
  controller: MultiChannelController,
  { childDeviceId }: Target<'child'>,
  action: ControllerActionKind,
): ControllerBlocker | null {
  // A command to any group holds up each lamp of the controller, whether or not the lamp is a
  // member.
  const groupOperation = unfinished(controller, ({ kind }) => kind === 'group')
  if (groupOperation) return groupOperation

  const lamp = findLamp(controller, childDeviceId)
  if (!lamp) return { reason: 'child_unavailable', childDeviceId }
  // Connection, binding and abilities are checked in this order, so an offline lamp whose binding
  // is missing too is reported as offline. States that are neither good nor bad get a reason of
  // their own instead of passing.
  if (lamp.online === 'offline') return { reason: 'child_offline', childDeviceId }
  if (lamp.online !== 'online') return { reason: 'child_connection_unknown', childDeviceId }
  if (lamp.topology === 'missing') return { reason: 'child_binding_missing', childDeviceId }
  if (lamp.topology !== 'bound') return { reason: 'child_binding_unconfirmed', childDeviceId }
  if (!lamp.control) return { reason: 'child_capabilities_unavailable', childDeviceId }
  return offers(lamp.control, action) ? null : { reason: 'action_unsupported', childDeviceId }
}

function groupBlocker(
  controller: MultiChannelController,
  role: YardRole,
  { groupId, expectedRevision }: Target<'group'>,
  action: ControllerActionKind,
): ControllerBlocker | null {
  const group = findGroup(controller, groupId)
  if (!group) return { reason: 'group_unavailable' }
  // The caller names the revision it has seen. If the group has changed since, the command could
  // reach other lamps than the caller meant.
  if (group.revision !== expectedRevision) return { reason: 'group_changed' }
  // Either sign is enough: a group without a blocked reason still has to have its configuration in
  // place.
  if (group.blockedReason !== null || !controllerGroupReady(group.configuration)) {
    return { reason: groupObstacle(group) }
  }

  // Any command to a lamp or a group counts, even to lamps outside this group. Commands to outputs
  // don't.
  const lampOperation = unfinished(controller, ({ kind }) => kind !== 'output')
  if (lampOperation) return lampOperation
  for (const childDeviceId of group.memberIds) {
    // Each lamp goes through the full gate, as if it were addressed alone. This can't run in
    // circles, because a lamp's check never leads back to a group. The first lamp that is blocked
    // ends the search.
    const blocker = controllerControlBlocker(controller, role, { kind: 'child', childDeviceId }, action)
    if (blocker) return blocker
  }
  return null
}

/**
 * Several signs can be present at once, and the earlier line wins: missing ownership with the
 * status failed gives group_setup_required, as a new sync alone is not what is reported. The last
 * line takes what remains, such as a status of ready with revision 4 wanted but 3 applied.
 */
function groupObstacle({ blockedReason, configuration: { status } }: ControllerSnapshotGroup): GroupObstacle {
  if (blockedReason === 'membership_ownership_required') return 'group_setup_required'
  if (blockedReason === 'membership_binding_changed') return 'group_binding_changed'
  if (blockedReason === 'membership_failed' || status === 'failed') return 'group_sync_failed'
  if (status === 'retiring') return 'group_retiring'
  if (blockedReason === 'membership_pending' || status === 'pending') return 'group_sync_pending'
  return 'group_configuration_unconfirmed'
}

/**
 * Without a history this finds nothing. controllerControlBlocker has turned such a controller away
 * before it asks.
 */
function unfinished(
  { operations = [] }: MultiChannelController,
  concerns: (target: ControllerCommandTarget) => boolean,
): ControllerBlocker | null {
  // The first match in the order of the list is reported; others that are also unfinished stay
  // unmentioned.
  const operation = operations.find(({ terminal, target }) => !terminal && concerns(target))
  return operation ? { reason: 'operation_in_progress', operation } : null
}

/**
 * Gives the cloud's data about the lamp, not the view itself, so a lamp without such data looks
 * the same as one that isn't there.
 */
const findLamp = ({ endpoints }: MultiChannelController, childDeviceId: string) =>
  endpoints.find(({ id }) => id === childDeviceId)?.cloud

const findGroup = ({ groups }: MultiChannelController, groupId: string) =>
  groups.find(({ id }) => id === groupId)?.cloud

/**
 * Two actions need a translation: temperature is a range or null instead of a yes or no, and
 * stop-effect is spelled differently in the abilities. The remaining kinds are looked up under
 * their own names, so a new kind needs a field of the same name or a line here.
 */
function offers(control: ControllerControlAvailability, action: ControllerActionKind): boolean {
  if (action === 'temperature') return control.temperature !== null
  return action === 'stop-effect' ? control.stopEffect : control[action]
}
