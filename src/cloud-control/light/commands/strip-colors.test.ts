/*
 * Checks how colours and segment assignments become what the cloud takes, for a single strip and
 * for a group. Both conversions get the same colours and must agree as long as no brightness is
 * given; with one, they round differently. The range cases run against a made-up control state of
 * 60 segments, so sorting, merging and refusal are tested without a cloud. Group intents for some
 * light actions come last.
 */
import { expect, test } from 'vitest'
import type { LightControlState } from '../../../cloud'
import type { SegmentAssignment } from '../../../device-control'
import { BUILTIN_LIGHT_SCENE_IDS } from '../../../light-protocol'
import { cloudGroupIntentForAction, cloudHueSaturationColor as groupColor } from './group-intents'
import { cloudHueSaturationColor, cloudSegmentRanges } from './segment-sender'

const blue = { red: 0, green: 0, blue: 255 }
const orange = { red: 255, green: 128, blue: 0 }

// Red 65535 counts as full red. Red with a trace of blue has hue 359.76, which rounds to 360 and
// isn't wrapped to 0. In the last row, saturation is (128 - 64) / 128 = 50 percent and the value
// 128 / 255 rounds to 50.
test.each([
  { color: orange, is: [30, 100, 100] },
  { color: { red: 65_535, green: 0, blue: 0 }, is: [0, 100, 100] },
  { color: { red: 255, green: 0, blue: 1 }, is: [360, 100, 100] },
  { color: { red: 0, green: 0, blue: 0 }, is: [0, 0, 0] },
  { color: { red: 64, green: 128, blue: 128 }, is: [180, 50, 50] },
])('$color becomes $is', ({ color, is: [hueDegrees, saturationPercent, brightnessPercent] }) => {
  const expected = { mode: 'hueSaturation', hueDegrees, saturationPercent, brightnessPercent }
  expect(cloudHueSaturationColor(color)).toEqual(expected)
  expect(groupColor(color)).toEqual(expected)
})

test('a segment brightness lands on a level of the strip, and a group brightness on a whole percent', () => {
  // The hue stays 60 × 128 / 255 = 30.1176 instead of the rounded 30. Brightness 100 of 255 lands
  // on level 100 of 254, which the line after next works back from the percentage.
  const { hueDegrees, brightnessPercent } = cloudHueSaturationColor(orange, 100)
  expect(hueDegrees).toBeCloseTo(30.1176, 4)
  expect((brightnessPercent * 254) / 100).toBeCloseTo(100, 9)
  // Group brightness is a percentage: 150 is cut to 100, and 40.4 is rounded to 40.
  expect(groupColor(blue, 150)).toMatchObject({ hueDegrees: 240, brightnessPercent: 100 })
  expect(groupColor(blue, 40.4)).toMatchObject({ brightnessPercent: 40 })
  expect(() => groupColor({ ...blue, warmWhite: 10 })).toThrow(
    'light_cloud_color_temperature_requires_kelvin',
  )
})

/**
 * An empty list of modes lets any colour mode pass, so these cases fail or succeed by their ranges
 * alone.
 */
const strip = {
  segmentControl: { available: true, activeSegmentCount: 60, unavailableReason: null },
  supportedColorModes: [],
} as unknown as LightControlState

const rangesOf = (assignments: unknown) =>
  cloudSegmentRanges({ assignments: assignments as SegmentAssignment[] }, strip).map(
    ({ startIndex, segmentCount }) => [startIndex, segmentCount],
  )

test('neighbours of one colour and brightness become one range', () => {
  const of = (start: number, end: number, color = blue, brightness = 255) => ({
    start,
    end,
    color,
    brightness,
  })
  expect(rangesOf([of(4, 7), of(0, 3)])).toEqual([[0, 8]])
  // Segments 4 to 7 differ from their neighbours in brightness alone and stay apart. The two
  // orange ranges are equal in colour, but the gap from 10 to 19 keeps them separate.
  expect(rangesOf([of(0, 3), of(4, 7, blue, 100), of(8, 9, orange), of(20, 59, orange)])).toEqual([
    [0, 4],
    [4, 4],
    [8, 2],
    [20, 40],
  ])
})

// End 60 is one past the last of 60 segments. In the last case both ranges claim segment 3, which
// is refused even though their colours are equal.
test.each([
  { assignments: undefined, code: 'light_segment_parameters_invalid' },
  { assignments: [], code: 'light_segment_parameters_invalid' },
  { assignments: [{ start: 0, end: 60, color: blue }], code: 'light_segment_range_invalid' },
  { assignments: [{ start: 2, end: 1, color: blue }], code: 'light_segment_range_invalid' },
  {
    assignments: [
      { start: 0, end: 3, color: blue },
      { start: 3, end: 5, color: blue },
    ],
    code: 'light_segment_range_invalid',
  },
])('$assignments is refused', ({ assignments, code }) => {
  expect(() => rangesOf(assignments)).toThrow(code)
})

test('groups take some actions of lights', () => {
  expect(cloudGroupIntentForAction('light.brightness.set', { brightness: 70.5 })).toEqual({
    operation: 'setBrightness',
    brightness: 70.5,
  })
  expect(cloudGroupIntentForAction('light.scene.apply', { sceneId: BUILTIN_LIGHT_SCENE_IDS.aurora })).toEqual(
    {
      operation: 'applyPreset',
      key: 'aurora',
      catalogRevision: 'garden-strip-dedicated-9a732a0.1',
      speed: 35,
      intensity: 65,
      direction: 'forward',
    },
  )
  expect(() => cloudGroupIntentForAction('light.scene.apply', { sceneId: -1 })).toThrow(
    'light_cloud_preset_unsupported',
  )
  // An action without a group intent gives null, while a scene that the cloud doesn't have throws.
  expect(cloudGroupIntentForAction('light.power.set', { on: true })).toBeNull()
})
