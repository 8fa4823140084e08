/*
 * Plays a phone whose phase the tests set by hand, and checks what `createAppState` makes of it.
 * `show` changes the phase and tells of it, as the system would, and `heard` collects what a
 * listener of `appState` is told. Fake timers step over the second for which a question stays open
 * after its answer.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { createAppState } from './app-phase'
import type { AppPhase } from './app-state'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

function phone() {
  let phase: AppPhase = 'active'
  let tell = () => {}
  const { appState, ...others } = createAppState({
    current: () => phase,
    subscribe(listener) {
      tell = () => listener(phase)
      return () => {}
    },
  })
  const heard: AppPhase[] = []
  appState.subscribe((next) => heard.push(next))
  const show = (next: AppPhase) => {
    phase = next
    tell()
  }
  return { appState, ...others, show, heard }
}

test('a question of the system does not count as leaving, although its answer comes before the screen', async () => {
  const { appState, whileSystemAsks, show, heard } = phone()
  const answer = await whileSystemAsks(async () => {
    show('background')
    return 'granted'
  })
  expect([answer, appState.current()]).toEqual(['granted', 'active'])
  show('active')
  // Now the question closes and the phone's own phase counts again. It is active by then, so
  // nobody hears of a change.
  await vi.advanceTimersByTimeAsync(1_000)
  expect(heard).toEqual([])

  show('background')
  expect(heard).toEqual(['background'])
})

test('whoever leaves during a question has left', async () => {
  const { appState, whileSystemAsks, show, heard } = phone()
  const question = whileSystemAsks(async () => {
    show('background')
    throw new Error('camera_gone')
  })
  await expect(question).rejects.toThrow('camera_gone')
  // A failed question closes like an answered one, and only then is the background told.
  await vi.advanceTimersByTimeAsync(1_000)
  expect([appState.current(), heard]).toEqual(['background', ['background']])
})

test('a phone that is put away with its camera open is out of sight, although its user has not left', async () => {
  const { appState, appInSight, whilePickingPhoto, show, heard } = phone()
  // Never answered, so `appState` keeps its phase for good, while `appInSight` has no open
  // question and follows the phone.
  void whilePickingPhoto(async () => {
    show('background')
    return new Promise(() => {})
  })
  await vi.advanceTimersByTimeAsync(60_000)
  expect([appInSight.current(), appState.current(), heard]).toEqual(['background', 'active', []])
})
