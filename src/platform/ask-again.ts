// What couldn't be read is asked for again by itself: soon at first, and less often the longer it lasts, whatever else is
// answered meanwhile. Only somebody who comes back to the app, or a network that is back, brings the next question at once.
// Nobody asks while nobody sees the app.

import { appState } from './app-state'
import { steadyNow } from './clock'
import { callListeners } from './listeners'
import { network } from './network'

const usualFirstPauseMs = 5_000
/** What is back shows within three quarters of a minute. */
const usualLongestPauseMs = 40_000
/** For what may stay away for a whole winter, as a device that its owner has unplugged. */
export const winterPauseMs = 300_000

const returnListeners = new Set<() => void>()

/**
 * For whoever notices that there are answers again where the phone can't: it had a network all the time, but nothing
 * answered, or somebody had to sign in.
 */
export const noteNetworkReturn = () => callListeners(returnListeners)

/** One thing that is asked for again and again, whenever it's missing. */
export function createAsking(
  ask: () => unknown,
  firstPauseMs = usualFirstPauseMs,
  longestPauseMs = usualLongestPauseMs,
) {
  let pauseMs = firstPauseMs
  let isMissing = false
  let isAsking = false
  let foundAt = 0
  let askAt = 0
  let timer: ReturnType<typeof setTimeout> | undefined
  let unfollow = () => {}

  function askInTime() {
    clearTimeout(timer)
    timer = setTimeout(askNow, Math.max(0, askAt - steadyNow()))
  }

  async function askNow() {
    if (isAsking || appState.current() !== 'active') return
    clearTimeout(timer)
    isAsking = true
    pauseMs = Math.min(pauseMs * 1.5, longestPauseMs)
    const begunAt = steadyNow()
    try {
      await ask()
    } catch {}
    isAsking = false
    // A service that is down may take half a minute to say nothing.
    askAt = Math.max(begunAt + pauseMs, steadyNow() + firstPauseMs)
    if (isMissing) askInTime()
  }

  function askAtOnce() {
    pauseMs = firstPauseMs
    void askNow()
  }

  return {
    /** What was there for a moment only, as while it was asked for, is asked for neither sooner nor later than without. */
    begin() {
      if (isMissing) return
      isMissing = true
      const now = steadyNow()
      if (now - foundAt > usualLongestPauseMs) pauseMs = firstPauseMs
      if (askAt < now) askAt = now + firstPauseMs
      const ends = [
        appState.subscribe((phase) => phase === 'active' && askAtOnce()),
        network.onReturn(askAtOnce),
        () => returnListeners.delete(askAtOnce),
      ]
      returnListeners.add(askAtOnce)
      unfollow = () => {
        for (const end of ends) end()
      }
      if (!isAsking) askInTime()
    },
    /** The answer is there, or nobody wants it any more. */
    end() {
      if (!isMissing) return
      isMissing = false
      foundAt = steadyNow()
      clearTimeout(timer)
      unfollow()
    },
  }
}

type Followed<State> = { getState(): State; subscribe(listener: () => void): () => void }

/** Asks again for as long as the store says that something is missing. Gives the function that ends it. */
export function askWhileMissing<State>(
  store: Followed<State>,
  isMissing: (state: State) => boolean,
  ask: () => unknown,
  longestPauseMs?: number,
): () => void {
  const asking = createAsking(ask, usualFirstPauseMs, longestPauseMs)
  const follow = () => (isMissing(store.getState()) ? asking.begin() : asking.end())
  follow()
  const unfollow = store.subscribe(follow)
  return () => {
    unfollow()
    asking.end()
  }
}

/**
 * For several things that one service tells, such as the schedules of each strip: asks for one of them, each time another
 * one, and for the others only once it has come. `ask` tells whether all came that it was given.
 */
export function createOneFirst() {
  let turn = 0
  return async (ids: readonly string[], ask: (ids: readonly string[]) => Promise<boolean>) => {
    const first = ids[turn++ % ids.length]
    if (first === undefined || !(await ask([first]))) return
    const others = ids.filter((id) => id !== first)
    if (others.length > 0) await ask(others)
  }
}
