// What the cloud keeps for one multi-channel controller.

import type {
  ControllerCommandTarget,
  ControllerControlRequest,
  ControllerLampGroup,
  ControllerLightingTarget,
  ControllerPreviewSettings,
  StoredControllerSchedule,
  YardRole,
} from '../../../src/domain'
import { type Call, enterYard } from '../call'
import { Refusal } from '../refusal'
import type { Delivery } from './deliveries'
import { findController } from './devices'

export type ControllerRecords = {
  /** Counts the changes of the whole set of groups. */
  groupsRevision: number
  groups: StoredLampGroup[]
  operations: StoredOperation[]
  /** By the child's or the group's id. */
  lighting: Record<string, StoredLighting>
  schedules: StoredControllerSchedule[]
  schedulesRevision: number
  schedulesDelivery: Delivery
}

/** The delivery tells the lamps which group they are in. */
export type StoredLampGroup = ControllerLampGroup & { revision: number; delivery: Delivery }

export type StoredOperation = ControllerControlRequest<ControllerCommandTarget> & {
  operationId: string
  createdAt: string
  delivery: Delivery
  /** What it changes: lamps, or the controller itself. */
  changedIds: string[]
  observationClosedAt: string | null
}

type StoredLighting = {
  revision: number
  settings: ControllerPreviewSettings
  delivery: Delivery
}

export const idOfTarget = (target: ControllerLightingTarget) =>
  target.kind === 'child' ? target.childDeviceId : target.groupId

/** The controller and its records, for somebody with this role in its garden. */
export function openController(
  call: Call,
  { yardId, controllerId }: { yardId: string; controllerId: string },
  role: YardRole,
) {
  enterYard(call, yardId, role)
  const controller = findController(call, yardId, controllerId)
  const { controllers } = call.world
  controllers[controllerId] ??= {
    groupsRevision: 0,
    groups: [],
    operations: [],
    lighting: {},
    schedules: [],
    schedulesRevision: 1,
    schedulesDelivery: { settlesAt: 0, outcome: 'succeeded' },
  }
  return { controller, records: controllers[controllerId] }
}

export const lampIdsOf = (records: ControllerRecords, target: ControllerLightingTarget): string[] =>
  target.kind === 'child' ? [target.childDeviceId] : findLampGroup(records, target.groupId).memberIds

export function findLampGroup({ groups }: ControllerRecords, groupId: string): StoredLampGroup {
  const group = groups.find(({ id }) => id === groupId)
  if (group) return group
  throw new Refusal(404, 'not_found', 'No such group')
}
