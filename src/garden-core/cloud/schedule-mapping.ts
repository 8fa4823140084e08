// The schedules of lights in the two forms that the cloud keeps: weekly ones, and calendar schedules, which also
// know dates, sunrise and sunset, and saved effects.

import type { LightCalendarScheduleSnapshot, LightWeeklySchedule, LightWeeklyTransition } from '../../cloud'
import {
  cloudIdentity,
  fromCloudColor,
  isForCloudLight,
  pureRgb,
  scheduleFromCloud,
  switchTime,
  toCloudRepeat,
  toCloudTime,
} from '../../cloud-control'
import {
  defaultLightStripPresetParameters,
  GardenError,
  isClockTime,
  isScheduleName,
  isTransitionId,
  isWeekdayList,
  type LightCalendarSchedule,
  type LightScheduleEffect,
  type LightScheduleState,
  lightStripPresetCatalogRevision,
  presetDefinition,
  rgbHueAndSaturation,
  type ScheduleTime,
  validateLightCalendarSchedule,
  validateScheduleState,
} from '../../domain'
import type {
  WorkspaceLightEffect,
  WorkspaceLightState,
  WorkspaceSchedule,
  WorkspaceScheduleAction,
} from '../workspace'
import { demand } from './garden-cloud'

type Light = { id: string; name: string }

/**
 * The id may be null in what is sent, so a schedule can be written without one.
 */
type WeeklyContent = Omit<LightWeeklySchedule['schedule'], 'id'> & { id: string | null }

/**
 * The checks come in two grades. What the weekly form has no place for fails as unsupported, and a
 * value that breaks a rule fails as invalid. fromCloudSchedule runs this same conversion as a
 * test, so a stricter check here also turns away schedules that are read.
 */
export function toCloudSchedule(definition: WorkspaceSchedule): WeeklyContent {
  const { id, kind, repeatRule, deliveryBinding, actions } = definition
  demand(isForCloudLight(definition), unsupported)
  const isRegular = repeatRule.kind === 'daily' || repeatRule.kind === 'weekly'
  demand(kind === 'fixed-time' && isRegular && repeatRule.excludedDates.length === 0, unsupported)

  // Repeated weekdays count once: [5, 1, 5] becomes [1, 5]. The plain sort compares text, which is
  // right for single digits.
  const weekdays = repeatRule.kind === 'daily' ? everyDay : [...new Set(repeatRule.weekdays)].sort()
  demand(isScheduleName(definition.name) && isWeekdayList(weekdays) && actions.length > 0, invalid)
  const transitions: LightWeeklyTransition[] = []
  // The list is handed over while it grows, so that each action is compared with those converted
  // before it.
  for (const action of actions) transitions.push(weeklyTransition(action, transitions))
  // A binding is optional, but one that names another schedule's id is refused.
  demand(!deliveryBinding || deliveryBinding.scheduleId === id, invalid)
  return {
    ...storedHeader(definition),
    repeat: { type: 'weekly', weekdays: [...weekdays] },
    transitions: transitions.sort((a, b) => minuteOfDay(a) - minuteOfDay(b)),
  }
}

/**
 * Unlike the weekly conversion, this one leaves the rules about names, times and transitions to
 * one validation of the finished schedule, and it keeps the actions in their given order.
 */
export function toCloudCalendar(definition: WorkspaceSchedule): LightCalendarSchedule {
  const repeat = toCloudRepeat(definition.repeatRule)
  demand(isForCloudLight(definition) && repeat !== null, unsupported)
  const schedule: LightCalendarSchedule = {
    schemaVersion: 2,
    ...storedHeader(definition),
    repeat,
    transitions: definition.actions.map((action) => ({
      id: action.id,
      time: toCloudTime(demandSwitch(action)),
      state: toCloudScheduleState(action, true),
    })),
  }
  // The check runs on the result, so it sees the trimmed name and the converted times.
  demand(validateLightCalendarSchedule(schedule) === null, invalid)
  return schedule
}

/** Fails for what could not be written back in the weekly form. */
export function fromCloudSchedule(snapshot: LightWeeklySchedule, light: Light): WorkspaceSchedule {
  const definition = definitionOf(snapshot, light)
  // Only a failure counts here, and the result is dropped. A definition with two actions at 07:30,
  // for example, is refused at this point.
  toCloudSchedule(definition)
  return definition
}

/**
 * The stored form is validated before it is mapped. A failure therefore blames the cloud's answer,
 * not the schedule.
 */
export function fromCloudCalendar(snapshot: LightCalendarScheduleSnapshot, light: Light): WorkspaceSchedule {
  demand(validateLightCalendarSchedule(snapshot.schedule) === null, 'cloud_invalid_response')
  return definitionOf(snapshot, light)
}

/**
 * Both forms share this mapping. It takes the conversion of a light's state as a function, which
 * keeps that half next to its counterpart, toCloudScheduleState.
 */
const definitionOf = (
  snapshot: LightWeeklySchedule | LightCalendarScheduleSnapshot,
  { id, name }: Light,
): WorkspaceSchedule => scheduleFromCloud(snapshot, { id, name, detail: '' }, fromCloudScheduleState)

const storedHeader = (definition: WorkspaceSchedule) => ({
  ...cloudIdentity(definition),
  name: definition.name.trim(),
  enabled: definition.enabled,
})

/**
 * The weekly form is sent only weekday lists, so a daily rule becomes all seven days.
 * toCloudSchedule sends a copy, which keeps this shared list from being changed through a result.
 */
const everyDay = [1, 2, 3, 4, 5, 6, 7]

function weeklyTransition(
  action: WorkspaceScheduleAction,
  earlier: readonly LightWeeklyTransition[],
): LightWeeklyTransition {
  const time = demandSwitch(action)
  // Sunrise and sunset have no place in the weekly form.
  demand(time.kind === 'clock', unsupported)
  const { id } = action
  const { hour, minute } = time
  // A clash is either a repeated id or a repeated minute: two actions at 07:30 fail even when
  // their ids differ.
  const isTaken = earlier.some(
    (other) => other.id === id || (other.time.hour === hour && other.time.minute === minute),
  )
  demand(isClockTime(time) && isTransitionId(id) && !isTaken, invalid)
  // The second argument is left out, so a weekly schedule with a library effect or a device scene
  // fails as unsupported.
  return { id, time: { type: 'clock', hour, minute }, state: toCloudScheduleState(action) }
}

/**
 * 07:30 gives 7 * 60 + 30 = 450. Ties can't occur in the sort, as weeklyTransition refuses equal
 * times.
 */
const minuteOfDay = ({ time }: LightWeeklyTransition) => time.hour * 60 + time.minute

/** Gives the action's time. */
function demandSwitch(action: WorkspaceScheduleAction): ScheduleTime {
  const time = switchTime(action)
  demand(time !== null, unsupported)
  return time
}

/** Saved effects are those of the yard's library and the scenes that are stored on the light. */
export function toCloudScheduleState(
  { kind, lightState }: Pick<WorkspaceScheduleAction, 'kind' | 'lightState'>,
  areSavedEffectsAllowed = false,
): LightScheduleState {
  // Brightness and effect are dropped for switching off, whatever the action still carries.
  if (kind === 'power-off') return { power: 'off' }
  // Without an explicit state the light is just switched on. fromCloudScheduleState turns such a
  // bare state back into 'restore'.
  if (lightState?.mode !== 'explicit') return { power: 'on' }

  const { brightness } = lightState
  const effect = lightState.effect && toCloudEffect(lightState.effect, areSavedEffectsAllowed)
  // Brightness is compared with undefined so that a 0 reaches the validation below and isn't
  // silently left out.
  const state = {
    power: 'on' as const,
    ...(brightness !== undefined && { brightness }),
    ...(effect && { effect }),
  }
  demand(validateScheduleState(state) === null, invalid)
  return state
}

function toCloudEffect(
  effect: WorkspaceLightEffect,
  areSavedEffectsAllowed: boolean,
): LightScheduleEffect | undefined {
  switch (effect.kind) {
    case 'library-effect':
      demand(areSavedEffectsAllowed, unsupported)
      return { kind: effect.kind, id: effect.id, revision: effect.revision }
    case 'device-scene':
      demand(areSavedEffectsAllowed, unsupported)
      return { kind: effect.kind, source: { ...effect.source } }
    case 'app-preset':
      return { kind: effect.kind, selection: presetSelection(effect) }
    case 'static-color':
      return { kind: effect.kind, ...hueAndSaturation(effect) }
    // Neither form takes these, whether saved effects are allowed or not.
    case 'preset-scene':
      throw new GardenError(unsupported)
  }
}

/**
 * A preset without a selection of its own gets the default parameters and the current catalogue
 * revision.
 */
function presetSelection({ key, selection }: Extract<WorkspaceLightEffect, { kind: 'app-preset' }>) {
  const catalogRevision = selection?.catalogRevision ?? lightStripPresetCatalogRevision
  // A preset that the catalogue doesn't know ends up with a null effect, and so fails in the same
  // way as 'Music'.
  const { effect = null } = presetDefinition(key, catalogRevision) ?? {}
  demand(effect !== null && effect !== 'Music', unsupported)
  return selection ?? { key, catalogRevision, parameters: defaultLightStripPresetParameters(key) }
}

function hueAndSaturation(effect: Extract<WorkspaceLightEffect, { kind: 'static-color' }>) {
  const rgb = pureRgb(effect)
  demand(rgb !== null, unsupported)
  // Black has no hue, so [0, 0, 0] is refused.
  demand(Math.max(...rgb) > 0, invalid)
  // A hue and saturation that the effect already carries are sent as they are, without a detour
  // through RGB.
  return effect.cloudColor ? { ...effect.cloudColor } : rgbHueAndSaturation(rgb)
}

/**
 * Off and a bare on both give 'restore'. The difference between them isn't in the result; on the
 * way back it is the action's kind that decides.
 */
export function fromCloudScheduleState(state: LightScheduleState): WorkspaceLightState {
  if (state.power === 'off') return { mode: 'restore' }
  const { brightness, effect } = state
  if (brightness === undefined && !effect) return { mode: 'restore' }
  return {
    mode: 'explicit',
    ...(brightness !== undefined && { brightness }),
    ...(effect && { effect: fromCloudEffect(effect) }),
  }
}

function fromCloudEffect(effect: LightScheduleEffect): WorkspaceLightEffect {
  // The key is lifted out of the selection, since the workspace's effect has it at the top, where
  // presetSelection reads it.
  if (effect.kind === 'app-preset') return { ...effect, key: effect.selection.key }
  return effect.kind === 'static-color' ? fromCloudColor(effect) : { ...effect }
}

const unsupported = 'cloud_schedule_unsupported'
const invalid = 'cloud_schedule_invalid'
