import { type ScreenReader, screenReader } from '../platform/views/screen-reader'

const shortestSpokenMs = 10_000

/** Calls `onTimeUp` once the toast could be read or heard. Gives the function that calls the timer off. */
export function startToastTimer(
  durationMs: number,
  onTimeUp: () => void,
  reader: Pick<ScreenReader, 'isRunning' | 'recommendedTimeoutMs'> = screenReader,
): () => void {
  let isCancelled = false
  let timer: ReturnType<typeof setTimeout> | undefined

  readingTimeMs(durationMs, reader)
    .catch(() => durationMs)
    .then((timeMs) => {
      if (!isCancelled) timer = setTimeout(onTimeUp, timeMs)
    })

  return () => {
    isCancelled = true
    clearTimeout(timer)
  }
}

async function readingTimeMs(
  durationMs: number,
  reader: Pick<ScreenReader, 'isRunning' | 'recommendedTimeoutMs'>,
) {
  const neededMs = (await reader.isRunning()) ? Math.max(shortestSpokenMs, durationMs) : durationMs
  return Math.max(neededMs, await reader.recommendedTimeoutMs(neededMs))
}
