/*
 * Plays a phone on fake timers and checks how elapsed time and the true time hold up when it
 * sleeps or somebody sets its clock. `performance.now()` stands for time spent awake, `Date` for
 * the clock that can be set, and `sleptMs` for what the first one misses. The tests move these and
 * look at what `steadyNow`, `trueNow` and the patience make of it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { appState } from './app-state.node'
import { beginPatience, learnTime, startClock, steadyNow, trueNow, unlessFuture } from './clock'

const minute = 60_000
const day = 24 * 60 * minute

let rightAtStart: number
let sleptMs = 0
let stop = () => {}

/** By how much the phone's clock is ahead. */
function startPhone(aheadMs: number) {
  vi.useFakeTimers()
  sleptMs = 0
  rightAtStart = Date.now() - performance.now()
  setClock(aheadMs)
  // Started only after the clock was put wrong, so elapsed time begins with the same error.
  stop = startClock()
}

beforeEach(() => startPhone(0))
afterEach(() => {
  stop()
  appState.change('active')
  vi.useRealTimers()
})

/** How late it really is. */
const right = () => rightAtStart + performance.now() + sleptMs

const pass = (ms: number) => vi.advanceTimersByTime(ms)
const setClock = (aheadMs: number) => vi.setSystemTime(right() + aheadMs)

/** Nothing on the phone counts but its clock. */
function sleep(ms: number) {
  appState.change('background')
  const shown = Date.now()
  sleptMs += ms
  vi.setSystemTime(shown + ms)
  appState.change('active')
}

/** The cloud's answer arrives at once. */
const askCloud = () => learnTime(new Date(right()).toUTCString(), steadyNow())

test('elapsed time goes on while the phone sleeps, and whatever its clock is set to', () => {
  const begunAt = steadyNow()
  const isFresh = beginPatience()
  pass(minute / 2)
  setClock(-day)
  expect(steadyNow() - begunAt).toBe(minute / 2)
  setClock(day)
  expect(steadyNow() - begunAt).toBe(minute / 2)
  expect(isFresh()).toBe(true)
  sleep(10 * minute)
  expect(steadyNow() - begunAt).toBe(10.5 * minute)
  expect(isFresh()).toBe(false)
  pass(minute)
  expect(steadyNow() - begunAt).toBe(11.5 * minute)
})

test.each([-day, -7 * minute, 10 * minute, day])(
  'with a clock %i ms ahead, the cloud tells the time',
  (aheadMs) => {
    stop()
    vi.useRealTimers()
    startPhone(aheadMs)
    const expectRight = () => expect(Math.abs(trueNow() - right())).toBeLessThanOrEqual(1_000)
    expect(trueNow()).toBe(Date.now())
    askCloud()
    expectRight()
    pass(5 * minute)
    sleep(3 * minute)
    expectRight()
    expect(unlessFuture(right())).toBe(right())
    expect(unlessFuture(right() + 10 * minute)).toBeNull()

    // Somebody leaves the app to set the clock right.
    appState.change('background')
    pass(minute)
    // A clock a day behind jumps forward by a day here, just as after a long sleep. Only the
    // cloud's answer tells the two apart.
    setClock(0)
    appState.change('active')
    expectRight()
    pass(minute)
    expectRight()
  },
)

test('a press is outdated after a sleep in which the clock was set back', () => {
  setClock(day)
  askCloud()
  const isFresh = beginPatience()
  appState.change('background')
  sleptMs = 60 * minute
  // An hour asleep and a day taken back: the clock shows 23 hours less. The hour is still found by
  // comparing with the cloud's time.
  setClock(0)
  appState.change('active')
  expect(isFresh()).toBe(false)
  expect(trueNow()).toBe(Date.now())
})

test('a clock that is right stays as it is, also when the answer takes long', () => {
  const askedAt = steadyNow()
  pass(20_000)
  // Asked 20 seconds ago and dated 10 seconds ago, this allows a clock from about 10 seconds
  // behind to 11 ahead. The phone's lies within, so it is kept.
  learnTime(new Date(right() - 10_000).toUTCString(), askedAt)
  expect(trueNow()).toBe(Date.now())
  learnTime(null, askedAt)
  learnTime('yesterday', askedAt)
  expect(trueNow()).toBe(Date.now())
})
