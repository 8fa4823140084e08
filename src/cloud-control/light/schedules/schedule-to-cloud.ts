// Turns a schedule of the app into one that the cloud keeps for a light strip.

import {
  type ExplicitLightState,
  isWholeNumberWithin,
  type LightCalendarSchedule,
  type LightCalendarTransition,
  type LightScheduleEffect,
  type LightScheduleState,
  lightStripPresetCatalog,
  lightStripReferenceRevision,
  presetParametersForRevision,
  rgbHueAndSaturation,
  type ScheduleAction,
  type ScheduleDefinition,
  type ScheduledLightEffect,
  validateLightCalendarSchedule,
  validateScheduleState,
} from '../../../domain'
import { sceneKey } from '../commands/scene-key'
import {
  CloudScheduleBlackError,
  type CloudScheduleUnsupportedCode,
  CloudScheduleUnsupportedError,
} from './cloud-schedule-errors'
import {
  cloudIdentity,
  isForCloudLight,
  pureRgb,
  switchTime,
  toCloudRepeat,
  toCloudTime,
} from './cloud-schedule-parts'

/**
 * The checks run from kind to target, repeat and actions, and the first that fails decides the
 * code of the error thrown. A schedule with several problems therefore reports just one of them.
 */
export function scheduleDefinitionToCloud(definition: ScheduleDefinition): LightCalendarSchedule {
  const { kind, name, enabled, actions } = definition
  demand(kind === 'fixed-time' || kind === 'solar', 'cloud-schedule-kind-unsupported')
  demand(isForCloudLight(definition), 'cloud-schedule-target-unsupported')
  const repeat = toCloudRepeat(definition.repeatRule)
  demand(repeat !== null, 'cloud-schedule-repeat-unsupported')
  demand(actions.length > 0, 'cloud-schedule-action-unsupported')

  const schedule: LightCalendarSchedule = {
    schemaVersion: 2,
    ...cloudIdentity(definition),
    name,
    enabled,
    repeat,
    transitions: actions.map(toTransition),
  }
  // Catches what the single parts can't see, such as solar times combined with a date range, or a
  // range whose missing end was filled with an empty string.
  demand(validateLightCalendarSchedule(schedule) === null, 'cloud-schedule-action-unsupported')
  return schedule
}

function toTransition(action: ScheduleAction): LightCalendarTransition {
  const { id, kind, lightState } = action
  const time = switchTime(action)
  demand(time !== null, 'cloud-schedule-action-unsupported')
  // A time that isn't null proves that the kind is power-on or power-off, so whatever isn't off
  // here is on.
  const state: LightScheduleState = kind === 'power-off' ? { power: 'off' } : toCloudState(lightState)
  // Checked for each action before the whole schedule is validated, so that a bad state is
  // reported as a state problem and not under the general action code.
  demand(validateScheduleState(state) === null, stateUnsupported)
  return { id, time: toCloudTime(time), state }
}

const stateUnsupported = 'cloud-schedule-advanced-state-unsupported'

/**
 * Brightness must be a whole number from 1 to 100, so 0, 70.5 and a missing value are all refused,
 * as are states of another mode and those without an effect.
 */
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
      // Hue and saturation kept from the cloud win over a fresh calculation, because channels
      // rounded to whole numbers can't give back every original: 360 and 0 degrees are the same
      // red.
      return { kind: 'static-color', ...(effect.cloudColor ?? hueAndSaturation(effect)) }
    case 'library-effect':
      return { kind: 'library-effect', id: effect.id, revision: effect.revision }
    case 'device-scene':
      return { kind: 'device-scene', source: { ...effect.source } }
    // Kinds that the cloud has no form for, such as the default recipe, end here.
    default:
      throw new CloudScheduleUnsupportedError(stateUnsupported)
  }
}

type PresetScene = Extract<ScheduledLightEffect, { kind: 'preset-scene' }>
type StaticColor = Extract<ScheduledLightEffect, { kind: 'static-color' }>

/**
 * The kept selection counts only while its key still belongs to the scene. Once another scene has
 * been chosen, the old parameters don't fit, and the new key gets the reference revision with its
 * parameters.
 */
function presetSelection({ sceneId, cloudSelection }: PresetScene) {
  const key = sceneKey(sceneId)
  demand(key !== null && lightStripPresetCatalog.has(key), stateUnsupported)
  if (cloudSelection?.key === key) return cloudSelection
  const catalogRevision = lightStripReferenceRevision
  return { key, catalogRevision, parameters: presetParametersForRevision(key, catalogRevision) }
}

function hueAndSaturation(effect: StaticColor) {
  const rgb = pureRgb(effect)
  demand(rgb !== null, stateUnsupported)
  // Black has no hue to calculate and gets its own error class, so callers can tell it from other
  // unsupported colours though the code is the same.
  if (Math.max(...rgb) === 0) throw new CloudScheduleBlackError()
  return rgbHueAndSaturation(rgb)
}

/**
 * The assertion narrows types for the caller: after the check on the repeat, for instance, the
 * compiler knows that it isn't null.
 */
function demand(claim: boolean, code: CloudScheduleUnsupportedCode): asserts claim {
  if (!claim) throw new CloudScheduleUnsupportedError(code)
}
