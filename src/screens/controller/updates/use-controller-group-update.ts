/*
 * Turns what the controllers store knows of a controller's groups into one update item with its
 * buttons. Each visit starts with a fresh read; groupUpdate then derives the state and the fitting
 * action from the store's flags, and the handlers call back into the store. All handlers go
 * through act, which ties a run to the visit and lets one run at a time. Setting up is the one
 * action that asks first, and it checks the facts again once the answer comes.
 */
import { useEffect, useLayoutEffect, useRef } from 'react'
import { createRequestId } from '../../../cloud'
import { useTx } from '../../../i18n'
import { useCorvane, useCorvaneStore } from '../../../state/account'
import { workspaceKey } from '../../../state/active-workspace'
import { useControllers, useControllersStore } from '../../../state/controllers'
import { useToast } from '../../../state/toast'
import { showDialog, useErrorFeedback } from '../../../ui'
import { useRunning } from '../../one-action'
import { isOver, useVisit } from '../../visit'
import { useVisitAction } from '../../visit-action'
import type { DeviceUpdateItem } from './device-update'
import {
  type GroupUpdate,
  groupsInView,
  groupUpdate,
  hasUnsettledLamps,
  membershipLampIds,
} from './group-update'

export type GroupUpdateScope = {
  controllerId: string
  /** All groups unless one is named. */
  groupId?: string
  /** Whether memberships may be sent to the lamps from here. */
  allowSync?: boolean
}

/** How far the lamps have taken over the groups that they belong to. It is read anew on every visit. */
export function useControllerGroupUpdate({ controllerId, groupId, allowSync = true }: GroupUpdateScope) {
  const t = useTx()
  const account = useCorvaneStore()
  const store = useControllersStore()
  const accountId = useCorvane((session) => session.accountId)
  const yardId = useCorvane(({ activeYard }) => activeYard?.id ?? null)
  const role = useCorvane(({ activeYard }) => activeYard?.role ?? 'guest')
  const notify = useToast((toasts) => toasts.notify)
  const reportError = useErrorFeedback()

  const controller = useControllers(({ find }) => find(controllerId))
  const isWriting = useControllers(({ isMutating }) => isMutating(controllerId, 'groups'))
  const isUnconfirmed = useControllers(({ pendingGroupMutationIds: ids }) => ids.has(controllerId))
  const isReadFailed = useControllers(({ isUnread }) => isUnread(controllerId, 'groups'))
  const isTimedOut = useControllers(({ timedOutGroupControllerIds: ids }) => ids.has(controllerId))

  // A change in one of these values begins another visit with a new signal. The same list becomes
  // the scopeKey that the caller gets.
  const scope = [accountId, yardId, role, controllerId, groupId ?? null, allowSync]
  const { signal } = useVisit(...scope)
  const action = useVisitAction(signal)
  // Group writes begun elsewhere count too, so the buttons are also disabled while another screen
  // changes this controller's groups.
  const isSubmitting = useRunning(action, Boolean) || isWriting

  // A failure is dropped here without a message, since nobody tapped for this read. The item
  // learns of unread groups through isReadFailed.
  useEffect(() => {
    if (isOver(signal)) return
    store
      .getState()
      .refreshGroups(controllerId)
      .catch(() => {})
  }, [signal, store, controllerId])

  // Failures are caught inside the work, so they get the text about groups. Only a submission is
  // followed by a notice of success; a plain refresh ends silently. Whoever has left by then hears
  // of neither.
  function act(work: () => Promise<void>, isSubmission: boolean) {
    if (isOver(signal)) return
    void action.run(true, async (isStillHere) => {
      try {
        await work()
        if (isStillHere() && isSubmission) notify(t('controllerCloud.groupUpdateSubmitted'))
      } catch (failure) {
        if (isStillHere()) reportError(failure, { fallbackMessage: t('controllerCloud.groupUpdateFailed') })
      }
    })
  }

  const refresh = () => act(() => store.getState().refreshGroups(controllerId), false)
  const retry = () => act(() => store.getState().retryGroupMutation(controllerId), true)

  const resync = () =>
    act(async () => {
      const workspace = workspaceKey(account.getState())
      const { find, resyncGroup } = store.getState()
      // The groups are taken from the store at the moment of the tap, not from the last render,
      // and only those with unsettled lamps are sent again.
      const unsettled = groupsInView(find(controllerId)?.groupSnapshot, groupId).filter(hasUnsettledLamps)
      for (const { id } of unsettled) {
        // Checked before each group, because the workspace may change during the wait for the one
        // before. The remaining groups then stay as they are.
        if (workspaceKey(account.getState()) !== workspace) return
        await resyncGroup(controllerId, id)
      }
    }, true)

  // Whoever is asked may look at something else before answering, and come back on another visit.
  const actNow = useRef(act)
  // Without a dependency list this runs after every render, so the ref holds the act of the
  // current visit. A confirm button made in an earlier render would otherwise call an act whose
  // signal may be over, and the tap would do nothing.
  useLayoutEffect(() => {
    actNow.current = act
  })

  /** It takes the lamps out of all groups that they are in, so the answer counts only for what was asked. */
  function setUp() {
    const asked = setupRequest()
    if (!asked || isOver(signal)) return
    const { membershipDeviceIds } = asked.request
    const confirm = () => {
      // If the workspace, the revision, the lamps or the connection have changed since the
      // question, the answer is dropped without a message.
      if (setupRequest()?.key !== asked.key) return
      actNow.current(() => store.getState().syncGroups(controllerId, asked.request), true)
    }
    showDialog({
      title: t('controllerCloud.groupSetupTitle'),
      message: t('controllerCloud.groupSetupConfirm', { count: membershipDeviceIds.length }),
      buttons: [
        { text: t('common.cancel'), style: 'cancel' },
        { text: t('controllerCloud.groupSetupConfirmAction'), onPress: confirm },
      ],
    })
  }

  // Gives null without a group snapshot, as there is no revision to expect then, and also while
  // the controller is offline.
  function setupRequest() {
    const now = store.getState().find(controllerId)
    if (!now?.groupSnapshot || now.online === 'offline') return null
    const scopeOfRequest = {
      expectedRevision: now.groupSnapshot.revision,
      membershipDeviceIds: membershipLampIds(now),
    }
    // The requestId stays out of the key: it is made anew on every call, so two keys with it would
    // never be equal.
    const key = JSON.stringify([workspaceKey(account.getState()), scopeOfRequest, now.online])
    const request = { requestId: createRequestId(), replaceExistingMemberships: true, ...scopeOfRequest }
    return { request, key }
  }

  const update =
    controller &&
    groupUpdate(
      {
        controller,
        groupId,
        role,
        allowSync,
        isUnconfirmed,
        isTimedOut,
        isReadFailed,
        isSubmitting,
      },
      t,
    )
  const handlers = { refresh, retry, resync, setup: setUp }
  const button = (name: GroupUpdate['action']) => ({
    label: t(`controllerCloud.${buttonLabels[name]}`),
    disabled: isSubmitting,
    onPress: handlers[name],
  })
  // A pending update has only the refresh button. Otherwise the main button is the update's own
  // action, and refresh stands beside it unless it already is that action: 'resync' gives two
  // buttons, 'refresh' gives one.
  const item: DeviceUpdateItem | null = update && {
    id: 'groups',
    title: t('deviceUpdates.groups'),
    scope: t('deviceUpdates.groupScope'),
    status: update.status,
    message: update.message,
    pending: update.pending,
    ...(!update.pending && { action: button(update.action) }),
    ...((update.pending || update.action !== 'refresh') && { refreshAction: button('refresh') }),
  }
  return { item, scopeKey: JSON.stringify(scope), controllerName: controller?.name ?? '' }
}

const buttonLabels = {
  refresh: 'groupRefresh',
  retry: 'groupRetryLast',
  resync: 'groupRetryUpdate',
  setup: 'groupSetupAction',
} as const
