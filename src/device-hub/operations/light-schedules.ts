// Schedules of light strips. The cloud keeps them in the strip's calendar and delivers them; the hub holds none.

import type { LightScheduleMutation } from '../../cloud'
import {
  CloudScheduleDeliveryError,
  CloudScheduleUnsupportedError,
  cloudLocalScheduleId,
  cloudScheduleSnapshotToDefinition,
  scheduleDefinitionToCloud,
} from '../../cloud-control'
import { can } from '../../device-control'
import { boundCloudDeviceId, type LightCalendarSchedule, type ScheduleDefinition } from '../../domain'
import type { DeviceHubOperations } from '../hub'
import type { HubContext, YardVisit } from '../hub-context'
import { createCloudWriter } from './cloud-writes'

type Operations = Pick<
  DeviceHubOperations,
  | 'getLightCalendarCapabilities'
  | 'listCloudLightSchedules'
  | 'saveLightSchedule'
  | 'setLightScheduleEnabled'
  | 'removeLightSchedule'
>

export function createLightScheduleOperations(hub: HubContext): Operations {
  const { createRequestId } = hub
  const isSimulated = (deviceId: string) => deviceId === hub.simulatedStrip.deviceId
  const write = createCloudWriter()

  const save = hub.changingYard(
    async (visit, definition: ScheduleDefinition, deviceId: string, schedule: LightCalendarSchedule) => {
      const { strip, device } = await findStrip(hub, visit, deviceId)
      if (!strip || !device) throw new Error('cloud_binding_missing')
      const calendar = requireCalendar(hub, 'light_cloud_schedule_unavailable')
      const { capabilities } = await visit.after(calendar.list({ ...strip, requestId: createRequestId() }))
      const isAllowed = capabilities.canEdit && (definition.kind !== 'solar' || capabilities.canUseSolar)
      if (!isAllowed) throw new Error('light_cloud_calendar_unavailable')

      const begin = () => ({ requestId: createRequestId(), recordId: schedule.id })
      const saved = await write(['save', strip, schedule], begin, ({ requestId }) =>
        calendar.save({ ...strip, requestId, schedule }),
      ).catch((failure) => {
        throw new CloudScheduleDeliveryError(failure)
      })
      visit.confirm()

      const { scheduleId } = saved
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
        .catch(() => null)
      visit.confirm()
      return inCalendar ?? { ...delivered(definition, saved), id: cloudLocalScheduleId(scheduleId) }
    },
  )

  const setEnabled = hub.changingYard(
    async (visit, definition: ScheduleDefinition, deviceId: string, enabled: boolean) => {
      const { calendar, request } = await findDelivered(hub, visit, definition, deviceId, () => {
        // What the calendar can no longer express can be switched off, but not on.
        if (enabled) scheduleDefinitionToCloud(definition)
      })
      const begin = () => ({ requestId: createRequestId(), recordId: request.scheduleId })
      const saved = await write(['enable', request, enabled], begin, ({ requestId }) =>
        calendar.setEnabled({ ...request, requestId, enabled }),
      )
      visit.confirm()
      return { ...delivered(definition, saved), enabled }
    },
  )

  const remove = hub.changingYard(async (visit, definition: ScheduleDefinition, deviceId: string) => {
    const { calendar, request } = await findDelivered(hub, visit, definition, deviceId)
    const begin = () => ({ requestId: createRequestId(), recordId: request.scheduleId })
    await write(['remove', request], begin, ({ requestId }) => calendar.remove({ ...request, requestId }))
    visit.confirm()
  })

  const listSimulated = hub.inYard(async ({ scope, after }, deviceId: string) => {
    const schedules = await after(hub.localSchedules.list(scope.accountId, scope.yardId))
    return schedules.filter(
      ({ target, deliveryBinding }) =>
        target.kind === 'device' && target.id === deviceId && deliveryBinding?.route === 'cloud',
    )
  })

  const list = hub.inYard(async (visit, deviceId: string, synchronize: boolean) => {
    const { strip, device } = await findStrip(hub, visit, deviceId)
    if (!strip || !device) return []
    const calendar = requireCalendar(hub, 'light_cloud_schedule_unavailable')
    if (synchronize && can(visit.scope.role, 'device.control')) {
      await visit.after(calendar.sync({ ...strip, requestId: createRequestId() }))
    }
    const { schedules } = await visit.after(calendar.list({ ...strip, requestId: createRequestId() }))
    const target = { localDeviceId: deviceId, targetName: device.displayName, targetDetail: device.model }
    return schedules.map((snapshot) => cloudScheduleSnapshotToDefinition({ snapshot, ...target }))
  })

  const readCapabilities = hub.inYard(async (visit, deviceId: string) => {
    const missing = 'light_cloud_calendar_unavailable'
    const { strip } = await findStrip(hub, visit, deviceId)
    if (!strip) throw new Error(missing)
    const request = { ...strip, requestId: createRequestId() }
    return (await visit.after(requireCalendar(hub, missing).list(request))).capabilities
  })

  return {
    async saveLightSchedule(definition) {
      const deviceId = targetDeviceId(definition)
      const schedule = scheduleDefinitionToCloud(definition)
      if (!isSimulated(deviceId)) return save(definition, deviceId, schedule)
      const scheduleId = schedule.id ?? createRequestId()
      const deliveryBinding = { route: 'cloud', scheduleId, syncStatus: 'in_sync' } as const
      return { ...definition, id: cloudLocalScheduleId(scheduleId), deliveryBinding }
    },

    async setLightScheduleEnabled(definition, enabled) {
      const deviceId = targetDeviceId(definition)
      return isSimulated(deviceId) ? { ...definition, enabled } : setEnabled(definition, deviceId, enabled)
    },

    async removeLightSchedule(definition) {
      const deviceId = targetDeviceId(definition)
      if (!isSimulated(deviceId)) await remove(definition, deviceId)
    },

    async listCloudLightSchedules(deviceId, { synchronize = false } = {}) {
      if (isSimulated(deviceId)) return listSimulated(deviceId)
      return hub.cloud.isConfigured() ? list(deviceId, synchronize) : []
    },

    async getLightCalendarCapabilities(deviceId) {
      if (isSimulated(deviceId)) return { canEdit: true, canUseSolar: true, blockingReason: null }
      return readCapabilities(deviceId)
    },
  }
}

const targetUnsupported = 'light_schedule_target_unsupported'

function targetDeviceId({ target }: ScheduleDefinition): string {
  if (target.kind !== 'device') throw new Error(targetUnsupported)
  return target.id
}

function requireCalendar({ cloud }: HubContext, missing: string) {
  if (!cloud.isConfigured()) throw new Error(missing)
  return cloud.client().light.calendarSchedules
}

/** `strip` names it to the calendar; null for what isn't a strip of this yard that the cloud knows. */
async function findStrip({ get, runtime }: HubContext, visit: YardVisit, deviceId: string) {
  const { accountId, yardId } = visit.scope
  // Somebody may ask for the schedules of all strips, and each question to the database waits for another thread.
  const device =
    get().devices.find(({ id }) => id === deviceId) ??
    (await visit.after(runtime.localDevices.getScoped(accountId, yardId, deviceId)))
  const cloudDeviceId = device?.kind === 'light-strip' ? boundCloudDeviceId(device) : null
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
  if (deliveryBinding?.route !== 'cloud' || deviceScheduleBinding != null) {
    throw new CloudScheduleUnsupportedError('cloud-schedule-target-unsupported')
  }
  checkContent()
  const { scheduleId, revision } = deliveryBinding
  const missing = 'cloud_schedule_binding_missing'
  if (!strip || !scheduleId) throw new Error(missing)
  const request = { ...strip, scheduleId, ...(revision !== undefined && { expectedRevision: revision }) }
  return { calendar: requireCalendar(hub, missing), request }
}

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
