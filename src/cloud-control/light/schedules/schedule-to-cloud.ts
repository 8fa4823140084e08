// Turns a schedule of the app into one that the cloud keeps for a light strip.

import {
  type ExplicitLightState,
  isWholeNumberWithin,
  type LightCalendarRepeat,
  type LightCalendarSchedule,
  type LightCalendarTime,
  type LightCalendarTransition,
  type LightScheduleEffect,
  type LightScheduleState,
  lightStripPresetCatalog,
  lightStripReferenceRevision,
  presetParametersForRevision,
  type RepeatRule,
  rgbHueAndSaturation,
  type ScheduleAction,
  type ScheduleDefinition,
  type ScheduledLightEffect,
  type ScheduleTime,
  validateLightCalendarSchedule,
  validateScheduleState,
} from '../../../domain'
import { sceneKey } from '../commands/scene-key'
import { type CloudScheduleUnsupportedCode, CloudScheduleUnsupportedError } from './cloud-schedule-errors'

export function scheduleDefinitionToCloud(definition: ScheduleDefinition): LightCalendarSchedule {
  const { kind, target, deliveryBinding, deviceScheduleBinding, name, enabled, actions } = definition
  demand(kind === 'fixed-time' || kind === 'solar', 'cloud-schedule-kind-unsupported')
  const isForCloud =
    target.kind === 'device' && deliveryBinding?.route !== 'ble' && deviceScheduleBinding == null
  demand(isForCloud, 'cloud-schedule-target-unsupported')
  const repeat = toCloudRepeat(definition.repeatRule)
  demand(actions.length > 0, 'cloud-schedule-action-unsupported')

  const schedule: LightCalendarSchedule = {
    schemaVersion: 2,
    ...(deliveryBinding?.revision !== undefined && { revision: deliveryBinding.revision }),
    id: deliveryBinding?.scheduleId ?? null,
    name,
    enabled,
    repeat,
    transitions: actions.map(toTransition),
  }
  demand(validateLightCalendarSchedule(schedule) === null, 'cloud-schedule-action-unsupported')
  return schedule
}

function toCloudRepeat(rule: RepeatRule): LightCalendarRepeat {
  // An unfinished date range is refused with the whole schedule.
  if (rule.kind === 'date-range') {
    return { type: 'date-range', startDate: rule.startDate ?? '', endDate: rule.endDate ?? '' }
  }
  const isPlain = rule.kind !== 'holiday' && rule.excludedDates.length === 0
  demand(isPlain, 'cloud-schedule-repeat-unsupported')
  return rule.kind === 'daily' ? { type: 'daily' } : { type: 'weekly', weekdays: [...rule.weekdays] }
}

function toTransition(action: ScheduleAction): LightCalendarTransition {
  const { id, kind, time, durationSeconds, stopTime, lightState } = action
  const isSwitch = kind === 'power-on' || kind === 'power-off'
  demand(
    isSwitch && time !== null && durationSeconds == null && stopTime == null,
    'cloud-schedule-action-unsupported',
  )
  const state: LightScheduleState = kind === 'power-off' ? { power: 'off' } : toCloudState(lightState)
  demand(validateScheduleState(state) === null, stateUnsupported)
  return { id, time: toCloudTime(time), state }
}

function toCloudTime(time: ScheduleTime): LightCalendarTime {
  return time.kind === 'solar'
    ? { type: 'solar', event: time.event, offsetMinutes: time.offsetMinutes }
    : { type: 'clock', hour: time.hour, minute: time.minute }
}

const stateUnsupported = 'cloud-schedule-advanced-state-unsupported'

function toCloudState(lightState: ExplicitLightState | undefined): LightScheduleState {
  demand(lightState?.mode === 'explicit', stateUnsupported)
  const { brightness, effect } = lightState
  demand(isWholeNumberWithin(brightness, 1, 100) && effect !== undefined, stateUnsupported)
  return { power: 'on', brightness, effect: toCloudEffect(effect) }
}

function toCloudEffect(effect: ScheduledLightEffect): LightScheduleEffect {
  switch (effect.kind) {
    case 'preset-scene':
      return { kind: 'app-preset', selection: presetSelection(effect) }
    case 'static-color':
      return { kind: 'static-color', ...(effect.cloudColor ?? hueAndSaturation(effect)) }
    case 'library-effect':
      return { kind: 'library-effect', id: effect.id, revision: effect.revision }
    case 'device-scene':
      return { kind: 'device-scene', source: { ...effect.source } }
    default:
      throw new CloudScheduleUnsupportedError(stateUnsupported)
  }
}

type PresetScene = Extract<ScheduledLightEffect, { kind: 'preset-scene' }>
type StaticColor = Extract<ScheduledLightEffect, { kind: 'static-color' }>

function presetSelection({ sceneId, cloudSelection }: PresetScene) {
  const key = sceneKey(sceneId)
  demand(key !== null && lightStripPresetCatalog.has(key), stateUnsupported)
  if (cloudSelection?.key === key) return cloudSelection
  const catalogRevision = lightStripReferenceRevision
  return { key, catalogRevision, parameters: presetParametersForRevision(key, catalogRevision) }
}

/** Red, green and blue: the calendar knows no white. */
const rgbChannelMask = 7

function hueAndSaturation({ color, colorChannelMask }: StaticColor) {
  const { red, green, blue, ...others } = color
  const isRgbOnly = colorChannelMask === rgbChannelMask && Object.values(others).every((level) => level === 0)
  const isVisible = Math.max(red, green, blue) > 0
  const areBytes = [red, green, blue].every((level) => isWholeNumberWithin(level, 0, 255))
  demand(isRgbOnly && isVisible && areBytes, stateUnsupported)
  return rgbHueAndSaturation([red, green, blue])
}

function demand(claim: boolean, code: CloudScheduleUnsupportedCode): asserts claim {
  if (!claim) throw new CloudScheduleUnsupportedError(code)
}
