// The app doesn't use this yet.

// A command whose outcome is open may have been carried out. It's kept here, with the way to send it once more under
// the same request id, until its operations have come to their end.

import type { CommandReceipt } from '../../../device-control'
import type { ControllerOperation } from '../../../domain'

export type RetainedControllerRequest = {
  /** What was asked for, as JSON text: the same command gets the same id again. */
  fingerprint: string
  requestId: string
  /** In epoch milliseconds. */
  beganAt: number
  send(requestId: string): Promise<CommandReceipt>
  /** Empty while the cloud hasn't named any. */
  operationIds: readonly string[]
  /** Nobody knows whether the cloud took it. */
  uncertain: boolean
  /** Another command has changed the same lamps or outputs since, so to repeat this one would change nothing. */
  isOutdated?: boolean
}

export class ControllerRequestTracker {
  /** By target key. */
  readonly #retained = new Map<string, RetainedControllerRequest>()

  get(key: string): RetainedControllerRequest | null {
    return this.#retained.get(key) ?? null
  }

  retain(key: string, request: RetainedControllerRequest) {
    this.#retained.set(key, request)
  }

  clear(key: string) {
    this.#retained.delete(key)
  }

  /** To be told of every command that may have taken effect. */
  outdateOthers(key: string) {
    for (const [other, request] of this.#retained) {
      if (other !== key && sideOf(other) === sideOf(key)) request.isOutdated = true
    }
  }

  /** The requests of this controller for which the cloud hasn't named any operation. */
  unansweredRequestIds(controllerId: string): string[] {
    return [...this.#retained]
      .filter(([key, { operationIds }]) => key.startsWith(`${controllerId}:`) && operationIds.length === 0)
      .map(([, { requestId }]) => requestId)
  }

  /** Lets go of the requests whose operations have all ended. */
  observe(operations: readonly ControllerOperation[]) {
    clearSettledControllerRequests(this.#retained, operations)
  }
}

/** Gives the keys of those that it takes out. */
export function clearSettledControllerRequests(
  retained: Map<string, RetainedControllerRequest>,
  operations: readonly ControllerOperation[],
): string[] {
  const settled = [...retained].filter(([, request]) => isSettled(request, operations))
  for (const [key] of settled) retained.delete(key)
  return settled.map(([key]) => key)
}

/** A controller's outputs are one side of it, its lamps with their groups the other. */
function sideOf(key: string): string {
  const [controllerId, part = ''] = key.split(':')
  return `${controllerId}:${['master', 'output'].includes(part) ? 'outputs' : 'lamps'}`
}

/** The operations of a switch of all outputs have request ids of their own, so named ones count by name. */
function isSettled(
  { requestId, operationIds }: RetainedControllerRequest,
  operations: readonly ControllerOperation[],
): boolean {
  const own = operations.filter((operation) =>
    operationIds.length > 0
      ? operationIds.includes(operation.operationId)
      : operation.requestId === requestId,
  )
  return own.length > 0 && own.length >= operationIds.length && own.every(({ terminal }) => terminal)
}
