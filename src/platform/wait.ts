/** Resolves after the time; without any, no timer is set. */
export async function wait(ms: number): Promise<void> {
  if (ms > 0) await new Promise((resolve) => setTimeout(resolve, ms))
}

/**
 * Calls back when the time is up, unless stopped by the function that it gives. However long the phone sleeps meanwhile, that
 * counts as a fifth of the time at most: what was on its way can still arrive once it's awake.
 */
export function startLimit(limitMs: number, onTimeUp: () => void): () => void {
  const stepMs = Math.ceil(limitMs / 5)
  let leftMs = limitMs
  let timer: ReturnType<typeof setTimeout>
  function goOn() {
    const nextMs = Math.min(stepMs, leftMs)
    leftMs -= nextMs
    timer = setTimeout(leftMs > 0 ? goOn : onTimeUp, nextMs)
  }
  goOn()
  return () => clearTimeout(timer)
}

/** The work goes on after its time is up, but its outcome no longer counts: what `timeUp` gives is thrown. */
export function within<Result>(
  limitMs: number,
  work: Promise<Result>,
  timeUp: () => unknown,
): Promise<Result> {
  return new Promise((resolve, reject) => {
    const stop = startLimit(limitMs, () => reject(timeUp()))
    work.then(resolve, reject).finally(stop)
  })
}

/** For what takes a signal, such as a request: it's aborted when its time is up. */
export async function abortAfter<Result>(
  limitMs: number,
  begin: (signal: AbortSignal) => Promise<Result>,
): Promise<Result> {
  const limit = new AbortController()
  const stop = startLimit(limitMs, () => limit.abort(new Error('time_limit')))
  try {
    return await begin(limit.signal)
  } finally {
    stop()
  }
}

/** For code that is loaded when it's first needed: in a browser the network may be gone for a moment. */
export async function loadPatiently<Code>(load: () => Promise<Code>, tries = 5): Promise<Code> {
  try {
    return await load()
  } catch (failure) {
    if (tries === 1) throw failure
    await wait(2000)
    return loadPatiently(load, tries - 1)
  }
}
