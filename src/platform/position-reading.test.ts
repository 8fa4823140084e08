/*
 * Runs readPositionOnce on a fake watch and fake timers, and checks that each way of ending
 * settles the promise and stops the watch exactly once. The tests play the phone's part through
 * the listeners that the watch was given.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import type { Position } from './position'
import { readPositionOnce } from './position-reading'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function watched() {
  const stop = vi.fn()
  let tell = (_: Position) => {}
  let fail = (_: string) => {}
  const abort = new AbortController()
  // The promise's executor runs at once, so tell and fail are already the real listeners when
  // watched() returns.
  const reading = readPositionOnce(abort.signal, (onPosition, onFailure) => {
    tell = onPosition
    fail = onFailure
    return stop
  })
  return {
    reading,
    stop,
    abort,
    tell: (position: Position) => tell(position),
    fail: (code: string) => fail(code),
  }
}

test('the first position ends the watch, and only its two numbers are passed on', async () => {
  const { reading, stop, tell } = watched()
  tell({ longitude: 7, latitude: 47, accuracy: 20 } as Position)
  expect(await reading).toEqual({ longitude: 7, latitude: 47 })
  expect(stop).toHaveBeenCalledOnce()
})

test.each([
  { end: 'abort', code: 'yard_location_cancelled' },
  { end: 'failure', code: 'yard_location_permission_denied' },
  { end: 'silence', code: 'yard_location_unavailable' },
])('after $end the watch ends with $code', async ({ end, code }) => {
  const { reading, stop, abort, fail } = watched()
  // Attached before anything ends the reading, so that the rejection finds a handler.
  const failure = expect(reading).rejects.toThrow(code)
  if (end === 'abort') abort.abort()
  if (end === 'failure') fail(code)
  // The whole limit passes in each case: silence ends by it, and after the other two it must not
  // stop the watch again.
  await vi.advanceTimersByTimeAsync(30_000)
  await failure
  expect(stop).toHaveBeenCalledOnce()
})
