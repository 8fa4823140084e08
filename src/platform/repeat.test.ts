/*
 * Checks with fake timers and a settable app state that repeatWhileSeen acts after each pause
 * while the app is active, and at once on return.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { appState } from './app-state.node'
import { repeatWhileSeen } from './repeat'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

test('nothing is done out of sight, and whoever comes back need not wait for it', () => {
  const act = vi.fn()
  const stop = repeatWhileSeen(60_000, act)
  vi.advanceTimersByTime(60_000)
  expect(act).toHaveBeenCalledTimes(1)

  appState.change('background')
  // Ten pauses go by unseen and aren't made up for: the return adds a single call.
  vi.advanceTimersByTime(600_000)
  expect(act).toHaveBeenCalledTimes(1)
  appState.change('active')
  expect(act).toHaveBeenCalledTimes(2)

  stop()
  appState.change('background')
  appState.change('active')
  vi.advanceTimersByTime(60_000)
  expect(act).toHaveBeenCalledTimes(2)
})
