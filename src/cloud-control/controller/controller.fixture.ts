// A controller with two colour lamps in one group, as the cloud describes them.

import type {
  ControllerGroupSnapshot,
  ControllerInventoryItem,
  ControllerOperation,
  ControllerSnapshotGroup,
} from '../../domain'
import type { MultiChannelController } from './multi-channel-controller'
import { applyControllerGroupSnapshot, presentCloudControllers } from './presenters'

/**
 * Pads the number to twelve digits, so id(5) ends in 000000000005 and has the shape of a UUID.
 * Equal lengths also make the ids sort as texts in the order of their numbers, which tests of
 * tie-breaking rely on.
 */
export const id = (number: number) => `00000000-0000-4000-8000-${String(number).padStart(12, '0')}`

export const yardId = id(1)
export const controllerId = id(2)
/**
 * The tuple type keeps both lamps known to exist by index. It is readonly, so snapshotGroup copies
 * it into a new array.
 */
export const lampIds = [id(3), id(4)] as const
export const groupId = id(5)

export const output = (outputId: '1' | '2' | '3') => ({ kind: 'output', outputId }) as const
export const lamp = { kind: 'child', childDeviceId: lampIds[0] } as const
/**
 * The expected revision equals the revision of snapshotGroup, so the two must be changed together.
 */
export const group = { kind: 'group', groupId, expectedRevision: 4 } as const

const lampControl = {
  power: true,
  brightness: true,
  color: false,
  preview: true,
  effect: true,
  stopEffect: false,
  master: false,
  outputs: {},
  temperature: { minimumKelvin: 2700, maximumKelvin: 6500 },
}

/**
 * Also the base of every lampItem, so a field added here reaches the lamps too unless it is
 * overridden there.
 */
export const controllerItem: ControllerInventoryItem = {
  deviceId: controllerId,
  yardId,
  name: 'Pool lights',
  areaId: null,
  homeVisible: true,
  kind: 'multi-channel-controller',
  parentDeviceId: null,
  online: 'online',
  topology: 'root',
  warning: null,
  control: { ...lampControl, master: true, outputs: { '1': true, '2': true, '3': true }, temperature: null },
  reported: null,
}

export function lampItem(
  deviceId: string,
  changes: Partial<ControllerInventoryItem> = {},
): ControllerInventoryItem {
  const wired = { kind: 'rgbtw-light', parentDeviceId: controllerId, topology: 'bound' } as const
  // The order of the spreads matters: the wiring replaces the controller's kind, parent and
  // topology, and the caller's changes come last and win. The name stays "Pool lights" unless it
  // is changed.
  return { ...controllerItem, ...wired, deviceId, control: lampControl, ...changes }
}

/**
 * Desired and applied revision and hash agree, in keeping with the status "ready".
 */
export const snapshotGroup: ControllerSnapshotGroup = {
  id: groupId,
  name: 'Both',
  kind: 'rgbtw-light',
  memberIds: [...lampIds],
  revision: 4,
  blockedReason: null,
  configuration: {
    status: 'ready',
    desiredRevision: 4,
    appliedRevision: 4,
    desiredHash: 'hash',
    appliedHash: 'hash',
    unresolvedMemberIds: [],
  },
}

export const snapshotOf = (...groups: ControllerSnapshotGroup[]): ControllerGroupSnapshot => ({
  yardId,
  controllerId,
  revision: 1,
  groups,
})

/** Carried out and confirmed, unless told otherwise. */
export function operation(changes: Partial<ControllerOperation> = {}): ControllerOperation {
  // Each call gives the same ids and times, so tests that depend on order or identity must pass
  // their own.
  return {
    yardId,
    controllerId,
    requestId: id(100),
    operationId: id(200),
    deviceId: controllerId,
    target: output('1'),
    action: { kind: 'power', on: true },
    dispatchStatus: 'accepted',
    executionStatus: 'succeeded',
    confirmationStatus: 'confirmed',
    terminal: true,
    createdAt: '2026-05-01T10:00:00Z',
    claimedAt: '2026-05-01T10:00:00Z',
    updatedAt: '2026-05-01T10:00:00Z',
    ...changes,
  }
}

/**
 * The changes come after the pending defaults, so a caller can still override one of these.
 */
export const unfinished = (changes: Partial<ControllerOperation> = {}) =>
  operation({ executionStatus: 'pending', confirmationStatus: 'pending', terminal: false, ...changes })

type Parts = {
  controller?: Partial<ControllerInventoryItem>
  /** Changes to the second lamp. */
  lamp?: Partial<ControllerInventoryItem>
  group?: Partial<ControllerSnapshotGroup>
  operations?: ControllerOperation[]
}

/**
 * Builds the view through the real presenters, so tests see the shape that they produce. The group
 * is laid over it last, from a snapshot.
 */
export function controllerView({ controller, lamp, group, operations = [] }: Parts = {}) {
  const items = [{ ...controllerItem, ...controller }, lampItem(lampIds[0]), lampItem(lampIds[1], lamp)]
  const [view] = presentCloudControllers(items)
  if (!view) throw new Error('no controller')
  const complete: MultiChannelController = { ...view, operations }
  return applyControllerGroupSnapshot(complete, snapshotOf({ ...snapshotGroup, ...group }))
}
