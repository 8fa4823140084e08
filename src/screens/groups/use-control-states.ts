import { useEffect, useState } from 'react'
import type { LightControlState } from '../../cloud'
import { useDevicesStore } from '../../state/devices'
import { useAskAgain } from '../ask-again'

/**
 * What the cloud says that each strip can do, in their order; null for one that couldn't be read. Whatever `news` is,
 * when it changes they are read again, and those that were known stay until then.
 */
export function useControlStates(stripIds: readonly string[], news?: unknown) {
  const hub = useDevicesStore()
  const key = JSON.stringify(stripIds)
  const [attempt, setAttempt] = useState(0)
  const [read, setRead] = useState<{ key: string; states: (LightControlState | null)[] } | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another attempt reads them anew, and so do news
  useEffect(() => {
    let isCurrent = true
    const ids: string[] = JSON.parse(key)
    const { getLightCloudControlState } = hub.getState()
    Promise.all(ids.map((id) => getLightCloudControlState(id).catch(() => null))).then((states) => {
      if (isCurrent) setRead({ key, states })
    })
    return () => {
      isCurrent = false
    }
  }, [hub, key, attempt, news])

  const states = read?.key === key ? read.states : null
  useAskAgain(states?.includes(null) ?? false, async () => setAttempt((last) => last + 1))
  return {
    /** Null while they are being read. */
    states,
    /** Those that are known stay until then. */
    readAgain: () => setAttempt((last) => last + 1),
    retry() {
      setRead(null)
      setAttempt(attempt + 1)
    },
  }
}
