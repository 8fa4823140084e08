import type { Position } from './position'
import { startLimit } from './wait'

/** Answers later, and gives the function that ends the watch. */
export type WatchPosition = (
  onPosition: (position: Position) => void,
  onFailure: (code: string) => void,
) => () => void

const limitMs = 30_000

/** The first position of a watch, which ends with it, when aborted, or when nothing comes. */
export function readPositionOnce(signal: AbortSignal, watch: WatchPosition): Promise<Position> {
  return new Promise((resolve, reject) => {
    function end(settle: () => void) {
      stopLimit()
      signal.removeEventListener('abort', cancel)
      stopWatching?.()
      settle()
    }
    const fail = (code: string) => end(() => reject(new Error(code)))
    const cancel = () => fail('yard_location_cancelled')

    let stopWatching: (() => void) | null = null
    const stopLimit = startLimit(limitMs, () => fail('yard_location_unavailable'))
    if (signal.aborted) return cancel()
    signal.addEventListener('abort', cancel)
    stopWatching = watch(({ longitude, latitude }) => end(() => resolve({ longitude, latitude })), fail)
  })
}
