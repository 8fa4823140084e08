// A schedule goes to the controller that its target or its binding names, else to its light.

import { controllerScheduleTarget, toControllerCloudSchedule } from '../../cloud-control'
import type { ScheduleDefinition } from '../../domain'
import type { WorkspaceMutation } from '../garden-port'
import { calendarSchedulesOf, demand, type GardenCloud, offered } from './garden-cloud'
import { toCloudCalendar, toCloudSchedule } from './schedule-mapping'

export type ScheduleMutation = Extract<
  WorkspaceMutation,
  { operation: 'saveSchedule' | 'removeSchedule' | 'setScheduleEnabled' | 'syncSchedules' }
>

type ScheduleCall = { client: GardenCloud; requestId: string; lightContractRevision?: string }

export async function changeSchedules(mutation: ScheduleMutation, call: ScheduleCall): Promise<void> {
  const controllerId = controllerOf(mutation)
  if (controllerId) await changeForController(mutation, controllerId, call)
  else await changeForLight(mutation, call)
}

/**
 * An id on the mutation wins. Only a save carries a schedule whose binding can be consulted, so
 * removing, enabling and syncing go to the light unless the mutation itself names a controller.
 */
function controllerOf(mutation: ScheduleMutation): string | undefined {
  if (mutation.controllerId || mutation.operation !== 'saveSchedule') return mutation.controllerId
  const { deliveryBinding } = mutation.schedule
  return deliveryBinding?.route === 'cloud' ? deliveryBinding.controllerId : undefined
}

async function changeForController(
  mutation: ScheduleMutation,
  controllerId: string,
  { client, requestId }: ScheduleCall,
) {
  const family = offered(client.controllerSchedules)
  const request = { yardId: mutation.yardId, controllerId, requestId }
  if (mutation.operation === 'syncSchedules') return family.sync(request)
  if (mutation.operation === 'saveSchedule') {
    // Controllers refuse every schedule that says how a light looks.
    const schedule = mutation.schedule as ScheduleDefinition
    const target = controllerScheduleTarget(schedule)
    // The id may have come from the mutation while the schedule points elsewhere. Such a mismatch
    // fails before anything is saved.
    demand(target.controllerId === controllerId, invalid)
    return family.save({ ...request, schedule: toControllerCloudSchedule(schedule, target) })
  }
  const { id: scheduleId, expectedRevision: revision } = mutation
  // A controller's schedule is removed or switched only against a known revision; for a light the
  // revision may be missing.
  demand(revision !== undefined, invalid)
  const stored = { ...request, scheduleId, revision }
  return mutation.operation === 'removeSchedule'
    ? family.remove(stored)
    : family.setEnabled({ ...stored, enabled: mutation.enabled })
}

async function changeForLight(
  mutation: ScheduleMutation,
  { client, requestId, lightContractRevision }: ScheduleCall,
) {
  // Calendar schedules are preferred, and the weekly family is used only where there are none.
  // YardReading chooses in the same way, so changes go to the family that was read.
  const calendar = calendarSchedulesOf(client.light, lightContractRevision)
  const family = offered(calendar ?? client.light.schedules)
  const { yardId } = mutation
  if (mutation.operation === 'saveSchedule') {
    const { schedule } = mutation
    const { target } = schedule
    demand(target.kind === 'device', 'cloud_schedule_unsupported')
    const request = { yardId, deviceId: target.id, requestId }
    // Saving can't go through the shared family, because the two kinds take schedules of different
    // shapes.
    return calendar
      ? calendar.save({ ...request, schedule: toCloudCalendar(schedule) })
      : offered(client.light.schedules).save({ ...request, schedule: toCloudSchedule(schedule) })
  }
  const { deviceId } = mutation
  // The type leaves the device's id optional because a controller may be the owner. On this path
  // it has to be there.
  demand(deviceId, invalid)
  const request = { yardId, deviceId, requestId }
  if (mutation.operation === 'syncSchedules') return family.sync(request)

  const { id: scheduleId, expectedRevision } = mutation
  // An unknown revision is left out altogether, not sent as an undefined field.
  const stored = { ...request, scheduleId, ...(expectedRevision !== undefined && { expectedRevision }) }
  return mutation.operation === 'removeSchedule'
    ? family.remove(stored)
    : family.setEnabled({ ...stored, enabled: mutation.enabled })
}

const invalid = 'cloud_schedule_invalid'
