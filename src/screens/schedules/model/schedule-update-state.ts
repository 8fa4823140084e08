// How far a device has taken over its schedules, in words, and what the user can do about it.

import type { ControllerScheduleSyncStatus } from '../../../domain'
import type { MessageKey } from '../../../i18n'

export type ScheduleUpdateFacts = {
  /** Absent while nothing was read. */
  status?: ControllerScheduleSyncStatus
  /** Some part of the device's schedules has failed. */
  fieldsFailed?: boolean
  hasSnapshot: boolean
  /** The last read failed. */
  readError: boolean
  /** The last change may or may not have been carried out. */
  uncertain: boolean
  /** It hasn't. */
  undone: boolean
  offline: boolean
  canEdit: boolean
  busy: boolean
  /** Nobody watches a pending update any more. */
  observationExpired: boolean
  /** Whether a device whose schedules are still being read is shown. */
  showLoading?: boolean
}

export type ControllerScheduleUpdateView = {
  /** The device is at it and needs nothing from the user. */
  pending: boolean
  action: 'retry' | 'sync' | 'refresh' | null
  statusKey: MessageKey
  messageKey: MessageKey
  actionKey: MessageKey
}

/** Null when there is nothing to tell. */
export function controllerScheduleUpdateState(
  facts: ScheduleUpdateFacts,
): ControllerScheduleUpdateView | null {
  const {
    status,
    hasSnapshot,
    readError,
    uncertain,
    undone,
    offline,
    canEdit,
    busy,
    showLoading = true,
  } = facts
  if (!showLoading && !hasSnapshot && !uncertain && !readError) return null

  const isFailed = status === 'failed' || facts.fieldsFailed === true
  const isUnconfirmed = status === 'unknown' || status === 'superseded' || status === 'retired'
  const needsAttention =
    uncertain ||
    undone ||
    readError ||
    isFailed ||
    isUnconfirmed ||
    (status === 'pending' && facts.observationExpired) ||
    (!hasSnapshot && !busy)
  const messageKey = messageFor({ ...facts, isFailed, isUnconfirmed })
  if (!messageKey && !needsAttention) return null

  const pending = !offline && !needsAttention
  const action = pending ? null : actionFor()
  function actionFor() {
    if ((uncertain || undone) && canEdit && !offline) return 'retry'
    return isFailed && canEdit && !readError && !isUnconfirmed && !offline ? 'sync' : 'refresh'
  }
  function statusKey(): MessageKey {
    if (offline) return 'deviceUpdates.offline'
    if (uncertain) return 'deviceUpdates.unconfirmed'
    if (undone) return 'deviceUpdates.failed'
    if (readError) return 'deviceUpdates.readFailed'
    if (isUnconfirmed) return 'deviceUpdates.unconfirmed'
    if (isFailed) return 'deviceUpdates.failed'
    return pending ? 'deviceUpdates.updatingStatus' : 'deviceUpdates.unconfirmed'
  }

  return {
    pending,
    action,
    statusKey: statusKey(),
    messageKey: offline ? 'deviceUpdates.offlineMessage' : (messageKey ?? 'mcl.scheduleReadFailed'),
    actionKey: actionKeys[action ?? 'refresh'],
  }
}

function messageFor(
  facts: ScheduleUpdateFacts & { isFailed: boolean; isUnconfirmed: boolean },
): MessageKey | null {
  if (facts.uncertain) return 'mcl.scheduleUncertain'
  if (facts.undone) return 'mcl.scheduleUndone'
  if (facts.readError) return 'mcl.scheduleReadFailed'
  if (facts.isUnconfirmed) return 'mcl.scheduleUnconfirmed'
  if (facts.isFailed) return 'mcl.scheduleUpdateFailed'
  if (facts.status === 'pending') return 'mcl.scheduleWaiting'
  return !facts.hasSnapshot && facts.busy ? 'mcl.scheduleLoading' : null
}

const actionKeys = {
  retry: 'mcl.retryLastChange',
  sync: 'mcl.retryScheduleUpdate',
  refresh: 'deviceUpdates.refreshSchedules',
} as const
