/*
 * Checks the pure rules behind the schedule forms: solar offsets, the end of a run, switching
 * between kinds of light, and palettes of lamps. The tests chain calls as a user would, feeding
 * the result of one change into the next, to prove that earlier choices survive. Where toBe is
 * used instead of toEqual, the very same object must come back, which callers use to detect that
 * nothing changed.
 */
import { expect, test } from 'vitest'
import { fromCloudColor } from '../../../cloud-control'
import { rgbHueAndSaturation, type ScheduleAction, type ScheduledLightEffect } from '../../../domain'
import { LIGHT_COLOR_PRESETS } from '../../light-controls/colors'
import type { EditedLightState } from '../editor/contract'
import { cloudLightScheduleCapabilities, type SolarTime, staticColorEffect } from '../model'
import {
  inLampMode,
  type RgbLampState,
  withColorChanged,
  withColorRemoved,
  withRgbEffect,
} from './lamp-state-changes'
import { lightModes, naturalMode, shownRgb, withColorLevels, withMode } from './light-state-modes'
import { startingAt, stopTimeForStart } from './run-end'
import { inDirection, withLength } from './solar-offset'

/**
 * Negative minutes lie before sunset, positive ones after it.
 */
const sunset = (offsetMinutes: number): SolarTime => ({ kind: 'solar', event: 'sunset', offsetMinutes })
const at = (hour: number) => ({ kind: 'clock', hour, minute: 0 }) as const

test('an offset from the sun keeps its length when it changes sides', () => {
  // An offset of 0 has no length to keep, so changing to "before" gives it 15 minutes.
  expect(inDirection(sunset(0), 'before', 360).offsetMinutes).toBe(-15)
  expect(inDirection(sunset(-40), 'after', 360).offsetMinutes).toBe(40)
  expect(inDirection(sunset(-40), 'on-time', 360).offsetMinutes).toBe(0)
  // 700 minutes are more than the limit of 360, so the length is cut before the sign is turned.
  expect(inDirection(sunset(700), 'before', 360).offsetMinutes).toBe(-360)
  // A length of 0 is raised to the shortest allowed, and the side stays: -40 becomes -1, not 1.
  expect(withLength(sunset(-40), 0, { longest: 720, shortest: 1 }).offsetMinutes).toBe(-1)
  expect(withLength(sunset(40), 0, { longest: 360, shortest: 15 }).offsetMinutes).toBe(15)
  expect(withLength(sunset(40), 999, { longest: 360, shortest: 15 }).offsetMinutes).toBe(360)
})

test('a run ends as it began, by the clock or by the sun', () => {
  const halfPastSeven = { kind: 'clock', hour: 19, minute: 30 }
  // Start and stop are both clock times, so the stop is kept. In the next case the kinds differ,
  // and 19:30 replaces the solar stop.
  expect(stopTimeForStart(at(6), at(7))).toEqual(at(7))
  expect(stopTimeForStart(at(6), sunset(0))).toEqual(halfPastSeven)
  expect(stopTimeForStart(sunset(330), at(7))).toEqual(sunset(360))
  expect(stopTimeForStart(null, undefined)).toEqual(halfPastSeven)
  const run: ScheduleAction = { id: 'run', kind: 'run', time: sunset(0), stopTime: sunset(60) }
  // Moving a solar run to a clock start has to replace its solar stop too, while the id and kind
  // stay.
  expect(startingAt(run, at(6))).toEqual({ ...run, time: at(6), stopTime: halfPastSeven })
})

type State = Extract<EditedLightState, { mode: 'explicit' }>

test('whoever tries another kind of light finds the earlier one again', () => {
  const strip = cloudLightScheduleCapabilities()
  const red: ScheduledLightEffect = {
    ...staticColorEffect(['red', 'green', 'blue']),
    color: { red: 255, green: 0, blue: 0, white: 0, coolWhite: 0, warmWhite: 0, yellow: 0 },
  }
  const scene = { kind: 'preset-scene', sceneId: 205 } as const
  const saved = { kind: 'library-effect', id: 'mine', revision: 2 } as const
  const state = (effect: ScheduledLightEffect): State => ({ mode: 'explicit', effect })

  // A preset scene doesn't count as saved, so "library" is offered here because of the strip's
  // capabilities and not because of the effect.
  expect(lightModes(strip, state(scene))).toEqual(['static', 'effect', 'library'])
  expect([red, scene, saved].map((effect) => naturalMode(strip, state(effect)))).toEqual([
    'static',
    'effect',
    'library',
  ])
  // The state has no brightness, so 70 is filled in. Red moves to effectDraft, and with no earlier
  // scene the first supported one, 200, is taken.
  const inScenes = withMode(state(red), 'effect', strip)
  expect(inScenes).toEqual({
    mode: 'explicit',
    brightness: 70,
    effect: { kind: 'preset-scene', sceneId: 200 },
    effectDraft: red,
  })
  expect(withMode(inScenes, 'static', strip).effect).toEqual(red)
  // The other way round: scene 205 waits in effectDraft while colours are shown, and returns in
  // place of the default 200.
  const inColors = withMode(state(scene), 'static', strip)
  expect(withMode(inColors, 'effect', strip).effect).toEqual(scene)

  // Until an effect is picked there, the saved ones change nothing.
  expect(withMode(inScenes, 'library', strip)).toBe(inScenes)
  // Effect and draft change places, so the colour can be found again afterwards.
  expect(withMode({ ...state(red), effectDraft: saved }, 'library', strip)).toMatchObject({
    effect: saved,
    effectDraft: red,
  })
  // A cloud tone wins over the levels in shownRgb. If it stayed, the new green of 9 would never be
  // seen.
  const fromCloud = { ...red, cloudColor: { hueDegrees: 0, saturationPercent: 100 } }
  expect(withColorLevels(fromCloud, { green: 9 })).not.toHaveProperty('cloudColor')
})

test.each(LIGHT_COLOR_PRESETS)('$id is $id again when a schedule comes back from the cloud', ({ color }) => {
  // Goes from preset to hue and saturation, through the cloud form and back. The match is exact,
  // so a rounding error of one level fails the test.
  const kept = rgbHueAndSaturation([color.red, color.green, color.blue])
  expect(shownRgb(fromCloudColor({ kind: 'static-color', ...kept }))).toEqual(color)
})

test('a lamp’s palette always has the colours that its effect needs', () => {
  // The temperature of 3000 is not carried along: going back gives the default 4000. Remembering
  // it is up to the component that calls this.
  const rgb = inLampMode({ mode: 'rgbtw-cct', brightness: 40, temperature: 3000 }, 'rgb') as RgbLampState
  expect(rgb).toEqual({ mode: 'rgbtw-rgb', brightness: 40, effect: 'static', colors: ['#FFFFFF'], speed: 50 })
  expect(inLampMode(rgb, 'cct')).toEqual({ mode: 'rgbtw-cct', brightness: 40, temperature: 4000 })
  expect(inLampMode(rgb, 'rgb')).toBe(rgb)

  const cycle = withRgbEffect(rgb, 'cycle', 0)
  expect(cycle.colors).toEqual(['#FFFFFF', '#48A7D1'])
  // Position 7 is beyond the two colours, so the last one, at position 1, is changed.
  const changed = withColorChanged(cycle, 7, '#DF604B')
  expect(changed.colors).toEqual(['#FFFFFF', '#DF604B'])
  expect(withRgbEffect(changed, 'static', 7).colors).toEqual(['#DF604B'])
  expect(withColorRemoved(changed, 0).colors).toEqual(['#DF604B'])
})

test('a palette comes back after a colour that stays, with that colour', () => {
  const palette = ['#FFFFFF', '#DF604B', '#48A7D1', '#55BB88']
  const cycle: RgbLampState = {
    mode: 'rgbtw-rgb',
    brightness: 40,
    effect: 'cycle',
    colors: palette,
    speed: 50,
  }
  const still = withRgbEffect(cycle, 'static', 1)
  // The colour that stayed, #DF604B, is part of the earlier palette, so all four return in their
  // old order.
  expect(withRgbEffect(still, 'pulse', 0, palette).colors).toEqual(palette)
  const changed = withColorChanged(still, 0, '#0000FF')
  // Blue is not in the palette, so it takes the first place and the other three follow.
  expect(withRgbEffect(changed, 'cycle', 0, palette).colors).toEqual(['#0000FF', ...palette.slice(1)])
})
