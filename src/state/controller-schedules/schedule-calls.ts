// The calls about the schedules of one yard's controllers, and what they brought. A controller takes one change at a
// time, and while nobody knows what became of a change, only that very one may be sent again.

import { cloudFailureMessage, failureMessage, isScheduleRefused, UnansweredWrites } from '../../cloud'
import type { CloudAccess } from '../../device-hub'
import type { ControllerScheduleSnapshot } from '../../domain'
import { type ScheduleChange, type ScheduleRead, sendScheduleRequest } from './schedule-requests'

type ScheduleCallsOptions = {
  yardId: string
  cloud: Pick<CloudAccess, 'client'>
  newRequestId: () => string
  isListed: (controllerId: string) => boolean
  mayChange: () => boolean
  onChange: () => void
}

type SentChange = { requestId: string; change: ScheduleChange }

export class ScheduleCalls {
  snapshots: ReadonlyMap<string, ControllerScheduleSnapshot> = new Map()
  errors: ReadonlyMap<string, string> = new Map()
  loadingIds: ReadonlySet<string> = new Set()
  /** Controllers whose schedules couldn't be read the last time. */
  unreadIds: ReadonlySet<string> = new Set()
  /** Controllers with an unanswered change. */
  uncertainIds: ReadonlySet<string> = new Set()

  readonly #options: ScheduleCallsOptions
  /** By controller. */
  readonly #unanswered = new UnansweredWrites<SentChange>(() => {
    throw new Error('上次控制器定时提交结果尚未确认，请先重试上次提交')
  })
  /** Controllers with a change under way. */
  readonly #changingIds = new Set<string>()
  /** The latest call about each controller: only its answer counts. */
  readonly #latestCalls = new Map<string, symbol>()

  constructor(options: ScheduleCallsOptions) {
    this.#options = options
  }

  pendingChange(controllerId: string): ScheduleChange | null {
    return this.#unanswered.get(controllerId)?.change ?? null
  }

  /** Does nothing while a change is under way, whose answer tells more. */
  async read(controllerId: string, operation: ScheduleRead['operation'], isWanted: () => boolean) {
    this.#demandListed(controllerId)
    if (this.#changingIds.has(controllerId)) return
    await this.#send(controllerId, { operation }, this.#options.newRequestId(), isWanted)
  }

  async change(controllerId: string, describe: () => ScheduleChange) {
    this.#demandListed(controllerId)
    if (!this.#options.mayChange()) throw new Error('访客仅可查看定时')
    if (this.#changingIds.has(controllerId)) throw new Error('控制器定时正在保存，请稍候')
    this.#demandApi(controllerId)

    const change = describe()
    const create = () => ({ requestId: this.#options.newRequestId(), change })
    const sent = this.#unanswered.begin(controllerId, change, create)
    this.uncertainIds = new Set(this.#unanswered.keys())
    this.#changingIds.add(controllerId)
    const send = () => this.#send(controllerId, change, sent.requestId, () => true)
    try {
      await this.#unanswered.send(controllerId, sent, send, isScheduleRefused)
    } finally {
      this.uncertainIds = new Set(this.#unanswered.keys())
      this.#changingIds.delete(controllerId)
      this.#options.onChange()
    }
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

  async #send(
    controllerId: string,
    request: ScheduleRead | ScheduleChange,
    requestId: string,
    isWanted: () => boolean,
  ) {
    const api = this.#demandApi(controllerId)
    const call = Symbol(request.operation)
    this.#latestCalls.set(controllerId, call)
    const isLatest = () => this.#latestCalls.get(controllerId) === call
    this.loadingIds = new Set([...this.loadingIds, controllerId])
    this.#options.onChange()
    try {
      const { yardId, isListed } = this.#options
      const snapshot = await sendScheduleRequest(api, { yardId, controllerId, requestId }, request)
      if (!isLatest() || !isWanted() || !isListed(controllerId)) return
      this.snapshots = new Map([...this.snapshots, [controllerId, snapshot]])
      this.errors = new Map([...this.errors].filter(([id]) => id !== controllerId))
      this.unreadIds = new Set([...this.unreadIds].filter((id) => id !== controllerId))
    } catch (failure) {
      const isRead = request.operation === 'list' || request.operation === 'getStatus'
      // What is read again and again is kept for support once.
      const tell = isRead && this.unreadIds.has(controllerId) ? failureMessage : cloudFailureMessage
      const message = tell(failure, '控制器定时请求失败，请稍后重试')
      if (isLatest() && isWanted()) {
        this.#setError(controllerId, message)
        if (isRead) this.unreadIds = new Set([...this.unreadIds, controllerId])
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
    this.#options.onChange()
    throw new Error(message)
  }

  #setError(controllerId: string, message: string) {
    this.errors = new Map([...this.errors, [controllerId, message]])
  }
}

export const notInYard = '控制器已不在当前庭院中'
