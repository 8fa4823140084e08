/** Runs each work once the one before it has ended, whether well or not. */
export function createQueue() {
  let last: Promise<unknown> = Promise.resolve()
  return function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const turn = last.then(work)
    last = turn.catch(() => {})
    return turn
  }
}

/** Gives the queue of its own that each key has. */
export function createQueues() {
  const queues = new Map<string, ReturnType<typeof createQueue>>()
  return function queueOf(key: string) {
    const queue = queues.get(key) ?? createQueue()
    queues.set(key, queue)
    return queue
  }
}
