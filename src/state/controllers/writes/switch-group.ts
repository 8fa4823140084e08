// Switches a lamp group. The cloud takes a command to a group only for all of its lamps, and once they know their group.
// Otherwise, as where one is dead, each of those that can obey is switched by itself.

import {
  atRest,
  canControlControllerTarget,
  controllerTargetKey,
  type MultiChannelController,
  readyGroupLamps,
} from '../../../cloud-control'
import type { CommandReceipt } from '../../../device-control'
import type { Wish } from '../../../device-hub'
import { beginPatience } from '../../../platform/clock'
import type { ControllersContext } from '../context'
import { groupRevision } from '../controller-groups'
import { partPower } from '../controller-parts'
import { readDetail } from '../reads'
import { carryOut, controllerOperationsOf } from './carry-out'
import { tellEach } from './tell-each'

export async function switchGroup(
  context: ControllersContext,
  controllerId: string,
  groupId: string,
  on: boolean,
): Promise<CommandReceipt> {
  const endpointId = `group:${groupId}` as const
  let wasWhole = false
  let pressed: Wish | null = null

  const press = () =>
    carryOut(context, {
      controllerId,
      part: endpointId,
      wished: { on },
      async send(controller, requestId, wish) {
        pressed = wish
        const { execute } = context.hub.getState()
        const expectedRevision = groupRevision(controller, groupId)
        const lampIds = readyLamps(context, controller, groupId)
        if (lampIds.length === 0) throw new Error('controller_group_unavailable')

        wasWhole = isWholeGroup(context, controller, groupId)
        if (wasWhole) {
          const target = { deviceId: controllerId, endpointId }
          const command = { expectedRevision, on }
          return execute(target, 'controller.group.power.set', command, 'auto', requestId, wish)
        }
        // By its id the cloud knows a command that it has had before.
        const lamps = lampIds.map((childDeviceId) => ({ childDeviceId, ownId: context.createRequestId() }))
        const receipts = await tellEach(
          lamps,
          ({ childDeviceId, ownId }) => {
            const endpointId = controllerTargetKey({ kind: 'child', childDeviceId })
            const target = { deviceId: controllerId, endpointId }
            return execute(target, 'controller.child.power.set', { on }, 'auto', ownId, wish)
          },
          ({ errorCode }) => errorCode === 'runtime_unavailable',
        )
        return joined(receipts)
      },
    })

  const isFresh = beginPatience()
  const receipt = await press()
  const session = context.session()
  if (!session?.find(controllerId) || (wasWhole && receipt.status === 'confirmed')) return receipt
  // It may have failed because of a lamp that was found dead only now, and one that was left out as dead may be back.
  if (!wasWhole) await readDetail(context, session, controllerId, false).catch(() => {})
  const now = session.find(controllerId)
  if (!now) return receipt
  const lampIds = readyLamps(context, now, groupId)
  const isNewest = (lampId: string) => pressed?.isNewest(`${controllerId}:child:${lampId}`, 'on') === true
  // Trying again is a press of its own: it mustn't overtake what was asked of a lamp since.
  const mayTryAgain = isFresh() && lampIds.length > 0 && lampIds.every(isNewest)
  const isOther = isWholeGroup(context, now, groupId) !== wasWhole
  const last = mayTryAgain && isOther ? await press() : receipt
  const isTaken = controllerOperationsOf(last).length > 0
  const known = session.find(controllerId)
  // More lamps may have been found dead: those that can obey count.
  const haveObeyed = isTaken && known && partPower(known, endpointId) === (on ? 'on' : 'off')
  return haveObeyed ? { ...last, status: 'confirmed' } : last
}

/** None where the group as a whole can't be controlled. */
export function readyLamps(
  context: ControllersContext,
  controller: MultiChannelController,
  groupId: string,
  action: GroupAction = 'power',
): string[] {
  return readyGroupLamps(atRest(controller), context.role(), targetOf(controller, groupId), action)
}

/** Whether one command can do it for all of its lamps. */
export const isWholeGroup = (
  context: ControllersContext,
  controller: MultiChannelController,
  groupId: string,
  action: GroupAction = 'power',
) => canControlControllerTarget(atRest(controller), context.role(), targetOf(controller, groupId), action)

type GroupAction = 'power' | 'preview'

const targetOf = ({ groups }: MultiChannelController, groupId: string) => {
  const { cloud } = groups.find(({ id }) => id === groupId) ?? {}
  return { kind: 'group', groupId, expectedRevision: cloud?.revision ?? 0 } as const
}

/** Where an answer is missing, the controller itself has to tell what became of all of them. */
function joined(receipts: readonly CommandReceipt[]): CommandReceipt {
  const [first] = receipts
  const untaken = receipts.filter((receipt) => controllerOperationsOf(receipt).length === 0)
  const [lost] = untaken
  if (!first) throw new Error('controller_group_unavailable')
  if (lost) return { ...lost, status: untaken.length === receipts.length ? lost.status : 'ambiguous' }
  return { ...first, status: 'accepted', result: { operations: receipts.flatMap(controllerOperationsOf) } }
}
