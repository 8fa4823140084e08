// Commands to a controller, its lamps and groups, and what became of them.

import {
  type ControllerCommandTarget,
  type ControllerControlRequest,
  type ControllerLightingRequest,
  type ControllerMasterOperation,
  type ControllerMasterRequest,
  type ControllerOperation,
  type ControllerRequestIdentity,
  type PlainRecord,
  parseControllerCommandRequest,
  parseControllerControlRequest,
  parseControllerLightingRequest,
  parseControllerMasterOperation,
} from '../../domain'
import { demand, demandDistinct, listOf, readAnswer, recordOf } from '../requests/answer'
import type { EdgeInvoker } from '../requests/edge'
import {
  type ControllerLastLighting,
  type ControllerLastLightingRequest,
  type ControllerLightingPreviewAcceptance,
  type ControllerSavedLighting,
  mapLastLighting,
  mapPreviewAcceptance,
  mapSavedLighting,
} from './controller-lighting'
import { demandSameController, isSameRecord, mapControllerOperation } from './controller-operation'

type OperationRequest = ControllerRequestIdentity & { operationId: string }
/**
 * Set apart because a preview is answered with an acceptance, the other lighting requests with the
 * saved lighting.
 */
type PreviewRequest = Extract<ControllerLightingRequest, { operation: 'lighting-preview' }>

export type ControllerControlApi = ReturnType<typeof createControllerControlApi>

/**
 * The methods hold no state between calls. Each sends its request through `invoke` and then checks
 * that the answer belongs to that request, so a reply about something else ends in an error
 * instead of reaching the caller.
 */
export function createControllerControlApi(invoke: EdgeInvoker) {
  // Being async, it turns a refusal by the parser into a rejected promise, so callers meet one
  // kind of failure. Nothing is sent in that case.
  const send = async (command: PlainRecord) => invoke(parseControllerCommandRequest(command))

  function lighting(request: PreviewRequest): Promise<ControllerLightingPreviewAcceptance>
  function lighting(
    request: Exclude<ControllerLightingRequest, PreviewRequest>,
  ): Promise<ControllerSavedLighting>
  // For callers whose request may be of either sort: the whole union fits neither of the
  // signatures above.
  function lighting(
    request: ControllerLightingRequest,
  ): Promise<ControllerLightingPreviewAcceptance | ControllerSavedLighting>
  // The parsed request, not the one passed in, is sent, selects the reader and is what the answer
  // is compared with. A bad preview answer is reported under the same message as bad saved
  // lighting.
  async function lighting(lightingRequest: ControllerLightingRequest) {
    const request = parseControllerLightingRequest(lightingRequest)
    const answer = await invoke(request)
    const read = request.operation === 'lighting-preview' ? mapPreviewAcceptance : mapSavedLighting
    return readAnswer('Invalid saved lighting response', () => read(answer, request))
  }

  async function askAbout(operation: string, request: OperationRequest): Promise<ControllerOperation> {
    // `operation` comes after the spread, so a field of that name in the request can't replace it.
    // The fields lie flat here, whereas `control` and `master` wrap theirs in `input`.
    const answer = await send({ ...request, operation })
    return readOperation(answer, request, { operationId: request.operationId })
  }

  return {
    /** Reads, tries out or saves the lighting of a lamp or a group. */
    lighting,

    async lastLighting(request: ControllerLastLightingRequest): Promise<ControllerLastLighting> {
      const answer = await send({ ...request, operation: 'last-lighting' })
      return readAnswer('Invalid last lighting response', () => mapLastLighting(answer, request))
    },

    /** Switches all outputs together. */
    async master(request: ControllerMasterRequest): Promise<ControllerMasterOperation> {
      const answer = await send({ operation: 'master', input: request })
      return readAnswer('Invalid controller master response', () => {
        const operation = parseControllerMasterOperation(answer)
        demandSameController(operation, request)
        // A well-formed answer isn't enough: one that reports `on: true` is refused when the
        // request was to switch off.
        demand(operation.requestId === request.requestId && operation.on === request.on)
        return operation
      })
    },

    async control(request: ControllerControlRequest<ControllerCommandTarget>): Promise<ControllerOperation> {
      // Parsed before sending, so that the answer is compared with the same input that went out.
      const input = parseControllerControlRequest(request)
      const answer = await send({ operation: 'control', input })
      const operation = readOperation(answer, input, { requestId: input.requestId })
      // Identity was settled by `readOperation`; this second step compares what was ordered. An
      // answer with the right request id but 40 percent instead of 41 fails here, under a message
      // of its own.
      return readAnswer('Controller operation intent mismatch', () => {
        demand(isSameRecord(operation.target, input.target) && isSameRecord(operation.action, input.action))
        return operation
      })
    },

    status: (request: OperationRequest) => askAbout('status', request),

    /** Tells the cloud that nobody waits any more for an operation whose effect stayed unknown. */
    async closeObservation(request: OperationRequest): Promise<ControllerOperation> {
      const operation = await askAbout('close-observation', request)
      return readAnswer('Invalid observation close response', () => {
        // An operation on an output is refused even if it was found by its id, and so is one
        // without a closing time, since the cloud then hasn't confirmed that the observation
        // ended.
        demand(operation.target.kind !== 'output' && operation.observationClosedAt !== undefined)
        return operation
      })
    },

    async recent(request: ControllerRequestIdentity): Promise<ControllerOperation[]> {
      const answer = await send({ ...request, operation: 'recent' })
      // Only the outer shape is checked at this point, so a broken list and a broken item get
      // different messages.
      const items = readAnswer('Invalid controller operations', () => asOperations(answer).items)
      // No particular ids are expected, but each item must still fit the request's controller. One
      // bad item fails the whole call; it isn't skipped.
      const operations = items.map((item) => readOperation(item, request))
      readAnswer('Duplicate controller operations', () =>
        demandDistinct(operations.map(({ operationId }) => operationId)),
      )
      // The order is the one in which the cloud listed them.
      return operations
    },
  }
}

/** Which of them is wrong is told by `readOperation`. */
const asOperations = recordOf({ items: listOf((item) => item) })

/**
 * Shared by the methods that read single operations. An id left out of `expected` isn't compared:
 * `control` knows just its request id, `askAbout` checks the operation id, and `recent` gives
 * neither.
 */
function readOperation(
  answer: unknown,
  request: ControllerRequestIdentity,
  expected: { requestId?: string; operationId?: string } = {},
): ControllerOperation {
  const { requestId, operationId } = expected
  return readAnswer('Invalid controller operation response', () => {
    const operation = mapControllerOperation(answer, request)
    demand(requestId === undefined || operation.requestId === requestId)
    demand(operationId === undefined || operation.operationId === operationId)
    return operation
  })
}
