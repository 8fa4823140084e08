/*
 * Holds the frozen catalog of ready-made settings against the modules it must agree with. The
 * effect list yields the expected ids, the recipe builder and its validator take those ids in, and
 * the colour conversion turns stored hues back into device codes. Settings are looked up by id
 * through a helper that gives undefined for an unknown id.
 */
import { expect, test } from 'vitest'
import { defaultStripRecipe } from '../color-show/recipe-builders'
import { validateLightStripRecipe } from '../color-show/strip-recipe'
import { toDeviceColor } from '../strip-color'
import { stripAbiEffects } from './built-in-effects'
import { stripManualEffects } from './manual-effects'

test('there is one entry for every variant of every effect, and each makes a valid recipe', () => {
  // The highest variant is itself a variant, hence the added one: a highest variant of 3 gives the
  // ids 0 to 3.
  const ids = stripAbiEffects.flatMap(({ name, highestVariant }) =>
    Array.from({ length: highestVariant + 1 }, (_, variant) => `${name.toLowerCase()}-${variant}`),
  )
  // The catalog counts variants by its names, the expected ids by the effect list, so a name too
  // many or too few shows up here, as does a changed order.
  expect(stripManualEffects.map(({ id }) => id)).toEqual(ids)
  expect(ids).toHaveLength(74)
  expect(new Set(stripManualEffects.map(({ name }) => name)).size).toBe(74)
  // The id is passed as the message, so a failure tells which entry is broken.
  for (const id of ids) expect(validateLightStripRecipe(defaultStripRecipe(id)), id).toBeNull()
})

test('only some entries run in another direction than forward', () => {
  const turned = stripManualEffects
    .filter(({ parameters }) => parameters.direction !== 'forward')
    .map(({ id, parameters }) => `${id} ${parameters.direction}`)
  expect(turned).toEqual([
    'flow-3 from-center',
    'flow-4 to-center',
    'flow-5 bidirectional',
    'marquee-6 bidirectional',
    'marquee-7 from-center',
    'wipe-4 from-center',
    'wipe-5 to-center',
    'wave-2 bidirectional',
    'wave-3 from-center',
    'music-0 from-center',
    'music-1 from-center',
    'music-2 from-center',
    'music-3 from-center',
  ])
})

const parametersOf = (id: string) => stripManualEffects.find((effect) => effect.id === id)?.parameters
const hues = (id: string) =>
  parametersOf(id)?.colors.map((color) => color.mode === 'hueSaturation' && color.hueDegrees)

test('hues are the values that the codes of the strip give back', () => {
  // Hues pass through a 16-bit code and come back slightly off: 30 degrees becomes code 5461, and
  // 5461 * 360 / 65535 is 29.9986. Multiples of 120 survive exactly.
  expect(hues('fade-0')).toEqual([
    0, 29.998626688029297, 60.002746623941405, 120, 240, 180.00274662394142, 269.9986266880293,
  ])
  expect(parametersOf('fade-0')?.colors.map(toDeviceColor)).toMatchObject(
    [0, 5461, 10_923, 21_845, 43_690, 32_768, 49_151].map((hue) => ({
      hue,
      saturation: 254,
      brightness: 254,
    })),
  )
  expect(hues('flow-2')).toEqual([0])
  // Music has the same hues in ascending order, where the other effects put 240 before 180.
  expect(hues('music-0')).toEqual(hues('fade-0')?.toSorted((one, other) => Number(one) - Number(other)))
})

// Recipe units made from an entry are written out in this order.
test('members stand in a fixed order', () => {
  const common = [
    'payloadVersion',
    'effect',
    'variant',
    'speed',
    'intensity',
    'direction',
    'paletteId',
    'colors',
  ]
  // Comparing the key lists as arrays makes the order count, which comparing the objects would
  // not.
  expect(Object.keys(parametersOf('fade-0') ?? {})).toEqual(common)
  expect(Object.entries(parametersOf('music-1') ?? {}).at(-1)).toEqual(['sensitivity', 70])
  expect(Object.entries(parametersOf('doodle-1') ?? {}).at(-1)).toEqual(['role', 'fill'])
  expect(parametersOf('music-1')?.intensity).toBe(85)
})

test('nobody can change the catalog', () => {
  // The type allows pop, so it is the frozen array that has to throw at run time.
  expect(() => parametersOf('fade-0')?.colors.pop()).toThrow(TypeError)
})
