// The schedules of lights in the two forms that the cloud keeps: weekly ones, and calendar schedules, which also
// know dates, sunrise and sunset, and saved effects.

import type { LightCalendarScheduleSnapshot, LightWeeklySchedule, LightWeeklyTransition } from '../../cloud'
import { toRepeatRule } from '../../cloud-control'
import {
  defaultLightStripPresetParameters,
  GardenError,
  hsvToRgb,
  isClockTime,
  isRgb,
  isScheduleName,
  isTransitionId,
  isWeekdayList,
  type LightCalendarRepeat,
  type LightCalendarSchedule,
  type LightCalendarTransition,
  type LightScheduleEffect,
  type LightScheduleState,
  lightStripPresetCatalogRevision,
  presetDefinition,
  type RepeatRule,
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

type WeeklyContent = Omit<LightWeeklySchedule['schedule'], 'id'> & { id: string | null }

export function toCloudSchedule(definition: WorkspaceSchedule): WeeklyContent {
  const { id, kind, repeatRule, deliveryBinding, actions } = definition
  demandForCloud(definition)
  const isRegular = repeatRule.kind === 'daily' || repeatRule.kind === 'weekly'
  demand(kind === 'fixed-time' && isRegular && repeatRule.excludedDates.length === 0, unsupported)

  const weekdays = repeatRule.kind === 'daily' ? everyDay : [...new Set(repeatRule.weekdays)].sort()
  demand(isScheduleName(definition.name) && isWeekdayList(weekdays) && actions.length > 0, invalid)
  const transitions: LightWeeklyTransition[] = []
  for (const action of actions) transitions.push(weeklyTransition(action, transitions))
  demand(!deliveryBinding || deliveryBinding.scheduleId === id, invalid)
  return {
    ...storedHeader(definition),
    repeat: { type: 'weekly', weekdays: [...weekdays] },
    transitions: transitions.sort((a, b) => minuteOfDay(a) - minuteOfDay(b)),
  }
}

export function toCloudCalendar(definition: WorkspaceSchedule): LightCalendarSchedule {
  demandForCloud(definition)
  const schedule: LightCalendarSchedule = {
    schemaVersion: 2,
    ...storedHeader(definition),
    repeat: toCalendarRepeat(definition.repeatRule),
    transitions: definition.actions.map((action) => {
      const time = demandSwitch(action)
      const cloudTime: LightCalendarTransition['time'] =
        time.kind === 'clock'
          ? { type: 'clock', hour: time.hour, minute: time.minute }
          : { type: 'solar', event: time.event, offsetMinutes: time.offsetMinutes }
      return { id: action.id, time: cloudTime, state: toCloudScheduleState(action, true) }
    }),
  }
  demand(validateLightCalendarSchedule(schedule) === null, invalid)
  return schedule
}

/** Fails for what could not be written back in the weekly form. */
export function fromCloudSchedule({ schedule, sync }: LightWeeklySchedule, light: Light): WorkspaceSchedule {
  const definition = definitionOf({ schedule, sync }, light)
  toCloudSchedule(definition)
  return definition
}

export function fromCloudCalendar(
  { schedule, sync }: LightCalendarScheduleSnapshot,
  light: Light,
): WorkspaceSchedule {
  demand(validateLightCalendarSchedule(schedule) === null, 'cloud_invalid_response')
  return definitionOf({ schedule, sync }, light)
}

function definitionOf(
  { schedule, sync }: LightWeeklySchedule | LightCalendarScheduleSnapshot,
  light: Light,
): WorkspaceSchedule {
  const { id, revision, name, enabled, repeat, transitions } = schedule
  return {
    id,
    kind: transitions[0]?.time.type === 'solar' ? 'solar' : 'fixed-time',
    name,
    enabled,
    target: { kind: 'device', id: light.id },
    targetName: light.name,
    targetDetail: '',
    repeatRule: toRepeatRule(repeat),
    actions: transitions.map(fromTransition),
    deliveryBinding: {
      route: 'cloud',
      scheduleId: id,
      ...(revision !== undefined && { revision }),
      syncStatus: sync.status,
    },
  }
}

function fromTransition({ id, time, state }: LightCalendarTransition): WorkspaceScheduleAction {
  const { type: kind, ...moment } = time
  const action = { id, time: { kind, ...moment } as ScheduleTime }
  if (state.power === 'off') return { ...action, kind: 'power-off' }
  return { ...action, kind: 'power-on', lightState: fromCloudScheduleState(state) }
}

function demandForCloud({ target, deliveryBinding, deviceScheduleBinding }: WorkspaceSchedule) {
  const isForCloud =
    target.kind === 'device' && deliveryBinding?.route !== 'ble' && deviceScheduleBinding == null
  demand(isForCloud, unsupported)
}

const storedHeader = ({ name, enabled, deliveryBinding }: WorkspaceSchedule) => ({
  ...(deliveryBinding?.revision !== undefined && { revision: deliveryBinding.revision }),
  id: deliveryBinding?.scheduleId ?? null,
  name: name.trim(),
  enabled,
})

const everyDay = [1, 2, 3, 4, 5, 6, 7]

function toCalendarRepeat(rule: RepeatRule): LightCalendarRepeat {
  // An unfinished date range is refused with the whole schedule.
  if (rule.kind === 'date-range') {
    return { type: 'date-range', startDate: rule.startDate ?? '', endDate: rule.endDate ?? '' }
  }
  demand(rule.kind !== 'holiday' && rule.excludedDates.length === 0, unsupported)
  return rule.kind === 'daily' ? { type: 'daily' } : { type: 'weekly', weekdays: [...rule.weekdays] }
}

function weeklyTransition(
  action: WorkspaceScheduleAction,
  earlier: readonly LightWeeklyTransition[],
): LightWeeklyTransition {
  const time = demandSwitch(action)
  demand(time.kind === 'clock', unsupported)
  const { id } = action
  const { hour, minute } = time
  const isTaken = earlier.some(
    (other) => other.id === id || (other.time.hour === hour && other.time.minute === minute),
  )
  demand(isClockTime(time) && isTransitionId(id) && !isTaken, invalid)
  return { id, time: { type: 'clock', hour, minute }, state: toCloudScheduleState(action) }
}

const minuteOfDay = ({ time }: LightWeeklyTransition) => time.hour * 60 + time.minute

/** Gives the action's time. */
function demandSwitch({ kind, time, durationSeconds, stopTime }: WorkspaceScheduleAction): ScheduleTime {
  const isSwitch = kind === 'power-on' || kind === 'power-off'
  demand(isSwitch && time !== null && durationSeconds == null && stopTime == null, unsupported)
  return time
}

/** Saved effects are those of the yard's library and the scenes that are stored on the light. */
export function toCloudScheduleState(
  { kind, lightState }: Pick<WorkspaceScheduleAction, 'kind' | 'lightState'>,
  areSavedEffectsAllowed = false,
): LightScheduleState {
  if (kind === 'power-off') return { power: 'off' }
  if (lightState?.mode !== 'explicit') return { power: 'on' }

  const { brightness } = lightState
  const effect = lightState.effect && toCloudEffect(lightState.effect, areSavedEffectsAllowed)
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
    case 'preset-scene':
      throw new GardenError(unsupported)
  }
}

function presetSelection({ key, selection }: Extract<WorkspaceLightEffect, { kind: 'app-preset' }>) {
  const catalogRevision = selection?.catalogRevision ?? lightStripPresetCatalogRevision
  const { effect = null } = presetDefinition(key, catalogRevision) ?? {}
  demand(effect !== null && effect !== 'Music', unsupported)
  return selection ?? { key, catalogRevision, parameters: defaultLightStripPresetParameters(key) }
}

/** Red, green and blue: the cloud's schedules know no white. */
const rgbChannelMask = 7

function hueAndSaturation(effect: Extract<WorkspaceLightEffect, { kind: 'static-color' }>) {
  const { red, green, blue, ...others } = effect.color
  const rgb = [red, green, blue]
  const isRgbOnly =
    effect.colorChannelMask === rgbChannelMask && Object.values(others).every((level) => level === 0)
  demand(isRgbOnly && isRgb(rgb), unsupported)
  demand(Math.max(...rgb) > 0, invalid)
  return effect.cloudColor ? { ...effect.cloudColor } : rgbHueAndSaturation(rgb)
}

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
  if (effect.kind === 'app-preset') return { ...effect, key: effect.selection.key }
  if (effect.kind !== 'static-color') return { ...effect }

  const { kind, hueDegrees, saturationPercent } = effect
  const [red, green, blue] = hsvToRgb(hueDegrees, saturationPercent / 100, 1)
  return {
    kind,
    cloudColor: { hueDegrees, saturationPercent },
    colorChannelMask: rgbChannelMask,
    color: { red, green, blue, white: 0, coolWhite: 0, warmWhite: 0, yellow: 0 },
  }
}

const unsupported = 'cloud_schedule_unsupported'
const invalid = 'cloud_schedule_invalid'
