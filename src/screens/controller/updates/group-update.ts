// What there is to tell about a controller's lamp groups: whether the lamps know by now which groups they are in.

import type { MultiChannelController } from '../../../cloud-control'
import { can } from '../../../device-control'
import type { ControllerGroupSnapshot, ControllerSnapshotGroup, YardRole } from '../../../domain'
import type { tx } from '../../../i18n'

/**
 * What groupUpdate decides from. The caller brings the state of requests and timers as flags,
 * which keeps the functions here free of state and easy to test.
 */
export type GroupUpdateFacts = {
  controller: Pick<MultiChannelController, 'endpoints' | 'online' | 'groupSnapshot'>
  /** All groups unless one is named. */
  groupId?: string
  role: YardRole
  /** Whether memberships may be sent to the lamps from here. */
  allowSync: boolean
  /** The last change of a group may or may not have been carried out. */
  isUnconfirmed: boolean
  /** The lamps have been waited for long enough. */
  isTimedOut: boolean
  isReadFailed: boolean
  /**
   * Makes a difference only together with `isUnconfirmed`, where it turns the wording from
   * uncertain to updating.
   */
  isSubmitting: boolean
}

export type GroupUpdate = {
  status: string
  message: string
  pending: boolean
  /**
   * 'refresh' is what remains when the role or the state allows nothing else.
   */
  action: 'retry' | 'setup' | 'resync' | 'refresh'
}

/** Null when all lamps have confirmed. */
export function groupUpdate(facts: GroupUpdateFacts, t: typeof tx): GroupUpdate | null {
  const state = stateOf(facts)
  // Being offline or timed out is no reason by itself: settled groups give null even when the
  // controller is away. A missing snapshot counts only if a group was named, because otherwise it
  // isn't known whether there are groups at all.
  const isOpen =
    state.isUnconfirmed ||
    state.needsSetup ||
    state.hasChangedMembers ||
    state.isBlocked ||
    state.isWaiting ||
    state.lacksRecord ||
    state.isReadFailed ||
    (facts.groupId !== undefined && !state.snapshot)
  if (!isOpen) return null

  // The order is fixed: the reason, the offline note, the progress of each group, then the hint to
  // retry. The tests count on the first two places.
  const lines = [
    t(reasonKey(state)),
    ...(state.isOffline ? [t('deviceUpdates.offlineMessage')] : []),
    ...state.groups.flatMap((group) => progressLines(group, facts.controller, t)),
    ...(state.canResync ? [t('controllerCloud.groupRetrySavedHint')] : []),
  ]
  // `pending` holds when nothing but time is missing. A missing record or snapshot isn't in this
  // list, so alone it leaves the update pending.
  return {
    status: t(statusKey(state)),
    message: lines.join('\n'),
    pending: !(
      state.isOffline ||
      state.isTimedOut ||
      state.isReadFailed ||
      state.isUnconfirmed ||
      state.needsSetup ||
      state.isBlocked ||
      state.hasChangedMembers
    ),
    action: actionOf(state),
  }
}

/**
 * Without a snapshot the result is an empty list, so callers can't tell from it whether anything
 * was read.
 */
export const groupsInView = (snapshot: ControllerGroupSnapshot | undefined, groupId?: string) =>
  (snapshot?.groups ?? []).filter(({ id }) => groupId === undefined || id === groupId)

/** Whether a lamp of the group still has to learn of it. */
export const hasUnsettledLamps = ({ configurationSync }: ControllerSnapshotGroup): boolean =>
  configurationSync?.devices.some(({ status }) => status !== 'in_sync') ?? false

/**
 * This isn't the opposite of hasUnsettledLamps: a group without a sync record is neither applied
 * nor unsettled. A record with no devices counts as applied, since `every` is true for an empty
 * list.
 */
export const isGroupApplied = ({ configurationSync, blockedReason }: ControllerSnapshotGroup): boolean =>
  configurationSync?.devices.every(({ status }) => status === 'in_sync') === true && blockedReason === null

/** The lamps whose memberships the initial setup replaces. */
export const membershipLampIds = ({ endpoints }: Pick<MultiChannelController, 'endpoints'>): string[] =>
  endpoints
    .filter(({ type }) => type === 'tw' || type === 'rgbtw')
    .map(({ id }) => id)
    .sort()

type State = ReturnType<typeof stateOf>

/**
 * Derives once what the status, the reason and the action are chosen from, so that the three can't
 * judge the same facts differently. The facts are spread into the result and stay readable there.
 */
function stateOf(facts: GroupUpdateFacts) {
  const { controller, groupId, role, allowSync, isTimedOut, isReadFailed } = facts
  const { groupSnapshot: snapshot, online } = controller
  const groups = groupsInView(snapshot, groupId)
  // A lamp in two groups appears twice here. That does no harm as long as the list is only asked
  // with `some`.
  const lamps = groups.flatMap(({ configurationSync }) => configurationSync?.devices ?? [])
  const isEditor = can(role, 'device.control')
  const needsSetup = groups.some((group) => group.blockedReason === 'membership_ownership_required')
  const hasChangedMembers = groups.some((group) => group.blockedReason === 'membership_binding_changed')
  const isBlocked = lamps.some(({ status }) => status === 'blocked')
  const isOffline = online === 'offline'

  // Retirements are taken from the whole snapshot, so they keep the update waiting even when one
  // group is named. Setup is for owners and needs the controller online. A resync needs an
  // unsettled lamp and is offered only after a lamp is blocked or the wait has run out, as until
  // then the lamps may still confirm by themselves.
  return {
    ...facts,
    snapshot,
    groups,
    isEditor,
    isOffline,
    needsSetup,
    hasChangedMembers,
    isBlocked,
    lacksRecord: groups.some(({ configurationSync }) => !configurationSync),
    isWaiting:
      lamps.some(({ status }) => status === 'pending') ||
      (snapshot?.retirements ?? []).some(({ unresolvedMemberIds }) => unresolvedMemberIds.length > 0),
    canSetUp: needsSetup && role === 'owner' && allowSync && !isReadFailed && !isOffline,
    canResync:
      isEditor &&
      allowSync &&
      !hasChangedMembers &&
      !needsSetup &&
      !isReadFailed &&
      groups.some(hasUnsettledLamps) &&
      (isBlocked || isTimedOut),
  }
}

/**
 * The first match wins. An offline controller with a blocked lamp reads as offline here, while
 * reasonKey doesn't look at the connection and still gives the failed update as the reason.
 */
function statusKey(state: State) {
  if (state.isOffline) return 'deviceUpdates.offline'
  if (state.isUnconfirmed) {
    return state.isSubmitting ? 'deviceUpdates.updatingStatus' : 'deviceUpdates.unconfirmed'
  }
  if (state.isReadFailed || !state.snapshot) return 'deviceUpdates.readFailed'
  if (state.needsSetup) return 'deviceUpdates.setupNeeded'
  if (state.hasChangedMembers) return 'deviceUpdates.membersChanged'
  if (state.isBlocked) return 'deviceUpdates.failed'
  return state.isTimedOut ? 'deviceUpdates.unconfirmed' : 'deviceUpdates.updatingStatus'
}

function reasonKey(state: State) {
  const { needsSetup, hasChangedMembers } = state
  if (state.isUnconfirmed) {
    return state.isSubmitting ? 'controllerCloud.groupSubmitting' : 'controllerCloud.groupUncertain'
  }
  // A missing record means that the state is unknown, unless the group's blocked reason already
  // explains what is wrong.
  const isUnknown = state.lacksRecord && !needsSetup && !hasChangedMembers
  if (state.isReadFailed || !state.snapshot || isUnknown) return 'controllerCloud.groupReadFailed'
  if (needsSetup) {
    return state.role === 'owner' ? 'controllerCloud.groupSetupNeeded' : 'controllerCloud.groupOwnerNeeded'
  }
  if (hasChangedMembers) return 'controllerCloud.groupMembersChanged'
  if (state.isBlocked) return 'controllerCloud.groupUpdateFailed'
  return state.isTimedOut ? 'controllerCloud.groupWaitingLong' : 'controllerCloud.groupWaiting'
}

/**
 * Setup and resync exclude each other through `needsSetup`. Someone who may not control devices
 * gets no retry for an unconfirmed change and falls through to the later choices.
 */
function actionOf(state: State): GroupUpdate['action'] {
  if (state.isUnconfirmed && state.isEditor) return 'retry'
  if (state.canSetUp) return 'setup'
  return state.canResync ? 'resync' : 'refresh'
}

function progressLines(
  { name, configurationSync }: ControllerSnapshotGroup,
  { endpoints }: Pick<MultiChannelController, 'endpoints'>,
  t: typeof tx,
): string[] {
  if (!configurationSync) return []
  const { devices } = configurationSync
  // Pending and blocked lamps both count as open. With three devices of which one is pending, the
  // count reads 2 of 3 and one line follows for the open lamp.
  const open = devices.filter(({ status }) => status !== 'in_sync')
  const count = { confirmed: devices.length - open.length, total: devices.length }
  return [
    t('controllerCloud.groupConfirmationCount', { name, ...count }),
    ...open.map(({ deviceId, status, errorCode }) => {
      const lamp = endpoints.find(({ id }) => id === deviceId)
      // The error code only matters for lamps that aren't pending. Exhausted retries are told as
      // unconfirmed, any other code or none as blocked.
      const blocked =
        errorCode === 'shadow.retry_exhausted'
          ? 'controllerCloud.groupMemberUnconfirmed'
          : 'controllerCloud.groupMemberBlocked'
      // A device that is no longer among the endpoints has no name to show and is called a
      // previous member.
      return t('controllerCloud.groupMemberProgress', {
        name: lamp?.name ?? t('controllerCloud.previousMember'),
        status: t(status === 'pending' ? 'controllerCloud.groupMemberPending' : blocked),
      })
    }),
  ]
}
