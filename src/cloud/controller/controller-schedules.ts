/*
 * Turns calls about output schedules into checked requests to the cloud. They all go through one
 * path that parses the request, sends it, parses the answer and makes sure it is about the same
 * yard and controller. The methods differ in the operation they name and the members they demand
 * of the caller.
 */
import {
  type ControllerRequestIdentity,
  type ControllerSchedule,
  type ControllerScheduleSnapshot,
  type PlainRecord,
  parseControllerScheduleRequest,
  parseControllerScheduleSnapshot,
} from '../../domain'
import { checkedCall } from '../requests/checked-call'
import type { EdgeInvoker } from '../requests/edge'
import { askAsOneOfMany } from '../requests/one-of-many'
import { demandSameController } from './controller-operation'

type StoredScheduleRequest = ControllerRequestIdentity & { scheduleId: string; revision: number }

/** The schedules of a controller's outputs. Every call gives all of them, as they are after it. */
export function createControllerSchedulesApi(invoke: EdgeInvoker) {
  const call = checkedCall(invoke, 'Invalid controller schedule response')

  // Being async, this turns a throw from the request parser into a rejected promise, so callers
  // meet bad requests and bad answers in the same way.
  async function ask(scheduleRequest: PlainRecord): Promise<ControllerScheduleSnapshot> {
    const request = parseControllerScheduleRequest(scheduleRequest)
    return call(request, (answer) => {
      const snapshot = parseControllerScheduleSnapshot(answer)
      demandSameController(snapshot, request)
      return snapshot
    })
  }

  return {
    // Handed over as a function, so that the request doesn't start before `askAsOneOfMany` calls
    // it. The other operations go straight to `ask`.
    list: (request: ControllerRequestIdentity) =>
      askAsOneOfMany(() => ask({ ...request, operation: 'list' })),
    getStatus: (request: ControllerRequestIdentity) => ask({ ...request, operation: 'getStatus' }),
    save: (request: ControllerRequestIdentity & { schedule: ControllerSchedule }) =>
      ask({ ...request, operation: 'save' }),
    setEnabled: (request: StoredScheduleRequest & { enabled: boolean }) =>
      ask({ ...request, operation: 'setEnabled' }),
    remove: (request: StoredScheduleRequest) => ask({ ...request, operation: 'remove' }),
    /** Sends the schedules to the controller anew. */
    sync: (request: ControllerRequestIdentity) => ask({ ...request, operation: 'sync' }),
  }
}
