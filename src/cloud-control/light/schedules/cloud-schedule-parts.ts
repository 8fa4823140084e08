// What a light's schedules say in the same way here and in the cloud, whichever form the cloud keeps them in. What the
// cloud can't say is null.

import type { LightCalendarScheduleSnapshot, LightScheduleSync, LightWeeklySchedule } from '../../../cloud'
import {
  hsvToRgb,
  isRgb,
  type LightCalendarRepeat,
  type LightCalendarTime,
  type LightScheduleEffect,
  type LightScheduleState,
  type RepeatRule,
  type ScheduleAction,
  type ScheduleDefinition,
  type ScheduledLightEffect,
  type ScheduleTime,
} from '../../../domain'

/** A schedule whose lights are described in the caller's own way. */
type ScheduleWith<LightState> = Omit<ScheduleDefinition, 'actions'> & {
  actions: (Omit<ScheduleAction, 'lightState'> & { lightState?: LightState })[]
}

type ScheduleInCloud = Pick<LightWeeklySchedule | LightCalendarScheduleSnapshot, 'schedule'> & {
  sync: Pick<LightScheduleSync, 'status'>
}

type LightOn = Extract<LightScheduleState, { power: 'on' }>
type StaticColor = Extract<ScheduledLightEffect, { kind: 'static-color' }>

export function scheduleFromCloud<LightState>(
  { schedule, sync }: ScheduleInCloud,
  light: { id: string; name: string; detail: string },
  toLightState: (state: LightOn) => LightState,
): ScheduleWith<LightState> {
  const { id, revision, name, enabled, repeat, transitions } = schedule
  return {
    id,
    kind: transitions[0]?.time.type === 'solar' ? 'solar' : 'fixed-time',
    name,
    enabled,
    target: { kind: 'device', id: light.id },
    targetName: light.name,
    targetDetail: light.detail,
    repeatRule: toRepeatRule(repeat),
    actions: transitions.map(({ id, time, state }) => {
      const action = { id, time: toLocalTime(time) }
      return state.power === 'off'
        ? { ...action, kind: 'power-off' }
        : { ...action, kind: 'power-on', lightState: toLightState(state) }
    }),
    deliveryBinding: {
      route: 'cloud',
      scheduleId: id,
      ...(revision !== undefined && { revision }),
      syncStatus: sync.status,
    },
  }
}

function toRepeatRule(repeat: LightCalendarRepeat): RepeatRule {
  switch (repeat.type) {
    case 'daily':
      return { kind: 'daily', excludedDates: [] }
    case 'weekly':
      return { kind: 'weekly', weekdays: [...repeat.weekdays], excludedDates: [] }
    case 'date-range':
      return { kind: 'date-range', startDate: repeat.startDate, endDate: repeat.endDate }
  }
}

export function toCloudRepeat(rule: RepeatRule): LightCalendarRepeat | null {
  // An unfinished date range is refused with the whole schedule.
  if (rule.kind === 'date-range') {
    return { type: 'date-range', startDate: rule.startDate ?? '', endDate: rule.endDate ?? '' }
  }
  if (rule.kind === 'holiday' || rule.excludedDates.length > 0) return null
  return rule.kind === 'daily' ? { type: 'daily' } : { type: 'weekly', weekdays: [...rule.weekdays] }
}

const toLocalTime = (time: LightCalendarTime): ScheduleTime =>
  time.type === 'solar'
    ? { kind: time.type, event: time.event, offsetMinutes: time.offsetMinutes }
    : { kind: time.type, hour: time.hour, minute: time.minute }

export const toCloudTime = (time: ScheduleTime): LightCalendarTime =>
  time.kind === 'solar'
    ? { type: time.kind, event: time.event, offsetMinutes: time.offsetMinutes }
    : { type: time.kind, hour: time.hour, minute: time.minute }

export const isForCloudLight = ({
  target,
  deliveryBinding,
  deviceScheduleBinding,
}: Pick<ScheduleDefinition, 'target' | 'deliveryBinding' | 'deviceScheduleBinding'>) =>
  target.kind === 'device' && deliveryBinding?.route !== 'ble' && deviceScheduleBinding == null

/** Under which id and revision the cloud knows the schedule; a new one has no id. */
export const cloudIdentity = ({ deliveryBinding }: Pick<ScheduleDefinition, 'deliveryBinding'>) => ({
  ...(deliveryBinding?.revision !== undefined && { revision: deliveryBinding.revision }),
  id: deliveryBinding?.scheduleId ?? null,
})

/** When the action switches the light: all that the cloud's schedules can do. */
export function switchTime({
  kind,
  time,
  durationSeconds,
  stopTime,
}: Omit<ScheduleAction, 'lightState'>): ScheduleTime | null {
  const isSwitch = kind === 'power-on' || kind === 'power-off'
  return isSwitch && durationSeconds == null && stopTime == null ? time : null
}

/** Red, green and blue: the cloud's schedules know no white. */
const rgbChannelMask = 7

export function pureRgb({ color, colorChannelMask }: StaticColor): [number, number, number] | null {
  const { red, green, blue, ...others } = color
  const rgb: [number, number, number] = [red, green, blue]
  const isPure = colorChannelMask === rgbChannelMask && Object.values(others).every((level) => level === 0)
  return isPure && isRgb(rgb) ? rgb : null
}

/** At full brightness: the schedule has its own. */
export function fromCloudColor({
  kind,
  hueDegrees,
  saturationPercent,
}: Extract<LightScheduleEffect, { kind: 'static-color' }>): StaticColor {
  const [red, green, blue] = hsvToRgb(hueDegrees % 360, saturationPercent / 100, 1)
  return {
    kind,
    cloudColor: { hueDegrees, saturationPercent },
    colorChannelMask: rgbChannelMask,
    color: { red, green, blue, white: 0, coolWhite: 0, warmWhite: 0, yellow: 0 },
  }
}
