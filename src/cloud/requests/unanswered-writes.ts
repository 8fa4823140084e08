// The backend runs a write once for each request id. One that got no clear answer may have happened, so when it's tried
// again, the very same request goes out. refusals.ts tells which failures are a clear answer.

export class UnansweredWrites<Request> {
  /** By what is written. */
  readonly #writes = new Map<string, { content: string; request: Request }>()
  readonly #beforeAnother: (unanswered: Request) => void

  /**
   * Another write of the same thing takes the place of the unanswered one, unless `beforeAnother` throws: then it has to
   * wait until the first one's outcome is known.
   */
  constructor(beforeAnother: (unanswered: Request) => void = () => {}) {
    this.#beforeAnother = beforeAnother
  }

  /** Gives the request to send: the unanswered one, if it wrote the same `content`, or else a new one. */
  begin(key: string, content: unknown, create: () => Request): Request {
    const unanswered = this.#writes.get(key)
    const text = JSON.stringify(content)
    if (unanswered?.content === text) return unanswered.request
    if (unanswered) this.#beforeAnother(unanswered.request)
    const request = create()
    this.#writes.set(key, { content: text, request })
    return request
  }

  /** Sends what `begin` gave, and lets go of it once it's answered. */
  async send<Answer>(
    key: string,
    request: Request,
    send: (request: Request) => Promise<Answer>,
    isRefusal: (failure: unknown) => boolean,
  ): Promise<Answer> {
    try {
      const answer = await send(request)
      this.settle(key, request)
      return answer
    } catch (failure) {
      if (isRefusal(failure)) this.settle(key, request)
      throw failure
    }
  }

  /** Leaves a later request alone. */
  settle(key: string, request = this.get(key)) {
    if (this.get(key) === request) this.#writes.delete(key)
  }

  settleWhere(isSettled: (request: Request) => boolean) {
    for (const [key, { request }] of this.#writes) if (isSettled(request)) this.#writes.delete(key)
  }

  get(key: string): Request | null {
    return this.#writes.get(key)?.request ?? null
  }

  has(key: string): boolean {
    return this.#writes.has(key)
  }

  keys(): Iterable<string> {
    return this.#writes.keys()
  }
}
