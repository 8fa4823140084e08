// The schedules that the cloud keeps for a light strip and delivers to it, in two forms: calendar schedules
// and the older weekly ones, which know weekdays and clock times only.

import {
  type Fields,
  type LightCalendarSchedule,
  type LightScheduleState,
  lightStripCalendarRevision,
  type PlainRecord,
  validateLightCalendarSchedule,
  validateScheduleState,
} from '../../domain'
import {
  asBoolean,
  asText,
  exactRecordOf,
  ifPresent,
  listOf,
  oneOf,
  orNothing,
  orNull,
  passing,
  recordOf,
  wholeNumber,
} from '../requests/answer'
import type { EdgeInvoker } from '../requests/edge'
import { askAsOneOfMany } from '../requests/one-of-many'
import { invalidLightResponse, lightFunction, type StripRequest } from './light-function'

/**
 * Negative numbers pass, so -3 is a valid revision, while 1.5 is refused.
 */
const asInteger = wholeNumber(Number.MIN_SAFE_INTEGER)

const asDeliveryStatus = oneOf('pending', 'in_sync', 'blocked')
export type LightScheduleDeliveryStatus = ReturnType<typeof asDeliveryStatus>

/**
 * Kept as plain members so that `asSyncResult` and `asSync` can both build on them.
 */
const syncResult = {
  status: asDeliveryStatus,
  /** Of the schedule table that the cloud wants on the strip. */
  desiredRevision: orNothing(asInteger),
  configurationVersion: orNothing(asText),
}

/**
 * Members beyond these are dropped, so a longer answer, such as that of a change, is cut down to
 * them.
 */
const asSyncResult = recordOf(syncResult)
export type LightScheduleSyncResult = ReturnType<typeof asSyncResult>

/**
 * A missing `errorCode` stays missing, whereas missing observation times become null. Those times
 * are read as plain text, so don't count on a date format.
 */
const asSync = recordOf({
  ...syncResult,
  errorCode: ifPresent(orNull(asText)),
  /** When the strip last reported its table and its versions. */
  reportedScheduleTableObservedAt: orNothing(asText),
  reportedConfigVersionsObservedAt: orNothing(asText),
})
export type LightScheduleSync = ReturnType<typeof asSync>

/**
 * Unlike in a sync result, `desiredRevision` is required: a change that can't name its table
 * revision is refused.
 */
const asMutation = recordOf({
  scheduleId: asText,
  status: asDeliveryStatus,
  desiredRevision: asInteger,
  configurationVersion: orNothing(asText),
  /** The schedule's own, expected by the next change. */
  revision: ifPresent(asInteger),
})
export type LightScheduleMutation = ReturnType<typeof asMutation>

/**
 * The validator accepts a null id, as a schedule that is yet to be saved has one. A schedule from
 * the cloud must have its own, hence the second condition, which runs only once the value is known
 * to be a schedule.
 */
const isStoredCalendarSchedule = (value: unknown): value is LightCalendarSchedule & { id: string } =>
  validateLightCalendarSchedule(value) === null && (value as LightCalendarSchedule).id !== null

/**
 * `passing` tests the schedule as a whole, so an unknown member isn't dropped but makes the
 * validator refuse it.
 */
const asCalendarSnapshot = recordOf({ schedule: passing(isStoredCalendarSchedule), sync: asSync })
export type LightCalendarScheduleSnapshot = ReturnType<typeof asCalendarSnapshot>

/**
 * One schedule that fails its check fails the list; none is skipped.
 */
const asCalendarList = recordOf({
  schedules: listOf(asCalendarSnapshot),
  sync: asSync,
  /** What the signed-in user may do with this strip's schedules. */
  capabilities: recordOf({
    canEdit: asBoolean,
    canUseSolar: asBoolean,
    blockingReason: orNothing(asText),
  }),
})
export type LightCalendarScheduleList = ReturnType<typeof asCalendarList>

const isScheduleState = (value: unknown): value is LightScheduleState => validateScheduleState(value) === null

/**
 * Exact records refuse members they don't know, such as a `second` in the time. `hour` and
 * `minute` only have to be integers, so hour 25 is read without complaint.
 */
const asWeeklyTransition = exactRecordOf({
  id: asText,
  time: exactRecordOf({ type: oneOf('clock'), hour: asInteger, minute: asInteger }),
  state: passing(isScheduleState),
})
export type LightWeeklyTransition = ReturnType<typeof asWeeklyTransition>

/**
 * Serves twice: as the reader of weekly answers and, through `Fields`, as the type of what `save`
 * takes. A change here alters both.
 */
const weeklyContent = {
  revision: ifPresent(asInteger),
  name: asText,
  enabled: asBoolean,
  repeat: exactRecordOf({ type: oneOf('weekly'), weekdays: listOf(asInteger) }),
  transitions: listOf(asWeeklyTransition),
}

type WeeklyContent = Fields<typeof weeklyContent>

/**
 * The schedule is read with `recordOf`, so unknown members at its top level are left behind, while
 * `repeat` and the transitions refuse them.
 */
const asWeeklySchedule = recordOf({ schedule: recordOf({ id: asText, ...weeklyContent }), sync: asSync })
export type LightWeeklySchedule = ReturnType<typeof asWeeklySchedule>

const asWeeklyList = recordOf({ schedules: listOf(asWeeklySchedule), sync: asSync })
export type LightWeeklyScheduleList = ReturnType<typeof asWeeklyList>

type ScheduleRequest = StripRequest & { scheduleId: string }
/** The revision is left out where it isn't known. */
type ScheduleChange = ScheduleRequest & { expectedRevision?: number }

const functionName = 'light-schedule-v1'

/**
 * Being async, it rejects the promise instead of throwing at the caller, so a missing function
 * looks like any other failed call.
 */
const notConfigured: EdgeInvoker = async () => {
  throw new Error(`${functionName} is not configured`)
}

/**
 * Without an invoker the api can still be built; each request it would send then fails with the
 * text above.
 */
export function createLightSchedulesApi(invoke: EdgeInvoker = notConfigured) {
  const ask = lightFunction(functionName, invoke)

  // Spreads the whole request into the body. `contractRevision` comes last so that it wins over
  // one in the request: a caller's 'older' is replaced.
  const askCalendar = <Result>(
    action: string,
    request: PlainRecord,
    read: (answer: unknown) => Result,
  ): Promise<Result> => ask({ action, ...request, contractRevision: lightStripCalendarRevision }, read)

  return {
    calendarSchedules: {
      // Handed over as a function, so that the request starts only when `askAsOneOfMany` runs it.
      list: (request: StripRequest) => askAsOneOfMany(() => askCalendar('list', request, asCalendarList)),
      get: (request: ScheduleRequest) => askCalendar('get', request, asCalendarSnapshot),
      /** The id of a new schedule is null. */
      async save(request: StripRequest & { schedule: LightCalendarSchedule }) {
        // Checked before sending, so an invalid schedule costs no request. A null id is fine here,
        // unlike in `isStoredCalendarSchedule`.
        const problem = validateLightCalendarSchedule(request.schedule)
        // The caller gets the same error as for an invalid answer; since `save` is async, it comes
        // as a rejection.
        if (problem) throw invalidLightResponse(functionName, problem)
        return askCalendar('save', request, asMutation)
      },
      setEnabled: (request: ScheduleChange & { enabled: boolean }) =>
        askCalendar('setEnabled', request, asMutation),
      // The method is called `remove`, but the action on the wire is 'delete'.
      remove: (request: ScheduleChange) => askCalendar('delete', request, asMutation),
      sync: (request: StripRequest) => askCalendar('sync', request, asSyncResult),
    },

    schedules: {
      // Weekly calls name each member they send, so whatever else the caller's object holds, such
      // as a `contractRevision`, stays out of the body.
      list: ({ yardId, deviceId, requestId }: StripRequest) =>
        ask({ action: 'list', yardId, deviceId, requestId }, asWeeklyList),
      get: ({ yardId, deviceId, scheduleId, requestId }: ScheduleRequest) =>
        ask({ action: 'get', yardId, deviceId, scheduleId, requestId }, asWeeklySchedule),
      /** The id of a new schedule is null. */
      save: ({
        yardId,
        deviceId,
        schedule,
        requestId,
      }: StripRequest & { schedule: WeeklyContent & { id: string | null } }) =>
        ask({ action: 'save', yardId, deviceId, schedule, requestId }, asMutation),
      // Takes the `revision` of the last change as `expectedRevision`; it may be undefined, as
      // that member is optional in `asMutation`.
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
          asMutation,
        ),
      remove: ({ yardId, deviceId, scheduleId, requestId, expectedRevision }: ScheduleChange) =>
        ask({ action: 'delete', yardId, deviceId, scheduleId, requestId, expectedRevision }, asMutation),
      // Reads the short result, so error code and observation times come only with `list` and
      // `get`.
      sync: ({ yardId, deviceId, requestId }: StripRequest) =>
        ask({ action: 'sync', yardId, deviceId, requestId }, asSyncResult),
    },
  }
}
