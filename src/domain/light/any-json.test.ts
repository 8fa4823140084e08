/*
 * Hands validators of effects, recipes, music settings and designs to `refusalsOfSpoiled`, each
 * with one sample value, and expects an empty list back. The samples come from the app's own
 * builders where there is one, and are written out by hand otherwise.
 */
import { expect, test } from 'vitest'
import { refusalsOfSpoiled } from '../spoiled.fixture'
import { validateLightStripBuiltIn, validateStripAbiUnit } from './built-in/built-in-parameters'
import { defaultStripMusicConfig, validateStripMusicConfig } from './built-in/music-config'
import { validateColorShowTarget } from './color-show/color-show-target'
import {
  createStripDoodle,
  defaultStripRecipe,
  editableStripDiy,
  manualStripUnit,
  stripDoodleRecipe,
} from './color-show/recipe-builders'
import { validateLightStripRecipe } from './color-show/strip-recipe'
import { validateStripEffectDesign } from './effect-design'

const doodleRecipe = stripDoodleRecipe(createStripDoodle(3), 'loop', 1)
const standardUnit = {
  kind: 'standard',
  transitionMode: 'Jump',
  color: null,
  holdTime: 1,
  options: { easing: 1 },
}
/**
 * Keeps the rest of the doodle recipe but swaps in a standard unit and defaults, so the recipe
 * check also runs on a second form.
 */
const recipe = { ...doodleRecipe, units: [standardUnit], defaults: { options: { easing: 1 } } }
const doodle = {
  schemaVersion: 1,
  kind: 'doodle',
  segmentCount: 3,
  canvas: createStripDoodle(3),
  effect: 'loop',
  speed: 1,
}
const painting = {
  schemaVersion: 1,
  kind: 'segment',
  segmentCount: 3,
  assignments: [{ index: 0, rgb: [0, 0, 0], relativeBrightness: 1 }],
}

/**
 * The target check needs a context as its second argument, so this binds one. Its 3 active
 * segments match the 3 for which the doodle was created.
 */
const checkTarget = (target: unknown) =>
  validateColorShowTarget(target, { sequenceLength: 1, activeSegmentCount: 3 })

// The first column only names the case. The checks are typed to take `unknown`, since a spoiled
// value fits no narrower type.
test.each<[string, (value: unknown) => unknown, unknown]>([
  ['effect', validateLightStripBuiltIn, manualStripUnit('music-0')],
  ['recipe unit', validateStripAbiUnit, manualStripUnit('doodle-0')],
  ['target', checkTarget, doodleRecipe.target],
  ['recipe', validateLightStripRecipe, recipe],
  ['doodle recipe', validateLightStripRecipe, doodleRecipe],
  ['editable recipe', editableStripDiy, defaultStripRecipe()],
  ['music configuration', validateStripMusicConfig, defaultStripMusicConfig()],
  ['doodle', validateStripEffectDesign, doodle],
  ['painting', validateStripEffectDesign, painting],
])('the check of a %s survives any JSON', (_, check, value) => {
  expect(refusalsOfSpoiled(check, value)).toEqual([])
})
