// What is asked of the cloud about one controller's schedules. Every answer holds all of them.

import type { CorvaneClient } from '../../cloud'
import { isControllerCloudSchedule } from '../../cloud-control'
import type {
  ControllerRequestIdentity,
  ControllerSchedule,
  ControllerScheduleSnapshot,
  ScheduleDefinition,
} from '../../domain'

export type ScheduleRead = { operation: 'list' | 'getStatus' }

type StoredSchedule = { scheduleId: string; revision: number }

export type ScheduleChange =
  | { operation: 'save'; schedule: ControllerSchedule }
  | ({ operation: 'setEnabled'; enabled: boolean } & StoredSchedule)
  | ({ operation: 'remove' } & StoredSchedule)
  | { operation: 'sync' }

export function sendScheduleRequest(
  api: CorvaneClient['controllerSchedules'],
  identity: ControllerRequestIdentity,
  request: ScheduleRead | ScheduleChange,
): Promise<ControllerScheduleSnapshot> {
  switch (request.operation) {
    case 'list':
      return api.list(identity)
    case 'getStatus':
      return api.getStatus(identity)
    case 'sync':
      return api.sync(identity)
    case 'save':
      return api.save({ ...identity, schedule: request.schedule })
    case 'setEnabled': {
      const { scheduleId, revision, enabled } = request
      return api.setEnabled({ ...identity, scheduleId, revision, enabled })
    }
    case 'remove':
      return api.remove({ ...identity, scheduleId: request.scheduleId, revision: request.revision })
  }
}

/** Whether the schedules are as the change was to make them. */
export function isMade(change: ScheduleChange, { schedules, sync }: ControllerScheduleSnapshot): boolean {
  switch (change.operation) {
    case 'sync':
      return sync.status !== 'failed'
    case 'save': {
      const { id } = change.schedule
      return schedules.some((stored) => (!id || stored.id === id) && isSameContent(stored, change.schedule))
    }
    case 'setEnabled':
      // Somebody may have deleted it.
      return !schedules.some(({ id, enabled }) => id === change.scheduleId && enabled !== change.enabled)
    case 'remove':
      return !schedules.some(({ id }) => id === change.scheduleId)
  }
}

/** The controller gives a new one its id and its revision. */
export const isSameContent = (one: ControllerSchedule, other: ControllerSchedule) =>
  JSON.stringify({ ...one, id: null, revision: 0 }) === JSON.stringify({ ...other, id: null, revision: 0 })

/** The schedule as the controller's list had it: the cloud refuses a change to an older revision. */
export function storedScheduleOf(schedule: ScheduleDefinition, controllerId: string): StoredSchedule {
  const { id, deliveryBinding } = schedule
  const revision = deliveryBinding?.revision
  const isStored = isControllerCloudSchedule(schedule) && deliveryBinding?.controllerId === controllerId
  if (!isStored || revision === undefined) throw new Error('定时版本缺失，请重新读取')
  return { scheduleId: id, revision }
}
