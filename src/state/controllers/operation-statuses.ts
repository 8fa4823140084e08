// What is asked again and again while commands and groups are on their way, and how the answers join what is known.

import {
  applyControllerGroupSnapshot,
  type CloudMultiChannelPort,
  controllerObservationKeys,
  controllerOperationNeedsObservation,
  type MultiChannelController,
} from '../../cloud-control'
import type {
  ControllerGroupSnapshot,
  ControllerOperation,
  ControllerRequestIdentity,
  ControllerSnapshotGroup,
} from '../../domain'

export type ControllerStatusPort = Partial<
  Pick<CloudMultiChannelPort, 'recentOperations' | 'operationStatus'>
> & {
  readGroups?: (request: ControllerRequestIdentity) => Promise<ControllerGroupSnapshot>
}

export type ControllerStatuses = {
  operations: readonly ControllerOperation[]
  groupSnapshots: readonly ControllerGroupSnapshot[]
}

/**
 * A record that is final stays, and an ended operation isn't reopened by an answer that was under way when it ended.
 */
export function mergeLatestControllerOperations(
  current: readonly ControllerOperation[],
  incoming: readonly ControllerOperation[],
): ControllerOperation[] {
  const merged = new Map(current.map((operation) => [operation.operationId, operation]))
  for (const operation of incoming) {
    const known = merged.get(operation.operationId)
    if (!known || isReplaceable(known, operation)) merged.set(operation.operationId, operation)
  }
  return [...merged.values()]
}

function isReplaceable(known: ControllerOperation, incoming: ControllerOperation): boolean {
  if (known.observationClosedAt !== undefined || (known.terminal && !incoming.terminal)) return false
  return !(known.terminal && known.executionStatus === 'ambiguous')
}

/** Groups that wait for the owner, and not for their lamps, are left out. */
export function mobileControllerObservationKeys(controllers: readonly MultiChannelController[]): string[] {
  const awaited = controllers.map((controller) => ({
    ...controller,
    groups: controller.groups.filter(({ cloud }) => cloud?.configurationSync && !waitsForOwner(cloud)),
  }))
  const retirements = controllers.flatMap(({ id, groupSnapshot }) =>
    unresolvedRetirements(groupSnapshot).map(
      (retirement) => `membership-retirement:${id}:${retirement.id}:${groupSnapshot?.revision}`,
    ),
  )
  return [...controllerObservationKeys(awaited), ...retirements]
}

type ControllerStatusQuestion = {
  controllers: readonly MultiChannelController[]
  yardId: string
  port: ControllerStatusPort
  createRequestId: () => string
}

/** Never fails: a question without an answer leaves everything as it was known. */
export async function refreshControllerOperationStatuses(
  question: ControllerStatusQuestion,
): Promise<ControllerStatuses> {
  const { controllers } = question
  const [operations, groupSnapshots] = await Promise.all([
    Promise.all(controllers.map((controller) => readOperations(controller, question))),
    Promise.all(controllers.map((controller) => readGroups(controller, question))),
  ])
  return { operations: operations.flat(), groupSnapshots: groupSnapshots.flat() }
}

/** Only what is listed is brought up to date: nothing comes back that has gone since the question was asked. */
export function applyControllerStatuses(
  controllers: readonly MultiChannelController[],
  { operations, groupSnapshots }: ControllerStatuses,
): MultiChannelController[] {
  return controllers.map((controller) => {
    const news = operations.filter(({ controllerId }) => controllerId === controller.id)
    const updated =
      controller.operations && news.length > 0
        ? { ...controller, operations: mergeLatestControllerOperations(controller.operations, news) }
        : controller
    const snapshot = groupSnapshots.find(({ controllerId }) => controllerId === controller.id)
    return snapshot ? withNewerGroups(updated, snapshot) : updated
  })
}

/** The controller as it is when its groups are known from later. */
export function withNewerGroups(
  controller: MultiChannelController,
  snapshot: ControllerGroupSnapshot,
): MultiChannelController {
  const { revision = 0 } = controller.groupSnapshot ?? {}
  return snapshot.revision >= revision ? applyControllerGroupSnapshot(controller, snapshot) : controller
}

async function readOperations(
  { id: controllerId, operations = [] }: MultiChannelController,
  { yardId, port, createRequestId }: ControllerStatusQuestion,
): Promise<ControllerOperation[]> {
  const { recentOperations, operationStatus } = port
  const identify = () => ({ yardId, controllerId, requestId: createRequestId() })
  const awaitedIds = operations
    .filter(controllerOperationNeedsObservation)
    .map(({ operationId }) => operationId)
  if (awaitedIds.length === 0) return []

  const recent = recentOperations ? await answerOf(recentOperations(identify())) : []
  if (!recent) return []
  const answers = recent.filter(
    (operation) => operation.controllerId === controllerId && awaitedIds.includes(operation.operationId),
  )
  if (!operationStatus) return answers

  // Newer commands push an old one off the list of recent ones, and then it has to be asked for by name.
  const missingIds = awaitedIds.filter((id) => !answers.some(({ operationId }) => operationId === id))
  const asked = await Promise.all(
    missingIds.map((operationId) => answerOf(operationStatus({ ...identify(), operationId }))),
  )
  return [...answers, ...asked.filter((operation) => operation !== null)]
}

async function readGroups(
  { id: controllerId, groups, groupSnapshot }: MultiChannelController,
  { port, createRequestId }: ControllerStatusQuestion,
): Promise<ControllerGroupSnapshot[]> {
  const isSyncing =
    groups.some(({ cloud }) => cloud && !waitsForOwner(cloud) && hasPendingLamp(cloud)) ||
    unresolvedRetirements(groupSnapshot).length > 0
  if (!port.readGroups || !groupSnapshot || !isSyncing) return []

  const { yardId } = groupSnapshot
  const snapshot = await answerOf(port.readGroups({ yardId, controllerId, requestId: createRequestId() }))
  return snapshot && snapshot.controllerId === controllerId && snapshot.yardId === yardId ? [snapshot] : []
}

const waitsForOwner = ({ blockedReason }: ControllerSnapshotGroup) =>
  blockedReason === 'membership_ownership_required' || blockedReason === 'membership_binding_changed'

const hasPendingLamp = ({ configurationSync }: ControllerSnapshotGroup) =>
  configurationSync?.devices.some(({ status }) => status === 'pending') === true

const unresolvedRetirements = (snapshot: ControllerGroupSnapshot | undefined) =>
  (snapshot?.retirements ?? []).filter(({ unresolvedMemberIds }) => unresolvedMemberIds.length > 0)

const answerOf = <Answer>(question: Promise<Answer>): Promise<Answer | null> => question.catch(() => null)
