// The app doesn't use this yet.

import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useControllerIds, useControllersStore } from '../../state/controllers'
import { useDevicesStore } from '../../state/devices'
import { useUnifiedGroupsStore } from '../../state/unified-groups'
import { useStillHere } from '../still-here'
import { useHasUnreadLists } from '../unread-lists'
import { readGroupInventory } from './group-inventory'

/** Reads what could join a group when the editor opens, and again when other controllers are there. */
export function useGroupInventory() {
  const hub = useDevicesStore()
  const unifiedGroups = useUnifiedGroupsStore()
  const controllers = useControllersStore()
  const controllerIds = useControllerIds()
  const keepWatch = useStillHere()
  const latest = useRef(0)
  const [isLoading, setIsLoading] = useState(true)
  const hasUnread = useHasUnreadLists()

  async function read() {
    const turn = ++latest.current
    const isStillHere = keepWatch()
    const isWanted = () => isStillHere() && turn === latest.current
    setIsLoading(true)
    await readGroupInventory({ hub, unifiedGroups, controllers }, isWanted)
    if (isWanted()) setIsLoading(false)
  }
  const readAnew = useEffectEvent(() => void read())

  // biome-ignore lint/correctness/useExhaustiveDependencies: other controllers have other lamps
  useEffect(() => readAnew(), [controllerIds])

  return { isLoading, isPartial: hasUnread && !isLoading, retry: read }
}
