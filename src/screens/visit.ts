import { NavigationContext } from '@react-navigation/native'
import { use, useEffect, useState } from 'react'
import { appState } from '../platform/app-state'

/**
 * The time that somebody spends with a thing on a screen. Its signal fires when they go to another screen or leave the
 * app; once they are back, and whenever the thing is another one, a new visit begins and everything is read again.
 */
type Visit = {
  signal: AbortSignal
  /** Ends this visit and begins the next one. */
  renew: () => void
}

/** The thing is told by ids: account, yard, light and the like. */
export function useVisit(...thing: readonly unknown[]): Visit {
  const navigation = use(NavigationContext)
  const key = JSON.stringify(thing)
  const [visit, setVisit] = useState(() => begin(key, navigation))
  if (visit.key !== key) setVisit(() => begin(key, navigation))

  useEffect(() => {
    const { abort, signal } = visit
    const renew = () => setVisit(begin(visit.key, navigation))
    const renewIfOver = () => isOver(signal) && isLookedAt(navigation) && renew()
    renewIfOver()
    const endings = [
      navigation?.addListener('focus', renewIfOver),
      navigation?.addListener('blur', abort),
      appState.subscribe((phase) => (phase === 'active' ? renew() : abort())),
      abort,
    ]
    return () => {
      for (const end of endings) end?.()
    }
  }, [visit, navigation])

  return { signal: visit.signal, renew: () => setVisit(begin(key, navigation)) }
}

/**
 * Whether the visit has ended. Functions made while drawing ask it here: the compiler takes an object's fields for
 * constants, and would go on asking the signal of an earlier visit.
 */
export const isOver = (signal: AbortSignal): boolean => signal.aborted

/** Nobody looks at a covered screen: its visit is over from the start. */
function begin(key: string, screen: Focusable) {
  const controller = new AbortController()
  const abort = () => controller.abort()
  if (!isLookedAt(screen)) abort()
  return { key, signal: controller.signal, abort }
}

type Focusable = { isFocused: () => boolean } | undefined

/** What stands on no screen is always seen. */
const isLookedAt = (screen: Focusable) => screen?.isFocused() ?? true
