import {
  type ControllerGroupRequest,
  type ControllerGroupSnapshot,
  type PlainRecord,
  parseControllerGroupRequest,
  parseControllerGroupSnapshot,
} from '../../domain'
import { checkedCall } from '../requests/checked-call'
import type { EdgeInvoker } from '../requests/edge'
import { demandSameController } from './controller-operation'

type GroupRequest<Operation extends ControllerGroupRequest['operation']> = Omit<
  Extract<ControllerGroupRequest, { operation: Operation }>,
  'operation'
>

/** The lamp groups of a controller. Every call gives all of them, as they are after it. */
export function createControllerGroupsApi(invoke: EdgeInvoker) {
  const call = checkedCall(invoke, 'Invalid controller group response')

  async function ask(groupRequest: PlainRecord): Promise<ControllerGroupSnapshot> {
    const request = parseControllerGroupRequest(groupRequest)
    return call(request, (answer) => {
      const snapshot = parseControllerGroupSnapshot(answer)
      demandSameController(snapshot, request)
      return snapshot
    })
  }

  return {
    list: (request: GroupRequest<'list'>) => ask({ ...request, operation: 'list' }),
    save: (request: GroupRequest<'save'>) => ask({ ...request, operation: 'save' }),
    remove: (request: GroupRequest<'remove'>) => ask({ ...request, operation: 'remove' }),
    /** Sends every lamp its memberships anew. */
    sync: (request: GroupRequest<'sync'>) => ask({ ...request, operation: 'sync' }),
    /** Sends the lamps of one group its configuration anew. */
    resync: (request: GroupRequest<'resync'>) => ask({ ...request, operation: 'resync' }),
  }
}
