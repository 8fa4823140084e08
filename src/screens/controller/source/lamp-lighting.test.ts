/*
 * Checks how a lamp's look is derived from recorded operations and how a patch on that look
 * becomes settings to send. Most cases start from two lamps without any operations: a white one
 * with a temperature range and a coloured one without.
 */
import { expect, test } from 'vitest'
import type { ControllerEndpoint } from '../../../cloud-control'
import type { ControllerAction, ControllerOperation } from '../../../domain'
import { type LampPatch, lampColorFromHex, type MultiChannelLamp } from '../../../state/lamps'
import {
  applyControllerPreviewSelection,
  controllerAppearanceActionForPatch,
  controllerPreviewForPatch,
  presentControllerChildLamp,
  presentControllerGroupLamp,
} from './lamp-lighting'

const endpoint = (type: 'tw' | 'rgbtw', range: ControllerEndpoint['temperatureRange'] = null) =>
  ({ id: 'lamp', name: 'Willow', type, on: null, temperatureRange: range }) satisfies ControllerEndpoint

const white = presentControllerChildLamp(endpoint('tw', { min: 2700, max: 5700 }), undefined)
const colored = presentControllerChildLamp(endpoint('rgbtw'), undefined)
/**
 * Gives '#00FF00' to '#90FF00': ten different colours, two more than may be sent.
 */
const tenColors = Array.from({ length: 10 }, (_, index) => lampColorFromHex(`#${index}0FF00`))

test('a lamp that nobody knows anything of', () => {
  expect(colored).toMatchObject({ on: false, reportedPower: 'unknown', brightness: 50, speed: 60 })
  expect(colored).toMatchObject({ temperature: 4000, colorMode: 'rgb', colors: [{ hex: '#FF0000' }] })
  // The white lamp starts at 2700, the warm end of its range, where the lamp without a range
  // starts at 4000.
  expect(white).toMatchObject({ temperature: 2700, colorMode: 'cct' })
})

// Temperatures are held within the lamp's range: 2000 is raised to 2700 and 6500 lowered to 5700,
// while a lamp without a range keeps 6500.
test.each<[string, MultiChannelLamp, LampPatch, object]>([
  ['a white lamp has no colours', white, { colorMode: 'rgb' }, { mode: 'cct', kelvin: 2700 }],
  ['too warm', white, { temperature: 2000 }, { kelvin: 2700 }],
  ['too cool', white, { temperature: 6500 }, { kelvin: 5700 }],
  ['without a range', colored, { colorMode: 'cct', temperature: 6500 }, { kelvin: 6500 }],
  ['one steady colour', colored, { colors: tenColors }, { mode: 'single', colors: [{ saturation: 100 }] }],
  ['changing colours', colored, { rgbEffect: 'cycle', colors: tenColors }, { mode: 'cycle' }],
])('%s', (_, lamp, patch, settings) => {
  expect(controllerPreviewForPatch(lamp, patch)).toMatchObject(settings)
})

test('at most eight colours are sent, and values that no lamp can show are refused', () => {
  const settings = controllerPreviewForPatch(colored, { rgbEffect: 'pulse', colors: tenColors })
  expect(settings).toHaveProperty('colors.length', 8)
  expect(() => controllerPreviewForPatch(colored, { brightness: 0 })).toThrow('Invalid child light preview')
  // A single colour leaves nothing to change to, so a cycle of one is refused.
  const oneColor: LampPatch = { rgbEffect: 'cycle', colors: tenColors.slice(0, 1) }
  expect(() => controllerAppearanceActionForPatch(colored, oneColor)).toThrow('Invalid controller request')
})

test('only moving colours are an effect', () => {
  const kindOf = (lamp: MultiChannelLamp, patch: LampPatch) =>
    controllerAppearanceActionForPatch(lamp, patch).kind
  expect(kindOf(colored, { rgbEffect: 'pulse' })).toBe('effect')
  expect(kindOf(colored, { rgbEffect: 'pulse', colorMode: 'cct' })).toBe('preview')
  expect(kindOf(colored, { brightness: 7 })).toBe('preview')
  // A white lamp can't show colours, so the effect asked for is dropped and a preview remains.
  expect(kindOf(white, { colorMode: 'rgb', rgbEffect: 'pulse' })).toBe('preview')
})

test('a colour comes back without its own brightness', () => {
  // #F0B45A is 240, 180, 90: hue 60 × 90 / 150 = 36, saturation 150 / 240 = 62.5 %. Its brightness
  // isn't sent, so the way back assumes full brightness and gives 255, 191, 96, which is #FFBF60.
  const gold = controllerPreviewForPatch(colored, { colors: [lampColorFromHex('#F0B45A')] })
  expect(gold).toMatchObject({ colors: [{ hue: 36, saturation: 62.5 }] })
  expect(applyControllerPreviewSelection(colored, gold)).toMatchObject({
    colors: [{ hex: '#FFBF60', preset: 'color' }],
    rgbEffect: 'static',
  })
})

/**
 * Aimed at the id that `endpoint` gives its lamp, or the operations would not count for it.
 */
const operation = (claimedAt: string, action: ControllerAction, executionStatus = 'succeeded') =>
  ({
    claimedAt,
    action,
    executionStatus,
    terminal: true,
    target: { kind: 'child', childDeviceId: 'lamp' },
  }) as ControllerOperation

const preview = (brightness: number): ControllerAction => ({
  kind: 'preview',
  settings: { mode: 'cct', brightness, speed: 10, kelvin: 3000 },
})

test('the last preview that was carried out is what the lamp shows', () => {
  // 80 wins by its `claimedAt`, not by its place in the list. The later 33 is no preview, and the
  // still later 99 failed.
  const operations = [
    operation('2026-05-02', preview(80)),
    operation('2026-05-01', preview(20)),
    operation('2026-05-03', { kind: 'brightness', percent: 33 }),
    operation('2026-05-04', preview(99), 'failed'),
  ]
  expect(presentControllerChildLamp(endpoint('rgbtw'), operations)).toMatchObject({
    brightness: 80,
    temperature: 3000,
    colorMode: 'cct',
  })
  // None of these operations is aimed at the group, so the very same lamp object comes back.
  expect(presentControllerGroupLamp(colored, operations, 'group')).toBe(colored)
})
