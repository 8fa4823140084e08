/*
 * Feeds what is unconfirmed about a controller into DeviceUpdateStatus, either everything at once
 * or one kind of update alone. Hooks for groups, schedules and operations supply the items, each
 * with a scope key that says what they are about. The combined status orders the items and joins
 * the keys; the narrower ones pass theirs on as they are.
 */
import type { ControllerConnection } from '../../../cloud-control'
import type { ControllerLightingTarget } from '../../../domain'
import { useTx } from '../../../i18n'
import { useMayControl } from '../../../state/garden'
import type { MultiChannelLightRouteSource } from '../../../state/lamps'
import { DeviceUpdateStatus } from './device-update-status'
import { useControllerGroupUpdate } from './use-controller-group-update'
import { useControllerOperationUpdates } from './use-controller-operation-updates'
import { type ScheduleUpdateScope, useControllerScheduleUpdate } from './use-controller-schedule-update'

type ControllerDeviceUpdateStatusProps = {
  controllerId: string
  controllerName: string
  online: ControllerConnection
  api: MultiChannelLightRouteSource
}

/** Everything about a controller that isn't confirmed: what needs the user stands first. */
export function ControllerDeviceUpdateStatus(props: ControllerDeviceUpdateStatusProps) {
  const { controllerId, controllerName, online, api } = props
  const t = useTx()
  const mayControl = useMayControl()
  const groups = useControllerGroupUpdate({ controllerId })
  const schedules = useControllerScheduleUpdate({ controllerId, canEdit: mayControl, online })
  const operations = useControllerOperationUpdates(api)

  // The group and schedule hooks give null when there is nothing to tell, so those places are
  // dropped here.
  const items = [groups.item, schedules.item, ...operations.items].filter((item) => item !== null)
  const pending = items.filter((item) => item.pending)
  // Fewer pending items than items means that at least one needs the user: with 2 pending of 3 it
  // is true. With no items it is 0 < 0 and therefore false.
  const needsAttention = pending.length < items.length
  // Filtering keeps the order within both halves. The three keys are joined as JSON so that their
  // borders stay clear, and a change in any of them closes an open sheet.
  return (
    <DeviceUpdateStatus
      items={[...items.filter((item) => !item.pending), ...pending]}
      isConfirmed={operations.isConfirmed}
      scopeKey={JSON.stringify([groups.scopeKey, schedules.scopeKey, operations.scopeKey])}
      label={t(needsAttention ? 'deviceUpdates.needsAttention' : 'deviceUpdates.updating')}
      subtitle={controllerName}
    />
  )
}

type ControllerOperationStatusProps = { api: MultiChannelLightRouteSource; target: ControllerLightingTarget }

/** The last command to a lamp or a group, until it is answered. */
export function ControllerOperationStatus({ api, target }: ControllerOperationStatusProps) {
  const t = useTx()
  // The target narrows the operations to one lamp or group; the combined status above asks without
  // one.
  const { items, isConfirmed, scopeKey } = useControllerOperationUpdates(api, target)
  return (
    <DeviceUpdateStatus
      items={items}
      isConfirmed={isConfirmed}
      scopeKey={scopeKey}
      label={t('controllerCloud.recentOperations')}
      subtitle={api.device.name}
    />
  )
}

export function ControllerScheduleFeedback(props: ScheduleUpdateScope & { controllerName: string }) {
  const { item, scopeKey } = useControllerScheduleUpdate(props)
  // Without an item the list is empty but the component stays, so a sheet that is open can still
  // say that all is confirmed.
  return <DeviceUpdateStatus items={item ? [item] : []} scopeKey={scopeKey} subtitle={props.controllerName} />
}
