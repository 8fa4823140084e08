import type { ControllersContext } from './context'
import type { ControllerSession } from './controller-session'
import { withNewerGroups } from './operation-statuses'

/** What was read counts only when no change of the groups has begun since. */
export async function refreshControllerGroups(
  context: ControllersContext,
  session: ControllerSession,
  controllerId: string,
) {
  if (session.isWriting(`${controllerId}:groups`)) return
  const areStillWanted = session.watchGroupChanges(controllerId)
  const snapshot = await listControllerGroups(context, session, controllerId)
  if (areStillWanted()) session.replace(controllerId, (controller) => withNewerGroups(controller, snapshot))
}

/** Until they are there, they count as missing. */
export async function listControllerGroups(
  { cloud, createRequestId }: ControllersContext,
  session: ControllerSession,
  controllerId: string,
) {
  const { controllerGroups } = cloud.client()
  if (!controllerGroups) throw new Error('controller_groups_read_unavailable')
  const { yardId, unread } = session
  const forgetDiscarded = session.watchDiscardedChange(controllerId)
  try {
    const groups = await controllerGroups.list({ yardId, controllerId, requestId: createRequestId() })
    unread.delete(controllerId, 'groups')
    forgetDiscarded()
    session.changed()
    return groups
  } catch (failure) {
    session.keepUnread(controllerId, 'groups', failure)
    throw failure
  }
}

/** The cloud has just refused a request for an old revision; without the new one it would refuse the next too. */
export const refreshOutdatedGroups = (
  context: ControllersContext,
  session: ControllerSession,
  controllerId: string,
): Promise<void> =>
  refreshControllerGroups(context, session, controllerId).catch((failure) => session.keepError(failure))
