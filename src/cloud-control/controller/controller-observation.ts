// Asks the cloud again and again while commands and groups of controllers are on their way, but not for ever:
// each of them, named by its key, is waited for only so long.

import { steadyNow } from '../../platform/clock'
import type { MultiChannelController } from './multi-channel-controller'
import { controllerObservationKeys } from './operation-progress'

export type ControllerObservationOptions = {
  read: () => Promise<MultiChannelController[]>
  onRead: (controllers: MultiChannelController[]) => void
  onError: (failure: unknown) => void
  /** Told the sorted keys that are no longer waited for, whenever they change. */
  onTimeouts: (keys: string[]) => void
  intervalMs?: number
  /** The interval while some key is younger than `fastWindowMs`. */
  fastIntervalMs?: number
  fastWindowMs?: number
  /** How long each key is waited for. */
  windowMs?: number
  observationKeys?: (controllers: readonly MultiChannelController[]) => string[]
  now?: () => number
}

type Read = {
  generation: number
  /** Somebody asked for it, so its result counts although no key is waited for. */
  isManual: boolean
  callers: (() => void)[]
}

export const createControllerObservation = (options: ControllerObservationOptions) =>
  new ControllerObservation(options)

export class ControllerObservation {
  readonly #options: Required<ControllerObservationOptions>
  #controllers = new Map<string, MultiChannelController>()
  #keys = new Set<string>()
  /** Also of keys that are gone: one that comes back is waited for no longer than before. */
  readonly #deadlines = new Map<string, number>()
  #reportedTimeouts = ''

  #pollTimer: ReturnType<typeof setTimeout> | undefined
  #deadlineTimer: ReturnType<typeof setTimeout> | undefined
  #read: Read | null = null
  /** They get the next read. */
  #waiting: (() => void)[] = []

  /** Several lamps may be told something at the same time. */
  #writesUnderWay = 0
  /** Rises with every write: what was read before it is out of date. */
  #generation = 0
  #isDisposed = false

  constructor(options: ControllerObservationOptions) {
    const { intervalMs = 5000 } = options
    this.#options = {
      fastIntervalMs: intervalMs,
      fastWindowMs: 0,
      windowMs: 60_000,
      observationKeys: controllerObservationKeys,
      now: steadyNow,
      ...options,
      intervalMs,
    }
  }

  isActive(): boolean {
    return !this.#isDisposed
  }

  /** Takes the newest list. What it doesn't tell of a controller stays as it was known. */
  observe(controllers: readonly MultiChannelController[]) {
    if (this.#isDisposed) return
    const { observationKeys, windowMs, now } = this.#options
    const merged = controllers.map((controller) => merge(this.#controllers.get(controller.id), controller))
    this.#controllers = new Map(merged.map((controller) => [controller.id, controller]))

    this.#keys = new Set(observationKeys(merged))
    const deadline = now() + windowMs
    for (const key of this.#keys) {
      if (!this.#deadlines.has(key)) this.#deadlines.set(key, deadline)
    }
    this.#schedule()
  }

  /**
   * Resolves once the controllers were read as they are after the last write, also when that failed. With a
   * scope, the groups in it are waited for anew.
   */
  refresh(scope?: { deviceId: string; groupId?: string }): Promise<void> {
    if (this.#isDisposed) return Promise.resolve()
    if (scope) this.#extend(scope)
    return new Promise((resolve) => {
      if (this.#read?.generation === this.#generation && this.#writesUnderWay === 0) {
        this.#read.isManual = true
        this.#read.callers.push(resolve)
        return
      }
      this.#waiting.push(resolve)
      this.#startRead(true)
    })
  }

  beginWrite() {
    if (this.#isDisposed) return
    this.#writesUnderWay += 1
    this.#generation += 1
    clearTimeout(this.#pollTimer)
  }

  endWrite() {
    if (this.#isDisposed) return
    this.#writesUnderWay -= 1
    this.#goOn()
  }

  dispose() {
    this.#isDisposed = true
    this.#generation += 1
    clearTimeout(this.#pollTimer)
    clearTimeout(this.#deadlineTimer)
    const callers = [...(this.#read?.callers.splice(0) ?? []), ...this.#waiting.splice(0)]
    for (const release of callers) release()
    this.#controllers.clear()
    this.#keys.clear()
    this.#deadlines.clear()
  }

  #extend({ deviceId, groupId }: { deviceId: string; groupId?: string }) {
    const prefix = `membership:${deviceId}:${groupId === undefined ? '' : `${groupId}:`}`
    const deadline = this.#options.now() + this.#options.windowMs
    for (const key of this.#deadlines.keys()) {
      if (key.startsWith(prefix)) this.#deadlines.set(key, deadline)
    }
  }

  #goOn() {
    if (this.#waiting.length > 0 && this.#writesUnderWay === 0) this.#startRead(true)
    else this.#schedule()
  }

  #schedule() {
    if (this.#isDisposed) return
    clearTimeout(this.#pollTimer)
    clearTimeout(this.#deadlineTimer)

    const now = this.#options.now()
    const openDeadlines = this.#openDeadlines()
    if (openDeadlines.length > 0) {
      this.#deadlineTimer = setTimeout(() => this.#schedule(), Math.max(0, Math.min(...openDeadlines) - now))
      if (!this.#read && this.#writesUnderWay === 0) {
        this.#pollTimer = setTimeout(() => this.#startRead(false), this.#pollDelay(openDeadlines))
      }
    }
    this.#reportTimeouts()
  }

  #pollDelay(openDeadlines: number[]): number {
    const { intervalMs, fastIntervalMs, fastWindowMs, windowMs, now } = this.#options
    const youngestSince = Math.max(...openDeadlines) - windowMs
    return now() < youngestSince + fastWindowMs ? fastIntervalMs : intervalMs
  }

  #reportTimeouts() {
    const now = this.#options.now()
    const timedOut = [...this.#keys].filter((key) => this.#deadlineOf(key) <= now).sort()
    const report = JSON.stringify(timedOut)
    if (report === this.#reportedTimeouts) return
    this.#reportedTimeouts = report
    this.#options.onTimeouts(timedOut)
  }

  #openDeadlines(): number[] {
    const now = this.#options.now()
    return [...this.#keys].map((key) => this.#deadlineOf(key)).filter((deadline) => deadline > now)
  }

  #deadlineOf(key: string): number {
    return this.#deadlines.get(key) ?? 0
  }

  #startRead(isManual: boolean) {
    const isWanted = isManual || this.#openDeadlines().length > 0
    if (this.#isDisposed || this.#read || this.#writesUnderWay > 0 || !isWanted) return
    clearTimeout(this.#pollTimer)
    const read = { generation: this.#generation, isManual, callers: this.#waiting.splice(0) }
    this.#read = read
    void this.#finishRead(read)
  }

  async #finishRead(read: Read) {
    try {
      // The caller finishes its own step first, so that the read sees what it changed.
      await Promise.resolve()
      const controllers = await this.#options.read()
      if (this.#isWanted(read)) {
        this.observe(controllers)
        this.#options.onRead(controllers)
      }
    } catch (failure) {
      if (this.#isWanted(read)) this.#options.onError(failure)
    } finally {
      this.#read = null
      if (read.generation === this.#generation) for (const release of read.callers) release()
      else this.#waiting.unshift(...read.callers)
      this.#goOn()
    }
  }

  #isWanted({ generation, isManual }: Read): boolean {
    return generation === this.#generation && (isManual || this.#openDeadlines().length > 0)
  }
}

function merge(
  known: MultiChannelController | undefined,
  controller: MultiChannelController,
): MultiChannelController {
  if (!known) return controller
  const lacksGroups = controller.cloud && !controller.groupSnapshot && known.groupSnapshot
  return {
    ...controller,
    operations: controller.operations ?? known.operations,
    groups: lacksGroups ? known.groups : controller.groups,
    groupSnapshot: controller.groupSnapshot ?? known.groupSnapshot,
  }
}
