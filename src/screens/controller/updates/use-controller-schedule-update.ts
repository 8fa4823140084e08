/*
 * Shows how far a controller's schedules have been taken over, as one item with at most one
 * button. Flags from the schedules store, the connection and a watch on the waiting time go into
 * controllerScheduleUpdateState, which gives text keys, pending and the action. A tap runs the
 * store method of that name for this controller. The hook reads no schedules by itself when it
 * opens.
 */
import { useEffect, useState } from 'react'
import type { ControllerConnection } from '../../../cloud-control'
import { useTx } from '../../../i18n'
import { useCorvane } from '../../../state/account'
import { useControllerSchedules, useControllerSchedulesStore } from '../../../state/controller-schedules'
import { useRunning } from '../../one-action'
import { controllerScheduleUpdateState } from '../../schedules'
import { isOver, useVisit } from '../../visit'
import { useVisitAction } from '../../visit-action'
import { startWatch } from '../../watch-window'
import type { DeviceUpdateItem } from './device-update'

export type ScheduleUpdateScope = {
  controllerId: string
  canEdit: boolean
  online: ControllerConnection
  /** Whether the time to wait for the controller is over, where the caller watches it. */
  observationExpired?: boolean
}

/** How far the controller has taken over its schedules. */
export function useControllerScheduleUpdate(props: ScheduleUpdateScope) {
  const { controllerId, canEdit, online } = props
  const t = useTx()
  const store = useControllerSchedulesStore()
  const accountId = useCorvane((session) => session.accountId)
  const yardId = useCorvane(({ activeYard }) => activeYard?.id ?? null)
  const role = useCorvane(({ activeYard }) => activeYard?.role ?? null)

  // Undefined as long as the store has no snapshot for this controller, which is what hasSnapshot
  // below goes by.
  const sync = useControllerSchedules(({ snapshots }) => snapshots.get(controllerId)?.sync)
  const readError = useControllerSchedules(({ unreadIds }) => unreadIds.has(controllerId))
  const isLoading = useControllerSchedules(({ loadingIds }) => loadingIds.has(controllerId))
  const uncertain = useControllerSchedules(({ uncertainIds }) => uncertainIds.has(controllerId))
  const undone = useControllerSchedules(({ undoneIds }) => undoneIds.has(controllerId))

  const scope = [controllerId, accountId, yardId, role, canEdit]
  const { signal } = useVisit(...scope)
  const action = useVisitAction(signal)
  const busy = useRunning(action, Boolean) || isLoading
  // Holds the signal of the visit whose time ran out, not a flag. A new visit has another signal,
  // so the comparison below is false again without any reset.
  const [expiredVisit, setExpiredVisit] = useState<AbortSignal | null>(null)
  // What startWatch gives back serves as the cleanup when the signal changes or the screen goes.
  useEffect(() => startWatch({ signal, onExpired: () => setExpiredVisit(signal) }), [signal])

  const view = controllerScheduleUpdateState({
    status: sync?.status,
    fieldsFailed: Object.values(sync?.fields ?? {}).includes('failed'),
    hasSnapshot: sync !== undefined,
    readError,
    uncertain,
    undone,
    offline: online === 'offline',
    canEdit,
    busy,
    observationExpired: props.observationExpired ?? expiredVisit === signal,
  })

  // The store is asked directly, since busy comes from the last render and a load may have begun
  // after it.
  function act(name: 'retry' | 'sync' | 'refresh') {
    if (isOver(signal) || store.getState().loadingIds.has(controllerId)) return
    void action.run(true, () => store.getState()[name](controllerId))
  }

  // Without a view there is neither an item nor an action. A view without an action gives an item
  // without a button.
  const { action: actionName = null } = view ?? {}
  const item: DeviceUpdateItem | null = view && {
    id: 'schedules',
    title: t('deviceUpdates.schedules'),
    status: t(view.statusKey),
    message: t(view.messageKey),
    scope: t('deviceUpdates.scheduleScope'),
    pending: view.pending,
    ...(actionName && {
      action: { label: t(view.actionKey), disabled: busy, onPress: () => act(actionName) },
    }),
  }
  return { item, scopeKey: JSON.stringify(scope) }
}
