// Scenes and light groups send one command to each of their devices. The run tells how far they have got.

import { randomUUID } from 'node:crypto'
import type { CloudSceneIcon } from '../../../src/cloud'
import type { CloudRunItemStatus, CloudSceneAction } from '../../../src/domain'
import type { Call } from '../call'
import { sendCommand, stateOf } from './deliveries'
import { type BoundDevice, type DeviceChange, isOnline } from './devices'

export type StoredScene = {
  id: string
  yardId: string
  name: string
  icon: CloudSceneIcon
  revision: number
  actions: CloudSceneAction[]
}

export type StoredGroup = {
  id: string
  yardId: string
  name: string
  areaId: string | null
  memberIds: string[]
  homeVisible: boolean
  revision: number
}

/**
 * A run is a record of what was sent. It holds no progress; `describeRun` works that out from the
 * commands each time it is asked.
 */
export type Run = {
  kind: 'scene' | 'group'
  requestId: string
  yardId: string
  /** The scene or the group. */
  subjectId: string
  revision: number
  items: RunItem[]
}

type RunItem = {
  deviceId: string
  name: string
  requestId: string
  /** Null for a device that couldn't be reached. */
  commandId: string | null
  /** For scenes. */
  action?: { actionIndex: number; on: boolean }
}

/**
 * What a caller prepares for one device. `action` ties the item to its place in a scene, so
 * several steps may carry the same `actionIndex`.
 */
export type Step = { device: BoundDevice; change: DeviceChange; action?: RunItem['action'] }

export function startRun(
  call: Call,
  kind: Run['kind'],
  requestId: string,
  { id, yardId, revision }: StoredScene | StoredGroup,
  steps: Step[],
): Run {
  // Every step gets an item, in the order given, and an offline device doesn't stop the others.
  // The name is stored in the item, along with a request id of its own.
  const items = steps.map(({ device, change, action }): RunItem => {
    const { deviceId, name } = device.binding
    const command = isOnline(call, device) ? sendCommand(call, device, [change]) : null
    return { deviceId, name, requestId: randomUUID(), commandId: command?.id ?? null, action }
  })
  const run = { kind, requestId, yardId, subjectId: id, revision, items }
  // Appending keeps the runs in order of their start, which `findRun` relies on to find the
  // latest.
  call.world.runs.push(run)
  return run
}

/** The latest run that fits; null stands for any. */
export function findRun(
  { world }: Call,
  kind: Run['kind'],
  yardId: string,
  subjectId: string | null,
  requestId: string | null,
): Run | null {
  const fits = (run: Run) =>
    run.kind === kind &&
    run.yardId === yardId &&
    (subjectId === null || run.subjectId === subjectId) &&
    (requestId === null || run.requestId === requestId)
  // Searches from the end, so the newest match wins. The kind and the yard must fit even when both
  // ids are null.
  return world.runs.findLast(fits) ?? null
}

/**
 * Scene items gain `actionIndex` and `on` from the spread `action`; for group items it is
 * undefined and adds nothing. `commandId` leaves under the name `commandExecutionId`.
 */
export function describeRun(call: Call, { requestId, yardId, revision, items }: Run) {
  return {
    requestId,
    yardId,
    revision,
    dispatchComplete: true,
    expired: false,
    items: items.map(({ commandId, action, ...item }) => ({
      ...item,
      commandExecutionId: commandId,
      ...progressOf(call, commandId),
      ...action,
    })),
  }
}

function progressOf(
  { world, now }: Call,
  commandId: string | null,
): { status: CloudRunItemStatus; errorCode: string | null } {
  // A null id matches no command, which is how an item for an offline device ends up as
  // `not_sent`.
  const command = world.commands.find(({ id }) => id === commandId)
  if (!command) return { status: 'not_sent', errorCode: 'device_offline' }
  // The state depends on `now`, so the same run can read pending at first and executed later
  // without being changed.
  const state = stateOf(command, now)
  if (state === 'succeeded') return { status: 'executed', errorCode: null }
  if (state === 'pending' || state === 'ambiguous') return { status: state, errorCode: null }
  // The remaining states count as failures and keep their name in the code: `cancelled` becomes
  // `connector_cancelled`.
  return { status: 'failed', errorCode: `connector_${state}` }
}
