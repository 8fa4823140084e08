import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useControllerIds, useControllersStore } from '../../state/controllers'
import { useDevicesStore } from '../../state/devices'
import { useUnifiedGroupsStore } from '../../state/unified-groups'
import { useAskAgain } from '../ask-again'
import { useStillHere } from '../still-here'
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
  const [isPartial, setIsPartial] = useState(false)

  async function read() {
    const turn = ++latest.current
    const isStillHere = keepWatch()
    const isWanted = () => isStillHere() && turn === latest.current
    setIsLoading(true)
    setIsPartial(false)
    const isComplete = await readGroupInventory({ hub, unifiedGroups, controllers }, isWanted)
    if (!isWanted()) return
    setIsPartial(!isComplete)
    setIsLoading(false)
  }
  const readAnew = useEffectEvent(() => void read())

  // biome-ignore lint/correctness/useExhaustiveDependencies: other controllers have other lamps
  useEffect(() => readAnew(), [controllerIds])

  const isAskingAgain = useAskAgain(isPartial, read)
  return { isLoading: isLoading && !isAskingAgain, isPartial: isPartial || isAskingAgain, retry: read }
}
