// Turns a schedule that the cloud keeps for a light strip into one of the app.

import type { LightCalendarScheduleSnapshot } from '../../../cloud'
import {
  hsvToRgb,
  type LightCalendarRepeat,
  type LightCalendarTransition,
  type LightScheduleEffect,
  type LightScheduleState,
  type RepeatRule,
  type ScheduleAction,
  type ScheduleDefinition,
  type ScheduledLightColor,
  type ScheduledLightEffect,
} from '../../../domain'
import { LIGHT_SCENE_CATALOG } from '../../../light-protocol'
import { CloudScheduleUnsupportedError } from './cloud-schedule-errors'

/** The id that a schedule of the cloud has on this phone. */
export const cloudLocalScheduleId = (id: string) => `cloud:${id}`

export function cloudScheduleSnapshotToDefinition({
  snapshot: { schedule, sync },
  localDeviceId,
  targetName,
  targetDetail,
}: {
  snapshot: LightCalendarScheduleSnapshot
  localDeviceId: string
  targetName: string
  targetDetail: string
}): ScheduleDefinition {
  const { id, revision, name, enabled, repeat, transitions } = schedule
  return {
    id: cloudLocalScheduleId(id),
    kind: transitions[0]?.time.type === 'solar' ? 'solar' : 'fixed-time',
    name,
    enabled,
    target: { kind: 'device', id: localDeviceId },
    targetName,
    targetDetail,
    repeatRule: toRepeatRule(repeat),
    actions: transitions.map(toAction),
    deliveryBinding: {
      route: 'cloud',
      scheduleId: id,
      ...(revision !== undefined && { revision }),
      syncStatus: sync.status,
    },
  }
}

export function toRepeatRule(repeat: LightCalendarRepeat): RepeatRule {
  switch (repeat.type) {
    case 'daily':
      return { kind: 'daily', excludedDates: [] }
    case 'weekly':
      return { kind: 'weekly', weekdays: [...repeat.weekdays], excludedDates: [] }
    case 'date-range':
      return { kind: 'date-range', startDate: repeat.startDate, endDate: repeat.endDate }
  }
}

function toAction({ id, time, state }: LightCalendarTransition): ScheduleAction {
  const localTime =
    time.type === 'solar'
      ? { kind: time.type, event: time.event, offsetMinutes: time.offsetMinutes }
      : { kind: time.type, hour: time.hour, minute: time.minute }
  if (state.power === 'off') return { id, kind: 'power-off', time: localTime }
  return { id, kind: 'power-on', time: localTime, lightState: toLightState(state) }
}

function toLightState({ brightness, effect }: Extract<LightScheduleState, { power: 'on' }>) {
  return {
    mode: 'explicit' as const,
    ...(brightness !== undefined && { brightness }),
    ...(effect && { effect: toLocalEffect(effect) }),
  }
}

function toLocalEffect(effect: LightScheduleEffect): ScheduledLightEffect {
  switch (effect.kind) {
    case 'app-preset': {
      const { selection } = effect
      const scene = LIGHT_SCENE_CATALOG.find(({ key }) => key === selection.key)
      if (!scene) throw new CloudScheduleUnsupportedError('cloud-schedule-advanced-state-unsupported')
      return {
        kind: 'preset-scene',
        sceneId: scene.descriptor.sceneId,
        cloudSelection: { ...selection, parameters: { ...selection.parameters } },
      }
    }
    case 'static-color': {
      const { hueDegrees, saturationPercent } = effect
      return {
        kind: 'static-color',
        cloudColor: { hueDegrees, saturationPercent },
        colorChannelMask: 7,
        color: fullColor(hueDegrees, saturationPercent),
      }
    }
    case 'library-effect':
      return { ...effect }
    case 'device-scene':
      return { ...effect, source: { ...effect.source } }
  }
}

/** At full brightness: the schedule has its own. */
function fullColor(hueDegrees: number, saturationPercent: number): ScheduledLightColor {
  const [red, green, blue] = hsvToRgb(((hueDegrees % 360) + 360) % 360, saturationPercent / 100, 1)
  return { red, green, blue, white: 0, coolWhite: 0, warmWhite: 0, yellow: 0 }
}
