import { useFocusEffect } from '@react-navigation/native'
import { useCallback, useState } from 'react'
import { useCorvane } from '../../state/account'
import { refreshSwitchableGroups, useControllerIds, useControllersStore } from '../../state/controllers'
import { useDevicesStore } from '../../state/devices'
import { useUnifiedGroupsStore } from '../../state/unified-groups'
import { useLampReturn } from '../lamp-return'
import { usePull } from '../pull'
import { useStillHere } from '../still-here'
import { useHasUnreadLists } from '../unread-lists'

/** Reads all groups anew whenever they come into view. */
export function useGroupsRefresh(isShown: boolean) {
  const hub = useDevicesStore()
  const controllers = useControllersStore()
  const unifiedGroups = useUnifiedGroupsStore()
  const yardId = useCorvane(({ activeYard }) => activeYard?.id ?? null)
  const hasNoYard = useCorvane(({ dataReady, yards }) => dataReady && yards.length === 0)
  const controllerIds = useControllerIds()
  useLampReturn()
  const [wasAsked, setWasAsked] = useState(false)
  const hasUnread = useHasUnreadLists()
  const keepWatch = useStillHere()

  async function read() {
    if (yardId === null) return
    const isStillHere = keepWatch()
    await Promise.allSettled([
      hub.getState().refreshDevices(),
      unifiedGroups.getState().refresh(),
      ...controllerIds.map((id) => refreshSwitchableGroups(controllers, id)),
    ])
    if (isStillHere()) setWasAsked(true)
  }

  const { refreshing, pull } = usePull(read)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another garden, or another set of controllers, is read anew
  const readWhenShown = useCallback(() => {
    if (isShown) void read()
  }, [isShown, yardId, controllerIds])
  useFocusEffect(readWhenShown)

  const answer = hasUnread ? 'failed' : 'read'
  // Somebody without a garden has no groups: nothing will ever be read.
  const outcome = hasNoYard ? 'read' : wasAsked ? answer : null
  return {
    refreshing,
    /** Null until everything was asked for once. */
    outcome,
    pull,
  } as const
}
