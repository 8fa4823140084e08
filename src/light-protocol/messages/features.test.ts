/*
 * Tests the flag lookup on a light's feature word and the colour model chosen from its colour
 * formats.
 */
import { expect, test } from 'vitest'
import { deviceColorModel } from '../light/color-model'
import { hasLightFeature, LightCapabilityFeature } from './features'

test('recipes, scenes and events come with the Qel body, not with their own old bits', () => {
  const { builtinRecipe, recipeSceneStore, stateEvent } = LightCapabilityFeature
  for (const flag of [builtinRecipe, recipeSceneStore, stateEvent]) {
    expect(hasLightFeature({ featureBits: 1 << 27 }, flag)).toBe(true)
    expect(hasLightFeature({ featureBits: (1 << 13) | (1 << 19) | (1 << 26) }, flag)).toBe(false)
  }
})

// 18 and 16 differ only in bit 1, which turns rgbw into rgbww; 65536 is a single bit above the low
// sixteen.
test.each([
  [18, 'rgbww'],
  [16, 'rgbw'],
  [1, 'rgb'],
  [65536, 'rgb'],
])('the colour formats %i mean %s', (supportedColorFormats, model) => {
  expect(deviceColorModel({ supportedColorFormats })).toBe(model)
})
