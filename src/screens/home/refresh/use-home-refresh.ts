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
import { useLampReturn } from '../../lamp-return'
import { usePull } from '../../pull'

/** Reads anew whatever the home tab shows. Each store keeps its own failures. */
export function useHomeRefresh() {
  const account = useCorvaneStore()
  const hub = useDevicesStore()
  const unifiedGroups = useUnifiedGroupsStore()
  return usePull(() =>
    Promise.allSettled([
      account.getState().refreshHome(),
      hub.getState().refreshHomeDevices(),
      unifiedGroups.getState().refresh(),
    ]),
  )
}

/**
 * How far everything that the home tab shows has been read. "failed" tells that something is still missing although nothing
 * is on its way. What was read once stays so: later looks only bring news.
 */
export type HomeReading = 'reading' | 'failed' | 'done'

/** What the cloud's list of devices doesn't tell is asked whenever the tab comes into view. After a failure the stores ask again. */
export function useHomeReading(): HomeReading {
  const hub = useDevicesStore()
  const unifiedGroups = useUnifiedGroupsStore()
  const controllers = useControllersStore()
  const controllerIds = useControllerIds()
  useLampReturn()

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
  useFocusEffect(
    useCallback(() => {
      for (const id of controllerIds) refreshSwitchableGroups(controllers, id).catch(() => {})
    }, [controllers, controllerIds]),
  )

  const devices = useDevices(readingOf)
  const appGroups = useUnifiedGroups(readingOf)
  const controllerGroups = useControllers(({ devices, isUnread }) => {
    const missing = devices.filter(({ groupSnapshot }) => !groupSnapshot)
    if (missing.length === 0) return 'done'
    return missing.every(({ id }) => isUnread(id, 'groups')) ? 'failed' : 'reading'
  })
  const readings = [devices, appGroups, controllerGroups]
  const now = (['reading', 'failed'] as const).find((each) => readings.includes(each)) ?? 'done'
  const [wasDone, setWasDone] = useState(false)
  if (now === 'done' && !wasDone) setWasDone(true)
  return wasDone ? 'done' : now
}

const readingOf = ({ loading, error }: { loading: boolean; error: string | null }): HomeReading => {
  if (loading) return 'reading'
  return error === null ? 'done' : 'failed'
}
