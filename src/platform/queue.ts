/** Runs each work once the one before it has ended, whether well or not. */
export function createQueue() {
  let last: Promise<unknown> = Promise.resolve()
  return function inTurn<Result>(work: () => Promise<Result>): Promise<Result> {
    const turn = last.then(work)
    last = turn.catch(() => {})
    return turn
  }
}

/** The same with so many at a time. */
export function createPlaces(count: number) {
  let free = count
  const waiting: (() => void)[] = []
  return async function inPlace<Result>(work: () => Promise<Result>): Promise<Result> {
    if (free > 0) free -= 1
    else await new Promise<void>((resolve) => waiting.push(resolve))
    try {
      return await work()
    } finally {
      const takePlace = waiting.shift()
      if (takePlace) takePlace()
      else free += 1
    }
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
