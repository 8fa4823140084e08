// The app doesn't use this yet.

// The cloud's device list, from which the shown outputs come, lags behind the commands. These rules tell when a
// fresh list is needed, which outputs are shown until it's there, and which writes wait.

import {
  controllerOperationNeedsObservation,
  controllerOperationObservationKey,
  controllerTargetKey,
  type MultiChannelController,
} from '../../cloud-control'
import type { ControllerOperation } from '../../domain'

type Keys = ReadonlySet<string>

const none: Keys = new Set()

/**
 * The controllers whose last awaited output command has come to its end between the two lists. A command that is
 * no longer waited for holds nobody up.
 */
export function controllerIdsNeedingInventoryRefresh(
  before: readonly MultiChannelController[],
  read: readonly MultiChannelController[],
  timedOutKeys: Keys = none,
): string[] {
  const known = new Map(before.map((controller) => [controller.id, controller]))
  const hasNews = ({ id, operations = [] }: MultiChannelController) => {
    const open = (known.get(id)?.operations ?? []).filter(needsReport).map(({ operationId }) => operationId)
    const isFinished = (operation: ControllerOperation) =>
      open.includes(operation.operationId) && !needsReport(operation)
    return operations.some(isFinished) && !operations.some((operation) => isAwaited(operation, timedOutKeys))
  }
  return read.filter(hasNews).map(({ id }) => id)
}

export const controllerStatusNeedsInventoryRefresh = (
  ...lists: Parameters<typeof controllerIdsNeedingInventoryRefresh>
) => controllerIdsNeedingInventoryRefresh(...lists).length > 0

/** For a command to outputs that was over before its answer came: nobody is going to observe its end. */
export const controllerReceiptNeedsImmediateInventoryRefresh = (operations: readonly ControllerOperation[]) =>
  operations.length > 0 &&
  operations.every((operation) => operation.target.kind === 'output' && !needsReport(operation))

/** `isWaiting` tells that a fresh list was asked for and isn't there yet. */
export function controllerOutputsAfterInventoryRefresh(
  current: MultiChannelController,
  inventory: MultiChannelController,
  isWaiting = false,
  timedOutKeys: Keys = none,
): MultiChannelController['outputs'] {
  const isHeld =
    isWaiting || (current.operations ?? []).some((operation) => isAwaited(operation, timedOutKeys))
  return isHeld ? current.outputs : inventory.outputs
}

/** Takes "master" for any output, else the key of one output, lamp or group. */
export function controllerMutationIsPending(
  operations: readonly ControllerOperation[],
  target: string,
  timedOutKeys: Keys,
): boolean {
  return operations.some(
    (operation) =>
      controllerOperationNeedsObservation(operation) &&
      !timedOutKeys.has(controllerOperationObservationKey(operation)) &&
      (target === 'master'
        ? operation.target.kind === 'output'
        : target === controllerTargetKey(operation.target)),
  )
}

/** Outputs are switched one command at a time: they share the fuse, and "all" and "one" would contradict. */
export function controllerOutputWriteIsBlocked(
  { operations = [] }: Pick<MultiChannelController, 'operations'>,
  controllerId: string,
  runningWrites: Keys,
  awaitsInventory: { has(controllerId: string): boolean },
  timedOutKeys: Keys,
): boolean {
  const isOutputWrite = (key: string) =>
    key === `${controllerId}:master` || key.startsWith(`${controllerId}:output:`)
  return (
    awaitsInventory.has(controllerId) ||
    [...runningWrites].some(isOutputWrite) ||
    controllerMutationIsPending(operations, 'master', timedOutKeys)
  )
}

const needsReport = (operation: ControllerOperation) =>
  operation.target.kind === 'output' && controllerOperationNeedsObservation(operation)

const isAwaited = (operation: ControllerOperation, timedOutKeys: Keys) =>
  needsReport(operation) && !timedOutKeys.has(controllerOperationObservationKey(operation))
