import { useFocusEffect } from '@react-navigation/native'
import { useCallback, useState } from 'react'
import { useCorvaneStore } from '../../../state/account'
import {
  refreshSwitchableGroups,
  useControllerIds,
  useControllers,
  useControllersStore,
} from '../../../state/controllers'
import { useDevices, useDevicesStore } from '../../../state/devices'
import { useUnifiedGroups, useUnifiedGroupsStore } from '../../../state/unified-groups'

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

/**
 * How far everything that the home tab shows has been read. "failed" tells that something is still missing although nothing
 * is on its way.
 */
export type HomeReading = 'reading' | 'failed' | 'done'

/** What the cloud's list of devices doesn't tell is asked whenever the tab comes into view. */
export function useHomeReading(): HomeReading {
  const hub = useDevicesStore()
  const unifiedGroups = useUnifiedGroupsStore()
  const askedControllerIds = useGroupsOfControllers()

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

  const devices = useDevices(readingOf)
  const appGroups = useUnifiedGroups(readingOf)
  const controllerGroups = useControllers(({ devices }) => {
    const unread = devices.filter(({ groupSnapshot }) => !groupSnapshot)
    if (unread.length === 0) return 'done'
    return unread.every(({ id }) => askedControllerIds.has(id)) ? 'failed' : 'reading'
  })
  const readings = [devices, appGroups, controllerGroups]
  return (['reading', 'failed'] as const).find((each) => readings.includes(each)) ?? 'done'
}

const readingOf = ({ loading, error }: { loading: boolean; error: string | null }): HomeReading => {
  if (loading) return 'reading'
  return error === null ? 'done' : 'failed'
}

/** Gives the controllers that have answered, or failed to. */
function useGroupsOfControllers(): ReadonlySet<string> {
  const controllers = useControllersStore()
  const controllerIds = useControllerIds()
  const [askedIds, setAskedIds] = useState<ReadonlySet<string>>(new Set())

  useFocusEffect(
    useCallback(() => {
      for (const id of controllerIds) {
        refreshSwitchableGroups(controllers, id)
          .catch(() => {})
          .then(() => setAskedIds((asked) => (asked.has(id) ? asked : new Set([...asked, id]))))
      }
    }, [controllers, controllerIds]),
  )
  return askedIds
}
