// A controller keeps weekly on and off times for its outputs. Here they become schedules of the app, and back.

import {
  type ControllerOutputId,
  type ControllerSchedule,
  type ControllerScheduleSyncStatus,
  controllerOutputIds,
  GardenError,
  isOneOf,
  parseControllerSchedule,
  type RepeatRule,
  type ScheduleAction,
  type ScheduleDefinition,
  type ScheduleDeliveryBinding,
  type ScheduleTargetRef,
  type StoredControllerSchedule,
} from '../../../domain'

type ControllerScheduleTarget = { controllerId: string; outputIds: ControllerOutputId[] }

/**
 * Also the measure of a daily rule: weekdays that hold all seven become daily, and daily is
 * written back as these seven.
 */
const everyDay = [1, 2, 3, 4, 5, 6, 7]

/**
 * For schedules that have no form on a controller. The invalid error below is for those of the
 * right form whose contents or stored identity don't hold up.
 */
const unsupported = () => new GardenError('cloud_schedule_unsupported')
const invalid = () => new GardenError('cloud_schedule_invalid')

/** A draft as the controller can take it; fails when it can't. */
export const controllerScheduleDraft = parseControllerSchedule

/** Null for a target that is neither a controller nor one of its outputs. A light strip can't be told apart here. */
export function findControllerScheduleTarget(target: ScheduleTargetRef): ControllerScheduleTarget | null {
  // A controller as the target stands for all of its outputs, whichever of them the actions really
  // switch.
  if (target.kind === 'device') return { controllerId: target.id, outputIds: [...controllerOutputIds] }
  if (target.kind !== 'endpoint' || !isOneOf(target.id, controllerOutputIds)) return null
  return { controllerId: target.parentDeviceId, outputIds: [target.id] }
}

/**
 * The strict form of the lookup above, for callers that can't go on without a target.
 */
export function controllerScheduleTarget({
  target,
}: Pick<ScheduleDefinition, 'target'>): ControllerScheduleTarget {
  const found = findControllerScheduleTarget(target)
  if (!found) throw unsupported()
  return found
}

export const isControllerCloudSchedule = ({ deliveryBinding }: Pick<ScheduleDefinition, 'deliveryBinding'>) =>
  deliveryBinding?.route === 'cloud' && deliveryBinding.protocol === 'cloud-qel-controller'

/**
 * The stored schedule names no target, so one is worked out from the outputs that its transitions
 * switch: ['2'] and ['1', '2'] give 1 and 2, hence the controller. Id and revision also go into
 * the binding, where toControllerCloudSchedule finds them again.
 */
export function fromControllerCloudSchedule(
  { id, revision, name, enabled, weekdays, transitions }: StoredControllerSchedule,
  controller: { id: string; name: string },
  syncStatus: ControllerScheduleSyncStatus,
): ScheduleDefinition {
  return {
    id,
    kind: 'fixed-time',
    name,
    enabled,
    ...describeTarget([...new Set(transitions.flatMap(({ outputIds }) => outputIds))].sort(), controller),
    repeatRule: everyDay.every((day) => weekdays.includes(day))
      ? { kind: 'daily', excludedDates: [] }
      : { kind: 'weekly', weekdays: [...weekdays], excludedDates: [] },
    actions: transitions.map((transition) => ({
      id: transition.id,
      kind: transition.on ? 'power-on' : 'power-off',
      time: { kind: 'clock', ...transition.time },
      outputIds: [...transition.outputIds],
    })),
    deliveryBinding: {
      route: 'cloud',
      protocol: 'cloud-qel-controller',
      controllerId: controller.id,
      scheduleId: id,
      revision,
      syncStatus: deliveryStatus(syncStatus),
    },
  }
}

/**
 * Refuses whatever the controller has no form for, rather than dropping it silently. These checks
 * come before the parser, so a schedule with both kinds of problem is reported as unsupported.
 */
export function toControllerCloudSchedule(
  schedule: ScheduleDefinition,
  target: ControllerScheduleTarget,
): ControllerSchedule {
  const { id, name, enabled, deliveryBinding } = schedule
  if (schedule.kind !== 'fixed-time' || !isFor(target.controllerId, schedule)) throw unsupported()
  // A schedule that is already bound to a device or goes over BLE can't be sent by this route as
  // well.
  if (schedule.deviceScheduleBinding || deliveryBinding?.route === 'ble') throw unsupported()
  const weekdays = weekdaysOf(schedule.repeatRule)
  const transitions = schedule.actions.map((action) => transitionOf(action, target))
  // Without a binding the schedule is new to the cloud: its local id is left out, and both id and
  // revision are null.
  const stored = deliveryBinding ? storedIdentity(id, deliveryBinding) : { id: null, revision: null }
  try {
    // The parser has the last word on contents such as the name and the number of transitions.
    // Whatever it throws is replaced by the one invalid error.
    return parseControllerSchedule({ ...stored, name, enabled, weekdays, transitions })
  } catch {
    throw invalid()
  }
}

function describeTarget(
  outputIds: ControllerOutputId[],
  { id, name }: { id: string; name: string },
): Pick<ScheduleDefinition, 'target' | 'targetName' | 'targetDetail'> {
  // Exactly one output makes an endpoint target. Several, or none at all, fall through to the
  // controller.
  const [outputId, ...others] = outputIds
  if (outputId && others.length === 0) {
    return {
      target: { kind: 'endpoint', id: outputId, parentDeviceId: id },
      targetName: `${name} · 分区 ${outputId}`,
      targetDetail: '支路定时',
    }
  }
  return {
    target: { kind: 'device', id },
    targetName: name,
    targetDetail: `主机/多路计划 · 分区 ${outputIds.join('、')}（修改影响全部所选支路）`,
  }
}

/**
 * Folds six states into three: unknown, pending, superseded and retired all come out as pending.
 */
function deliveryStatus(status: ControllerScheduleSyncStatus): ScheduleDeliveryBinding['syncStatus'] {
  if (status === 'in_sync') return 'in_sync'
  return status === 'failed' ? 'blocked' : 'pending'
}

function isFor(controllerId: string, { target }: ScheduleDefinition): boolean {
  if (target.kind === 'device') return target.id === controllerId
  return target.kind === 'endpoint' && target.parentDeviceId === controllerId
}

function weekdaysOf(rule: RepeatRule): number[] {
  const isWeekly = rule.kind === 'daily' || rule.kind === 'weekly'
  // The kind is tested first, as other rules needn't have excluded dates. The controller's weekly
  // plan has no place for such dates, so a single one refuses the schedule.
  if (!isWeekly || rule.excludedDates.length > 0) throw unsupported()
  return rule.kind === 'daily' ? everyDay : rule.weekdays
}

function transitionOf(action: ScheduleAction, { outputIds }: ControllerScheduleTarget) {
  const { id, kind, time, stopTime, durationSeconds, lightState, lightStateDraft } = action
  // Compared with undefined, so even an extra that is null makes the action unsupported.
  const isMore = [stopTime, durationSeconds, lightState, lightStateDraft].some((extra) => extra !== undefined)
  const isSwitch = kind === 'power-on' || kind === 'power-off'
  if (!isSwitch || isMore || time?.kind !== 'clock') throw unsupported()
  // The action's own outputs win over those of the target. Thus a schedule aimed at the whole
  // controller can switch output 2 on and both 1 and 2 off, and still go back unchanged.
  return {
    id,
    time: { hour: time.hour, minute: time.minute },
    outputIds: action.outputIds ?? outputIds,
    on: kind === 'power-on',
  }
}

function storedIdentity(id: string, { scheduleId, revision }: ScheduleDeliveryBinding) {
  // Compared with undefined so that a revision of 0 would pass. A binding for another schedule id
  // must not get through, or the update would overwrite that schedule.
  if (scheduleId !== id || revision === undefined) throw invalid()
  return { id, revision }
}
