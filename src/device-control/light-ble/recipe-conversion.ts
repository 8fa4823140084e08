// A colour show has two forms: saved effects keep it in the cloud's, a strip on Bluetooth plays its own. The
// cloud's form keeps fractions, so a show that goes there and back stays the same.

import {
  type ColorShowRange,
  colorFromDeviceSteps,
  type LightStripColor,
  type LightStripDirection,
  type LightStripRecipe,
  lightLevelToPercent,
  lightMiredsToKelvin,
  lightStripAbiRevision,
  type StripAbiEffect,
  type StripEffectDesign,
  type StripRecipeUnit,
  stripDoodleRecipe,
  toDeviceColor,
  validateLightStripRecipe,
  validateStripEffectDesign,
} from '../../domain'
import {
  type BuiltInRecipe,
  type RecipeColor,
  type RecipeDirection,
  type RecipeRange,
  type RecipeUnit,
  validateBuiltInRecipe,
} from '../../light-protocol'

/**
 * Refuses what the cloud's form can't carry before it builds anything, so that a show is never
 * changed silently. Throws on the first problem and leaves the given recipe untouched.
 */
export function bluetoothRecipeToCloud(recipe: BuiltInRecipe): LightStripRecipe {
  validateBuiltInRecipe(recipe)
  // Without this, the choice of loopType below would turn a shuffled show into a plain 'Loop'.
  if (recipe.loopType === 'shuffle') throw new Error('recipe_loop_unsupported')
  // toCloudUnit writes 'device' for every music unit. A show that listens through the phone would
  // come back listening through the strip.
  if (recipe.units.some(({ inputSource }) => inputSource === 'phone')) {
    throw new Error('recipe_cloud_unsupported')
  }

  const cloudRecipe = {
    schemaVersion: 1,
    abiRevision: lightStripAbiRevision,
    loopType: recipe.loopType === 'once' ? 'Once' : 'Loop',
    units: recipe.units.map((unit) => ({ kind: 'builtIn', parameters: toCloudUnit(unit) })),
    target:
      recipe.scope === 'wholeEndpoint'
        ? { scope: 'wholeEndpoint' }
        : { scope: 'segmentRanges', ranges: recipe.ranges.map(toCloudRange) },
  }
  // The object is put together from loosely typed parts, so this check is what justifies the cast
  // after it.
  refuseWith(validateLightStripRecipe(cloudRecipe))
  return cloudRecipe as LightStripRecipe
}

/**
 * Checks on both sides: the cloud's rules on what comes in, the strip's rules on what goes out. A
 * recipe can pass the first and still fail the second.
 */
export function cloudRecipeToBluetooth(recipe: LightStripRecipe): BuiltInRecipe {
  refuseWith(validateLightStripRecipe(recipe))
  // The strip's form built here has no place for defaults. Dropping them would change the show
  // without a word.
  if (recipe.defaults) throw new Error('recipe_bluetooth_unsupported')

  const { loopType, target, units } = recipe
  const bluetoothRecipe: BuiltInRecipe = {
    loopType: loopType === 'Once' ? 'once' : 'loop',
    scope: target.scope,
    units: units.map(toBluetoothUnit),
    ranges: target.scope === 'wholeEndpoint' ? [] : target.ranges.map(toBluetoothRange),
  }
  validateBuiltInRecipe(bluetoothRecipe)
  return bluetoothRecipe
}

/** A painting of single segments is no recipe: it is painted. */
export function stripDesignBluetoothRecipe(design: StripEffectDesign): BuiltInRecipe {
  // Comes before the switch, so an invalid design fails with the validator's issue, whatever its
  // kind.
  refuseWith(validateStripEffectDesign(design))
  switch (design.kind) {
    case 'segment':
      throw new Error('recipe_bluetooth_unsupported')
    case 'recipe':
      return cloudRecipeToBluetooth(design.recipe)
    case 'doodle':
      // A doodle is first made into a cloud recipe and so passes the same checks as a saved one.
      return cloudRecipeToBluetooth(stripDoodleRecipe(design.canvas, design.effect, design.speed))
  }
}

/**
 * The validators return their issue instead of throwing it. Here it becomes the message of the
 * error, which callers and tests can match.
 */
function refuseWith(issue: string | null) {
  if (issue) throw new Error(issue)
}

/** The result is checked as a whole once the recipe is complete. */
function toCloudUnit({ effect, direction, colors, sensitivity, doodleRole, ...unit }: RecipeUnit) {
  // 'flow' becomes 'Flow' by raising the first letter. The way back lowers all letters, so a name
  // with a second capital, or one in several words, would need a table instead.
  return {
    payloadVersion: 1,
    effect: effect.charAt(0).toUpperCase() + effect.slice(1),
    variant: unit.variant,
    speed: unit.speed,
    intensity: unit.intensity,
    direction: cloudDirections[direction],
    paletteId: 0,
    colors: colors.map(toCloudColor),
    ...(doodleRole && { role: doodleRole }),
    ...(effect === 'music' && { sensitivity, inputSource: 'device' }),
  }
}

function toBluetoothUnit(unit: StripRecipeUnit): RecipeUnit {
  // Strips on Bluetooth know only the effects in their firmware.
  if (unit.kind !== 'builtIn') throw new Error('recipe_bluetooth_unsupported')
  const { parameters } = unit
  // The role and the sensitivity are taken over just for the effects that have them, so other
  // units don't carry these keys.
  return {
    effect: parameters.effect.toLowerCase() as Lowercase<StripAbiEffect>,
    variant: parameters.variant,
    speed: parameters.speed,
    intensity: parameters.intensity,
    direction: bluetoothDirections[parameters.direction],
    paletteId: parameters.paletteId,
    colors: parameters.colors.map(toBluetoothColor),
    ...(parameters.effect === 'Doodle' && { doodleRole: parameters.role }),
    ...(parameters.effect === 'Music' && { sensitivity: parameters.sensitivity, inputSource: 'device' }),
  }
}

/**
 * Only the list of units has another name in the cloud. It is copied in order and with its
 * repetitions, as [0, 0] plays unit 0 twice, and the two recipes share no array.
 */
const toCloudRange = ({ unitRefs, startIndex, segmentCount, frameIndex }: RecipeRange): ColorShowRange => ({
  startIndex,
  segmentCount,
  frameIndex,
  colorShowSequenceIndex: [...unitRefs],
})

const toBluetoothRange = ({ colorShowSequenceIndex, ...range }: ColorShowRange): RecipeRange => ({
  ...range,
  unitRefs: [...colorShowSequenceIndex],
})

/**
 * A brightness of 127 gives 50 percent. The 'hsb' case hands over the raw steps instead, because
 * hue, saturation and brightness are converted together there.
 */
function toCloudColor({ source, value1, value2, brightness }: RecipeColor): LightStripColor {
  const brightnessPercent = lightLevelToPercent(brightness)
  switch (source) {
    case 'hsb':
      return colorFromDeviceSteps(value1, value2, brightness)
    case 'cct':
      return { mode: 'colorTemperature', kelvin: lightMiredsToKelvin(value1), brightnessPercent }
    case 'xy':
      return { mode: 'xy', x: value1, y: value2, brightnessPercent }
  }
}

/**
 * toDeviceColor numbers its sources, and the strip's recipes name them. A white of 4000 kelvin at
 * full brightness becomes 'cct' with 250, 0 and 254; value2 stays 0 because a white needs just one
 * number.
 */
function toBluetoothColor(color: LightStripColor): RecipeColor {
  const steps = toDeviceColor(color)
  const { brightness } = steps
  switch (steps.source) {
    case 1:
      return { source: 'hsb', value1: steps.hue, value2: steps.saturation, brightness }
    case 2:
      return { source: 'cct', value1: steps.mireds, value2: 0, brightness }
    case 3:
      return { source: 'xy', value1: steps.x, value2: steps.y, brightness }
  }
}

/**
 * Has to stay the mirror image of bluetoothDirections, or a show would change its direction on the
 * way there and back. The type demands an entry for each direction, but it doesn't notice two that
 * are swapped.
 */
const cloudDirections = {
  forward: 'forward',
  reverse: 'reverse',
  pingPong: 'ping-pong',
  fromCenter: 'from-center',
  toCenter: 'to-center',
  bidirectional: 'bidirectional',
} as const satisfies Record<RecipeDirection, LightStripDirection>

const bluetoothDirections = {
  forward: 'forward',
  reverse: 'reverse',
  'ping-pong': 'pingPong',
  'from-center': 'fromCenter',
  'to-center': 'toCenter',
  bidirectional: 'bidirectional',
} as const satisfies Record<LightStripDirection, RecipeDirection>
