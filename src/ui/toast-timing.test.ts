import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { appState } from '../platform/app-state.node'
import { startToastTimer } from './toast-timing'

// The timer measures with performance.now and waits with setTimeout, so both have to move
// together.
beforeEach(() => vi.useFakeTimers())
afterEach(() => vi.useRealTimers())

/**
 * Makes a new object each time, because the start is remembered by object. "Saved" needs 5 * 60 =
 * 300 ms to read, so the 1900 decide.
 */
const toast = () => ({ text: 'Saved', durationMs: 1900 })
const sighted = { isRunning: async () => false, recommendedTimeoutMs: async (ms: number) => ms }

test.each([
  { user: 'sighted', reader: sighted, lastsMs: 1900 },
  { user: 'listening', reader: { ...sighted, isRunning: async () => true }, lastsMs: 10_000 },
  {
    user: 'who needs time',
    reader: { ...sighted, recommendedTimeoutMs: async () => 30_000 },
    lastsMs: 30_000,
  },
  {
    user: 'whose phone shortens it',
    reader: { ...sighted, recommendedTimeoutMs: async () => 5 },
    lastsMs: 1900,
  },
  {
    user: 'whose phone does not answer',
    reader: { ...sighted, isRunning: () => Promise.reject(new Error('no_service')) },
    lastsMs: 1900,
  },
])('a toast of 1900 ms stays $lastsMs ms for a user $user', async ({ reader, lastsMs }) => {
  const onTimeUp = vi.fn()
  startToastTimer(toast(), onTimeUp, reader)
  await vi.advanceTimersByTimeAsync(lastsMs - 1)
  expect(onTimeUp).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(onTimeUp).toHaveBeenCalledOnce()
})

// The first text has 52 characters: 52 * 60 = 3120. The second has 14, of which 12 are Han and
// count three times: (14 + 12 * 2) * 60 = 2280.
test.each([
  { text: 'Couldn’t sign in. Check the network, then try again.', lastsMs: 3120 },
  { text: '登录失败，请检查网络后重试。', lastsMs: 2280 },
])('there is time to read $text', async ({ text, lastsMs }) => {
  const onTimeUp = vi.fn()
  startToastTimer({ text, durationMs: 1900 }, onTimeUp, sighted)
  await vi.advanceTimersByTimeAsync(lastsMs - 1)
  expect(onTimeUp).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(onTimeUp).toHaveBeenCalledOnce()
})

test('an answer that comes after the toast has gone starts nothing', async () => {
  const onTimeUp = vi.fn()
  let answer = (_isRunning: boolean) => {}
  const isRunning = () => new Promise<boolean>((resolve) => (answer = resolve))
  // isRunning is called before this returns, so answer already holds the promise's resolve when it
  // is used below.
  const cancel = startToastTimer(toast(), onTimeUp, { ...sighted, isRunning })
  cancel()
  answer(false)
  await vi.advanceTimersByTimeAsync(60_000)
  expect(onTimeUp).not.toHaveBeenCalled()
})

test('a toast that moves to another window keeps its time', async () => {
  const onTimeUp = vi.fn()
  const moving = toast()
  const leave = startToastTimer(moving, onTimeUp, sighted)
  await vi.advanceTimersByTimeAsync(1500)
  leave()
  // The same object again: 1500 ms are spent, so 400 remain.
  startToastTimer(moving, onTimeUp, sighted)
  await vi.advanceTimersByTimeAsync(399)
  expect(onTimeUp).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(1)
  expect(onTimeUp).toHaveBeenCalledOnce()
})

test.each(['before', 'after'])(
  'a toast that comes %s the phone is locked waits for its user',
  async (when) => {
    // The app state outlives the test, so it is set back even when an expectation fails.
    onTestFinished(() => appState.change('active'))
    const onTimeUp = vi.fn()
    // Here the toast starts in the background, and no time runs at all. In the other case 1000 ms
    // run and are then dropped, so both need the full 1900 after the return.
    if (when === 'after') appState.change('background')
    startToastTimer(toast(), onTimeUp, sighted)
    await vi.advanceTimersByTimeAsync(1000)
    appState.change('background')
    await vi.advanceTimersByTimeAsync(60_000)
    appState.change('active')
    await vi.advanceTimersByTimeAsync(1899)
    expect(onTimeUp).not.toHaveBeenCalled()
    await vi.advanceTimersByTimeAsync(1)
    expect(onTimeUp).toHaveBeenCalledOnce()
  },
)
