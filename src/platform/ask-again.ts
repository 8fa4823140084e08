// What couldn't be read is asked for again by itself, whatever the reason: soon at first, less often the longer it lasts,
// at once when the phone has a network again, and never while nobody sees the app.

import { appState } from './app-state'
import { network } from './network'

const firstPauseMs = 5_000
const longestPauseMs = 60_000

/** All that is asked for again now. */
const waiting = new Set<() => void>()

/** Gives the function that ends it: the answer is there, or nobody wants it any more. */
export function askAgain(ask: () => unknown): () => void {
  let pauseMs = firstPauseMs
  let timer = setTimeout(askNow, pauseMs)
  let isAsking = false

  async function askNow() {
    if (isAsking || appState.current() !== 'active') return
    clearTimeout(timer)
    isAsking = true
    try {
      await ask()
    } catch {}
    isAsking = false
    if (waiting.has(askAtOnce)) {
      timer = setTimeout(askNow, pauseMs)
      pauseMs = Math.min(pauseMs * 1.5, longestPauseMs)
    } else {
      // Mostly it was the network, and the others get their answers too.
      for (const askOther of [...waiting]) askOther()
    }
  }

  function askAtOnce() {
    pauseMs = firstPauseMs
    void askNow()
  }

  waiting.add(askAtOnce)
  const unfollowApp = appState.subscribe((phase) => phase === 'active' && askAtOnce())
  const unfollowNetwork = network.onReturn(askAtOnce)
  return () => {
    waiting.delete(askAtOnce)
    unfollowApp()
    unfollowNetwork()
    clearTimeout(timer)
  }
}

type Followed<State> = { getState(): State; subscribe(listener: () => void): () => void }

/** Asks again for as long as the store says that something is missing. Gives the function that ends it. */
export function askWhileMissing<State>(
  store: Followed<State>,
  isMissing: (state: State) => boolean,
  ask: () => unknown,
): () => void {
  let stop: (() => void) | null = null
  function follow() {
    if (!isMissing(store.getState())) {
      stop?.()
      stop = null
    } else {
      stop ??= askAgain(ask)
    }
  }
  follow()
  const unfollow = store.subscribe(follow)
  return () => {
    unfollow()
    stop?.()
  }
}
