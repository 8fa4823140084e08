/*
 * Pins the rules that keep a light's screen steady while commands and reports cross. The two
 * guards are driven alike: begin gives a token, confirm or fail hands it back, and a report in
 * between must not displace the pending choice. The rest covers the order of power and brightness,
 * how far a reported light may stray from a preset, and when connecting starts, on a faked clock.
 */
import { expect, test, vi } from 'vitest'
import { scheduleLightAutoConnect } from './auto-connect'
import { BrightnessDraftGuard, submitBrightnessPreservingColor } from './brightness-draft-guard'
import { dailyPresetMatchesReported } from './daily-presets'
import { LightEffectSelectionGuard, noEffect } from './effect-selection-guard'

test('only the newest brightness settles the slider', () => {
  const drafts = new BrightnessDraftGuard()
  expect(drafts.reconcileReported(12)).toBe(12)
  const first = drafts.begin(40, 12)
  const second = drafts.begin(60, 20)
  expect(drafts.reconcileReported(12)).toBe(60)
  // The second draft has overtaken the first, so whatever becomes of the first answers null. The
  // second falls back to 20, the value given at its own begin, and not to the unconfirmed 40.
  expect([drafts.confirm(first, 40), drafts.fail(first), drafts.fail(second)]).toEqual([null, null, 20])
  expect(drafts.reconcileReported(12)).toBe(12)
})

test('a light that is off gets its level before it comes on', async () => {
  const steps: unknown[] = []
  const operations = {
    setBrightness: async (percent: number) => steps.push(percent),
    setPowerOn: async () => steps.push('on'),
  }
  await submitBrightnessPreservingColor(false, 42.6, operations)
  await submitBrightnessPreservingColor(true, 10, operations)
  // 42.6 is rounded to 43 and sent ahead of the power. The second light is on already, so it gets
  // its 10 and no power command.
  expect(steps).toEqual([43, 'on', 10])
})

test('reports and overtaken commands leave a choice under way alone', () => {
  const fire = { sceneId: 5, dailyPresetId: null }
  const dinner = { sceneId: null, dailyPresetId: 'dinner' }
  const choices = new LightEffectSelectionGuard(noEffect)

  const first = choices.begin(dinner)
  expect(choices.confirm(first)).toEqual(dinner)
  // A report without a scene doesn't clear a confirmed daily preset.
  expect(choices.reportScene(null)).toEqual(dinner)
  const second = choices.begin(fire)
  expect([choices.isCurrent(first), choices.applying, choices.reportScene(12)]).toEqual([false, true, fire])
  // Failing the current choice brings back dinner, the last one confirmed. Nothing is pending
  // after that, so the next report of scene 12 counts.
  expect([choices.fail(first), choices.fail(second)]).toEqual([null, dinner])
  expect(choices.reportScene(12)).toEqual({ sceneId: 12, dailyPresetId: null })

  const third = choices.begin(fire)
  choices.reset(noEffect)
  // A reset makes the open token stale: its late confirmation changes nothing.
  expect([choices.isCurrent(third), choices.confirm(third), choices.selection]).toEqual([
    false,
    null,
    noEffect,
  ])
})

// The preset's level is 55 throughout: 56 still matches, 57 doesn't. The hues of [255, 0, 2] and
// [255, 2, 0] lie about 0.9 degrees apart, those of [255, 0, 0] and [255, 7, 0] about 1.6.
test.each([
  { preset: [0, 100, 100], shown: [0, 100, 100], brightness: 56, matches: true },
  { preset: [0, 100, 100], shown: [0, 100, 100], brightness: 57, matches: false },
  // One degree around the end of the circle.
  { preset: [255, 0, 2], shown: [255, 2, 0], brightness: 55, matches: true },
  { preset: [255, 0, 0], shown: [255, 7, 0], brightness: 55, matches: false },
  // Only the level is dimmer.
  { preset: [255, 100, 100], shown: [51, 20, 20], brightness: 55, matches: true },
  { preset: [255, 100, 100], shown: [255, 102, 102], brightness: 55, matches: false },
])('$preset looks like $shown at $brightness %: $matches', ({ preset, shown, brightness, matches }) => {
  const color = ([red = 0, green = 0, blue = 0]: number[]) => ({ red, green, blue })
  expect(dailyPresetMatchesReported({ color: color(preset), brightness: 55 }, color(shown), brightness)).toBe(
    matches,
  )
})

test.each([
  { restAfterMs: 200, cancelAfterMs: null, ranAt: [200] },
  { restAfterMs: 9_000, cancelAfterMs: null, ranAt: [600] },
  { restAfterMs: 0, cancelAfterMs: null, ranAt: [0] },
  { restAfterMs: 200, cancelAfterMs: 100, ranAt: [] },
])(
  'connecting waits for a screen that rests after $restAfterMs ms',
  ({ restAfterMs, cancelAfterMs, ranAt }) => {
    vi.useFakeTimers()
    const ran: number[] = []
    const start = Date.now()
    const cancel = scheduleLightAutoConnect(() => ran.push(Date.now() - start), {
      runAfterInteractions(task) {
        // With 0 the task runs before the handle is returned, and once more from the timer. A
        // single entry in the result shows that the second call is ignored.
        if (restAfterMs === 0) task()
        const timer = setTimeout(task, restAfterMs)
        return { cancel: () => clearTimeout(timer) }
      },
    })
    if (cancelAfterMs !== null) setTimeout(cancel, cancelAfterMs)
    // Ten seconds reach past the rest at 9 s, so a second run after the fallback at 600 ms would
    // show.
    vi.advanceTimersByTime(10_000)
    expect(ran).toEqual(ranAt)
    vi.useRealTimers()
  },
)
