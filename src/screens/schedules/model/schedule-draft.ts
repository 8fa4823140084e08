// A schedule while it is edited, and how it becomes one that is stored.

import type {
  ExplicitLightState,
  RepeatRule,
  ScheduleAction,
  ScheduleDefinition,
  ScheduleDraft,
  ScheduledLightEffect,
  ScheduleKind,
  ScheduleTargetRef,
  ScheduleTargetSeed,
  ScheduleTime,
} from '../../../domain'
import { tx } from '../../../i18n'
import { DEFAULT_EXPLICIT_LIGHT_STATE } from './light-state'

export {
  hasDuplicateActionTimes,
  type ScheduleDraft,
  type ScheduleProblem,
  type ScheduleRules,
  validateScheduleDraft,
} from '../../../domain'

/**
 * A new object on each call, so that two drafts do not share one list of excluded dates.
 */
export const everyDay = (): Extract<RepeatRule, { kind: 'daily' }> => ({ kind: 'daily', excludedDates: [] })

export type SolarTime = Extract<ScheduleTime, { kind: 'solar' }>
export type ClockTime = Extract<ScheduleTime, { kind: 'clock' }>

/**
 * An offset of zero means the event itself; negative minutes lie before it.
 */
export const atSunset = (): SolarTime => ({ kind: 'solar', event: 'sunset', offsetMinutes: 0 })

/**
 * Leaves id and enabled flag open; they are settled when the draft is turned into a definition.
 */
export function createScheduleDraft(
  seed: ScheduleTargetSeed,
  kind: ScheduleKind = 'fixed-time',
): ScheduleDraft {
  const { ref, name, detail } = seed
  return {
    kind,
    name: tx('schedule.defaultName', { name }),
    target: ref,
    targetName: name,
    targetDetail: detail,
    repeatRule: everyDay(),
    actions: firstActions(seed, kind),
  }
}

/**
 * The ids are made from the kind, so they stay distinct as long as a template uses each kind once.
 */
function firstActions(seed: ScheduleTargetSeed, scheduleKind: ScheduleKind): ScheduleAction[] {
  // A fixed-time action starts with a null time, which still has to be chosen, while a solar one
  // starts at sunset. The extra fields come last and would overwrite the ones before.
  const action = (kind: ScheduleAction['kind'], more: Partial<ScheduleAction> = {}): ScheduleAction => ({
    id: `action-${kind}`,
    kind,
    time: scheduleKind === 'solar' ? atSunset() : null,
    ...more,
  })
  switch (seed.template) {
    case 'controller-power':
      return [action('power-on'), action('power-off')]
    case 'light': {
      const on = action('power-on', firstLook(seed))
      // A solar draft would set both actions to sunset, so it begins with the “on” alone.
      return scheduleKind === 'solar' ? [on] : [on, action('power-off')]
    }
    case 'timed-run':
      // The fallback is five minutes and applies just when the seed gives no duration.
      return [action('run', { durationSeconds: seed.defaultDurationSeconds ?? 300 })]
    case 'pulse':
      return [action('pulse')]
    case 'scene':
      return [action('execute-scene')]
  }
}

/**
 * Picks the field that fits the target: a device gets a full look, other targets restore the last
 * state, and some get no look at all.
 */
function firstLook({
  ref,
}: ScheduleTargetSeed): Pick<ScheduleAction, 'lightState' | 'multiChannelLightState'> {
  // Cloned because the default is one shared object, and editing the draft must not reach it.
  if (ref.kind === 'device') return { lightState: structuredClone(DEFAULT_EXPLICIT_LIGHT_STATE) }
  if (ref.kind !== 'multi-channel-selection') return { lightState: { mode: 'restore' } }
  // Has to come before the choice below, which would give these targets a multi-channel look.
  if (ref.scope === 'channel' || ref.endpointType === 'other') return {}
  return ref.endpointType === 'light-strip'
    ? { lightState: { mode: 'restore' } }
    : { multiChannelLightState: { mode: 'restore' } }
}

/** What is stored already keeps its id, its place in the cloud and whether it is on. Validate the draft first. */
export function scheduleDefinitionFromDraft(
  draft: ScheduleDraft,
  existing?: ScheduleDefinition | null,
): ScheduleDefinition {
  const { kind, name, target, targetName, targetDetail, repeatRule, actions } = draft
  // Built field by field, so that what is added to a draft is not stored by accident. The stored
  // id and enabled flag go before those of the draft, and a stored false is kept, because the
  // fallback applies just to missing values. Both bindings come from the stored schedule alone, so
  // a new one has none.
  return {
    id: existing?.id ?? draft.id ?? `schedule-${Date.now()}`,
    kind,
    name: name.trim(),
    enabled: existing?.enabled ?? draft.enabled ?? true,
    target: copyOfTarget(target),
    targetName,
    targetDetail,
    repeatRule: storedRepeatRule(repeatRule),
    actions: actions.map(storedAction),
    ...(existing?.deviceScheduleBinding != null && {
      deviceScheduleBinding: structuredClone(existing.deviceScheduleBinding),
    }),
    ...(existing?.deliveryBinding && { deliveryBinding: { ...existing.deliveryBinding } }),
  }
}

/**
 * A deep copy, as a target can hold a list of further targets.
 */
const copyOfTarget = (target: ScheduleTargetRef): ScheduleTargetRef => structuredClone(target)

/**
 * Excluded dates are emptied for each rule except a date range, which is copied as it is. The
 * weekdays get a new array, so later edits of the draft do not reach the definition.
 */
function storedRepeatRule(rule: RepeatRule): RepeatRule {
  if (rule.kind === 'date-range') return { ...rule }
  if (rule.kind === 'weekly') return { ...rule, weekdays: [...rule.weekdays], excludedDates: [] }
  return { ...rule, excludedDates: [] }
}

/**
 * Names the fields to keep; the look set aside for the editor is not among them. Absent fields
 * stay absent instead of becoming undefined, and a null time stays null. The duration is compared
 * with undefined so that 0 is not dropped.
 */
function storedAction(action: ScheduleAction): ScheduleAction {
  const { id, kind, outputIds, time, durationSeconds, stopTime, lightState, multiChannelLightState } = action
  return {
    id,
    kind,
    ...(outputIds && { outputIds: [...outputIds] }),
    time: time && { ...time },
    ...(durationSeconds !== undefined && { durationSeconds }),
    ...(stopTime && { stopTime: { ...stopTime } }),
    ...(lightState && { lightState: storedLightState(lightState) }),
    ...(multiChannelLightState && { multiChannelLightState: structuredClone(multiChannelLightState) }),
  }
}

/** The editor keeps more in it than is stored. */
function storedLightState(state: ExplicitLightState): ExplicitLightState {
  // Reduced to its mode, whatever else the editor has put there.
  if (state.mode === 'restore') return { mode: 'restore' }
  // Taking three fields by name leaves an effect draft behind. Brightness is compared with
  // undefined, so that 0 is stored too.
  const { mode, brightness, effect } = state
  return {
    mode,
    ...(brightness !== undefined && { brightness }),
    ...(effect && { effect: structuredClone<ScheduledLightEffect>(effect) }),
  }
}
