/*
 * Checks when a missing thing is asked for, by counting calls while fake time passes.
 * `startAsking` begins at once and leaves it to the test to call `end`, which also takes the
 * listeners off the shared app phase and network. The last test is about `createOneFirst`, which
 * needs no clock.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { appState } from './app-state.node'
import { askWhileMissing, createAsking, createOneFirst, noteNetworkReturn } from './ask-again'
import { network } from './network.node'

beforeEach(() => void vi.useFakeTimers())
// The phase belongs to the module, not to one test, so the next test must find it active again.
afterEach(() => {
  vi.useRealTimers()
  appState.change('active')
})

function startAsking(ask: () => unknown = () => {}) {
  const asked = vi.fn(ask)
  const { begin, end } = createAsking(asked)
  begin()
  return { begin, end, count: () => asked.mock.calls.length }
}
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1_000)

test('the longer something is missing, the less often it is asked for', async () => {
  const { count, end } = startAsking(() => Promise.reject(new Error('offline')))
  const counts = []
  for (const seconds of [15, 15, 60, 240, 240]) {
    const before = count()
    await pass(seconds)
    counts.push(count() - before)
  }
  // The first pause is 5 s, and each one after is half as long again, up to 40 s: questions come
  // at 5, 12.5, 23.75, 40.6, 65.9 and 103.9 s, then every 40 s.
  expect(counts).toEqual([2, 1, 2, 6, 6])
  end()
  await pass(600)
  expect(count()).toBe(17)
})

test('what only seems to be there while it is asked for isn’t asked for any sooner', async () => {
  let listener = () => {}
  let hasFailed = true
  const show = (isNowMissing: boolean) => {
    hasFailed = isNowMissing
    listener()
  }
  const store = {
    getState: () => ({ hasFailed }),
    subscribe(tell: () => void) {
      listener = tell
      return () => {}
    },
  }
  // Each question ends the asking and begins it anew. The time already set for the next question
  // must survive that, or the pauses would start over at 5 s.
  const ask = vi.fn(async () => {
    show(false)
    show(true)
  })
  const stop = askWhileMissing(store, (state) => state.hasFailed, ask)
  await pass(15)
  expect(ask).toHaveBeenCalledTimes(2)
  // Others may try as well.
  for (let second = 0; second < 225; second += 1) {
    show(false)
    show(true)
    await pass(1)
  }
  // The same times as without the flicker: the ninth question comes at 223.9 s, the tenth would at
  // 263.9 s.
  expect(ask).toHaveBeenCalledTimes(9)
  stop()
})

test('what was there for a while is asked for soon when it is missing once more', async () => {
  const { begin, count, end } = startAsking()
  await pass(300)
  end()
  // Longer than the longest pause of 40 s, so the thing counts as found and the first pause is 5 s
  // again.
  await pass(60)
  const before = count()
  begin()
  await pass(5)
  expect(count()).toBe(before + 1)
  end()
})

test('nobody asks while the app isn’t seen, and at once when it is again', async () => {
  const { count, end } = startAsking()
  appState.change('background')
  await pass(600)
  expect(count()).toBe(0)
  // The timer ran out unheard in the background and wasn't set again; the return itself asks, then
  // the next pause is 7.5 s.
  appState.change('active')
  expect(count()).toBe(1)
  await pass(8)
  expect(count()).toBe(2)
  end()
})

test.each([
  { whoever: 'the phone', tell: () => network.change(true) },
  { whoever: 'somebody else', tell: noteNetworkReturn },
])('a network that is back is asked at once, when $whoever notices', async ({ tell }) => {
  const { count, end } = startAsking()
  network.change(false)
  await pass(600)
  const before = count()
  tell()
  expect(count()).toBe(before + 1)
  end()
  // The second row never brought the phone's network back, and later tests share it.
  network.change(true)
})

test('one question at a time, however long its answer takes', async () => {
  const { count, end } = startAsking(() => new Promise(() => {}))
  await pass(600)
  appState.change('background')
  appState.change('active')
  expect(count()).toBe(1)
  end()
})

test('a question that nobody answers for half a minute lengthens no pause', async () => {
  const { count, end } = startAsking(() => new Promise((resolve) => setTimeout(resolve, 30_000)))
  await pass(300)
  const before = count()
  await pass(400)
  // The pause is counted from the start of a question, so 30 s of waiting fit into its 40 s: ten
  // questions in 400 s.
  expect(count() - before).toBe(10)
  end()
})

test('an answer brings nothing else any sooner', async () => {
  const other = startAsking()
  await pass(600)
  const before = other.count()
  // Ends within its own question, so no further one is planned.
  const first = startAsking(() => first.end())
  await pass(6)
  expect([first.count(), other.count() - before]).toEqual([1, 0])
  other.end()
})

test('a service that is down is asked for one thing at a time, and one that never comes holds up no other', async () => {
  const askOneFirst = createOneFirst()
  const asked: string[] = []
  let answered = ''
  const ask = async (ids: readonly string[]) => {
    asked.push(ids.join(''))
    return ids.every((id) => answered.includes(id))
  }
  for (let round = 0; round < 3; round += 1) await askOneFirst(['a', 'b', 'c'], ask)
  answered = 'bc'
  for (let round = 0; round < 2; round += 1) await askOneFirst(['a', 'b', 'c'], ask)
  // The turn moves on even after a failure. In the last round `b` comes, so `a` and `c` are asked
  // for together, although `a` is still missing.
  expect(asked).toEqual(['a', 'b', 'c', 'a', 'b', 'ac'])
})
