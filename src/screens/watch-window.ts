import { startLimit } from '../platform/wait'

/** So long after somebody came, a device that hasn't confirmed counts as unconfirmed. */
const watchMs = 60_000

type Watch = {
  /** The visit's. */
  signal: AbortSignal
  /** Gives what ends it: after the time, with the visit, or when the watch is stopped. */
  begin?: () => () => void
  /** Not called when it ended earlier. */
  onExpired: () => void
}

/** Gives the function that stops it. */
export function startWatch({ signal, begin, onExpired }: Watch): () => void {
  if (signal.aborted) return () => {}
  let end = begin?.()
  function stop() {
    stopLimit()
    signal.removeEventListener('abort', stop)
    end?.()
    end = undefined
  }
  const stopLimit = startLimit(watchMs, () => {
    stop()
    onExpired()
  })
  signal.addEventListener('abort', stop)
  return stop
}
