// Switches a lamp group of a controller. The press waits for its turn there, and ends once it's known what came of it.

import type { ControllerGroup, MultiChannelController } from '../../cloud-control'
import type { CommandStatus } from '../../device-control'
import type { Readable } from '../active-workspace'
import { type ControllersState, controllerGroupPower, controllerOperationsOf } from '../controllers'
import { receiptFailure } from '../receipt-failure'

export type LampControllers = Readable<Pick<ControllersState, 'find' | 'refreshDetail' | 'setGroup'>>

export function lampGroupCommand(
  controllers: LampControllers,
  { id: controllerId }: Pick<MultiChannelController, 'id'>,
  { id: groupId }: Pick<ControllerGroup, 'id'>,
  on: boolean,
) {
  function hasObeyed(): boolean {
    const controller = controllers.getState().find(controllerId)
    const group = controller?.groups.find(({ id }) => id === groupId)
    return Boolean(controller && group && controllerGroupPower(controller, group) === (on ? 'on' : 'off'))
  }
  return {
    /** Fails where nobody took the command. */
    async send(): Promise<CommandStatus> {
      const receipt = await controllers.getState().setGroup(controllerId, groupId, on)
      const { status } = receipt
      const isTaken = status === 'confirmed' || controllerOperationsOf(receipt).length > 0
      if (!isTaken) throw receiptFailure(receipt, status)
      return status
    },

    async ask(): Promise<CommandStatus> {
      await controllers.getState().refreshDetail(controllerId)
      return hasObeyed() ? 'confirmed' : 'failed'
    },

    hasObeyed,
  }
}
