// Actions on their way from one target to another, and into the hands of the user.

import type { ScheduleAction, ScheduleKind } from '../../../domain'
import { defaultMultiChannelLightState, reconcileMultiChannelActionForTarget } from '../../../state/lamps'
import {
  atSunset,
  defaultExplicitLightStateForCapabilities,
  editableExplicitLightStateForCapabilities,
  reconcileLightActionForTarget,
  type ScheduleDraft,
  type ScheduleTargetOption,
  type TargetAction,
} from '../model'
import type { EditedLightState } from './contract'
import { timeInTimezone } from './today'

/** Gives the same action when it fits the target as it is. */
export function reconcileActionForTarget(
  action: ScheduleAction,
  option: ScheduleTargetOption,
): ScheduleAction {
  if (option.seed.template === 'controller-power') return action
  return hasLampState(option)
    ? reconcileMultiChannelActionForTarget(action, option)
    : reconcileLightActionForTarget(action, option)
}

const hasLampState = ({ multiChannel }: ScheduleTargetOption) =>
  multiChannel !== undefined && multiChannel.endpointType !== 'light-strip'

/** Null for targets other than tunable lamps. */
export function lampTypeOf({ multiChannel }: ScheduleTargetOption): 'tw' | 'rgbtw' | null {
  const type = multiChannel?.endpointType
  return type === 'tw' || type === 'rgbtw' ? type : null
}

/** Null when the other target can't do the same. */
export function compatibleActionsForTarget(
  { actions }: ScheduleDraft,
  current: ScheduleTargetOption,
  next: ScheduleTargetOption,
): ScheduleAction[] | null {
  const isAlike =
    current.seed.template === next.seed.template &&
    next.seed.template !== 'controller-power' &&
    current.multiChannel?.endpointType === next.multiChannel?.endpointType &&
    JSON.stringify(current.lightCapabilities) === JSON.stringify(next.lightCapabilities) &&
    (actions.length <= 1 || next.allowsMultipleActions)
  if (!isAlike || !actions.every((action) => canCarryOver(action, next))) return null
  return actions.map((action) => reconcileActionForTarget(action, next))
}

function canCarryOver({ kind, durationSeconds, lightState }: ScheduleAction, next: ScheduleTargetOption) {
  const offered = next.actions.find((candidate) => candidate.kind === kind)
  if (!offered) return false
  const { duration } = offered
  const isTooLong =
    duration !== null &&
    durationSeconds !== undefined &&
    (durationSeconds < duration.minSeconds || durationSeconds > duration.maxSeconds)
  const effect = lightState?.mode === 'explicit' ? lightState.effect?.kind : undefined
  // These live on one device only.
  const isOfDevice =
    effect === 'device-scene' || effect === 'saved-device-scene' || effect === 'default-recipe'
  return !isTooLong && !isOfDevice
}

/** Gives the same action when its run is as long as the target allows. */
export function withinRunLimits(action: ScheduleAction, { actions }: ScheduleTargetOption): ScheduleAction {
  const { durationSeconds } = action
  const duration = actions.find(({ kind }) => kind === action.kind)?.duration
  if (!duration || durationSeconds === undefined) return action
  const allowed = Math.min(duration.maxSeconds, Math.max(duration.minSeconds, durationSeconds))
  return allowed === durationSeconds ? action : { ...action, durationSeconds: allowed }
}

export function newAction(
  { kind, actions }: ScheduleDraft,
  option: ScheduleTargetOption,
  now: number,
): ScheduleAction | null {
  const [first] = option.actions
  if (!first) return null
  const id = `action-${first.kind}-${now}-${actions.length}`
  const action = withKind({ id, time: kind === 'solar' ? atSunset() : null }, first, option)
  // For the zones of the other actions; without any named, for all that the schedule is for.
  const outputIds = [...new Set(actions.flatMap((other) => other.outputIds ?? []))].sort()
  const areNamed = actions.every((other) => other.outputIds)
  return areNamed && outputIds.length > 0 ? { ...action, outputIds } : action
}

/** A copy. An action without a time starts from the present one: the garden's, where its zone is given. */
export function actionForEditing(
  action: ScheduleAction,
  kind: ScheduleKind,
  now: Date,
  timeZone = '',
): ScheduleAction {
  const copy = structuredClone(action)
  return kind !== 'fixed-time' || copy.time ? copy : { ...copy, time: timeInTimezone(timeZone, now) }
}

/** On or off: the zones and the look stay, for whoever comes back to them. */
export function withPower(
  action: ScheduleAction,
  kind: ScheduleAction['kind'],
  option: ScheduleTargetOption | null,
): ScheduleAction {
  if (action.kind === kind) return action
  const switched = { ...action, kind }
  return kind === 'power-on' && option ? reconcileActionForTarget(switched, option) : switched
}

function withKind(
  { id, time }: Pick<ScheduleAction, 'id' | 'time'>,
  { kind, duration, advancedLight }: TargetAction,
  option: ScheduleTargetOption,
): ScheduleAction {
  return {
    id,
    kind,
    time,
    ...(duration && { durationSeconds: duration.defaultSeconds }),
    ...(kind === 'power-on' && advancedLight && firstLook(option)),
  }
}

function firstLook(option: ScheduleTargetOption): Partial<ScheduleAction> {
  if (lampTypeOf(option)) return { multiChannelLightState: { mode: 'restore' } }
  const { lightCapabilities } = option
  return isSingleLight(option) || lightCapabilities?.restoreState === false
    ? { lightState: defaultExplicitLightStateForCapabilities(lightCapabilities) }
    : { lightState: { mode: 'restore' } }
}

/** Its schedules say how it looks each time. */
export const isSingleLight = ({ seed }: ScheduleTargetOption) =>
  seed.ref.kind === 'device' && seed.template === 'light'

/** What the light editor begins with. */
export function lightStateToEdit(action: ScheduleAction, option: ScheduleTargetOption): EditedLightState {
  const { lightState, lightStateDraft, multiChannelLightState } = action
  const lampType = lampTypeOf(option)
  if (lampType) {
    const state = multiChannelLightState ?? { mode: 'restore' }
    const shown = state.mode === 'restore' ? defaultMultiChannelLightState(lampType) : state
    if (shown.mode !== 'restore') return shown
  }
  const held = lightState?.mode === 'explicit' ? lightState : lightStateDraft
  const { lightCapabilities } = option
  return held?.mode === 'explicit'
    ? editableExplicitLightStateForCapabilities(lightCapabilities, held)
    : defaultExplicitLightStateForCapabilities(lightCapabilities)
}
