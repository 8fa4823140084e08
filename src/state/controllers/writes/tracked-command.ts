// Sends a command so that it runs at most once, however often it's tried. A command whose outcome is open keeps its
// request id, and another one for the same target waits while it's under way. One that may have got lost is sent again
// only by whoever wants the same once more: otherwise a lamp would do now what was wanted long ago.

import { isDeterministicFailure, isRevisionConflict } from '../../../cloud'
import type { CommandReceipt } from '../../../device-control'
import type { ControllerOperation } from '../../../domain'
import type { ControllersContext } from '../context'
import type { ControllerSession } from '../controller-session'
import { refreshOutdatedGroups } from '../group-reads'
import { controllerReceiptNeedsImmediateInventoryRefresh } from '../inventory-refresh'
import { mergeLatestControllerOperations } from '../operation-statuses'
import type { RetainedControllerRequest } from './request-tracker'

type TrackedCommand = Pick<RetainedControllerRequest, 'fingerprint' | 'send'> & CommandedTarget

/** The key names the controller and the part of it that is commanded. */
type CommandedTarget = { controllerId: string; targetKey: string }

export async function runTrackedCommand(
  context: ControllersContext,
  session: ControllerSession,
  { fingerprint, send, ...target }: TrackedCommand,
): Promise<CommandReceipt> {
  const { controllerId, targetKey } = target
  if (session.pendingGroupChanges.has(controllerId)) throw new Error('controller_group_request_unconfirmed')
  const endWrite = session.beginWrite(targetKey)
  try {
    await settleEarlierCommand(context, session, target, fingerprint)
    const request = session.requests.get(targetKey) ?? {
      fingerprint,
      send,
      requestId: context.createRequestId(),
      beganAt: Date.now(),
      operationIds: [],
      uncertain: false,
    }
    session.requests.outdateOthers(targetKey)
    return await deliver(context, session, target, request)
  } finally {
    endWrite()
    void session.observation.refresh()
  }
}

/**
 * So long after a command without an answer, the same one is a new wish: somebody else may have switched in between, and
 * the old request, sent again, would seem to work and change nothing.
 */
const repeatableMs = 60_000

/** Returns once nothing is open for the target but, perhaps, this very command. */
async function settleEarlierCommand(
  context: ControllersContext,
  session: ControllerSession,
  target: CommandedTarget,
  fingerprint: string,
) {
  const findEarlier = () => {
    session.demandCurrent()
    const retained = session.requests.get(target.targetKey)
    if (retained?.fingerprint !== fingerprint || retained.isOutdated) return retained
    return retained.uncertain && Date.now() - retained.beganAt >= repeatableMs ? retained : null
  }

  let earlier = findEarlier()
  for (let attempt = 1; earlier && attempt <= 3; attempt += 1) {
    if (attempt > 1) await context.wait(250)
    await session.observation.refresh()
    earlier = findEarlier()
  }
  if (!earlier) return
  if (!earlier.uncertain || isUnderWay(session, target, earlier)) {
    throw new Error('上一操作仍在执行，已重新查询状态')
  }
  session.requests.clear(target.targetKey)
}

/** The cloud has named it since. */
const isUnderWay = (
  session: ControllerSession,
  { controllerId }: CommandedTarget,
  { requestId }: RetainedControllerRequest,
) =>
  session
    .find(controllerId)
    ?.operations?.some((operation) => operation.requestId === requestId && !operation.terminal) ?? false

/** What was read of the controllers before the answer came is dropped: it could undo what the answer tells. */
function deliver(
  context: ControllersContext,
  session: ControllerSession,
  target: CommandedTarget,
  request: RetainedControllerRequest,
): Promise<CommandReceipt> {
  return session.withoutReads(async () => {
    try {
      const receipt = await request.send(request.requestId)
      recordReceipt(context, session, target, request, receipt)
      return receipt
    } catch (failure) {
      if (isDeterministicFailure(failure)) session.requests.clear(target.targetKey)
      else session.requests.retain(target.targetKey, { ...request, uncertain: true })
      throw failure
    }
  })
}

function recordReceipt(
  context: ControllersContext,
  session: ControllerSession,
  { controllerId, targetKey }: CommandedTarget,
  request: RetainedControllerRequest,
  receipt: CommandReceipt,
) {
  // The phone is offline: that tells nothing of an earlier attempt.
  if (request.uncertain && receipt.errorCode === 'control_route_unavailable') return

  const operations = controllerOperationsOf(receipt)
  const isRefused = isRevisionConflict({ code: receipt.errorCode })
  const uncertain = receipt.status === 'ambiguous' && !isRefused
  if (uncertain || operations.some(({ terminal }) => !terminal)) {
    const named = operations.map(({ operationId }) => operationId)
    const operationIds = named.length > 0 ? named : request.operationIds
    session.requests.retain(targetKey, { ...request, operationIds, uncertain })
  } else session.requests.clear(targetKey)

  if (isRefused) refreshOutdatedGroups(context, session, controllerId)
  if (operations.length === 0) return
  session.replace(controllerId, (controller) => ({
    ...controller,
    operations: mergeLatestControllerOperations(controller.operations ?? [], operations),
  }))
  if (controllerReceiptNeedsImmediateInventoryRefresh(operations)) {
    session.requestInventoryRefresh([controllerId])
  }
}

/** The cloud's records of a command to a controller; none while it hasn't answered. */
export function controllerOperationsOf({ result }: CommandReceipt): ControllerOperation[] {
  return Array.isArray(result?.operations) ? result.operations : []
}
