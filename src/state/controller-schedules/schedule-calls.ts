// The calls about the schedules of one yard's controllers, and what they brought. A controller takes one change at a
// time. What became of an unanswered one is seen in the schedules that are read after it, and only then comes another.

import { cloudFailureMessage, failureMessage, isGone, isScheduleRefused } from '../../cloud'
import type { CloudAccess, ScheduleAttempt } from '../../device-hub'
import type { ControllerScheduleSnapshot } from '../../domain'
import { beginPatience } from '../../platform/clock'
import { createQueues } from '../../platform/queue'
import { isMade, type ScheduleChange, type ScheduleRead, sendScheduleRequest } from './schedule-requests'

type ScheduleCallsOptions = {
  yardId: string
  cloud: Pick<CloudAccess, 'client'>
  newRequestId: () => string
  isListed: (controllerId: string) => boolean
  mayChange: () => boolean
  onChange: () => void
  /** Somebody else may have removed a controller. */
  onLoss: () => void
}

type SentChange = { attempt: ScheduleAttempt; change: ScheduleChange }

export class ScheduleCalls {
  snapshots: ReadonlyMap<string, ControllerScheduleSnapshot> = new Map()
  errors: ReadonlyMap<string, string> = new Map()
  loadingIds: ReadonlySet<string> = new Set()
  /** Controllers whose schedules have to be read again: the last time that failed, or a change of them did. */
  unreadIds: ReadonlySet<string> = new Set()
  /** Controllers with an unanswered change; one that is on its way isn't. */
  uncertainIds: ReadonlySet<string> = new Set()
  /** Controllers whose schedules were read since and lack the unanswered change. */
  undoneIds: ReadonlySet<string> = new Set()

  readonly #options: ScheduleCallsOptions
  /** By controller. */
  readonly #unanswered = new Map<string, SentChange>()
  /** By controller. */
  readonly #queueOf = createQueues()
  /** Controllers with a change under way. */
  readonly #changingIds = new Set<string>()
  /** The latest call about each controller: only its answer counts. */
  readonly #latestCalls = new Map<string, symbol>()

  constructor(options: ScheduleCallsOptions) {
    this.#options = options
  }

  /** What is read while a change is under way would be from before it: the schedules are read after it. */
  async read(controllerId: string, operation: ScheduleRead['operation'], isWanted: () => boolean) {
    this.#demandListed(controllerId)
    const read = () => this.#read(controllerId, operation, isWanted)
    if (!this.#changingIds.has(controllerId)) await read()
    else if (operation === 'list') await this.#queueOf(controllerId)(read)
  }

  /** Waits for its turn. Gives the schedules as they were right after the change. */
  async change(
    controllerId: string,
    describe: () => ScheduleChange,
    attempt: ScheduleAttempt = { requestId: this.#options.newRequestId(), mayHaveArrived: false },
  ): Promise<ControllerScheduleSnapshot> {
    this.#demandChangeable(controllerId)
    const change = describe()
    return this.#inTurn(controllerId, () => this.#sendChange(controllerId, change, attempt))
  }

  /** Sends the unanswered change once more; where there is none, reads the schedules. */
  async retry(controllerId: string, isWanted: () => boolean) {
    const sent = this.#unanswered.get(controllerId)
    if (!sent) return this.read(controllerId, 'list', isWanted)
    this.#demandChangeable(controllerId)
    await this.#inTurn(controllerId, async () => {
      // Another change has taken its place.
      if (this.#unanswered.get(controllerId) !== sent) return
      await this.#sendChange(controllerId, sent.change, sent.attempt)
    })
  }

  #demandChangeable(controllerId: string) {
    this.#demandListed(controllerId)
    if (!this.#options.mayChange()) throw new Error('访客仅可查看定时')
    this.#demandApi(controllerId)
  }

  async #inTurn<Result>(controllerId: string, work: () => Promise<Result>): Promise<Result> {
    const isFresh = beginPatience()
    return this.#queueOf(controllerId)(async () => {
      if (!isFresh()) throw new Error('控制器定时正在保存，请稍候')
      this.#demandListed(controllerId)
      this.#changingIds.add(controllerId)
      try {
        return await work()
      } finally {
        this.#changingIds.delete(controllerId)
        this.#noteUncertain()
        this.#options.onChange()
      }
    })
  }

  async #sendChange(controllerId: string, change: ScheduleChange, attempt: ScheduleAttempt) {
    const earlier = this.#unanswered.get(controllerId)
    if (earlier && earlier.attempt !== attempt) await this.#read(controllerId, 'list', () => true)

    const isRepeated = attempt.mayHaveArrived
    attempt.mayHaveArrived = true
    this.#unanswered.set(controllerId, { attempt, change })
    this.#noteUndone(controllerId, false)
    this.#noteUncertain()
    try {
      const { snapshot } = await this.#send(controllerId, change, attempt.requestId, () => true)
      this.#unanswered.delete(controllerId)
      // That was the answer to the first try: somebody else may have changed the schedules since. It's made, whether they can
      // be read now or not.
      if (isRepeated) await this.#read(controllerId, 'list', () => true).catch(() => {})
      return snapshot
    } catch (failure) {
      if (isScheduleRefused(failure)) {
        attempt.mayHaveArrived = false
        this.#unanswered.delete(controllerId)
      } else this.#noteUnread(controllerId)
      throw failure
    }
  }

  /** The schedules tell whether what was unanswered before was made. */
  async #read(controllerId: string, operation: ScheduleRead['operation'], isWanted: () => boolean) {
    const unanswered = this.#unanswered.get(controllerId)
    const requestId = this.#options.newRequestId()
    const { snapshot, isApplied } = await this.#send(controllerId, { operation }, requestId, isWanted)
    if (!isApplied || !unanswered || this.#unanswered.get(controllerId) !== unanswered) return
    const isUndone = !isMade(unanswered.change, snapshot)
    if (!isUndone) this.#unanswered.delete(controllerId)
    this.#noteUndone(controllerId, isUndone)
    this.#noteUncertain()
    this.#options.onChange()
  }

  #noteUncertain() {
    const keys = [...this.#unanswered.keys()]
    this.uncertainIds = new Set(keys.filter((id) => !this.#changingIds.has(id) && !this.undoneIds.has(id)))
  }

  #noteUndone(controllerId: string, isUndone: boolean) {
    const others = [...this.undoneIds].filter((id) => id !== controllerId)
    this.undoneIds = new Set(isUndone ? [...others, controllerId] : others)
  }

  /** What was known of other controllers goes. */
  keepOnly(controllerIds: readonly string[]) {
    this.snapshots = new Map([...this.snapshots].filter(([id]) => controllerIds.includes(id)))
    this.errors = new Map([...this.errors].filter(([id]) => controllerIds.includes(id)))
    this.unreadIds = new Set([...this.unreadIds].filter((id) => controllerIds.includes(id)))
  }

  forgetLoading() {
    this.loadingIds = new Set()
  }

  /** Its answer is applied if it counts. */
  async #send(
    controllerId: string,
    request: ScheduleRead | ScheduleChange,
    requestId: string,
    isWanted: () => boolean,
  ): Promise<{ snapshot: ControllerScheduleSnapshot; isApplied: boolean }> {
    const api = this.#demandApi(controllerId)
    const call = Symbol(request.operation)
    this.#latestCalls.set(controllerId, call)
    const isLatest = () => this.#latestCalls.get(controllerId) === call
    this.loadingIds = new Set([...this.loadingIds, controllerId])
    this.#options.onChange()
    try {
      const { yardId, isListed } = this.#options
      const snapshot = await sendScheduleRequest(api, { yardId, controllerId, requestId }, request)
      if (!isLatest() || !isWanted() || !isListed(controllerId)) return { snapshot, isApplied: false }
      this.snapshots = new Map([...this.snapshots, [controllerId, snapshot]])
      this.errors = new Map([...this.errors].filter(([id]) => id !== controllerId))
      this.unreadIds = new Set([...this.unreadIds].filter((id) => id !== controllerId))
      return { snapshot, isApplied: true }
    } catch (failure) {
      if (isGone(failure)) this.#options.onLoss()
      const isRead = request.operation === 'list' || request.operation === 'getStatus'
      // What is read again and again is kept for support once.
      const tell = isRead && this.unreadIds.has(controllerId) ? failureMessage : cloudFailureMessage
      const message = tell(failure, '控制器定时请求失败，请稍后重试')
      if (isLatest() && isWanted()) {
        this.#setError(controllerId, message)
        if (isRead) this.#noteUnread(controllerId)
      }
      throw failure
    } finally {
      if (isLatest()) this.loadingIds = new Set([...this.loadingIds].filter((id) => id !== controllerId))
      this.#options.onChange()
    }
  }

  #demandListed(controllerId: string) {
    if (!this.#options.isListed(controllerId)) throw new Error(notInYard)
  }

  #demandApi(controllerId: string) {
    const { controllerSchedules } = this.#options.cloud.client()
    if (controllerSchedules) return controllerSchedules
    const message = '控制器定时接口不可用'
    this.#setError(controllerId, message)
    this.#noteUnread(controllerId)
    this.#options.onChange()
    throw new Error(message)
  }

  #noteUnread(controllerId: string) {
    this.unreadIds = new Set([...this.unreadIds, controllerId])
  }

  #setError(controllerId: string, message: string) {
    this.errors = new Map([...this.errors, [controllerId, message]])
  }
}

export const notInYard = '控制器已不在当前庭院中'
