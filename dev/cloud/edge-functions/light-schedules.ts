// Schedules of light strips. Weekly and calendar calls work on the same ones; weekly calls know fewer kinds.

import { randomUUID } from 'node:crypto'
import type {
  LightCalendarScheduleList,
  LightCalendarScheduleSnapshot,
  LightScheduleMutation,
  LightScheduleSync,
} from '../../../src/cloud'
import {
  calendarScheduleFromWeekly,
  type LightCalendarSchedule,
  lightStripCalendarRevision,
  type PlainRecord,
  validateLightCalendarSchedule,
} from '../../../src/domain'
import { type Call, enterYard, expectRevision, once, oneOfSeveral, roleIn } from '../call'
import { type Delivery, startDelivery, syncStatus } from '../devices/deliveries'
import type { BoundDevice } from '../devices/devices'
import { findStrip } from '../devices/strip-controls'
import {
  asBoolean,
  asRecord,
  asRevision,
  asUuid,
  asVisibleText,
  ifPresent,
  oneOf,
  readFields,
  refuse,
} from '../fields'
import { Refusal } from '../refusal'

/**
 * `id` and `revision` are set by `save`, so a stored schedule has both, while one that comes in
 * may have a null id.
 */
type StoredSchedule = LightCalendarSchedule & { id: string; revision: number }

/** The whole table goes to the strip with every change; `revision` counts them. */
export type StripSchedules = { revision: number; delivery: Delivery; schedules: StoredSchedule[] }

/**
 * `contractRevision` tells the two kinds of caller apart: calendar calls send it, weekly calls
 * leave it out.
 */
const stripFields = {
  action: asVisibleText,
  yardId: asUuid,
  deviceId: asUuid,
  requestId: asUuid,
  contractRevision: ifPresent(oneOf(lightStripCalendarRevision)),
}
const scheduleFields = { ...stripFields, scheduleId: asUuid }
/**
 * Here the revision may be missing, in which case `findSchedule` skips the comparison.
 */
const changeFields = { ...scheduleFields, expectedRevision: ifPresent(asRevision) }

export const lightSchedules = oneOfSeveral('action', {
  list(body, call) {
    const request = readFields(body, stripFields)
    const { yard, table } = openTable(call, request, 'guest')
    const sync = syncOf(call, table)
    // Delivery concerns the whole table, so all schedules in the answer carry the same `sync`
    // object.
    const withSync = (schedule: StoredSchedule) => ({ schedule, sync })
    // Weekly callers get the schedules they can express and no capabilities. The others stay in
    // the table and are still delivered to the strip.
    if (!request.contractRevision) return { schedules: table.schedules.filter(isWeekly).map(withSync), sync }
    return {
      schedules: table.schedules.map(withSync),
      sync,
      capabilities: {
        canEdit: roleIn(yard, call) !== 'guest',
        canUseSolar: yard.longitude !== null,
        blockingReason: null,
      },
    } satisfies LightCalendarScheduleList
  },

  get(body, call) {
    const request = readFields(body, scheduleFields)
    const { table } = openTable(call, request, 'guest')
    return {
      schedule: findSchedule(table, request.scheduleId),
      sync: syncOf(call, table),
    } satisfies LightCalendarScheduleSnapshot
  },

  save: once((body, call) => {
    const request = readFields(body, { ...stripFields, schedule: asRecord })
    const { strip, table } = openTable(call, request, 'user')
    const schedule = readSchedule(request.schedule)
    // An id that isn't in the table is a 404, so callers can't choose the id of a new schedule;
    // they send null and get a random one.
    const known = schedule.id === null ? undefined : findSchedule(table, schedule.id, schedule.revision)
    // The revision sent by the caller served for the comparison and is overwritten here: 1 for a
    // new schedule, 5 for an edit of revision 4.
    const saved = { ...schedule, id: schedule.id ?? randomUUID(), revision: (known?.revision ?? 0) + 1 }
    table.schedules = [...table.schedules.filter((other) => other !== known), saved]
    return deliver(call, strip, table, saved)
  }),

  setEnabled: once((body, call) => {
    const request = readFields(body, { ...changeFields, enabled: asBoolean })
    const { strip, table } = openTable(call, request, 'user')
    const schedule = findSchedule(table, request.scheduleId, request.expectedRevision)
    // Changes the stored object in place, so the schedule keeps its position in the table, whereas
    // `save` moves it to the end.
    Object.assign(schedule, { enabled: request.enabled, revision: schedule.revision + 1 })
    return deliver(call, strip, table, schedule)
  }),

  delete: once((body, call) => {
    const request = readFields(body, changeFields)
    const { strip, table } = openTable(call, request, 'user')
    const schedule = findSchedule(table, request.scheduleId, request.expectedRevision)
    table.schedules = table.schedules.filter((other) => other !== schedule)
    // The schedule is already gone from the table that is delivered. Its id and next revision are
    // passed on just for the answer, so deleting revision 4 reports 5.
    return deliver(call, strip, table, { ...schedule, revision: schedule.revision + 1 })
  }),

  sync: once((body, call) => {
    const { strip, table } = openTable(call, readFields(body, stripFields), 'user')
    // Sends the table again as it stands. Its revision stays the same because no schedule changed.
    table.delivery = startDelivery(call, [strip])
    return syncOf(call, table)
  }),
})

/** The strip and its schedules, for somebody with this role in its garden. */
function openTable(
  call: Call,
  { yardId, deviceId }: { yardId: string; deviceId: string },
  role: 'guest' | 'user',
) {
  const yard = enterYard(call, yardId, role)
  const strip = findStrip(call, yardId, deviceId)
  const { stripSchedules } = call.world
  // The first call for a strip creates its table, even if that call only reads. The initial
  // delivery gives `syncOf` something to read before any change was sent. Callers get the stored
  // object itself, so what they assign to `table` lasts.
  stripSchedules[deviceId] ??= {
    revision: 0,
    delivery: { settlesAt: 0, outcome: 'succeeded' },
    schedules: [],
  }
  return { yard, strip, table: stripSchedules[deviceId] }
}

/** Whoever doesn't know the revision changes the schedule as it is. */
function findSchedule(
  { schedules }: StripSchedules,
  scheduleId: string,
  expectedRevision?: number,
): StoredSchedule {
  const schedule = schedules.find(({ id }) => id === scheduleId)
  if (!schedule) throw new Refusal(404, 'not_found', 'No such schedule')
  if (expectedRevision !== undefined) expectRevision(schedule, expectedRevision)
  return schedule
}

function readSchedule(value: PlainRecord): LightCalendarSchedule {
  // Weekly and calendar input both pass through this conversion, so validation and storage deal
  // with the calendar form alone. The cast proves nothing about the input; the validation after it
  // does.
  const schedule = calendarScheduleFromWeekly(value as LightCalendarSchedule)
  refuse(validateLightCalendarSchedule(schedule))
  return schedule
}

/**
 * Called after the table was changed. The counter and the new delivery must both be set before
 * `syncOf` reads them, or the answer would describe the previous change. A table at revision 2
 * goes to 3 and reports `configurationVersion` "3", while `revision` in the answer belongs to the
 * single schedule.
 */
function deliver(call: Call, strip: BoundDevice, table: StripSchedules, { id, revision }: StoredSchedule) {
  table.revision += 1
  table.delivery = startDelivery(call, [strip])
  const { status, configurationVersion } = syncOf(call, table)
  return {
    status,
    desiredRevision: table.revision,
    configurationVersion,
    scheduleId: id,
    revision,
  } satisfies LightScheduleMutation
}

/**
 * The status is worked out from the delivery and the time of the call, so it can move on between
 * two reads without anything being written.
 */
const syncOf = ({ now }: Call, { revision, delivery }: StripSchedules): LightScheduleSync => ({
  status: syncStatus(delivery, now),
  desiredRevision: revision,
  configurationVersion: String(revision),
  errorCode: null,
  reportedScheduleTableObservedAt: null,
  reportedConfigVersionsObservedAt: null,
})

/**
 * Both parts have to hold: a schedule that repeats weekly but has one transition not set by the
 * clock is hidden from weekly callers.
 */
const isWeekly = ({ repeat, transitions }: StoredSchedule) =>
  repeat.type === 'weekly' && transitions.every(({ time }) => time.type === 'clock')
