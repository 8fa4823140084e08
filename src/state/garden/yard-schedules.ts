import { isControllerCloudSchedule } from '../../cloud-control'
import type { ScheduleDefinition } from '../../domain'
import type { ScheduleChanges } from '../../storage/local-schedule-repository'

/** From the time when the app wrote schedules into strips over Bluetooth. They are never shown. */
export const isLegacyLocalLightSchedule = (schedule: ScheduleDefinition): boolean =>
  schedule.deliveryBinding?.route === 'ble' || Boolean(schedule.deviceScheduleBinding)

/** Light controllers get their schedules from the cloud, so no copy of one may live on this phone. */
export const isKeptByCloud = (schedule: ScheduleDefinition): boolean =>
  schedule.target.kind === 'multi-channel-selection' || isControllerCloudSchedule(schedule)

/** The stored ones come first and win. */
export function mergeStoredSchedules(
  base: readonly ScheduleDefinition[],
  stored: readonly ScheduleDefinition[],
): ScheduleDefinition[] {
  const storedIds = new Set(stored.map(({ id }) => id))
  const others = base.filter(({ id }) => !storedIds.has(id))
  return [...stored, ...others].filter((schedule) => !isLegacyLocalLightSchedule(schedule))
}

/** What was saved last comes first. */
export function changeStoredSchedules(
  stored: readonly ScheduleDefinition[],
  { saved = [], removedIds = [] }: Partial<ScheduleChanges>,
): ScheduleDefinition[] {
  const changedIds = new Set([...removedIds, ...saved.map(({ id }) => id)])
  return [...saved, ...stored.filter(({ id }) => !changedIds.has(id))]
}
