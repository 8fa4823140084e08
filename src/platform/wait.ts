/** Resolves after the time; without any, no timer is set. */
export async function wait(ms: number): Promise<void> {
  if (ms > 0) await new Promise((resolve) => setTimeout(resolve, ms))
}

/** The work goes on after its time is up, but its outcome no longer counts: what `timeUp` gives is thrown. */
export function within<Result>(
  limitMs: number,
  work: Promise<Result>,
  timeUp: () => unknown,
): Promise<Result> {
  return new Promise((resolve, reject) => {
    const timer = setTimeout(() => reject(timeUp()), limitMs)
    work.then(resolve, reject).finally(() => clearTimeout(timer))
  })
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
