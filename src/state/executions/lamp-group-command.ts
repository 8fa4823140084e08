// Switches a lamp group of a controller. How that goes on, the controller's operations tell; its lighting history knows
// nothing of power.

import { isRevisionConflict } from '../../cloud'
import { controllerGroupMembers, type MultiChannelController, outputPower } from '../../cloud-control'
import type { CommandReceipt, CommandStatus } from '../../device-control'
import type { Readable } from '../active-workspace'
import { type ControllersState, controllerOperationsOf } from '../controllers'
import { receiptFailure } from '../receipt-failure'
import { controllerGroupReadback } from './group-run-result'

export type LampControllers = Readable<Pick<ControllersState, 'find' | 'refreshDetail' | 'setGroup'>>

type Surroundings = { controllers: LampControllers; pause: (ms: number) => Promise<void> }

/** Lamps take a second or two to answer. */
const patienceMs = 5_000
const pauseMs = 250

export function lampGroupCommand(
  { controllers, pause }: Surroundings,
  yardId: string,
  controllerId: string,
  groupId: string,
  on: boolean,
) {
  const wasAsAsked = isAsAsked()
  let receipt: CommandReceipt | null = null

  function isAsAsked(): boolean {
    const controller = controllers.getState().find(controllerId)
    const group = controller?.groups.find(({ id }) => id === groupId)
    const lamps = controller && group ? controllerGroupMembers(controller, group) : []
    return outputPower(lamps.map((lamp) => lamp.on)) === (on ? 'on' : 'off')
  }

  function knownStatus(): CommandStatus | null {
    const operations = controllers.getState().find(controllerId)?.operations ?? []
    const ofGroup = operations.filter(
      ({ yardId: yard, target }) => yard === yardId && target.kind === 'group' && target.groupId === groupId,
    )
    return receipt && statusOf(receipt, ofGroup)
  }

  return {
    /**
     * Fails when the command was turned down. Else it waits for the lamps, while the controllers' store goes on asking
     * for operations that are open.
     */
    async send(): Promise<CommandStatus> {
      receipt = await controllers.getState().setGroup(controllerId, groupId, on)
      if (isTurnedDown(receipt)) throw receiptFailure(receipt, receipt.status)
      let status = knownStatus() ?? receipt.status
      for (let waitedMs = 0; waitedMs < patienceMs && !isFinal(status); waitedMs += pauseMs) {
        await pause(pauseMs)
        status = knownStatus() ?? status
      }
      return status
    },

    /** Null when the controller has no such command. */
    async ask(): Promise<CommandStatus | null> {
      const known = knownStatus()
      if (isFinal(known)) return known
      await controllers.getState().refreshDetail(controllerId)
      return knownStatus()
    },

    hasObeyed: () => !wasAsAsked && isAsAsked(),
  }
}

/** A command that the cloud took has an operation, also when it failed. */
const isTurnedDown = (receipt: CommandReceipt) =>
  controllerOperationsOf(receipt).length === 0 &&
  (receipt.status === 'failed' || isRevisionConflict({ code: receipt.errorCode }))

const isFinal = (status: CommandStatus | null) => status === 'confirmed' || status === 'failed'

/** Null unless all operations of the command are known. */
function statusOf(
  { operationId, result }: CommandReceipt,
  operations: NonNullable<MultiChannelController['operations']>,
): CommandStatus | null {
  // Without an answer only the request's id is known, which the command's operation carries too.
  const isIt = (id: string) => (operation: (typeof operations)[number]) =>
    operation.operationId === id || operation.requestId === id
  const ids = Array.isArray(result?.operationIds)
    ? result.operationIds.filter((id) => typeof id === 'string')
    : [operationId]
  const found = ids.flatMap((id) => operations.find(isIt(id)) ?? [])
  if (found.length === 0 || found.length < ids.length) return null

  const statuses = found.map(controllerGroupReadback)
  const worstFirst = ['failed', 'ambiguous', 'accepted'] as const
  return worstFirst.find((status) => statuses.includes(status)) ?? 'confirmed'
}
