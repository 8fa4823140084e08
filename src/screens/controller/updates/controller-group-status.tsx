/*
 * Tells in two sizes how far a controller's groups are confirmed: as a status line with its sheet,
 * and as a short hint in a group's row. The first gets its item from useControllerGroupUpdate, the
 * second only asks isGroupApplied about one group.
 */
import { useTx } from '../../../i18n'
import { useControllers } from '../../../state/controllers'
import { Text } from '../../../ui'
import { DeviceUpdateStatus } from './device-update-status'
import { isGroupApplied } from './group-update'
import { type GroupUpdateScope, useControllerGroupUpdate } from './use-controller-group-update'

export function ControllerGroupStatus(props: GroupUpdateScope) {
  const { item, scopeKey, controllerName } = useControllerGroupUpdate(props)
  return <DeviceUpdateStatus items={item ? [item] : []} scopeKey={scopeKey} subtitle={controllerName} />
}

/** Under a group's name, as long as its lamps don't all know of it. */
export function ControllerGroupRowStatus({
  controllerId,
  groupId,
}: {
  controllerId: string
  groupId: string
}) {
  const t = useTx()
  // A controller or group that isn't found shows nothing. A group without a sync record counts as
  // waiting, because isGroupApplied is false for it.
  const isWaiting = useControllers(({ find }) => {
    const group = find(controllerId)?.groupSnapshot?.groups.find(({ id }) => id === groupId)
    return group !== undefined && !isGroupApplied(group)
  })
  return isWaiting ? (
    <Text kind="detail" color="amberText">
      {t('deviceUpdates.groupNotReady')}
    </Text>
  ) : null
}
