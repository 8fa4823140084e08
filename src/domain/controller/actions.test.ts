/*
 * Checks which controller actions and previews the parsers let through, and what a preview is
 * turned into for sending. Accepted input comes back equal to what was given; refused input
 * throws. The samples at the top are valid as they stand, and the cases change one or two fields
 * of them to reach a limit.
 */
import { expect, test } from 'vitest'
import { parseControllerAction } from './actions'
import { ControllerContractError } from './fields'
import {
  type ControllerPreviewSettings,
  controllerPreviewParameters,
  parseControllerPreview,
} from './preview'

const red = { hue: 0, saturation: 100 }
/**
 * Each colour is a copy of its own, so no two entries share an object.
 */
const colors = (count: number) => Array.from({ length: count }, () => ({ ...red }))
const recipe = { mode: 'cycle', speed: 0, brightness: 50.5, colors: colors(2) }
const preview = { mode: 'cycle', brightness: 1, speed: 0, colors: colors(1) }
const white = { mode: 'cct', brightness: 100, speed: 50, kelvin: 2700 }

// An effect that cycles is tried with 2 and 12 colours, the pulse with a single one.
test.each([
  { kind: 'power', on: false },
  { kind: 'brightness', percent: 1 },
  { kind: 'temperature', kelvin: 1_000_000 },
  { kind: 'color', hue: 360, saturation: 0 },
  { kind: 'effect', recipe },
  { kind: 'effect', recipe: { ...recipe, mode: 'pulse', colors: colors(1) } },
  { kind: 'effect', recipe: { ...recipe, colors: colors(12) } },
  { kind: 'preview', settings: white },
  { kind: 'stop-effect' },
])('accepts %o', (action) => {
  expect(parseControllerAction(action)).toEqual(action)
})

// A number given as text and a field that doesn't belong are refused too. "constructor" is a name
// that plain objects inherit, so looking up kinds in one could find it by mistake.
test.each([
  { kind: 'power', on: 1 },
  { kind: 'brightness', percent: 0 },
  { kind: 'brightness', percent: '50' },
  { kind: 'color', hue: 360.5, saturation: 0 },
  { kind: 'effect', recipe: { ...recipe, colors: colors(1) } },
  { kind: 'effect', recipe: { ...recipe, mode: 'pulse', colors: colors(13) } },
  { kind: 'preview', settings: { ...white, kelvin: 0 } },
  { kind: 'stop-effect', on: true },
  { kind: 'constructor' },
  { on: true },
])('refuses %o', (action) => {
  expect(() => parseControllerAction(action)).toThrow(ControllerContractError)
})

// An effect needs two colours for the same mode.
test('a preview may cycle through a single colour', () => {
  expect(parseControllerPreview(preview)).toEqual(preview)
})

test.each([
  { ...preview, mode: 'single', colors: colors(2) },
  { ...preview, colors: colors(9) },
  { ...preview, colors: [] },
  { ...preview, kelvin: 2700 },
  { ...preview, colors: [{ ...red, brightness: 3 }] },
  { ...white, colors: colors(1) },
  { ...white, brightness: 0 },
  null,
])('refuses the preview %o', (settings) => {
  expect(() => parseControllerPreview(settings)).toThrow(new RangeError('Invalid child light preview'))
})

test('a white preview plays one linear step', () => {
  const payload = controllerPreviewParameters(white as ControllerPreviewSettings)
  // Compared as text, so the order of the fields counts as well, which `toEqual` would ignore.
  expect(JSON.stringify(payload)).toBe(
    JSON.stringify({
      UpdateFlags: { UpdateControl: 1, UpdateLoop: 1, UpdateSequence: 1 },
      Action: 'Start',
      LoopType: 'Once',
      ColorShowSequence: [{ TargetBri: 254, TargetTemp: 370 }],
      SequenceDefaults: { TransitionMode: 'Linear', UnitOptions: 16, TransitionTime: 420, HoldTime: 105 },
    }),
  )
})

test('colours that cycle jump, without any time for the change', () => {
  const hues = [1, 180, 360].map((hue) => ({ hue, saturation: 50 }))
  const payload = controllerPreviewParameters({ mode: 'cycle', brightness: 50, speed: 33, colors: hues })
  expect(payload.LoopType).toBe('Loop')
  expect(payload.SequenceDefaults).toEqual({ TransitionMode: 'Jump', UnitOptions: 8, HoldTime: 137 })
  // Hue 180 of 360 is half of 65,535, rounded up to 32,768; 50 percent of 254 is 127.
  expect(payload.ColorShowSequence).toEqual(
    [182, 32_768, 65_535].map((TargetHue) => ({ TargetHue, TargetSat: 127, TargetBri: 127 })),
  )
})

// Mireds are a million divided by the kelvin: 6500 K gives 153.8, sent as 154. For 15 K that would
// be 66,667, so the value stops at 65,279.
test.each([
  { kelvin: 1_000_000, mireds: 1 },
  { kelvin: 6500, mireds: 154 },
  { kelvin: 15, mireds: 65_279 },
])('$kelvin K is sent as $mireds', ({ kelvin, mireds }) => {
  const [step] = controllerPreviewParameters({
    mode: 'cct',
    brightness: 1,
    speed: 0,
    kelvin,
  }).ColorShowSequence
  // One percent of 254 is 2.54, rounded to 3.
  expect(step).toEqual({ TargetBri: 3, TargetTemp: mireds })
})
