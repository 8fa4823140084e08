import { covers, type RefreshTier } from './refresh-tiers'

type Refresh = {
  tier: RefreshTier
  /** Another one ran when it was requested. */
  isBehind: boolean
  hasBegun: boolean
  done: Promise<void>
}

/** Refreshes run one after another, and a request joins one that serves it as well. None of them fails. */
export class RefreshQueue {
  /** Behind it nothing waits; null when nothing runs either. */
  #last: Refresh | null = null

  /**
   * A refresh that has begun may have read already what was changed a moment ago: whoever needs to see a change asks
   * for one that has yet to begin.
   */
  request(tier: RefreshTier, run: () => Promise<void>, { mustBegin = false } = {}): Promise<void> {
    const last = this.#last
    if (last && covers(last.tier, tier) && !(mustBegin && last.hasBegun)) return last.done
    const refresh: Refresh = { tier, isBehind: last !== null, hasBegun: false, done: Promise.resolve() }
    refresh.done = this.#runAfter(last, refresh, run)
    this.#last = refresh
    return refresh.done
  }

  /** What runs goes on, but new requests don't wait for it. */
  reset() {
    this.#last = null
  }

  /** The same, but requests made in one go still share a refresh. */
  leaveRunning() {
    if (this.#last?.hasBegun || this.#last?.isBehind) this.reset()
  }

  async #runAfter(previous: Refresh | null, refresh: Refresh, run: () => Promise<void>) {
    // Also without a previous one it begins a moment later, so that requests made in one go share it.
    await previous?.done
    refresh.hasBegun = true
    await run()
    if (this.#last === refresh) this.#last = null
  }
}
