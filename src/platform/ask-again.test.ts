import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { appState } from './app-state.node'
import { askAgain } from './ask-again'
import { network } from './network.node'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => {
  vi.useRealTimers()
  appState.change('active')
})

function startAsking(ask: () => unknown = () => {}) {
  const asked = vi.fn(ask)
  const stop = askAgain(asked)
  return { stop, count: () => asked.mock.calls.length }
}
const pass = (seconds: number) => vi.advanceTimersByTimeAsync(seconds * 1_000)

test('the longer something is missing, the less often it is asked for', async () => {
  const { count, stop } = startAsking(() => Promise.reject(new Error('offline')))
  const counts = []
  for (const seconds of [10, 50, 240, 300, 300]) {
    const before = count()
    await pass(seconds)
    counts.push(count() - before)
  }
  expect(counts).toEqual([2, 3, 5, 5, 5])
  stop()
  await pass(600)
  expect(count()).toBe(20)
})

test('nobody asks while the app isn’t seen, and at once when it is again', async () => {
  const { count, stop } = startAsking()
  appState.change('background')
  await pass(600)
  expect(count()).toBe(0)
  appState.change('active')
  expect(count()).toBe(1)
  await pass(5)
  expect(count()).toBe(2)
  stop()
})

test('a network that is back is asked at once', async () => {
  const { count, stop } = startAsking()
  network.change(false)
  await pass(600)
  const before = count()
  network.change(true)
  expect(count()).toBe(before + 1)
  stop()
})

test('one question at a time, however long its answer takes', async () => {
  const { count, stop } = startAsking(() => new Promise(() => {}))
  await pass(600)
  appState.change('background')
  appState.change('active')
  expect(count()).toBe(1)
  stop()
})

test('the first answer after a long silence brings the others at once', async () => {
  let isSilent = true
  const other = startAsking()
  await pass(600)
  const first = startAsking(() => isSilent || first.stop())
  const before = other.count()
  isSilent = false
  await pass(5)
  expect(first.count()).toBe(1)
  expect(other.count()).toBe(before + 1)
  other.stop()
})
