/*
 * Keeps the schedules by which a controller switches its outputs. Both reading operations answer
 * with the same snapshot; a change finds the schedule, alters the records, raises the revision of
 * the whole set and starts a new delivery to the controller. There is one delivery for all
 * schedules together, so the status in the snapshot speaks for the set and not for a single
 * schedule.
 */
import { randomUUID } from 'node:crypto'
import {
  CONTROLLER_SCHEDULE_LIMIT,
  type ControllerScheduleRequest,
  controllerOutputIds,
  parseControllerScheduleRequest,
  parseControllerScheduleSnapshot,
  type StoredControllerSchedule,
} from '../../../src/domain'
import { type Call, expectRevision, type Operation, once } from '../call'
import { type ControllerRecords, openController } from '../devices/controller-records'
import { startDelivery, syncStatus } from '../devices/deliveries'
import { check } from '../fields'
import { Refusal } from '../refusal'

export const controllerSchedules: Operation = (body, call) => {
  if (body.operation !== 'list' && body.operation !== 'getStatus') return change(body, call)
  const request = check(() => parseControllerScheduleRequest(body))
  return snapshot(call, request, openController(call, request, 'guest').records)
}

const change = once((body, call) => {
  const request = check(() => parseControllerScheduleRequest(body))
  const { controller, records } = openController(call, request, 'user')
  switch (request.operation) {
    case 'save': {
      const { schedule } = request
      // A null id means a new schedule, which gets an id and revision 1. Any other id must exist
      // at the revision sent, and saving it at 3 makes it 4.
      const known = schedule.id === null ? undefined : findSchedule(records, schedule.id, schedule.revision)
      const saved = { ...schedule, id: schedule.id ?? randomUUID(), revision: (known?.revision ?? 0) + 1 }
      // The list is built beside the stored one, so a refusal for too many schedules leaves the
      // records as they were. For a new schedule known is undefined and the filter drops nothing.
      const schedules = [...records.schedules.filter((other) => other !== known), saved]
      if (isOverfull(schedules)) throw new Refusal(400, 'bad_request', 'An output has too many schedules')
      records.schedules = schedules
      break
    }
    case 'setEnabled': {
      const schedule = findSchedule(records, request.scheduleId, request.revision)
      // Alters the stored schedule in place, so it keeps its position, unlike a saved one, which
      // moves to the end.
      Object.assign(schedule, { enabled: request.enabled, revision: schedule.revision + 1 })
      break
    }
    case 'remove': {
      const schedule = findSchedule(records, request.scheduleId, request.revision)
      records.schedules = records.schedules.filter((other) => other !== schedule)
      break
    }
  }
  // Reached only if no case has refused. Each change counts, switching a schedule off included,
  // and the snapshot gives this number as the configuration version.
  records.schedulesRevision += 1
  records.schedulesDelivery = startDelivery(call, [controller])
  return snapshot(call, request, records)
})

/**
 * Besides finding the schedule, this holds it against the revision the client knew, so callers may
 * alter what they get without a further check.
 */
function findSchedule(
  { schedules }: ControllerRecords,
  id: string,
  revision: number,
): StoredControllerSchedule {
  const schedule = schedules.find((candidate) => candidate.id === id)
  if (!schedule) throw new Refusal(404, 'not_found', 'No such schedule')
  expectRevision(schedule, revision)
  return schedule
}

const isOverfull = (schedules: StoredControllerSchedule[]) =>
  controllerOutputIds.some((outputId) => {
    // Counts schedules and not transitions: one that switches the output on and off again counts
    // once, and a disabled one counts too. Exactly the limit is still allowed.
    const switching = schedules.filter(({ transitions }) =>
      transitions.some(({ outputIds }) => outputIds.includes(outputId)),
    )
    return switching.length > CONTROLLER_SCHEDULE_LIMIT
  })

function snapshot(
  { now }: Call,
  { yardId, controllerId }: ControllerScheduleRequest,
  { schedules, schedulesRevision, schedulesDelivery }: ControllerRecords,
) {
  // Only the word for a blocked delivery changes on the way out; the other states keep their
  // names.
  const sync = syncStatus(schedulesDelivery, now)
  const status = sync === 'blocked' ? 'failed' : sync
  return parseControllerScheduleSnapshot({
    yardId,
    controllerId,
    schedules,
    sync: {
      status,
      configurationVersion: String(schedulesRevision),
      fields: { schedules: status },
      errorCode: status === 'failed' ? 'device_unreachable' : null,
    },
  })
}
