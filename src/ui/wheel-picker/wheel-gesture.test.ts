/*
 * Drives a `WheelGesture` by hand, in the order a list would call it, and checks what it tells its
 * owner and where it scrolls. The helper plays the owner and records values, scrolls and activity.
 * Fake timers stand in for the wait after which a wheel without movement counts as settled, so
 * tests step through it exactly.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { WheelGesture, type WheelSetup } from './wheel-gesture'

beforeEach(() => void vi.useFakeTimers())
afterEach(() => void vi.useRealTimers())

/** A wheel of minutes, 40 high each, with one row above and below; its owner keeps what it reports. */
function minutes(more: Partial<WheelSetup> = {}) {
  let setup: WheelSetup = {
    itemHeight: 40,
    values: Array.from({ length: 60 }, (_, minute) => minute),
    value: 5,
    ...more,
  }
  const chosen: number[] = []
  const moves: string[] = []
  const activity: boolean[] = []
  const outputs = {
    onChange(value: number) {
      chosen.push(value)
      // Passing the value back at once is no change to the wheel, which has already noted it, so
      // this causes no scroll.
      show({ value })
    },
    onActiveChange: (isActive: boolean) => void activity.push(isActive),
    scrollTo: (offset: number, isAnimated: boolean) =>
      void moves.push(`${offset}${isAnimated ? ' gliding' : ''}`),
  }
  const wheel = new WheelGesture(setup, outputs)
  function show(changes: Partial<WheelSetup>) {
    setup = { ...setup, ...changes }
    wheel.update(setup, outputs)
  }
  wheel.measureVisible(120)
  // 60 items of 40 and two empty rows make 2480, just the height the wheel waits for before it
  // first scrolls to its value.
  wheel.measureContent(setup.values.length * 40 + 80)
  // Drops that first scroll, so that tests see only their own.
  moves.length = 0
  const drag = () => {
    wheel.touchStart()
    wheel.dragBegin()
  }
  return { wheel, show, drag, chosen, moves, activity }
}

test('a slow release settles at once, a fling when it ends or stands still', () => {
  const { wheel, drag, chosen, activity } = minutes()
  drag()
  wheel.scroll(410)
  // 412 / 40 is 10.3, so item 10; the speed is under the resting limit, and no timer is needed.
  wheel.dragEnd(412, 0.001)
  expect(chosen).toEqual([10])

  drag()
  wheel.dragEnd(500, 2)
  wheel.momentumBegin()
  wheel.scroll(700)
  vi.advanceTimersByTime(179)
  // Movement starts the 180 ms anew, which is why another 179 ms still report nothing.
  wheel.scroll(801)
  vi.advanceTimersByTime(179)
  expect(chosen).toEqual([10])
  vi.advanceTimersByTime(1)
  // The timer has already settled the wheel at 20, so the late end of the fling must not report
  // again.
  wheel.momentumEnd(801)
  expect(chosen).toEqual([10, 20])
  expect(activity.at(-1)).toBe(false)
})

test.each([
  { what: 'below the minimum', offset: 90, chosen: 7, back: '280 gliding' },
  { what: 'past the last item', offset: 2600, chosen: 59, back: '2360 gliding' },
])('a wheel that rests $what goes to the nearest item', ({ offset, chosen: expected, back }) => {
  // Offset 90 rounds to item 2, which the minimum lifts to 7, at 280; 2600 rounds to 65, cut to
  // 59, at 2360.
  const { wheel, drag, chosen, moves } = minutes({ value: 9, minimumValue: 7 })
  drag()
  wheel.dragEnd(offset, 0)
  expect(chosen).toEqual([expected])
  expect(moves).toEqual([back])
})

test('a tap chooses and centres, but not below the minimum', () => {
  const { wheel, chosen, moves } = minutes({ value: 9, minimumValue: 7 })
  wheel.touchStart()
  wheel.touchEnd()
  wheel.tap(12)
  // The second tap brings no new value, yet still centres the item.
  wheel.tap(12)
  wheel.tap(3)
  expect(chosen).toEqual([12])
  expect(moves).toEqual(['480 gliding', '480 gliding'])
})

test('a fling says nothing about a wheel that has changed meanwhile', () => {
  const { wheel, show, drag, chosen, moves } = minutes()
  drag()
  wheel.dragEnd(500, 2)
  // A value from outside cancels the pending settling and jumps to 30 × 40 without animation.
  show({ value: 30 })
  vi.advanceTimersByTime(1_000)
  expect(chosen).toEqual([])
  expect(moves).toEqual(['1200'])
})

test('with its movement followed, each item that passes is reported, and the wheel goes on', () => {
  const { wheel, drag, chosen, moves } = minutes({ followsMovement: true })
  drag()
  // These round to 5, 6, 6 and 7; 5 is the value already, and the second 6 is no news.
  for (const offset of [210, 239, 250, 290]) wheel.scroll(offset)
  expect(chosen).toEqual([6, 7])
  wheel.dragEnd(290, 0)
  expect(chosen).toEqual([6, 7])
  expect(moves).toEqual([])
})

test('an owner that keeps its value gets the wheel back', () => {
  const { wheel, show, drag, chosen, moves } = minutes()
  drag()
  wheel.dragEnd(400, 0)
  // The wheel has noted 10 by now, so the old 5 counts as a change and brings it back to 200.
  show({ value: 5 })
  expect(chosen).toEqual([10])
  expect(moves).toEqual(['200'])
})

test('a value that is no item starts at the first, which can be chosen', () => {
  const { wheel, drag, chosen } = minutes({ value: 99 })
  expect(wheel.restingOffset).toBe(0)
  drag()
  wheel.dragEnd(0, 0)
  expect(chosen).toEqual([0])
})
