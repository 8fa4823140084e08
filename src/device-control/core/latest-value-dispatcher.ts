/** Sends one value at a time. Of the values that come in meanwhile only the newest is kept. */
export class LatestValueDispatcher<Value> {
  readonly #send: (value: Value) => Promise<void>
  #pending: { value: Value } | null = null
  #sending: Promise<void> | null = null
  #isStopped = false

  constructor(send: (value: Value) => Promise<void>) {
    this.#send = send
  }

  /**
   * With nothing under way, the value is handed on before this returns. The promise never fails: it resolves
   * once nothing is left to send, also for a value that gave way to a newer one.
   */
  push(value: Value): Promise<void> {
    if (this.#isStopped) return Promise.resolve()
    this.#pending = { value }
    this.#sending ??= this.#sendPending()
    return this.#sending
  }

  /** For good. A value that is being sent still goes out. */
  stop() {
    this.#isStopped = true
    this.#pending = null
  }

  async #sendPending() {
    while (this.#pending) {
      const { value } = this.#pending
      this.#pending = null
      await this.#trySending(value)
    }
    this.#sending = null
  }

  async #trySending(value: Value) {
    try {
      await this.#send(value)
    } catch {
      // By now the value is out of date, so it isn't repeated: the newest one goes next.
    }
  }
}
