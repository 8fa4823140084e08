import { vi } from 'vitest'

/** Lets simulated time pass until the work has ended. */
export async function finished<Result>(work: Promise<Result>): Promise<Result> {
  let isRunning = true
  const end = () => {
    isRunning = false
  }
  work.then(end, end)
  await vi.advanceTimersByTimeAsync(0)
  while (isRunning) await vi.advanceTimersByTimeAsync(50)
  return work
}
