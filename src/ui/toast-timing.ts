import { appState } from '../platform/app-state'
import { type ScreenReader, screenReader } from '../platform/views/screen-reader'
import type { Toast } from '../state/toast'

const shortestSpokenMs = 10_000

/** Some texts are longer than the usual time for their kind. */
const readingMsPerLetter = 60
const lettersPerChineseCharacter = 3

function readingMs(text: string): number {
  const chineseCharacters = text.match(/\p{Script=Han}/gu)?.length ?? 0
  return (text.length + chineseCharacters * (lettersPerChineseCharacter - 1)) * readingMsPerLetter
}

/** Sheets that open and close take a toast into other windows, where its time runs on. */
const firstShownAt = new WeakMap<object, number>()

/**
 * Calls `onTimeUp` once the toast could be read or heard: for whoever locks the phone or leaves the app, its time begins anew
 * when they are back. Gives the function that calls the timer off.
 */
export function startToastTimer(
  toast: Pick<Toast, 'text' | 'durationMs'>,
  onTimeUp: () => void,
  reader: Pick<ScreenReader, 'isRunning' | 'recommendedTimeoutMs'> = screenReader,
): () => void {
  let isCancelled = false
  let timer: ReturnType<typeof setTimeout> | undefined
  const durationMs = Math.max(toast.durationMs, readingMs(toast.text))
  const neededMs = readingTimeMs(durationMs, reader).catch(() => durationMs)

  async function follow() {
    if (appState.current() !== 'active') {
      firstShownAt.delete(toast)
      clearTimeout(timer)
      return
    }
    const startedAt = firstShownAt.get(toast) ?? performance.now()
    firstShownAt.set(toast, startedAt)
    const timeMs = await neededMs
    if (isCancelled || firstShownAt.get(toast) !== startedAt) return
    clearTimeout(timer)
    timer = setTimeout(onTimeUp, Math.max(0, startedAt + timeMs - performance.now()))
  }
  void follow()
  const unfollow = appState.subscribe(follow)

  return () => {
    isCancelled = true
    clearTimeout(timer)
    unfollow()
  }
}

async function readingTimeMs(
  durationMs: number,
  reader: Pick<ScreenReader, 'isRunning' | 'recommendedTimeoutMs'>,
) {
  const neededMs = (await reader.isRunning()) ? Math.max(shortestSpokenMs, durationMs) : durationMs
  return Math.max(neededMs, await reader.recommendedTimeoutMs(neededMs))
}
