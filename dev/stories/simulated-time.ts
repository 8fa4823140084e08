// Hours that pass in milliseconds. Whatever waits belongs to a life, such as that of an app on one phone: it may sleep, so
// that everything comes late, or end, so that nothing comes any more. Its clock may be wrong, as a phone's.

import { AsyncLocalStorage } from 'node:async_hooks'

type Timer = {
  at: number
  order: number
  everyMs: number | null
  run(): void
  life: Life | null
  isStopped?: true
}

export class Life {
  #sleepsSince: number | null = null
  #sleptMs = 0
  isOver = false
  /** By how much its clock shows more than the right time. */
  clockAheadMs = 0
  readonly missed: Timer[] = []

  get isAsleep() {
    return this.#sleepsSince !== null
  }
  sleep() {
    this.#sleepsSince ??= time.now
  }
  /** What was due meanwhile comes now. */
  wake() {
    this.#sleptMs = this.sleptMs
    this.#sleepsSince = null
    for (const timer of this.missed.splice(0)) time.plan(timer)
  }
  get sleptMs() {
    return this.#sleptMs + (this.#sleepsSince === null ? 0 : time.now - this.#sleepsSince)
  }
  end() {
    this.isOver = true
  }
  /** What the work begins belongs to this life. */
  live<Result>(work: () => Result): Result {
    return lives.run(this, work)
  }
}

const lives = new AsyncLocalStorage<Life | null>()

/** Devices, the backend and the network go on whatever becomes of the phone that talks to them. */
export const outside = <Result>(work: () => Result): Result => lives.run(null, work)

export const currentLife = () => lives.getStore() ?? null

const realTime = { Date, setTimeout, clearTimeout, setInterval, clearInterval }
const real = {
  setImmediate,
  performanceNow: performance.now,
  stackTraceLimit: Error.stackTraceLimit,
}

class SimulatedTime {
  now = 0
  #order = 0
  readonly #timers = new TimerHeap()

  plan(timer: Timer) {
    this.#timers.add(timer)
  }

  start(run: () => void, ms: number | undefined, isRepeated: boolean): Timer {
    const delayMs = Math.max(1, Number(ms) || 0)
    const everyMs = isRepeated ? delayMs : null
    const timer = { at: this.now + delayMs, order: ++this.#order, everyMs, run, life: currentLife() }
    this.plan(timer)
    return timer
  }

  stop(timer: unknown) {
    if (typeof timer === 'object' && timer !== null) (timer as Timer).isStopped = true
  }

  clear() {
    this.#timers.clear()
  }

  /** Lets everything happen that needs no time. */
  async settle() {
    for (let turn = 0; turn < 3; turn++) await new Promise((resolve) => real.setImmediate(resolve))
  }

  async pass(ms: number) {
    const end = this.now + ms
    await this.settle()
    for (let next = this.#timers.take(end); next; next = this.#timers.take(end)) {
      this.now = Math.max(this.now, next.at)
      if (this.#run(next)) await this.settle()
    }
    this.now = end
  }

  /** Whether anything happened. */
  #run(timer: Timer): boolean {
    const { life, everyMs } = timer
    if (timer.isStopped || life?.isOver) return false
    if (life?.isAsleep) {
      life.missed.push(timer)
      return false
    }
    if (everyMs !== null) this.plan(Object.assign(timer, { at: this.now + everyMs, order: ++this.#order }))
    lives.run(life, timer.run)
    return true
  }
}

/** The earliest is always at hand, whatever the number of timers. */
class TimerHeap {
  #timers: Timer[] = []

  add(timer: Timer) {
    const timers = this.#timers
    let place = timers.push(timer) - 1
    while (place > 0) {
      const parent = (place - 1) >> 1
      if (!this.#swapIfEarlier(place, parent)) return
      place = parent
    }
  }

  /** Null when none is due by then. */
  take(end: number): Timer | null {
    const timers = this.#timers
    const [first] = timers
    if (!first || first.at > end) return null
    const last = timers.pop() as Timer
    if (timers.length > 0) timers[0] = last
    for (let place = 0; ; ) {
      const [left, right] = [2 * place + 1, 2 * place + 2]
      const child = isEarlier(timers[right], timers[left]) ? right : left
      if (!this.#swapIfEarlier(child, place)) return first
      place = child
    }
  }

  clear() {
    this.#timers = []
  }

  #swapIfEarlier(lower: number, upper: number): boolean {
    const [below, above] = [this.#timers[lower], this.#timers[upper]]
    if (!below || !above || !isEarlier(below, above)) return false
    this.#timers[upper] = below
    this.#timers[lower] = above
    return true
  }
}

const isEarlier = (one: Timer | undefined, other: Timer | undefined) =>
  one !== undefined &&
  (other === undefined || one.at < other.at || (one.at === other.at && one.order < other.order))

export const time = new SimulatedTime()

/** Puts simulated time in place of the real one. Gives the function that brings that back. */
export function simulateTime(start: number): () => void {
  time.now = start
  const shownTime = () => time.now + (currentLife()?.clockAheadMs ?? 0)
  class SimulatedDate extends realTime.Date {
    constructor(...parts: ConstructorParameters<typeof Date> | []) {
      super(...((parts.length === 0 ? [shownTime()] : parts) as ConstructorParameters<typeof Date>))
    }
    static override now = shownTime
  }
  const timerOf =
    (isRepeated: boolean) =>
    (run: (...args: unknown[]) => void, ms?: number, ...args: unknown[]) =>
      time.start(() => run(...args), ms, isRepeated)
  const stop = (timer: unknown) => time.stop(timer)
  Object.assign(globalThis, {
    Date: SimulatedDate,
    setTimeout: timerOf(false),
    setInterval: timerOf(true),
    clearTimeout: stop,
    clearInterval: stop,
  })
  // As on most phones, it stands still while they sleep.
  performance.now = () => time.now - start - (currentLife()?.sleptMs ?? 0)
  // Thousands of answers get lost, and nobody reads where that was noticed.
  Error.stackTraceLimit = 0
  return () => {
    time.clear()
    Object.assign(globalThis, realTime)
    performance.now = real.performanceNow
    Error.stackTraceLimit = real.stackTraceLimit
  }
}
