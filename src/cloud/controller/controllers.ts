/*
 * Looks up controllers and lamps in the cloud before they belong to a yard. A query is parsed
 * before it is sent, and its answer is read by a function that the method supplies, which also
 * checks that the answer fits the question. A mismatch is treated as an invalid answer and not as
 * "nothing found".
 */
import {
  type ControllerCandidate,
  type ControllerInventoryPage,
  type ControllerSerialCandidate,
  canonicalControllerSerialNumber,
  parseControllerCandidate,
  parseControllerInventoryPage,
  parseControllerQueryRequest,
  parseControllerSerialCandidate,
} from '../../domain'
import { checked, demand, distinctListOf, recordOf } from '../requests/answer'
import { type CheckedCall, checkedCall } from '../requests/checked-call'
import type { EdgeInvoker } from '../requests/edge'

const asLampCandidate = checked(parseControllerCandidate, ({ kind }) => kind !== 'multi-channel-controller')

/**
 * Entries are told apart by thing id, so two lamps may share a name but not an id.
 */
const asLampCandidates = recordOf({ items: distinctListOf(asLampCandidate, ({ thingId }) => thingId) })
/** Child lamps that a controller can import. */
export type ControllerCandidateList = ReturnType<typeof asLampCandidates>

type YardRequest = { yardId: string; requestId: string }

/** Finds multi-channel controllers and the lamps under them. */
export function createControllersApi(invoke: EdgeInvoker) {
  const call = checkedCall(invoke, 'Invalid controller query response')
  // The async wrapper makes a refusal by the request parser a rejected promise instead of a throw
  // in the caller.
  const query: CheckedCall = async (request, read) => call(parseControllerQueryRequest(request), read)

  return {
    /** The cursor is null for the first page, then the `nextCursor` of the page before. */
    list: (request: YardRequest & { cursor: string | null }): Promise<ControllerInventoryPage> =>
      query({ ...request, action: 'list' }, (answer) => parseControllerInventoryPage(answer, request.yardId)),

    lookup: (request: YardRequest & { thingId: string }): Promise<ControllerCandidate> =>
      query({ ...request, action: 'lookup' }, (answer) => {
        const candidate = parseControllerCandidate(answer)
        // A lamp with the right thing id is refused too, since this lookup is for controllers.
        demand(candidate.thingId === request.thingId && candidate.kind === 'multi-channel-controller')
        return candidate
      }),

    async lookupBySerialNumber(
      request: YardRequest & { serialNumber: string },
    ): Promise<ControllerSerialCandidate> {
      // Done before the query so that the same form is sent and compared: ' SN 1 ' becomes 'SN 1',
      // and an answer with 'SN 1' then matches. Comparing with the caller's text would refuse it.
      const serialNumber = canonicalControllerSerialNumber(request.serialNumber)
      // `serialNumber` comes after the spread so that it replaces the caller's spelling.
      return query({ ...request, action: 'lookupBySerialNumber', serialNumber }, (answer) => {
        const candidate = parseControllerSerialCandidate(answer)
        demand(candidate.serialNumber === serialNumber)
        return candidate
      })
    },

    discover: (request: YardRequest & { controllerId: string }): Promise<ControllerCandidateList> =>
      query({ ...request, action: 'discover' }, asLampCandidates),
  }
}
