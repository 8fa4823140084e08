// A screen connects its light by itself, but not while it still slides in: that would make it stutter.

import { runAfterAnimations } from '../../platform/views/after-animations'

export const LIGHT_AUTO_CONNECT_FALLBACK_DELAY_MS = 600

type Deferral = (task: () => void) => { cancel(): void }

export type LightAutoConnectOptions<Timer = ReturnType<typeof setTimeout>> = {
  runAfterInteractions?: Deferral
  setFallbackTimer?: (task: () => void, delayMs: number) => Timer
  clearFallbackTimer?: (timer: Timer) => void
  fallbackDelayMs?: number
}

/** Runs the task once: when nothing moves any more, or after the delay. Gives the function that cancels it. */
export function scheduleLightAutoConnect(
  task: () => void,
  {
    runAfterInteractions = runAfterAnimations,
    setFallbackTimer = setTimeout,
    clearFallbackTimer = clearTimeout,
    fallbackDelayMs = LIGHT_AUTO_CONNECT_FALLBACK_DELAY_MS,
  }: LightAutoConnectOptions = {},
): () => void {
  let isOver = false
  let stopTimer = () => {}

  function run() {
    if (isOver) return
    isOver = true
    stopTimer()
    task()
  }

  const cancelDeferral = scheduleAfterInteractions(runAfterInteractions, run)
  if (!isOver) {
    const timer = setFallbackTimer(run, fallbackDelayMs)
    stopTimer = () => clearFallbackTimer(timer)
  }
  return () => {
    isOver = true
    cancelDeferral()
    stopTimer()
  }
}

/** Gives the function that cancels what was scheduled. */
export function scheduleAfterInteractions(schedule: Deferral, task: () => void): () => void {
  const handle = schedule(task)
  return () => handle.cancel()
}
