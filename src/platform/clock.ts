// A phone's clock may be wrong by minutes or a day, and somebody may set it right while the app runs. So time that passes is
// counted apart from it, and the cloud tells how late it is.

import { appState } from './app-state'

/** The app's own clock goes by what passed since the phone was switched on: nobody can set that. */
type Clock = {
  aheadMs: number
  /** What the phone's clock was ahead of it when the app was hidden; null while somebody sees the app. */
  differenceAtHiding: number | null
  /** By how much the cloud's is ahead of it, as far as its answers tell; null until it has answered. */
  cloudAhead: { leastMs: number; mostMs: number } | null
}

/** Until the app has started it, the phone's own clock is taken for right. */
let clock: Clock | null = null

/** Two readings of clocks that differ by less may mean the same. */
const toleratedMs = 100
/** The cloud's time is learned to this, also on a slow network. */
const learnedToMs = 5_000

/** Gives the function that ends it. */
export function startClock(): () => void {
  const started: Clock = {
    aheadMs: Date.now() - performance.now(),
    differenceAtHiding: null,
    cloudAhead: null,
  }
  const follow = () => {
    countSleep(started)
    started.differenceAtHiding = appState.current() === 'active' ? null : differenceTo(started)
  }
  follow()
  const unfollow = appState.subscribe(follow)
  clock = started
  return () => {
    unfollow()
    if (clock === started) clock = null
  }
}

/**
 * For whoever wants to know how much time has passed: epoch milliseconds by a clock that nobody sets, and that goes on while the
 * phone sleeps. What it shows may be wrong.
 */
export function steadyNow(): number {
  if (!clock) return Date.now()
  countSleep(clock)
  return shownBy(clock)
}

/** Whoever locks the phone before something is done doesn't want it any more when the phone wakes up. */
const patienceMs = 60_000

/** Tells whether what is asked for now is still worth doing. */
export function beginPatience(now: () => number = steadyNow): () => boolean {
  const askedAt = now()
  return () => now() - askedAt <= patienceMs
}

/** How late it really is, in epoch milliseconds, as far as anybody has told this phone. */
export function trueNow(): number {
  if (!clock?.cloudAhead) return Date.now()
  const now = steadyNow()
  const { leastMs, mostMs } = clock.cloudAhead
  const shown = Date.now()
  const isRight = shown >= now + leastMs && shown <= now + mostMs
  return isRight ? shown : now + middleOf(clock.cloudAhead)
}

/** Takes the date of the cloud's answer, which has whole seconds, and when it was asked by `steadyNow`. */
export function learnTime(date: string | null, askedAt: number) {
  const answeredAt = Date.parse(date ?? '')
  if (!clock || Number.isNaN(answeredAt)) return
  const told = { leastMs: answeredAt - steadyNow(), mostMs: answeredAt + 1_000 - askedAt }
  const known = clock.cloudAhead ?? told
  // Each answer comes at another moment of its second, so they soon leave little doubt.
  const both = {
    leastMs: Math.max(known.leastMs, told.leastMs),
    mostMs: Math.min(known.mostMs, told.mostMs),
  }
  clock.cloudAhead = both.leastMs <= both.mostMs ? both : told
}

/** Null for what lies in the future: a clock that was wrong has told it. */
export const unlessFuture = (time: number | null | undefined): number | null =>
  typeof time === 'number' && time <= trueNow() + learnedToMs ? time : null

const middleOf = ({ leastMs, mostMs }: NonNullable<Clock['cloudAhead']>) => Math.round((leastMs + mostMs) / 2)

const shownBy = ({ aheadMs }: Clock) => Math.round(performance.now() + aheadMs)

const differenceTo = (clock: Clock) => Date.now() - shownBy(clock)

/** Most phones stop counting while they sleep, and only their clock tells how long that was, unless somebody has set it. */
function countSleep(clock: Clock) {
  if (clock.differenceAtHiding === null) return
  const missedMs = differenceTo(clock) - clock.differenceAtHiding
  if (Math.abs(missedMs) <= toleratedMs) return
  const cloudAheadMs = clock.cloudAhead ? middleOf(clock.cloudAhead) : Number.POSITIVE_INFINITY
  const missedIfSetRight = differenceTo(clock) - cloudAheadMs
  const isSet = missedMs < 0 || Math.abs(missedIfSetRight) <= learnedToMs
  clock.aheadMs += isSet ? Math.max(0, missedIfSetRight) : missedMs
  clock.differenceAtHiding = differenceTo(clock)
}
