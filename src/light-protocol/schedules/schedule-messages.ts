// Schedules on their way to a light and back.

import { assertIntegerInRange } from '../bytes'
import { findCodeName } from '../messages/code-names'
import {
  boolean,
  children,
  field,
  Qel,
  type QelInvokeResponse,
  type QelRequest,
  QelStatusError,
  type QelValue,
  signed,
  type TlvNode,
  tlv,
  uint,
} from '../qel'
import {
  assertScheduleId,
  type QelSchedule,
  type QelScheduleTransition,
  SCHEDULE_TIME_REFERENCE_CODES,
  validateQelSchedule,
} from './schedule'

/** How a schedule last went. */
export type QelScheduleRunStatus = {
  entryId: number
  timestampSeconds: number
  status: number
  /**
   * Null if the light left the field out or sent a TLV null.
   */
  errorCode: number | null
}

/**
 * The number goes out as the request's command and must come back as the item of the answer's
 * path.
 */
const command = { add: 0, update: 1, remove: 2, toggle: 3, removeAll: 4 } as const

const weeklyCode = 0
const dateRangeCode = 1
/**
 * A longer list is refused as a whole, not cut.
 */
const maxRunStatuses = 8

/**
 * The schedule is field 0 and has its id at tag 0, where requireQelScheduleSuccess looks it up
 * again.
 */
export const qelAddSchedule = (schedule: QelSchedule): QelRequest =>
  scheduleRequest(command.add, [encodeQelSchedule(schedule, 0)])

/**
 * Encodes first, because that validates the schedule, and only then uses the id as field 0. The
 * schedule itself moves to tag 1.
 */
export function qelUpdateSchedule(schedule: QelSchedule): QelRequest {
  const node = encodeQelSchedule(schedule, 1)
  return scheduleRequest(command.update, [tlv.uint(schedule.id, 0), node])
}

export function qelRemoveSchedule(id: number): QelRequest {
  assertScheduleId(id)
  return scheduleRequest(command.remove, [tlv.uint(id, 0)])
}

export function qelToggleSchedule(id: number, enabled: boolean): QelRequest {
  assertScheduleId(id)
  // Guards against callers that get past the types; the error is the one validateQelSchedule uses
  // for the same field.
  if (typeof enabled !== 'boolean') throw new TypeError('qel_schedule_name_or_enabled_invalid')
  return scheduleRequest(command.toggle, [tlv.uint(id, 0), tlv.bool(enabled, 1)])
}

export const qelRemoveAllSchedules = (): QelRequest => ({
  cluster: Qel.universalSchedule,
  command: command.removeAll,
})

const scheduleRequest = (item: number, fields: readonly TlvNode[]): QelRequest => ({
  cluster: Qel.universalSchedule,
  command: item,
  fields: tlv.struct(fields),
})

/** Fails unless the light did what the request says. */
export function requireQelScheduleSuccess(request: QelRequest, { path, fields }: QelInvokeResponse): void {
  // The answer must come from the schedule cluster on the expected endpoint and name the same
  // command. The request's own cluster is checked too, so a request of another kind can't be
  // confirmed here.
  if (
    request.cluster !== Qel.universalSchedule ||
    path.endpoint !== Qel.endpoint ||
    path.cluster !== request.cluster ||
    path.item !== request.command
  ) {
    throw new Error('qel_schedule_response_path')
  }
  // Update, remove and toggle succeed with an answer that has no fields. Fields of any content are
  // refused, even a status of 0.
  if (request.command !== command.add && request.command !== command.removeAll) {
    if (fields) throw new Error('qel_schedule_status_response_fields')
    return
  }
  if (fields?.kind !== 'struct') throw new Error('qel_schedule_business_response_missing')
  if (request.command === command.add) {
    // The outer field 0 is the schedule, the inner one its id.
    const requestedId = uint(field(field(request.fields, 0), 0))
    if (uint(field(fields, 0)) !== requestedId) throw new Error('qel_schedule_response_id')
  }
  // An add answers with the id at tag 0 and the status at tag 1; removing all has no id, so its
  // status is at tag 0.
  const status = uint(field(fields, request.command === command.add ? 1 : 0))
  if (status !== 0) throw new QelStatusError(status)
}

/**
 * `tag` is the place in the surrounding struct: 0 in an add, 1 in an update, null for an element
 * of an array. An invalid schedule throws before anything is built.
 */
export function encodeQelSchedule(schedule: QelSchedule, tag: number | null = null): TlvNode {
  validateQelSchedule(schedule)
  // The defaults of 0 only satisfy the types: a date range without start or end has already failed
  // validation.
  const { id, enabled, name, type, weekdayMask, startEpochSeconds = 0, endEpochSeconds = 0 } = schedule
  const transitions = schedule.transitions.map(encodeTransition)
  // The type code at tag 4 tells which body follows: tag 5 for a week, tag 6 for a date range. The
  // yearly flag can be a constant false because validation refuses true.
  return tlv.struct(
    [
      tlv.uint(id, 0),
      tlv.bool(enabled, 2),
      tlv.utf8(name, 3),
      tlv.uint(type === 'weekly' ? weeklyCode : dateRangeCode, 4),
      type === 'weekly'
        ? tlv.struct([tlv.uint(weekdayMask, 0), tlv.array(transitions, 1)], 5)
        : tlv.struct(
            [
              tlv.uint(startEpochSeconds, 0),
              tlv.uint(endEpochSeconds, 1),
              tlv.bool(false, 2),
              tlv.array(transitions, 3),
            ],
            6,
          ),
    ],
    tag,
  )
}

function encodeTransition(transition: QelScheduleTransition): TlvNode {
  const { timeReference, minuteOfDay, offsetMinutes, groupId, sceneId } = transition
  // The offset is signed, since a time before sunrise or sunset is negative.
  const time = [tlv.uint(SCHEDULE_TIME_REFERENCE_CODES[timeReference], 0), tlv.int(offsetMinutes, 1)]
  // Only a fixed time carries a clock time: 1439 becomes hour 23 and minute 59. Solar times leave
  // tag 2 out, and decoding fills in minute 0.
  if (timeReference === 'fixedTime') {
    const hour = Math.floor(minuteOfDay / 60)
    time.push(tlv.struct([tlv.uint(hour, 0), tlv.uint(minuteOfDay % 60, 1)], 2))
  }
  // The tags start at 1 here. decodeTransition insists on the same endpoint and on the 0 at tag 4.
  const recall = tlv.struct(
    [tlv.uint(Qel.endpoint, 1), tlv.uint(groupId, 2), tlv.uint(sceneId, 3), tlv.uint(0, 4)],
    1,
  )
  return tlv.struct([tlv.struct(time, 0), tlv.struct([tlv.uint(0, 0), recall], 1)])
}

/** One bad entry fails the whole table. */
export function decodeQelScheduleTable(value: QelValue): QelSchedule[] {
  return children(value, 'array').map((node) => {
    const schedule = decodeSchedule(node)
    // Decoding checks the shape alone; rules such as unique times or the length of the name are
    // checked here.
    validateQelSchedule(schedule)
    return schedule
  })
}

function decodeSchedule(node: TlvNode): QelSchedule {
  // The result isn't used; the call is there to check the kind of node. The same goes for the body
  // below.
  children(node, 'struct')
  const type = uint(field(node, 4))
  // With higher codes refused, whatever is not weekly below must be a date range.
  if (type > dateRangeCode) throw new Error('qel_schedule_type_invalid')
  const name = field(node, 3)
  if (name?.kind !== 'utf8') throw new Error('qel_schedule_name_invalid')
  const body = field(node, type === weeklyCode ? 5 : 6)
  children(body, 'struct')

  const common = { id: uint(field(node, 0)), name: name.value, enabled: boolean(field(node, 2)) }
  if (type === weeklyCode) {
    return {
      ...common,
      type: 'weekly',
      weekdayMask: uint(field(body, 0)),
      transitions: children(field(body, 1), 'array').map(decodeTransition),
    }
  }
  // The yearly flag is taken as sent, so a light that sends true makes validation fail instead of
  // having the flag dropped.
  return {
    ...common,
    type: 'dateRange',
    weekdayMask: 0,
    startEpochSeconds: uint(field(body, 0)),
    endEpochSeconds: uint(field(body, 1)),
    repeatYearly: boolean(field(body, 2)),
    transitions: children(field(body, 3), 'array').map(decodeTransition),
  }
}

function decodeTransition(node: TlvNode): QelScheduleTransition {
  const time = field(node, 0)
  const action = field(node, 1)
  const recall = field(action, 1)
  for (const part of [node, time, action, recall]) children(part, 'struct')

  // QelScheduleTransition can only describe a scene recall on this endpoint. Any other action is
  // refused, because it would be changed if it were written back.
  const isSceneRecall =
    uint(field(action, 0)) === 0 && uint(field(recall, 1)) === Qel.endpoint && uint(field(recall, 4)) === 0
  if (!isSceneRecall) throw new Error('qel_schedule_recall_invalid')
  const timeReference = findCodeName(SCHEDULE_TIME_REFERENCE_CODES, uint(field(time, 0)))
  if (timeReference === null) throw new Error('qel_schedule_reference_invalid')
  // A group left out reads as 0, although encodeTransition always writes one.
  const groupId = field(recall, 2)
  return {
    timeReference,
    minuteOfDay: timeReference === 'fixedTime' ? decodeMinuteOfDay(field(time, 2)) : 0,
    offsetMinutes: signed(field(time, 1)),
    groupId: groupId ? uint(groupId) : 0,
    sceneId: uint(field(recall, 3)),
  }
}

/**
 * Both parts are checked before they are added up: hour 0 with minute 90 would otherwise pass as
 * minute 90 of the day.
 */
function decodeMinuteOfDay(clockTime: TlvNode | null): number {
  const hour = uint(field(clockTime, 0))
  const minute = uint(field(clockTime, 1))
  assertIntegerInRange('hour', hour, 0, 23)
  assertIntegerInRange('minute', minute, 0, 59)
  return hour * 60 + minute
}

export function decodeQelScheduleRunStatus(value: QelValue): QelScheduleRunStatus[] {
  const entries = children(value, 'array')
  if (entries.length > maxRunStatuses) throw new Error('qel_schedule_run_status_limit')
  return entries.map((entry) => {
    // `field` may find nothing here, and that is no error, unlike for the three fields read below.
    const errorCode = field(entry, 3)
    return {
      entryId: uint(field(entry, 0)),
      timestampSeconds: uint(field(entry, 1)),
      status: uint(field(entry, 2)),
      errorCode: errorCode && errorCode.kind !== 'null' ? uint(errorCode) : null,
    }
  })
}
