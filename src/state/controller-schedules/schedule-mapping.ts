// The schedules that a controller keeps, in the form in which the app shows and edits schedules, and back.

import {
  findControllerScheduleTarget,
  fromControllerCloudSchedule,
  isControllerCloudSchedule,
  type MultiChannelController,
  toControllerCloudSchedule,
} from '../../cloud-control'
import {
  CONTROLLER_OUTPUT_ENDPOINTS,
  type ControllerSchedule,
  type ControllerScheduleSnapshot,
  controllerOutputIds,
  type ScheduleDefinition,
  type ScheduleTargetRef,
} from '../../domain'

type NamedController = Pick<MultiChannelController, 'id' | 'name' | 'outputs'>

/** A controller has all its schedules, an output those that switch it. */
export function controllerScheduleMatchesTarget(
  schedule: ScheduleDefinition,
  target: ScheduleTargetRef,
): boolean {
  const wanted = findControllerScheduleTarget(target)
  if (!wanted || !isControllerCloudSchedule(schedule)) return false
  // Output ids such as '1' repeat from controller to controller, so the controller has to be
  // compared before the outputs.
  if (schedule.deliveryBinding?.controllerId !== wanted.controllerId) return false
  // Goes by the actions, not by the schedule's own target: a plan for outputs 1 and 3 has the
  // whole device as its target, yet shows up under output 1 and output 3, and not under output 2.
  const switches = (outputId: string) =>
    schedule.actions.some(({ outputIds }) => outputIds?.includes(outputId))
  return target.kind === 'device' || wanted.outputIds.some(switches)
}

export function mobileSchedulesFromSnapshot(
  { schedules, sync }: ControllerScheduleSnapshot,
  controller: NamedController,
): ScheduleDefinition[] {
  return schedules.map((schedule) => {
    // A snapshot has one sync status for the whole controller, so each of its schedules gets the
    // same one.
    const definition = fromControllerCloudSchedule(schedule, controller, sync.status)
    const { target } = definition
    // Stays false for a plan of several outputs and undefined for an output that isn't listed;
    // both keep the name they came with.
    const output = target.kind === 'endpoint' && controller.outputs.find(({ id }) => id === target.id)
    return output ? { ...definition, targetName: `${controller.name} · ${output.name}` } : definition
  })
}

/** Fails for whatever a controller can't do by itself. */
export function toMobileControllerSchedule(schedule: ScheduleDefinition): ControllerSchedule {
  const target = findControllerScheduleTarget(schedule.target)
  const hasLight = schedule.actions.some(
    ({ lightState, lightStateDraft, multiChannelLightState }) =>
      lightState || lightStateDraft || multiChannelLightState,
  )
  const isOfStrip = schedule.deliveryBinding?.route === 'ble' || Boolean(schedule.deviceScheduleBinding)
  // Thrown before anything is converted, so no light setting or strip binding is silently dropped
  // on the way to the controller.
  if (!target || hasLight || isOfStrip) throw new Error('控制器仅支持每天或每周的支路开关定时')
  return toControllerCloudSchedule(schedule, target)
}

/** As the cloud gives back what it's sent. */
export function controllerScheduleAsKept(schedule: ScheduleDefinition): ScheduleDefinition {
  const sent = { ...toMobileControllerSchedule(schedule), id: schedule.id, revision: 0 }
  const controller = { id: '', name: '' }
  const { name, repeatRule, actions } = fromControllerCloudSchedule(sent, controller, 'pending')
  // Just these three fields come from the round trip. Target, names and binding remain those of
  // the schedule passed in, which is why the controller above needn't be the real one. Whatever
  // toMobileControllerSchedule refuses fails here too.
  return { ...schedule, name, repeatRule, actions }
}

/** Names a part of a controller's configuration, such as "endpoints.2.capabilities.vorlin.UniversalSchedule". */
export function controllerScheduleFieldLabel(
  field: string,
  outputs: readonly { id: string; displayNumber?: number; name?: string }[],
): string {
  const path = /^endpoints\.(\d)\.capabilities\.vorlin\.(ScenesManagement|UniversalSchedule)$/.exec(field)
  // A field that doesn't match leaves path null, and then no output fits, just as with an unknown
  // endpoint.
  const outputId = controllerOutputIds.find((id) => CONTROLLER_OUTPUT_ENDPOINTS[id] === path?.[1])
  if (!outputId) return '定时配置'
  const output = outputs.find(({ id }) => id === outputId)
  // An empty name counts as none; the number shown comes next, and the output's id last.
  const name = output?.name || `分区 ${output?.displayNumber ?? outputId}`
  return `${name} ${path?.[2] === 'ScenesManagement' ? '场景' : '定时'}`
}
