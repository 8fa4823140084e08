/*
 * Runs the time limits of `wait` on a fake clock, so that thirty seconds pass at once and a
 * limit's last millisecond can be checked.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { abortAfter, startLimit, within } from './wait'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('a phone that slept still leaves an answer most of its time', async () => {
  const onTimeUp = vi.fn()
  startLimit(30_000, onTimeUp)
  // On waking up, whatever is due comes at once, but only what was under way already.
  vi.runOnlyPendingTimers()
  // A limit of 30,000 ms runs in five steps of 6,000. The sleep used up one of them, so 24,000 are
  // left: nothing at 23,999, the call one millisecond later.
  vi.advanceTimersByTime(23_999)
  expect(onTimeUp).not.toHaveBeenCalled()
  vi.advanceTimersByTime(1)
  expect(onTimeUp).toHaveBeenCalledOnce()
})

test('a limit that is stopped, as by the end of the work, never comes', async () => {
  const onTimeUp = vi.fn()
  const stop = startLimit(10_000, onTimeUp)
  vi.advanceTimersByTime(5_000)
  stop()
  expect(await within(10_000, Promise.resolve('done'), onTimeUp)).toBe('done')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(onTimeUp).not.toHaveBeenCalled()
})

test('a request is aborted once its time is up', async () => {
  const endless = (signal: AbortSignal) =>
    new Promise((_, reject) => signal.addEventListener('abort', () => reject(signal.reason)))
  // The expectation is attached before the clock moves, because a rejection during the advance
  // would otherwise count as unhandled.
  const failure = expect(abortAfter(10_000, endless)).rejects.toThrow('time_limit')
  await vi.advanceTimersByTimeAsync(10_000)
  await failure
})
