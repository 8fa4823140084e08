/*
 * Checks how a wished-for look is turned into one that a given light can show. The sets at the top
 * stand for three lights with different gaps, and the tests go from building a plain colour,
 * through fitting a whole look, to fitting the action that carries it. Many expectations ask for
 * the very same object and not just an equal one, because returning the input untouched is how
 * these functions say that nothing had to change.
 */
import { expect, test } from 'vitest'
import type { ScheduleAction, ScheduledLightEffect } from '../../../domain'
import {
  cloudLightScheduleCapabilities,
  type LightCapabilitySet,
  workspaceLightCapabilitySet,
} from './light-capabilities'
import {
  DEFAULT_EXPLICIT_LIGHT_STATE,
  EMPTY_SCHEDULED_COLOR,
  editableExplicitLightStateForCapabilities,
  explicitLightStateForCapabilities,
  reconcileLightActionForTarget,
  staticColorEffect,
} from './light-state'

/**
 * Scenes, brightness and RGB, but no white channel, and restoring the last state is not allowed.
 */
const strip = cloudLightScheduleCapabilities()
/**
 * No effects, hence no scene ids, so a scene has to be replaced on this light.
 */
const colorLight = workspaceLightCapabilitySet(['brightness', 'color'])
const whiteLight = workspaceLightCapabilitySet(['white'])

test('a static colour drives the listed channels only', () => {
  // Leaves out channels at zero, so that an expectation names the lit ones and the mask.
  const levels = (...channels: Parameters<typeof staticColorEffect>[0][number][]) => {
    const { colorChannelMask, color } = staticColorEffect(channels)
    return { colorChannelMask, ...Object.fromEntries(Object.entries(color).filter(([, level]) => level > 0)) }
  }
  expect(levels('white')).toEqual({ colorChannelMask: 8, white: 255 })
  // The bits 16 and 32 add up to 48.
  expect(levels('coolWhite', 'warmWhite')).toEqual({ colorChannelMask: 48, coolWhite: 128, warmWhite: 128 })
  // The mask 15 includes white, yet its level stays zero: once red, green and blue are there, they
  // make the white.
  expect(levels('red', 'green', 'blue', 'white')).toEqual({
    colorChannelMask: 15,
    ...{ red: 255, green: 255, blue: 255 },
  })
  // Too high, negative and fractional levels come out as 255, 0 and 128. White has a level of 9
  // but is not listed, so it is dropped.
  const odd = { ...EMPTY_SCHEDULED_COLOR, red: 300, green: -4, blue: 127.6, white: 9 }
  expect(staticColorEffect(['red', 'green', 'blue'], odd).color).toEqual({
    ...EMPTY_SCHEDULED_COLOR,
    red: 255,
    blue: 128,
  })
})

test('a look is brought within what the light can show', () => {
  expect(explicitLightStateForCapabilities(strip, DEFAULT_EXPLICIT_LIGHT_STATE)).toBe(
    DEFAULT_EXPLICIT_LIGHT_STATE,
  )
  // With no scenes and no default recipe to fall back on, the preset scene becomes a static colour
  // on the three channels the light has.
  expect(explicitLightStateForCapabilities(colorLight, DEFAULT_EXPLICIT_LIGHT_STATE)).toEqual({
    mode: 'explicit',
    brightness: 70,
    effect: staticColorEffect(['red', 'green', 'blue']),
  })
  // The key itself must be gone, not merely undefined.
  expect(explicitLightStateForCapabilities(whiteLight, DEFAULT_EXPLICIT_LIGHT_STATE)).not.toHaveProperty(
    'brightness',
  )
  expect(editableExplicitLightStateForCapabilities(strip, { mode: 'explicit' })).toEqual(
    DEFAULT_EXPLICIT_LIGHT_STATE,
  )

  const fromCloud = {
    ...staticColorEffect(['red', 'green', 'blue']),
    cloudColor: { hueDegrees: 30, saturationPercent: 50 },
  }
  const shown = (capabilities: LightCapabilitySet, effect: ScheduledLightEffect) =>
    explicitLightStateForCapabilities(capabilities, { mode: 'explicit', effect }).effect
  // A static colour with a cloud colour passes through unchanged while the light has red, green
  // and blue.
  expect(shown(strip, fromCloud)).toBe(fromCloud)
  // Rebuilding for white alone drops the cloud colour, and takes the white level of the old
  // colour, which is zero.
  expect(shown(whiteLight, fromCloud)).toEqual({
    ...staticColorEffect(['white'], EMPTY_SCHEDULED_COLOR),
  })
  const saved = { kind: 'library-effect', id: 'x', revision: 1 } as const
  expect(shown(strip, saved)).toBe(saved)
  // Once the set has no cloud sources, the saved effect gives way to the first scene the strip
  // supports.
  expect(shown({ ...strip, cloudSources: false }, saved)).toEqual({ kind: 'preset-scene', sceneId: 200 })
})

test('an action that fits its target stays the very same', () => {
  const on: ScheduleAction = {
    id: 'on',
    kind: 'power-on',
    time: null,
    lightState: DEFAULT_EXPLICIT_LIGHT_STATE,
  }
  // Just the two fields that the function reads from a target.
  const target = (lightCapabilities: LightCapabilitySet | null, advancedLight = true) => ({
    lightCapabilities,
    actions: [{ kind: 'power-on' as const, label: '', duration: null, advancedLight }],
  })
  const off: ScheduleAction = { ...on, kind: 'power-off' }
  expect(reconcileLightActionForTarget(on, target(strip))).toBe(on)
  expect(reconcileLightActionForTarget(off, target(null, false))).toBe(off)

  // The target no longer offers the advanced look, so the explicit one moves to the draft field
  // and restoring takes its place.
  const parked = reconcileLightActionForTarget(on, target(null, false))
  expect(parked).toEqual({
    ...on,
    lightState: { mode: 'restore' },
    lightStateDraft: DEFAULT_EXPLICIT_LIGHT_STATE,
  })
  expect(reconcileLightActionForTarget(parked, target(null, false))).toBe(parked)
  // This light may restore its last state, so the action already fits.
  expect(reconcileLightActionForTarget(parked, target(colorLight))).toBe(parked)
  // The strip may not restore, so an explicit look is filled in again.
  expect(reconcileLightActionForTarget(parked, target(strip))).toMatchObject({
    lightState: DEFAULT_EXPLICIT_LIGHT_STATE,
  })
})
