// Schedules of light strips. The cloud keeps them in the strip's calendar and delivers them; the hub holds none.

import { CorvaneError, isDeterministicFailure, type LightScheduleMutation } from '../../cloud'
import {
  CloudScheduleDeliveryError,
  CloudScheduleUnsupportedError,
  cloudLocalScheduleId,
  cloudScheduleSnapshotToDefinition,
  scheduleDefinitionToCloud,
} from '../../cloud-control'
import { can } from '../../device-control'
import { boundCloudDeviceId, type LightCalendarSchedule, type ScheduleDefinition } from '../../domain'
import type { DeviceHubOperations, LightCalendar, ScheduleAttempt } from '../hub'
import type { HubContext, YardVisit } from '../hub-context'
import { noteLoss } from './note-loss'

type Operations = Pick<
  DeviceHubOperations,
  | 'getLightCalendarCapabilities'
  | 'listCloudLightSchedules'
  | 'readLightCalendar'
  | 'saveLightSchedule'
  | 'setLightScheduleEnabled'
  | 'removeLightSchedule'
>

/**
 * A yard is entered through `changingYard` for the three changes and through `inYard` for what
 * only reads. The functions below the factory take `hub` and `visit` as arguments, so they can be
 * shared by both kinds.
 */
export function createLightScheduleOperations(hub: HubContext): Operations {
  const { createRequestId } = hub
  // The request id names one intended save. `mayHaveArrived` turns true once the cloud may have
  // received it, which decides how a schedule that can't be found afterwards is understood.
  const newAttempt = (): ScheduleAttempt => ({ requestId: createRequestId(), mayHaveArrived: false })

  // Saves, then reads the schedule back, so that the result is what the calendar holds rather than
  // what was sent. `attempt` belongs to the caller and is changed in place: passing the same
  // object again repeats the same request id.
  const save = hub.changingYard(
    async (
      visit,
      definition: ScheduleDefinition,
      deviceId: string,
      schedule: LightCalendarSchedule,
      attempt: ScheduleAttempt,
    ): Promise<ScheduleDefinition> => {
      const { strip, device } = await findStrip(hub, visit, deviceId)
      if (!strip || !device) throw new Error('cloud_binding_missing')
      const calendar = requireCalendar(hub, 'light_cloud_schedule_unavailable')
      const capabilities = await readCapabilities(hub, visit, calendar, strip)
      // A solar schedule needs both rights: with `canEdit` true and `canUseSolar` false it is
      // refused, while other kinds need `canEdit` alone. A refusal comes before `attempt` is
      // touched, so the attempt stays as it was.
      const isAllowed = capabilities.canEdit && (definition.kind !== 'solar' || capabilities.canUseSolar)
      if (!isAllowed) throw new Error('light_cloud_calendar_unavailable')

      // Has to be read before the next line sets the flag, or a first try would look like a
      // repetition.
      const isRepeated = attempt.mayHaveArrived
      attempt.mayHaveArrived = true
      const saved = await calendar
        .save({ ...strip, requestId: attempt.requestId, schedule })
        .catch((failure) => {
          // After a deterministic failure the next try with this attempt counts as a first one.
          // After another failure, such as a lost answer, the flag stays true and the next try
          // counts as repeated.
          attempt.mayHaveArrived = !isDeterministicFailure(failure)
          throw new CloudScheduleDeliveryError(failure)
        })
      visit.confirm()

      const { scheduleId } = saved
      let isGone = false
      // Reading back has a request id of its own, since it isn't part of the attempt. The `catch`
      // follows the `then`, so a snapshot that can't be converted also ends as null and doesn't
      // fail a save that has succeeded.
      const inCalendar = await calendar
        .get({ ...strip, requestId: createRequestId(), scheduleId })
        .then((snapshot) =>
          cloudScheduleSnapshotToDefinition({
            snapshot,
            localDeviceId: deviceId,
            targetName: definition.targetName || device.displayName,
            targetDetail: definition.targetDetail || device.model,
          }),
        )
        .catch((failure) => {
          // Other failures say nothing about whether the schedule exists, so they must not lead to
          // a second save.
          isGone = failure instanceof CorvaneError && failure.code === 'not_found'
          return null
        })
      visit.confirm()
      // The first try had made it, and somebody has deleted it since.
      if (isRepeated && isGone) {
        // `Object.assign` renews the caller's own object, so its later retries use the new request
        // id too. The new attempt has `mayHaveArrived` false, hence `isRepeated` is false in the
        // next round and this can't go on recursing.
        return save(definition, deviceId, schedule, Object.assign(attempt, newAttempt()))
      }
      // Without a snapshot the result is put together from the given definition and the answer to
      // the save. Its id is derived from the cloud's schedule id.
      return inCalendar ?? { ...delivered(definition, saved), id: cloudLocalScheduleId(scheduleId) }
    },
  )

  const setEnabled = hub.changingYard(
    async (visit, definition: ScheduleDefinition, deviceId: string, enabled: boolean) => {
      const { calendar, request } = await findDelivered(hub, visit, definition, deviceId, () => {
        // What the calendar can no longer express can be switched off, but not on.
        if (enabled) scheduleDefinitionToCloud(definition)
      })
      const answer = calendar.setEnabled({ ...request, requestId: createRequestId(), enabled })
      // `noteLoss` rethrows, so a failure still reaches the caller. It sits inside `visit.after`
      // to see the cloud's own failure.
      const saved = await visit.after(answer.catch(noteLoss(hub)))
      // `enabled` is what was asked for; the answer contributes only the binding.
      return { ...delivered(definition, saved), enabled }
    },
  )

  // No content check here: a schedule that the calendar can no longer express can still be
  // removed.
  const remove = hub.changingYard(async (visit, definition: ScheduleDefinition, deviceId: string) => {
    const { calendar, request } = await findDelivered(hub, visit, definition, deviceId)
    const answer = calendar.remove({ ...request, requestId: createRequestId() })
    await visit.after(answer.catch(noteLoss(hub)))
  })

  const read = hub.inYard(async (visit, deviceId: string, synchronize: boolean): Promise<LightCalendar> => {
    const { strip, device } = await findStrip(hub, visit, deviceId)
    // A device that isn't a strip known to the cloud has an empty calendar, not an error. Asking
    // for its capabilities throws instead.
    if (!strip || !device) return emptyCalendar
    const calendar = requireCalendar(hub, 'light_cloud_schedule_unavailable')
    // A role without `device.control` still gets the list, only without the synchronisation before
    // it. If the synchronisation fails, the whole read fails and nothing is listed.
    if (synchronize && can(visit.scope.role, 'device.control')) {
      const answer = calendar.sync({ ...strip, requestId: createRequestId() })
      await visit.after(answer.catch(noteLoss(hub)))
    }
    const { schedules, sync } = await list(hub, visit, calendar, strip)
    const target = { localDeviceId: deviceId, targetName: device.displayName, targetDetail: device.model }
    return {
      schedules: schedules.map((snapshot) => cloudScheduleSnapshotToDefinition({ snapshot, ...target })),
      syncStatus: sync.status,
    }
  })

  // The configuration is looked at before a yard is entered, so without a cloud the answer is
  // empty rather than `light_cloud_schedule_unavailable`.
  async function readLightCalendar(deviceId: string, { synchronize = false } = {}): Promise<LightCalendar> {
    return hub.cloud.isConfigured() ? read(deviceId, synchronize) : emptyCalendar
  }

  const getLightCalendarCapabilities = hub.inYard(async (visit, deviceId: string) => {
    const missing = 'light_cloud_calendar_unavailable'
    const { strip } = await findStrip(hub, visit, deviceId)
    if (!strip) throw new Error(missing)
    return readCapabilities(hub, visit, requireCalendar(hub, missing), strip)
  })

  return {
    // Without an `attempt` from the caller, two calls are two separate saves. Whoever wants to
    // retry safely after a lost answer has to keep the object and pass it again.
    async saveLightSchedule(definition, { attempt = newAttempt() } = {}) {
      const deviceId = targetDeviceId(definition)
      // The conversion runs before `save` is entered, so a definition that it rejects never
      // reaches the network.
      return save(definition, deviceId, scheduleDefinitionToCloud(definition), attempt)
    },
    // `async` matters here: `targetDeviceId` may throw, and the caller then gets a rejected
    // promise instead of an exception at the call.
    setLightScheduleEnabled: async (definition, enabled) =>
      setEnabled(definition, targetDeviceId(definition), enabled),
    removeLightSchedule: async (definition) => remove(definition, targetDeviceId(definition)),
    readLightCalendar,
    listCloudLightSchedules: async (deviceId, options) =>
      (await readLightCalendar(deviceId, options)).schedules,
    getLightCalendarCapabilities,
  }
}

/**
 * One shared object is handed to all callers, so nobody may change it or its list.
 */
const emptyCalendar: LightCalendar = { schedules: [], syncStatus: 'in_sync' }

const targetUnsupported = 'light_schedule_target_unsupported'

function targetDeviceId({ target }: ScheduleDefinition): string {
  if (target.kind !== 'device') throw new Error(targetUnsupported)
  return target.id
}

function requireCalendar({ cloud }: HubContext, missing: string) {
  if (!cloud.isConfigured()) throw new Error(missing)
  return cloud.client().light.calendarSchedules
}

type Calendar = ReturnType<typeof requireCalendar>
/**
 * `deviceId` is the cloud's id of the strip, not the one that this phone stores it under.
 */
type StripInCloud = { yardId: string; deviceId: string }

const list = (hub: HubContext, visit: YardVisit, calendar: Calendar, strip: StripInCloud) =>
  visit.after(calendar.list({ ...strip, requestId: hub.createRequestId() }).catch(noteLoss(hub)))

async function readCapabilities(hub: HubContext, visit: YardVisit, calendar: Calendar, strip: StripInCloud) {
  // The capabilities come along with the list of schedules, so a save lists the calendar once
  // before it writes.
  const { capabilities } = await list(hub, visit, calendar, strip)
  // Perhaps somebody has made the user a guest: then that's the reason.
  const isRefused = !capabilities.canEdit && can(visit.scope.role, 'device.control')
  if (isRefused) await visit.after(hub.account.getState().refresh())
  return capabilities
}

/** `strip` names it to the calendar; null for what isn't a strip of this yard that the cloud knows. */
async function findStrip({ get, runtime }: HubContext, visit: YardVisit, deviceId: string) {
  const { accountId, yardId } = visit.scope
  // Somebody may ask for the schedules of all strips, and each question to the database waits for another thread.
  const device =
    get().devices.find(({ id }) => id === deviceId) ??
    (await visit.after(runtime.localDevices.getScoped(accountId, yardId, deviceId)))
  const cloudDeviceId = device?.kind === 'light-strip' ? boundCloudDeviceId(device) : null
  // `device` is returned also where `strip` is null, so that callers can tell a wrong kind of
  // device from a strip without a binding.
  return { strip: cloudDeviceId === null ? null : { yardId, deviceId: cloudDeviceId }, device }
}

/** The schedule as the calendar knows it, for a change of it. */
async function findDelivered(
  hub: HubContext,
  visit: YardVisit,
  { deliveryBinding, deviceScheduleBinding }: ScheduleDefinition,
  deviceId: string,
  checkContent = () => {},
) {
  const { strip, device } = await findStrip(hub, visit, deviceId)
  if (device?.kind !== 'light-strip') throw new Error(targetUnsupported)
  // A schedule that also has a binding on the device itself isn't changed through the cloud. `!=
  // null` lets both null and undefined pass as no such binding.
  if (deliveryBinding?.route !== 'cloud' || deviceScheduleBinding != null) {
    throw new CloudScheduleUnsupportedError('cloud-schedule-target-unsupported')
  }
  checkContent()
  const { scheduleId, revision } = deliveryBinding
  const missing = 'cloud_schedule_binding_missing'
  if (!strip || !scheduleId) throw new Error(missing)
  // The revision makes the change conditional on what this phone last saw. It is left out where
  // none is known.
  const request = { ...strip, scheduleId, ...(revision !== undefined && { expectedRevision: revision }) }
  return { calendar: requireCalendar(hub, missing), request }
}

/**
 * The binding is replaced as a whole: if the answer has no revision, the old one is dropped rather
 * than sent along with the next change.
 */
function delivered(
  definition: ScheduleDefinition,
  { scheduleId, revision, status }: LightScheduleMutation,
): ScheduleDefinition {
  const deliveryBinding = {
    route: 'cloud' as const,
    scheduleId,
    ...(revision !== undefined && { revision }),
    syncStatus: status,
  }
  return { ...definition, deliveryBinding }
}
