/*
 * Checks the translation of colour shows between the cloud's form and the strip's, with no strip
 * or network involved. The two fixtures at the top describe one and the same show, so each is the
 * expected result of converting the other. Further tests send ready-made recipes to the cloud's
 * form and back, and then go through what either side refuses. The error codes matter as much as
 * the refusals, because they tell which check stopped the recipe.
 */
import { expect, test } from 'vitest'
import {
  createStripDoodle,
  defaultStripRecipe,
  type LightStripRecipe,
  lightStripAbiRevision,
  stripManualEffects,
} from '../../domain'
import { type BuiltInRecipe, LIGHT_RECIPE_TEMPLATES } from '../../light-protocol'
import {
  bluetoothRecipeToCloud,
  cloudRecipeToBluetooth,
  stripDesignBluetoothRecipe,
} from './recipe-conversion'

/**
 * The three colours cover each kind that a colour can have, with a middle, a full and a zero
 * brightness. The range starts at segment 5 and counts 10, so it covers segments 5 to 14.
 */
const cloudRecipe: LightStripRecipe = {
  schemaVersion: 1,
  abiRevision: lightStripAbiRevision,
  loopType: 'Loop',
  units: [
    {
      kind: 'builtIn',
      parameters: {
        payloadVersion: 1,
        effect: 'Flow',
        variant: 0,
        speed: 30,
        intensity: 60,
        direction: 'ping-pong',
        paletteId: 0,
        colors: [
          { mode: 'hueSaturation', hueDegrees: 180, saturationPercent: 100, brightnessPercent: 50 },
          { mode: 'colorTemperature', kelvin: 4000, brightnessPercent: 100 },
          { mode: 'xy', x: 20_000, y: 21_000, brightnessPercent: 0 },
        ],
      },
    },
  ],
  target: {
    scope: 'segmentRanges',
    ranges: [{ startIndex: 5, segmentCount: 10, frameIndex: 0, colorShowSequenceIndex: [0, 0] }],
  },
}

/**
 * The same show in the strip's units. Half the colour circle is 32768, 100 percent is 254 and 50
 * percent is 127. 4000 kelvin is 1,000,000 / 4000 = 250 mireds.
 */
const bluetoothRecipe: BuiltInRecipe = {
  loopType: 'loop',
  scope: 'segmentRanges',
  units: [
    {
      effect: 'flow',
      variant: 0,
      speed: 30,
      intensity: 60,
      direction: 'pingPong',
      paletteId: 0,
      colors: [
        { source: 'hsb', value1: 32_768, value2: 254, brightness: 127 },
        { source: 'cct', value1: 250, value2: 0, brightness: 254 },
        { source: 'xy', value1: 20_000, value2: 21_000, brightness: 0 },
      ],
    },
  ],
  ranges: [{ startIndex: 5, segmentCount: 10, frameIndex: 0, unitRefs: [0, 0] }],
}

test('a recipe in both forms', () => {
  expect(cloudRecipeToBluetooth(cloudRecipe)).toEqual(bluetoothRecipe)
  // The way there and back starts from the strip's form, whose whole steps can be compared
  // exactly.
  expect(cloudRecipeToBluetooth(bluetoothRecipeToCloud(bluetoothRecipe))).toEqual(bluetoothRecipe)
})

test.each([
  ...LIGHT_RECIPE_TEMPLATES.map(({ name, recipe }) => ({ name, recipe })),
  ...stripManualEffects.map(({ id }) => ({
    name: id,
    recipe: cloudRecipeToBluetooth(defaultStripRecipe(id)),
  })),
])('$name comes back from the cloud as it was', ({ recipe }) => {
  // The cloud's form gets 'device' as the input of every music unit, so that is what has to come
  // back, even if the unit named no input before.
  const units = recipe.units.map((unit) =>
    unit.effect === 'music' ? { ...unit, inputSource: 'device' } : unit,
  )
  expect(cloudRecipeToBluetooth(bluetoothRecipeToCloud(recipe))).toEqual({ ...recipe, units })
})

const [unit] = bluetoothRecipe.units
/**
 * The fallback to an empty list is there for the type checker, since the first element of an array
 * may be undefined. The fixture does have a unit.
 */
const music: BuiltInRecipe = {
  loopType: 'once',
  scope: 'wholeEndpoint',
  units: unit ? [{ ...unit, effect: 'music', sensitivity: 50, inputSource: 'phone' }] : [],
  ranges: [],
}

// The first two codes come from the converter itself, the third from a validator that it calls.
test.each<[string, BuiltInRecipe]>([
  ['recipe_loop_unsupported', { ...bluetoothRecipe, loopType: 'shuffle' }],
  ['recipe_cloud_unsupported', music],
  ['Recipe scope does not match its range layout', { ...bluetoothRecipe, ranges: [] }],
])('the cloud does not take it: %s', (code, recipe) => {
  expect(() => bluetoothRecipeToCloud(recipe)).toThrow(code)
})

// Defaults are refused before the units are converted, a standard unit while they are. The wrong
// revision already fails the check of the cloud's form.
test.each<[string, LightStripRecipe]>([
  ['recipe_bluetooth_unsupported', { ...cloudRecipe, defaults: { holdTime: 5 } }],
  [
    'recipe_bluetooth_unsupported',
    {
      ...cloudRecipe,
      units: [
        {
          kind: 'standard',
          transitionMode: 'Jump',
          holdTime: 5,
          color: { mode: 'xy', x: 0, y: 0, brightnessPercent: 1 },
        },
      ],
    },
  ],
  ['recipe_abi_revision', { ...cloudRecipe, abiRevision: 'next' }],
])('a strip does not take it: %s', (code, recipe) => {
  expect(() => cloudRecipeToBluetooth(recipe)).toThrow(code)
})

test('a doodle becomes a recipe, a painting does not', () => {
  const canvas = createStripDoodle(3, [255, 0, 0], 100)
  const doodle = {
    schemaVersion: 1,
    kind: 'doodle',
    segmentCount: 3,
    canvas,
    effect: 'loop',
    speed: 40,
  } as const
  // Only the listed fields are compared, but the lists must have the same length: one unit and one
  // range over all three segments.
  expect(stripDesignBluetoothRecipe(doodle)).toMatchObject({
    loopType: 'loop',
    units: [{ effect: 'doodle', doodleRole: 'background', direction: 'pingPong', speed: 40 }],
    ranges: [{ startIndex: 0, segmentCount: 3, unitRefs: [0] }],
  })

  const assignments = [{ index: 0, rgb: [255, 0, 0] as const, relativeBrightness: 255 }]
  const painting = { schemaVersion: 1, kind: 'segment', segmentCount: 3, assignments } as const
  expect(() => stripDesignBluetoothRecipe(painting)).toThrow('recipe_bluetooth_unsupported')
})
