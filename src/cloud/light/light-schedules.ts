// The schedules that the cloud keeps for a light strip and delivers to it, in two forms: calendar schedules
// and the older weekly ones, which know weekdays and clock times only.

import { hasExactKeys, type PlainRecord } from '../../domain/plain-values'
import {
  type LightCalendarSchedule,
  type LightScheduleState,
  lightStripCalendarRevision,
  validateLightCalendarSchedule,
  validateScheduleState,
} from '../../domain/schedules'
import {
  asBoolean,
  asChoice,
  asList,
  asRecord,
  asText,
  demand,
  ifPresent,
  orNothing,
  orNull,
  wholeNumber,
} from '../requests/answer'
import type { EdgeInvoker } from '../requests/edge'
import { invalidLightResponse, lightFunction, type StripRequest } from './light-function'

const deliveryStatuses = ['pending', 'in_sync', 'blocked'] as const

export type LightScheduleDeliveryStatus = (typeof deliveryStatuses)[number]

export type LightScheduleSyncResult = {
  status: LightScheduleDeliveryStatus
  /** Of the schedule table that the cloud wants on the strip. */
  desiredRevision: number | null
  configurationVersion: string | null
}

export type LightScheduleSync = LightScheduleSyncResult & {
  errorCode?: string | null
  /** When the strip last reported its table and its versions. */
  reportedScheduleTableObservedAt: string | null
  reportedConfigVersionsObservedAt: string | null
}

export type LightScheduleMutation = {
  scheduleId: string
  status: LightScheduleDeliveryStatus
  desiredRevision: number
  configurationVersion: string | null
  /** The schedule's own, expected by the next change. */
  revision?: number
}

export type LightCalendarScheduleSnapshot = {
  schedule: LightCalendarSchedule & { id: string }
  sync: LightScheduleSync
}

export type LightCalendarScheduleList = {
  schedules: LightCalendarScheduleSnapshot[]
  sync: LightScheduleSync
  /** What the signed-in user may do with this strip's schedules. */
  capabilities: { canEdit: boolean; canUseSolar: boolean; blockingReason: string | null }
}

export type LightWeeklyTransition = {
  id: string
  time: { type: 'clock'; hour: number; minute: number }
  state: LightScheduleState
}

type WeeklyContent = {
  revision?: number
  name: string
  enabled: boolean
  repeat: { type: 'weekly'; weekdays: number[] }
  transitions: LightWeeklyTransition[]
}

export type LightWeeklySchedule = { schedule: WeeklyContent & { id: string }; sync: LightScheduleSync }

export type LightWeeklyScheduleList = { schedules: LightWeeklySchedule[]; sync: LightScheduleSync }

type ScheduleRequest = StripRequest & { scheduleId: string }
/** The revision is left out where it isn't known. */
type ScheduleChange = ScheduleRequest & { expectedRevision?: number }

const functionName = 'light-schedule-v1'

const notConfigured: EdgeInvoker = async () => {
  throw new Error(`${functionName} is not configured`)
}

export function createLightSchedulesApi(invoke: EdgeInvoker = notConfigured) {
  const ask = lightFunction(functionName, invoke)

  const askCalendar = <Result>(
    action: string,
    request: PlainRecord,
    read: (answer: unknown) => Result,
  ): Promise<Result> => ask({ action, ...request, contractRevision: lightStripCalendarRevision }, read)

  return {
    calendarSchedules: {
      list: (request: StripRequest) => askCalendar('list', request, mapCalendarList),
      get: (request: ScheduleRequest) => askCalendar('get', request, mapCalendarSnapshot),
      /** The id of a new schedule is null. */
      async save(request: StripRequest & { schedule: LightCalendarSchedule }) {
        const problem = validateLightCalendarSchedule(request.schedule)
        if (problem) throw invalidLightResponse(functionName, problem)
        return askCalendar('save', request, mapMutation)
      },
      setEnabled: (request: ScheduleChange & { enabled: boolean }) =>
        askCalendar('setEnabled', request, mapMutation),
      remove: (request: ScheduleChange) => askCalendar('delete', request, mapMutation),
      sync: (request: StripRequest) => askCalendar('sync', request, mapSyncResult),
    },

    schedules: {
      list: ({ yardId, deviceId, requestId }: StripRequest) =>
        ask({ action: 'list', yardId, deviceId, requestId }, mapWeeklyList),
      get: ({ yardId, deviceId, scheduleId, requestId }: ScheduleRequest) =>
        ask({ action: 'get', yardId, deviceId, scheduleId, requestId }, mapWeeklySchedule),
      /** The id of a new schedule is null. */
      save: ({
        yardId,
        deviceId,
        schedule,
        requestId,
      }: StripRequest & { schedule: WeeklyContent & { id: string | null } }) =>
        ask({ action: 'save', yardId, deviceId, schedule, requestId }, mapMutation),
      setEnabled: ({
        yardId,
        deviceId,
        scheduleId,
        enabled,
        requestId,
        expectedRevision,
      }: ScheduleChange & { enabled: boolean }) =>
        ask(
          { action: 'setEnabled', yardId, deviceId, scheduleId, enabled, requestId, expectedRevision },
          mapMutation,
        ),
      remove: ({ yardId, deviceId, scheduleId, requestId, expectedRevision }: ScheduleChange) =>
        ask({ action: 'delete', yardId, deviceId, scheduleId, requestId, expectedRevision }, mapMutation),
      sync: ({ yardId, deviceId, requestId }: StripRequest) =>
        ask({ action: 'sync', yardId, deviceId, requestId }, mapSyncResult),
    },
  }
}

const asInteger = wholeNumber(Number.MIN_SAFE_INTEGER)

function mapSyncResult(answer: unknown): LightScheduleSyncResult {
  const sync = asRecord(answer)
  return {
    status: asChoice(sync.status, deliveryStatuses),
    desiredRevision: orNothing(sync.desiredRevision, asInteger),
    configurationVersion: orNothing(sync.configurationVersion, asText),
  }
}

function mapSync(answer: unknown): LightScheduleSync {
  const sync = asRecord(answer)
  return {
    ...mapSyncResult(sync),
    ...ifPresent(sync, 'errorCode', (code) => orNull(code, asText)),
    reportedScheduleTableObservedAt: orNothing(sync.reportedScheduleTableObservedAt, asText),
    reportedConfigVersionsObservedAt: orNothing(sync.reportedConfigVersionsObservedAt, asText),
  }
}

function mapMutation(answer: unknown): LightScheduleMutation {
  const mutation = asRecord(answer)
  return {
    scheduleId: asText(mutation.scheduleId),
    status: asChoice(mutation.status, deliveryStatuses),
    desiredRevision: asInteger(mutation.desiredRevision),
    configurationVersion: orNothing(mutation.configurationVersion, asText),
    ...ifPresent(mutation, 'revision', asInteger),
  }
}

function mapCalendarList(answer: unknown): LightCalendarScheduleList {
  const { schedules, sync, capabilities } = asRecord(answer)
  const { canEdit, canUseSolar, blockingReason } = asRecord(capabilities)
  return {
    schedules: asList(schedules).map(mapCalendarSnapshot),
    sync: mapSync(sync),
    capabilities: {
      canEdit: asBoolean(canEdit),
      canUseSolar: asBoolean(canUseSolar),
      blockingReason: orNothing(blockingReason, asText),
    },
  }
}

function mapCalendarSnapshot(answer: unknown): LightCalendarScheduleSnapshot {
  const { schedule, sync } = asRecord(answer)
  demand(isStoredCalendarSchedule(schedule))
  return { schedule, sync: mapSync(sync) }
}

function isStoredCalendarSchedule(value: unknown): value is LightCalendarSchedule & { id: string } {
  return validateLightCalendarSchedule(value) === null && (value as LightCalendarSchedule).id !== null
}

function mapWeeklyList(answer: unknown): LightWeeklyScheduleList {
  const { schedules, sync } = asRecord(answer)
  return { schedules: asList(schedules).map(mapWeeklySchedule), sync: mapSync(sync) }
}

function mapWeeklySchedule(answer: unknown): LightWeeklySchedule {
  const { schedule, sync } = asRecord(answer)
  const content = asRecord(schedule)
  const repeat = asRecord(content.repeat)
  demand(hasExactKeys(repeat, ['type', 'weekdays']))
  return {
    schedule: {
      id: asText(content.id),
      ...ifPresent(content, 'revision', asInteger),
      name: asText(content.name),
      enabled: asBoolean(content.enabled),
      repeat: {
        type: asChoice(repeat.type, ['weekly']),
        weekdays: asList(repeat.weekdays).map(asInteger),
      },
      transitions: asList(content.transitions).map(mapWeeklyTransition),
    },
    sync: mapSync(sync),
  }
}

function mapWeeklyTransition(answer: unknown): LightWeeklyTransition {
  const transition = asRecord(answer)
  const time = asRecord(transition.time)
  demand(hasExactKeys(transition, ['id', 'time', 'state']) && hasExactKeys(time, ['type', 'hour', 'minute']))
  demand(isScheduleState(transition.state))
  return {
    id: asText(transition.id),
    time: {
      type: asChoice(time.type, ['clock']),
      hour: asInteger(time.hour),
      minute: asInteger(time.minute),
    },
    state: transition.state,
  }
}

const isScheduleState = (value: unknown): value is LightScheduleState => validateScheduleState(value) === null
