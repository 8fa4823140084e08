import { useFocusEffect } from '@react-navigation/native'
import { useCallback, useState } from 'react'
import { useCorvaneStore } from '../../../state/account'
import { refreshSwitchableGroups, useControllerIds, useControllersStore } from '../../../state/controllers'
import { useDevicesStore } from '../../../state/devices'
import { useUnifiedGroupsStore } from '../../../state/unified-groups'

/** Reads anew whatever the home tab shows. Each store keeps its own failures. */
export function useHomeRefresh() {
  const account = useCorvaneStore()
  const hub = useDevicesStore()
  const unifiedGroups = useUnifiedGroupsStore()
  const [refreshing, setRefreshing] = useState(false)

  async function refresh() {
    setRefreshing(true)
    await Promise.allSettled([
      account.getState().refreshHome(),
      hub.getState().refreshHomeDevices(),
      unifiedGroups.getState().refresh(),
    ])
    setRefreshing(false)
  }
  return { refreshing, refresh }
}

/** What the cloud's list of devices doesn't tell is asked whenever the tab comes into view. */
export function useRefreshOnFocus() {
  const hub = useDevicesStore()
  const controllers = useControllersStore()
  const unifiedGroups = useUnifiedGroupsStore()
  const controllerIds = useControllerIds()

  useFocusEffect(
    useCallback(() => {
      for (const id of controllerIds) {
        refreshSwitchableGroups(controllers, id).catch(() => {})
      }
    }, [controllers, controllerIds]),
  )
  useFocusEffect(
    useCallback(() => {
      hub
        .getState()
        .refreshConnectedLightStates()
        .catch(() => {})
      unifiedGroups
        .getState()
        .refresh()
        .catch(() => {})
    }, [hub, unifiedGroups]),
  )
}
