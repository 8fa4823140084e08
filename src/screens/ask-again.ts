import { NavigationContext } from '@react-navigation/native'
import { use, useEffect, useEffectEvent, useRef, useState } from 'react'
import { createAsking } from '../platform/ask-again'

/**
 * For what a screen reads itself: as long as it has failed, it's read again. Gives whether `read` is at work for this: to
 * whoever looks, it has failed until its answer is there.
 */
export function useAskAgain(
  hasFailed: boolean,
  read: () => Promise<unknown>,
  longestPauseMs?: number,
): boolean {
  const navigation = use(NavigationContext)
  const [isAsking, setIsAsking] = useState(false)
  const ask = useEffectEvent(async () => {
    // A covered screen reads anew when somebody comes back to it.
    if (navigation?.isFocused() === false) return
    setIsAsking(true)
    await read().catch(() => {})
    setIsAsking(false)
  })
  /** It outlives each answer, and with it the pause that has grown. */
  const asking = useRef<ReturnType<typeof createAsking>>(null)
  useEffect(() => {
    if (!hasFailed) return
    asking.current ??= createAsking(() => ask(), undefined, longestPauseMs)
    const { begin, end } = asking.current
    begin()
    return end
  }, [hasFailed, longestPauseMs])
  return isAsking
}
