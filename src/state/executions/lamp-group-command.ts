// Switches a lamp group of a controller. The press waits for its turn there, and ends once it's known what came of it.

import type { ControllerGroup, MultiChannelController } from '../../cloud-control'
import type { CommandStatus } from '../../device-control'
import type { Readable } from '../active-workspace'
import { type ControllersState, controllerGroupPower, controllerOperationsOf } from '../controllers'
import { receiptFailure } from '../receipt-failure'
import { watchDeletion } from './device-news'

export type LampControllers = Readable<
  Pick<ControllersState, 'find' | 'isMutating' | 'refreshDetail' | 'setGroup'>
>

export function lampGroupCommand(
  controllers: LampControllers,
  { id: controllerId }: Pick<MultiChannelController, 'id'>,
  { id: groupId }: Pick<ControllerGroup, 'id'>,
  on: boolean,
) {
  /** While something is asked of them, lamps are shown as if they had done it. */
  const isUnsettled = () => controllers.getState().isMutating(controllerId, `group:${groupId}`)

  function hasObeyed(): boolean {
    const controller = controllers.getState().find(controllerId)
    const power = controller && controllerGroupPower(controller, { id: groupId })
    return power === (on ? 'on' : 'off') && !isUnsettled()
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
      if (isUnsettled()) throw new Error('group_result_unavailable')
      return hasObeyed() ? 'confirmed' : 'failed'
    },

    hasObeyed,
    isDissolved: watchDeletion(() => controllers.getState().find(controllerId)?.groups ?? [], groupId),
  }
}
