// The weekly on and off schedules that the cloud keeps for a controller's outputs.

import { isClockTime, isScheduleName, isTransitionId, isWeekdayList } from '../schedules/schedule-fields'
import {
  type ControllerRequestIdentity,
  controllerBusinessId,
  demand,
  demandDistinct,
  readBoolean,
  readExactRecord,
  readList,
  readNullable,
  readOneOf,
  readRecord,
  readRequestIdentity,
  readRevision,
  readText,
  refusingWith,
} from './fields'
import { type ControllerOutputId, controllerOutputIds } from './products'

/** The most schedules that may switch any one output. */
export const CONTROLLER_SCHEDULE_LIMIT = 20

export type ControllerScheduleTransition = {
  id: string
  time: { hour: number; minute: number }
  outputIds: ControllerOutputId[]
  on: boolean
}

type StoredIdentity = { id: string; revision: number }

type ControllerScheduleContent = {
  name: string
  enabled: boolean
  /** 1 is Monday, 7 is Sunday. */
  weekdays: number[]
  transitions: ControllerScheduleTransition[]
}

/** Id and revision are null until the cloud has stored the schedule. */
export type ControllerSchedule = ({ id: null; revision: null } | StoredIdentity) & ControllerScheduleContent
export type StoredControllerSchedule = StoredIdentity & ControllerScheduleContent

export type ControllerScheduleRequest = ControllerRequestIdentity &
  (
    | { operation: 'list' | 'getStatus' | 'sync' }
    | { operation: 'save'; schedule: ControllerSchedule }
    | { scheduleId: string; revision: number; operation: 'setEnabled'; enabled: boolean }
    | { scheduleId: string; revision: number; operation: 'remove' }
  )

const syncStatuses = ['unknown', 'pending', 'in_sync', 'failed', 'superseded', 'retired'] as const

export type ControllerScheduleSyncStatus = (typeof syncStatuses)[number]

/** How far the controller has taken over what the cloud stores, also for each part of its configuration. */
export type ControllerScheduleSync = {
  status: ControllerScheduleSyncStatus
  configurationVersion: string | null
  fields: Record<string, ControllerScheduleSyncStatus>
  errorCode: string | null
}

export type ControllerScheduleSnapshot = {
  yardId: string
  controllerId: string
  schedules: StoredControllerSchedule[]
  sync: ControllerScheduleSync
}

const invalidRequest = () => new Error('controller_schedule.invalid_request')
const invalidResponse = () => new Error('controller_schedule.invalid_response')

export function parseControllerSchedule(value: unknown): ControllerSchedule {
  return refusingWith(invalidRequest, () => readSchedule(value))
}

export function parseControllerScheduleRequest(value: unknown): ControllerScheduleRequest {
  return refusingWith(invalidRequest, () => readScheduleRequest(value))
}

export function parseControllerScheduleSnapshot(value: unknown): ControllerScheduleSnapshot {
  return refusingWith(invalidResponse, () => readScheduleSnapshot(value))
}

function readSchedule(value: unknown): ControllerSchedule {
  const keys = ['id', 'revision', 'name', 'enabled', 'weekdays', 'transitions'] as const
  const { id, revision, name, enabled, weekdays, transitions } = readExactRecord(value, keys)
  const isNew = id === null && revision === null
  const identity = isNew
    ? { id, revision }
    : { id: controllerBusinessId(id), revision: readRevision(revision) }

  demand(isScheduleName(name) && isWeekdayList(weekdays))
  const switches = readList(transitions, readTransition)
  demand(switches.length >= 1)
  demandDistinct(switches.map((transition) => transition.id))

  return {
    ...identity,
    name: name.trim(),
    enabled: readBoolean(enabled),
    weekdays: [...weekdays].sort(),
    transitions: switches,
  }
}

function readTransition(value: unknown): ControllerScheduleTransition {
  const transition = readExactRecord(value, ['id', 'time', 'outputIds', 'on'])
  const time = readExactRecord(transition.time, ['hour', 'minute'])
  demand(isTransitionId(transition.id) && isClockTime(time))

  const outputIds = readList(transition.outputIds, (id) => readOneOf(id, controllerOutputIds))
  demand(outputIds.length >= 1)
  demandDistinct(outputIds)

  return {
    id: transition.id,
    time: { hour: time.hour, minute: time.minute },
    outputIds: outputIds.sort(),
    on: readBoolean(transition.on),
  }
}

const identityKeys = ['yardId', 'controllerId', 'requestId', 'operation'] as const

function readScheduleRequest(value: unknown): ControllerScheduleRequest {
  const record = readRecord(value)
  const identity = readRequestIdentity(record)
  const operation = readOneOf(record.operation, ['list', 'getStatus', 'sync', 'save', 'setEnabled', 'remove'])
  switch (operation) {
    case 'list':
    case 'getStatus':
    case 'sync':
      readExactRecord(value, identityKeys)
      return { ...identity, operation }
    case 'save': {
      const { schedule } = readExactRecord(value, [...identityKeys, 'schedule'])
      return { ...identity, operation, schedule: readSchedule(schedule) }
    }
    case 'setEnabled': {
      const request = readExactRecord(value, [...identityKeys, 'scheduleId', 'revision', 'enabled'])
      return {
        ...identity,
        ...readScheduleReference(request),
        operation,
        enabled: readBoolean(request.enabled),
      }
    }
    case 'remove': {
      const request = readExactRecord(value, [...identityKeys, 'scheduleId', 'revision'])
      return { ...identity, ...readScheduleReference(request), operation }
    }
  }
}

function readScheduleReference({ scheduleId, revision }: { scheduleId: unknown; revision: unknown }) {
  return { scheduleId: controllerBusinessId(scheduleId), revision: readRevision(revision) }
}

function readScheduleSnapshot(value: unknown): ControllerScheduleSnapshot {
  const snapshot = readRecord(value)
  const schedules = readList(snapshot.schedules, readStoredSchedule)
  demandDistinct(schedules.map(({ id }) => id))
  return {
    yardId: controllerBusinessId(snapshot.yardId),
    controllerId: controllerBusinessId(snapshot.controllerId),
    schedules,
    sync: readSync(snapshot.sync),
  }
}

function readStoredSchedule(value: unknown): StoredControllerSchedule {
  const schedule = readSchedule(value)
  demand(schedule.id !== null)
  return schedule
}

function readSync(value: unknown): ControllerScheduleSync {
  const { status, configurationVersion, fields, errorCode } = readRecord(value)
  const fieldStatuses = Object.entries(readRecord(fields))
  return {
    status: readSyncStatus(status),
    configurationVersion: readNullable(configurationVersion, readVersion),
    fields: Object.fromEntries(
      fieldStatuses.map(([field, fieldStatus]) => [field, readSyncStatus(fieldStatus)]),
    ),
    errorCode: readNullable(errorCode, readText),
  }
}

const readSyncStatus = (value: unknown) => readOneOf(value, syncStatuses)

/** A version may outgrow a number, so it stays text. */
function readVersion(value: unknown): string {
  const version = readText(value)
  demand(/^[1-9]\d*$/.test(version))
  return version
}
