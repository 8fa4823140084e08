/*
 * Reads controllers through the open session and merges each answer into what the yard already
 * holds. Reads of details meet in readDetail, which asks through the session's port, notes in
 * session.unread what failed, joins the answer with the controller as it stands now and hands the
 * new list to session.take. Lighting questions leave that list alone and return their answer
 * straight to the caller, unless the failure says something is gone. A session can end while an
 * answer is on its way, so readDetail drops late answers and the lighting reads call demandCurrent
 * before returning.
 */
import { isGone } from '../../cloud'
import { type MultiChannelController, newestLamps, newestOutputs } from '../../cloud-control'
import type { ControllerLightingTarget } from '../../domain'
import { createOneFirst } from '../../platform/ask-again'
import type { ControllersContext } from './context'
import type { ControllerReads } from './contract'
import type { ControllerSession } from './controller-session'
import { refreshControllerGroups } from './group-reads'
import { mergeLatestControllerOperations } from './operation-statuses'

export function createControllerReads(context: ControllersContext): ControllerReads {
  /** Asks about the lighting of one target, in the yard that is open now. */
  async function readLighting<Answer>(
    controllerId: string,
    target: ControllerLightingTarget,
    unavailable: string,
    findQuestion: (
      port: ControllerSession['port'],
    ) => ((request: LightingQuestion) => Promise<Answer>) | undefined,
  ): Promise<Answer> {
    const session = context.session()
    // The method is taken off the port and called on its own, so it can't rely on `this`. A port
    // without it ends in the same error as no open yard.
    const ask = session ? findQuestion(session.port) : undefined
    if (!session || !ask) throw new Error(unavailable)
    if (!session.find(controllerId)) throw new Error('controller_not_found')
    const requestId = context.createRequestId()
    const question = { yardId: session.yardId, controllerId, target, requestId }
    // noteLoss throws the failure again, so the lines below run only with a real answer.
    const answer = await ask(question).catch(noteLoss(context, controllerId))
    session.demandCurrent()
    return answer
  }

  // Made once here and not per call, so overlapping calls of readMissingDetails share it.
  const askOneFirst = createOneFirst()

  return {
    refresh: () => context.hub.getState().refreshHomeDeviceList(),
    refreshHome: () => context.hub.getState().refreshHomeDevices(),

    // Groups are read too unless the caller says otherwise. Without an open yard this resolves
    // without having asked anything.
    async refreshDetail(controllerId, { withGroups = true } = {}) {
      const session = context.session()
      await session?.whileReadingDetails(async () => {
        await readDetail(context, session, controllerId, withGroups)
      })
    },

    async readMissingDetails() {
      const session = context.session()
      if (!session) return
      const { ids } = session.unread
      // Without any it's the phone's copy that is missing.
      if (ids.length === 0) await session.take(session.devices)
      else
        await askOneFirst(ids, async (askedIds) => {
          // One controller that can't be read doesn't stop the others. Nothing is lost by ignoring
          // the results, because readDetail has noted each failure on the session by then.
          await Promise.allSettled(askedIds.map((id) => readDetail(context, session, id, true)))
          // True once none of the asked controllers lacks a part. With "a" and "b" asked and only
          // the groups of "b" still unread, the ids hold "b" and this gives false.
          return !session.unread.ids.some((id) => askedIds.includes(id))
        })
    },

    async refreshGroups(controllerId) {
      const session = context.session()
      if (session) await refreshControllerGroups(context, session, controllerId)
    },

    readLastLighting: (controllerId, target) =>
      readLighting(
        controllerId,
        target,
        'controller_lighting_history_unavailable',
        ({ lastLighting }) => lastLighting,
      ),

    async readSavedLighting(controllerId, target) {
      // The question gets its operation added here. Without `lighting` on the port the finder
      // gives undefined, and readLighting throws the error named above it.
      const saved = await readLighting(
        controllerId,
        target,
        'controller_lighting_read_unavailable',
        ({ lighting }) => lighting && ((request) => lighting({ ...request, operation: 'lighting-read' })),
      )
      if (!('revision' in saved)) throw new Error('controller_lighting_response_invalid')
      return saved
    },
  }
}

type LightingQuestion = {
  yardId: string
  controllerId: string
  target: ControllerLightingTarget
  requestId: string
}

/** What somebody else has removed goes from this phone too: the controller, a lamp of it or a group. */
export const noteLoss =
  (context: ControllersContext, controllerId: string) =>
  (failure: unknown): never => {
    const session = context.session()
    if (session && isGone(failure)) {
      const refreshList = () => context.hub.getState().refreshHomeDeviceList()
      // Reading the controller again tells which of them is gone: if it can be read, the new
      // detail replaces the old one, otherwise the whole list is refreshed. It isn't awaited, so
      // the caller gets the failure at once.
      readDetail(context, session, controllerId, true).catch(refreshList)
    }
    throw failure
  }

/**
 * Gives the cloud's own answer, not the joined controller that is stored. Null means the answer
 * was dropped, because the session is over or the controller has left; failures to ask or to store
 * are thrown.
 */
export async function readDetail(
  context: ControllersContext,
  session: ControllerSession,
  controllerId: string,
  withGroups: boolean,
) {
  const groupsAreStillWanted = session.watchGroupChanges(controllerId)
  const before = session.find(controllerId)
  const detail = await askForDetail(context, session, controllerId, withGroups)
  if (session.isOver) return null

  const current = session.find(controllerId)
  // It has left the yard in the meantime.
  if (before && !current) return null
  // Settings that changed during the wait win over the answer. If the name was "A" when asked and
  // is "B" now, the two texts differ, `settings` is false and joinDetail keeps "B".
  const stillWanted = {
    settings: !before || !current || settingsOf(before) === settingsOf(current),
    groups: groupsAreStillWanted(),
  }
  const joined = current ? joinDetail(current, detail, stillWanted) : detail
  try {
    // `current` is matched by reference, so no await may come between finding it and this line: if
    // it were replaced meanwhile, no entry would match and the detail would be lost. A controller
    // not yet known goes to the end.
    await session.take(
      current
        ? session.devices.map((controller) => (controller === current ? joined : controller))
        : [...session.devices, joined],
    )
    return detail
  } catch (failure) {
    session.keepError(failure)
    throw failure
  }
}

/** Notes what is missing, and what no longer is. Groups may be missing from an answer that has all the rest. */
async function askForDetail(
  { cloud }: ControllersContext,
  session: ControllerSession,
  controllerId: string,
  withGroups: boolean,
): Promise<MultiChannelController> {
  const { unread, port, yardId } = session
  const forgetDiscarded = session.watchDiscardedChange(controllerId)
  try {
    const [detail] = await port.readDetail(yardId, controllerId, withGroups)
    if (!detail) throw new Error('controller_not_found')
    unread.delete(controllerId, 'details')
    // Three outcomes: a snapshot clears the mark for groups, a missing one sets it if groups were
    // asked for and the cloud client offers them, and otherwise the mark stays as it was.
    if (detail.groupSnapshot) {
      unread.delete(controllerId, 'groups')
      forgetDiscarded()
    } else if (withGroups && cloud.client().controllerGroups) unread.add(controllerId, 'groups', groupsUnread)
    return detail
  } catch (failure) {
    session.keepUnread(controllerId, 'details', failure)
    throw failure
  }
}

const groupsUnread = new Error('controller_groups_read_unavailable')

/**
 * Compares by value in a fixed order. JSON writes undefined in an array as null, so an unset area
 * and a null one count as equal.
 */
const settingsOf = ({ name, areaId, homeVisible }: MultiChannelController) =>
  JSON.stringify([name, areaId, homeVisible])

/** Newer settings, groups and operations, which other answers brought in the meantime, stay. */
function joinDetail(
  current: MultiChannelController,
  detail: MultiChannelController,
  stillWanted: { settings: boolean; groups: boolean },
): MultiChannelController {
  const { name, areaId, homeVisible, outputs, endpoints, groups, groupSnapshot, operations } = current
  // Equal revisions count as newer too, so the answer wins a tie. A missing snapshot counts as -1:
  // an answer without one loses against revision 3, but is taken when none is held either.
  const isNewer = (detail.groupSnapshot?.revision ?? -1) >= (groupSnapshot?.revision ?? -1)
  return {
    ...detail,
    // Only the device list knows what the maker calls it.
    model: current.model,
    ...(!stillWanted.settings && { name, areaId, homeVisible }),
    outputs: newestOutputs(outputs, detail.outputs),
    endpoints: newestLamps(endpoints, detail.endpoints),
    ...(!(stillWanted.groups && isNewer) && { groups, groupSnapshot }),
    operations: operations
      ? mergeLatestControllerOperations(operations, detail.operations ?? [])
      : detail.operations,
  }
}
