// A schedule as the app edits, stores and delivers it. Calendar dates are texts like "2026-05-01", and
// weekdays count from 1, Monday, to 7, Sunday.

import type { ExplicitLightState } from './explicit-light-state'
import type { MultiChannelScheduledLightState } from './multi-channel-light-state'
import type { ScheduleTargetRef } from './schedule-target'

export type ScheduleKind = 'fixed-time' | 'solar'

export type ScheduleTime =
  | { kind: 'clock'; hour: number; minute: number }
  /** A negative offset is before the event. */
  | { kind: 'solar'; event: 'sunrise' | 'sunset'; offsetMinutes: number }

export type RepeatRule =
  | { kind: 'daily'; excludedDates: string[] }
  | { kind: 'weekly'; weekdays: number[]; excludedDates: string[] }
  /** Either date may be missing while the user edits. */
  | { kind: 'date-range'; startDate?: string; endDate?: string }
  | {
      kind: 'holiday'
      region: string
      policy: 'official-workdays' | 'holidays' | 'weekends-and-holidays'
      excludedDates: string[]
    }

export type ScheduleActionKind = 'power-on' | 'power-off' | 'run' | 'pulse' | 'execute-scene'

export type ScheduleAction = {
  id: string
  kind: ScheduleActionKind
  /** Null until the user has set it. */
  time: ScheduleTime | null
  /** A run ends after a duration or at a stop time. */
  durationSeconds?: number
  stopTime?: ScheduleTime
  /** The outputs of a controller that the action switches. */
  outputIds?: string[]
  lightState?: ExplicitLightState
  /** The explicit state that the user gets back when "as it was last" is switched off again; never stored. */
  lightStateDraft?: ExplicitLightState
  multiChannelLightState?: MultiChannelScheduledLightState
}

/** Where a schedule was delivered, and under which id and revision it is known there. */
export type ScheduleDeliveryBinding = {
  route: 'cloud' | 'ble'
  scheduleId: string
  revision?: number
  syncStatus?: 'pending' | 'in_sync' | 'blocked'
  /** Marks a schedule of a cloud controller. */
  protocol?: 'cloud-qel-controller'
  controllerId?: string
}

export type ScheduleDefinition = {
  id: string
  kind: ScheduleKind
  name: string
  enabled: boolean
  target: ScheduleTargetRef
  targetName: string
  targetDetail: string
  repeatRule: RepeatRule
  actions: ScheduleAction[]
  /** Present on schedules that were once written into a strip's own table over Bluetooth; kept as it is. */
  deviceScheduleBinding?: unknown
  deliveryBinding?: ScheduleDeliveryBinding
}
