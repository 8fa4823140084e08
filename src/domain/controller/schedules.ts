// The weekly on and off schedules that the cloud keeps for a controller's outputs.

import { isScheduleName, isTransitionId, isWeekdayList } from '../schedules/schedule-fields'
import {
  asBoolean,
  asRecord,
  asRevision,
  asString,
  asUuid,
  checked,
  dictionaryOf,
  distinctListOf,
  exactRecordOf,
  oneOf,
  orNull,
  passing,
  recordOf,
  refusingWith,
  requestIdentity,
  variantOf,
  wholeNumber,
} from './fields'
import { controllerOutputIds } from './products'

/** The most schedules that may switch any one output. */
export const CONTROLLER_SCHEDULE_LIMIT = 20

/**
 * A transition without outputs would switch nothing, so an empty list is refused, as is a repeated
 * output.
 */
const asOutputIds = checked(distinctListOf(oneOf(...controllerOutputIds)), (ids) => ids.length >= 1)

const asTransition = exactRecordOf({
  id: passing(isTransitionId),
  time: exactRecordOf({ hour: wholeNumber(0, 23), minute: wholeNumber(0, 59) }),
  // Sorts the list that the reader returned, so ['3', '1'] becomes ['1', '3']. This relies on the
  // reader building a new array, as sort works in place.
  outputIds: (value) => asOutputIds(value).sort(),
  on: asBoolean,
})
export type ControllerScheduleTransition = ReturnType<typeof asTransition>

/**
 * Shared by new and stored schedules, so both obey the same rules. Weekdays are copied before
 * sorting to leave the caller's array alone, and the default text order suits them because each is
 * a single digit.
 */
const content = {
  name: (value: unknown) => passing(isScheduleName)(value).trim(),
  enabled: asBoolean,
  /** 1 is Monday, 7 is Sunday. */
  weekdays: (value: unknown) => [...passing(isWeekdayList)(value)].sort(),
  transitions: checked(
    distinctListOf(asTransition, ({ id }) => id),
    (transitions) => transitions.length >= 1,
  ),
}

/**
 * Together with the stored form this ties id to revision: both are null or both are set. A mixed
 * pair fits neither reader.
 */
const asNewSchedule = exactRecordOf({ id: oneOf(null), revision: oneOf(null), ...content })
const asStoredSchedule = exactRecordOf({ id: asUuid, revision: asRevision, ...content })
export type StoredControllerSchedule = ReturnType<typeof asStoredSchedule>
/** Id and revision are null until the cloud has stored the schedule. */
export type ControllerSchedule = ReturnType<typeof asNewSchedule> | StoredControllerSchedule

/**
 * The id alone picks the reader. A missing id isn't null, so it goes to the stored form and is
 * refused there.
 */
const asSchedule = (value: unknown): ControllerSchedule =>
  asRecord(value).id === null ? asNewSchedule(value) : asStoredSchedule(value)

/**
 * Names a stored schedule together with the revision that the sender knows.
 */
const storedSchedule = { ...requestIdentity, scheduleId: asUuid, revision: asRevision }

/**
 * Each operation accepts exactly its own keys, so a list request that carries a schedule is
 * refused.
 */
const asScheduleRequest = variantOf('operation', {
  list: requestIdentity,
  getStatus: requestIdentity,
  sync: requestIdentity,
  save: { ...requestIdentity, schedule: asSchedule },
  setEnabled: { ...storedSchedule, enabled: asBoolean },
  remove: storedSchedule,
})
export type ControllerScheduleRequest = ReturnType<typeof asScheduleRequest>

const asSyncStatus = oneOf('unknown', 'pending', 'in_sync', 'failed', 'superseded', 'retired')
export type ControllerScheduleSyncStatus = ReturnType<typeof asSyncStatus>

/**
 * Unknown keys are dropped here, but errorCode has to be present even when it is null. The version
 * pattern admits '10' and refuses '0' and '01'.
 */
const asSync = recordOf({
  status: asSyncStatus,
  /** May outgrow a number, so it stays text. */
  configurationVersion: orNull(checked(asString, (version) => /^[1-9]\d*$/.test(version))),
  /** The same for each part of its configuration. */
  fields: dictionaryOf(asString, asSyncStatus),
  errorCode: orNull(asString),
})
/** How far the controller has taken over what the cloud stores. */
export type ControllerScheduleSync = ReturnType<typeof asSync>

/**
 * The tolerance for unknown keys ends at the schedules: their reader is exact, so one unknown key
 * in a schedule refuses the whole snapshot.
 */
const asScheduleSnapshot = recordOf({
  yardId: asUuid,
  controllerId: asUuid,
  schedules: distinctListOf(asStoredSchedule, ({ id }) => id),
  sync: asSync,
})
export type ControllerScheduleSnapshot = ReturnType<typeof asScheduleSnapshot>

/**
 * A function rather than a shared error, so each refusal gets an error of its own with its own
 * stack.
 */
const invalidRequest = () => new Error('controller_schedule.invalid_request')
const invalidResponse = () => new Error('controller_schedule.invalid_response')

/**
 * Checks a schedule by itself, with the same reader and the same error as a save request that
 * contains it.
 */
export function parseControllerSchedule(value: unknown): ControllerSchedule {
  return refusingWith(invalidRequest, () => asSchedule(value))
}

export function parseControllerScheduleRequest(value: unknown): ControllerScheduleRequest {
  return refusingWith(invalidRequest, () => asScheduleRequest(value))
}

/**
 * Uses the response error, so a caller can tell a bad answer from a bad request by the message.
 */
export function parseControllerScheduleSnapshot(value: unknown): ControllerScheduleSnapshot {
  return refusingWith(invalidResponse, () => asScheduleSnapshot(value))
}
