// Changes the lamp groups of a controller, one change at a time. One that got no clear answer may have been carried
// out, so there's no other one until the same change has been sent again and answered.

import { isGroupChangeRefused, isRevisionConflict } from '../../../cloud'
import {
  atRest,
  type ControllerGroupChange,
  canEditControllerGroups,
  type MultiChannelController,
} from '../../../cloud-control'
import { isOneOf } from '../../../domain'
import type { ControllersContext } from '../context'
import type { ControllerGroupChanges } from '../contract'
import type { ControllerSession } from '../controller-session'
import { listControllerGroups, refreshControllerGroups, refreshOutdatedGroups } from '../group-reads'
import { withNewerGroups } from '../operation-statuses'

/**
 * Keeps both forms of a change: the intent, from which a retry submits it again, and the request
 * with its id, which is what goes to the cloud.
 */
export type PendingGroupChange = {
  intent: ControllerGroupIntent
  request: ControllerGroupChange
  /** Whoever wanted it doesn't any more. */
  isDiscarded?: boolean
}

type ControllerGroupIntent =
  | { operation: 'save'; group: { id: string; type: 'tw' | 'rgbtw'; name: string; memberIds: string[] } }
  | { operation: 'remove'; groupId: string }
  | {
      operation: 'sync'
      expectedRevision: number
      replaceExistingMemberships: boolean
      membershipDeviceIds: string[]
    }
  | { operation: 'resync'; groupId: string; expectedTargetHash: string }

export function createGroupChanges(context: ControllersContext): ControllerGroupChanges {
  // Checks first, then registers the change as pending, sends it, and lists the groups afresh. It
  // resolves once the cloud has accepted the change, even if that listing failed; it throws if the
  // change was refused or got no answer.
  async function submit(controllerId: string, requestId: string, intent: ControllerGroupIntent) {
    const session = context.session()
    const controller = session?.find(controllerId)
    const mutateGroup = session?.port.mutateGroup
    if (
      !session ||
      !controller ||
      !mutateGroup ||
      !canEditControllerGroups(atRest(controller), context.role())
    ) {
      throw new Error('controller_group_mutation_unavailable')
    }
    // Taking lamps out of the groups they're in is left to the owner. A sync that doesn't replace
    // memberships needs only the right to edit groups.
    const isForOwner = intent.operation === 'sync' && intent.replaceExistingMemberships
    if (isForOwner && context.role() !== 'owner') throw new Error('controller_group_owner_required')

    // One key for all group changes of a controller, so a save also blocks a removal or a sync.
    // It's checked before the change is registered, so a press refused here leaves nothing
    // pending.
    const key = `${controllerId}:groups`
    if (session.isWriting(key)) throw new Error('controller_operation_in_progress')
    const { pendingGroupChanges } = session
    const wanted = normalise(intent)
    // Building the request can throw when the scope of a sync has changed. That happens before
    // beginWrite, so no write is left open.
    const change = pendingGroupChanges.begin(controllerId, wanted, () => ({
      intent: wanted,
      request: requestFor(session, controller, requestId, wanted),
    }))
    // Submitting it again means it's wanted once more, even if it was discarded before.
    change.isDiscarded = false
    session.countGroupChange(controllerId)
    const endWrite = session.beginWrite(key)
    // Kept apart from failures of the change itself: by the time the groups are listed, the cloud
    // has already accepted it.
    let readFailure: unknown = null
    try {
      await session.withoutReads(async () => {
        const send = () => mutateGroup(change.request)
        const answer = await pendingGroupChanges.send(controllerId, change, send, isGroupChangeRefused)
        const show = (snapshot: typeof answer) =>
          session.replace(controllerId, (current) => withNewerGroups(current, snapshot))
        show(answer)
        if (session.isOver) return
        // The handler is the second argument of `then`, not a `catch`, so it takes only failures
        // of the listing. An error thrown by `show` still reaches the outer catch.
        await listControllerGroups(context, session, controllerId).then(show, (failure) => {
          readFailure = failure
        })
      })
    } catch (failure) {
      // The write ends before the refresh starts, so the groups aren't read again while the key
      // still counts as being written.
      endWrite()
      if (isRevisionConflict(failure)) void refreshOutdatedGroups(context, session, controllerId)
      throw failure
    }
    endWrite()

    const groupId = intent.operation === 'resync' ? intent.groupId : undefined
    await session.observation.refresh({ deviceId: controllerId, groupId })
    // The change went through, so this failure goes to the session instead of being thrown to
    // whoever asked for the change.
    if (readFailure !== null) session.keepError(readFailure)
  }

  return {
    async saveGroup(controllerId, { id, type, name, memberIds }, requestId) {
      if (!isOneOf(type, ['tw', 'rgbtw'])) throw new Error('controller_group_type_unsupported')
      await submit(controllerId, requestId, { operation: 'save', group: { id, type, name, memberIds } })
    },

    deleteGroup: (controllerId, groupId, requestId) =>
      submit(controllerId, requestId, { operation: 'remove', groupId }),

    syncGroups: (controllerId, { requestId, ...sync }) =>
      submit(controllerId, requestId, { operation: 'sync', ...sync }),

    async resyncGroup(controllerId, groupId) {
      const group = context
        .session()
        ?.find(controllerId)
        ?.groups.find(({ id }) => id === groupId)
      // Undefined when there's no such group or the cloud has told nothing of its configuration.
      // Without the hash there's nothing to hold the resync against, so it isn't sent.
      const expectedTargetHash = group?.cloud?.configurationSync?.targetHash
      if (expectedTargetHash === undefined) throw new Error('controller_groups_read_unavailable')
      await submit(controllerId, context.createRequestId(), {
        operation: 'resync',
        groupId,
        expectedTargetHash,
      })
    },

    // Sends the pending change with its first request id, so it's the same request and not a
    // second one. If it was discarded, only the groups are read again; with nothing pending,
    // nothing happens.
    async retryGroupMutation(controllerId) {
      const session = context.session()
      const pending = session?.pendingGroupChanges.get(controllerId)
      if (!session || !pending) return
      if (pending.isDiscarded) await refreshControllerGroups(context, session, controllerId)
      else await submit(controllerId, pending.request.requestId, pending.intent)
    },

    async discardGroupMutation(controllerId) {
      const session = context.session()
      const pending = session?.pendingGroupChanges.get(controllerId)
      if (!session || !pending) return
      // Only marks the change; the request can't be called back and may have been carried out. The
      // entry stays pending, and reading the groups shows what became of it.
      pending.isDiscarded = true
      await refreshControllerGroups(context, session, controllerId)
    },
  }
}

/** The same change always reads the same, whatever the order of its parts. */
function normalise(intent: ControllerGroupIntent): ControllerGroupIntent {
  switch (intent.operation) {
    case 'save': {
      const { id, type, name, memberIds } = intent.group
      // Sorts a copy, so the caller's array keeps its order. " Hall" with lamps b, a and "Hall"
      // with a, b become the same intent.
      return { operation: 'save', group: { id, type, name: name.trim(), memberIds: [...memberIds].sort() } }
    }
    case 'sync': {
      const { expectedRevision, replaceExistingMemberships, membershipDeviceIds } = intent
      const sortedIds = [...membershipDeviceIds].sort()
      return {
        operation: 'sync',
        expectedRevision,
        replaceExistingMemberships,
        membershipDeviceIds: sortedIds,
      }
    }
    default:
      return intent
  }
}

function requestFor(
  { yardId }: ControllerSession,
  { id: controllerId, groupSnapshot, endpoints }: MultiChannelController,
  requestId: string,
  intent: ControllerGroupIntent,
): ControllerGroupChange {
  // A controller whose groups have no snapshot yet is taken to be at revision 0.
  const expectedRevision = groupSnapshot?.revision ?? 0
  const identity = { yardId, controllerId, requestId, expectedRevision }
  if (intent.operation === 'save') {
    const { id, name, type, memberIds } = intent.group
    const kind = type === 'tw' ? 'tw-light' : 'rgbtw-light'
    return { ...identity, operation: 'save', group: { id, name, kind, memberIds } }
  }
  if (intent.operation === 'sync') {
    // A sync must name exactly the tw and rgbtw lamps the controller has now. With lamps b and a
    // and an endpoint of another type, lampIds is ["a", "b"]; the intent's ids must read the same,
    // which works because normalise has sorted them likewise.
    const lamps = endpoints.filter(({ type }) => type === 'tw' || type === 'rgbtw')
    const lampIds = lamps.map(({ id }) => id).sort()
    const isSame = JSON.stringify(lampIds) === JSON.stringify(intent.membershipDeviceIds)
    if (!isSame || intent.expectedRevision !== expectedRevision)
      throw new Error('controller_group_scope_changed')
  }
  // The intent is spread last, so a sync brings its own expectedRevision, which the check above
  // has found equal. Removals and resyncs only add their fields to the identity.
  return { ...identity, ...intent }
}
