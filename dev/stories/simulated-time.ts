// Hours that pass in milliseconds. Whatever waits belongs to a life, such as that of an app on one phone: it may sleep, so
// that everything comes late, or end, so that nothing comes any more.

import { AsyncLocalStorage } from 'node:async_hooks'

type Timer = { at: number; order: number; everyMs: number | null; run(): void; life: Life | null }

export class Life {
  #isAsleep = false
  isOver = false
  readonly missed: Timer[] = []

  get isAsleep() {
    return this.#isAsleep
  }
  sleep() {
    this.#isAsleep = true
  }
  /** What was due meanwhile comes now. */
  wake() {
    this.#isAsleep = false
    for (const timer of this.missed.splice(0)) time.plan(timer)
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
  timeLimit: AbortSignal.timeout,
  performanceNow: performance.now,
}

class SimulatedTime {
  now = 0
  #order = 0
  readonly #timers = new Set<Timer>()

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
    this.#timers.delete(timer as Timer)
    const missed = (timer as Timer | undefined)?.life?.missed
    const place = missed?.indexOf(timer as Timer) ?? -1
    if (place >= 0) missed?.splice(place, 1)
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
    for (let next = this.#next(end); next; next = this.#next(end)) {
      this.now = Math.max(this.now, next.at)
      this.#run(next)
      await this.settle()
    }
    this.now = end
  }

  #next(end: number): Timer | null {
    let next: Timer | null = null
    for (const timer of this.#timers) {
      if (timer.at > end) continue
      if (!next || timer.at < next.at || (timer.at === next.at && timer.order < next.order)) next = timer
    }
    return next
  }

  #run(timer: Timer) {
    const { life, everyMs } = timer
    this.#timers.delete(timer)
    if (life?.isOver) return
    if (life?.isAsleep) {
      life.missed.push(timer)
      return
    }
    if (everyMs !== null) this.plan(Object.assign(timer, { at: this.now + everyMs, order: ++this.#order }))
    lives.run(life, timer.run)
  }
}

export const time = new SimulatedTime()

/** Puts simulated time in place of the real one. Gives the function that brings that back. */
export function simulateTime(start: number): () => void {
  time.now = start
  class SimulatedDate extends realTime.Date {
    constructor(...parts: ConstructorParameters<typeof Date> | []) {
      super(...((parts.length === 0 ? [time.now] : parts) as ConstructorParameters<typeof Date>))
    }
    static override now = () => time.now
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
  performance.now = () => time.now - start
  AbortSignal.timeout = (ms) => {
    const limit = new AbortController()
    const timeUp = () => limit.abort(new DOMException('The operation timed out', 'TimeoutError'))
    time.start(timeUp, ms, false)
    return limit.signal
  }
  return () => {
    time.clear()
    Object.assign(globalThis, realTime)
    performance.now = real.performanceNow
    AbortSignal.timeout = real.timeLimit
  }
}
