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

/** The schedule as the controller's list had it: the cloud refuses a change to an older revision. */
export function storedScheduleOf(schedule: ScheduleDefinition, controllerId: string): StoredSchedule {
  const { id, deliveryBinding } = schedule
  const revision = deliveryBinding?.revision
  const isStored = isControllerCloudSchedule(schedule) && deliveryBinding?.controllerId === controllerId
  if (!isStored || revision === undefined) throw new Error('定时版本缺失，请重新读取')
  return { scheduleId: id, revision }
}
