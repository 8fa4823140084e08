// What a strip can be told, alone or as a member of a group.

import {
  isLightStripColor,
  isNumberWithin,
  isPlainRecord,
  isWholeNumberWithin,
  type LightStripRecipe,
  lightHueToLevel,
  lightKelvinToMireds,
  lightPercentToLevel,
  lightStripAbiRevision,
  lightStripReferenceCatalog,
  lightStripReferenceRevision,
  musicBuiltIn,
  type PlainRecord,
  presetColorsForRevision,
  validateLightStripRecipe,
  validateStripMusicConfig,
} from '../../../src/domain'
import { anything, asRecord, asVisibleText, check, ifPresent, refuse, type Shape } from '../fields'
import { Refusal } from '../refusal'
import type { LightState } from './devices'
import { activeSegmentCount, compatibleStrip } from './strip-controls'

/**
 * `shape` checks the form of a request and `change` its meaning. `change` only computes the new
 * state and throws a `Refusal` if a parameter is wrong; it never touches the strip.
 */
export type StripOperation = {
  /** Of the request for one strip, beside the members that name it. */
  shape: Shape
  /** What the strip is afterwards. The parameters are checked on the way. */
  change(parameters: PlainRecord): Partial<LightState>
}

/**
 * Keyed by the name of the operation. The helpers below are constants and functions read only when
 * a `change` runs, so they may be defined after this table.
 */
export const stripOperations: Record<string, StripOperation> = {
  setPower: {
    shape: { parameters: asRecord },
    change({ on }) {
      demand(typeof on === 'boolean', 'on')
      return { on }
    },
  },
  setBrightness: {
    shape: { parameters: asRecord },
    // Sets the level alone: a strip that is off isn't switched on by it, and a running show goes
    // on.
    change({ brightness }) {
      demand(isNumberWithin(brightness, 0, 100), 'brightness')
      return { level: lightPercentToLevel(brightness) }
    },
  },
  setGlobalColor: {
    shape: { parameters: asRecord },
    change: ({ color }) => colorChange(color),
  },
  paintSegments: {
    shape: {
      parameters: asRecord,
      compatibility: ifPresent(compatibleStrip),
      sourceEffect: ifPresent(asRecord),
    },
    change({ ranges }) {
      // An empty list is refused, and one bad range refuses them all.
      demand(Array.isArray(ranges) && ranges.length > 0 && ranges.every(isPaintedRange), 'ranges')
      // The ranges themselves aren't kept, only the fact that something is painted. The recipe is
      // cleared because a strip shows either a recipe or painted segments.
      return { on: true, recipe: null, isPainted: true }
    },
  },
  applyPreset: {
    shape: { key: asVisibleText, catalogRevision: asVisibleText, parameters: asRecord },
    change: (parameters) => play(recipeOf(presetUnit(parameters))),
  },
  applyRecipe: {
    shape: { recipe: anything, compatibility: compatibleStrip, sourceEffect: ifPresent(asRecord) },
    // The recipe arrives unchecked, since its shape is `anything`; `play` validates it.
    change: ({ recipe }) => play(recipe),
  },
  configureMusic: {
    shape: { configuration: anything },
    change({ configuration }) {
      demand(validateStripMusicConfig(configuration), 'configuration')
      return play(recipeOf(musicBuiltIn(configuration)))
    },
  },
  stopColorShow: {
    shape: {},
    change: () => noShow,
  },
}

/**
 * Spread into every change that ends a show. Both members are needed, as either one alone keeps
 * the show active.
 */
const noShow = { recipe: null, isPainted: false }

/**
 * The common end of presets, recipes and music. The cast rests on the validation before it, so
 * that must stay first. Playing also switches the strip on.
 */
function play(recipe: unknown): Partial<LightState> {
  refuse(validateLightStripRecipe(recipe, activeSegmentCount))
  return { on: true, recipe: recipe as LightStripRecipe, isPainted: false }
}

function colorChange(color: unknown): Partial<LightState> {
  // `xy` colours are refused here, although painted ranges accept them. The check also narrows the
  // type, which the branches below depend on.
  demand(isLightStripColor(color) && color.mode !== 'xy', 'color')
  // A colour brings its own brightness and so replaces the level set before. `on` is left out: a
  // colour doesn't switch the strip on.
  const level = lightPercentToLevel(color.brightnessPercent)
  if (color.mode === 'colorTemperature') {
    return { level, colorMode: 'cct', mireds: lightKelvinToMireds(color.kelvin), ...noShow }
  }
  // Degrees become the device's scale: 240 degrees turn into 169.
  const hue = lightHueToLevel(color.hueDegrees)
  return {
    level,
    colorMode: 'rgb',
    hue,
    saturation: lightPercentToLevel(color.saturationPercent),
    ...noShow,
  }
}

function isPaintedRange(range: unknown): boolean {
  if (!isPlainRecord(range)) return false
  const { startIndex, segmentCount, color } = range
  // The allowed length depends on the start, so the start must be checked first. From segment 0
  // all 60 fit, from segment 1 at most 59, and a start of 60 leaves room for none.
  return (
    isWholeNumberWithin(startIndex, 0, activeSegmentCount) &&
    isWholeNumberWithin(segmentCount, 1, activeSegmentCount - startIndex) &&
    isLightStripColor(color)
  )
}

/**
 * `speed`, `intensity` and `direction` are passed on as they came; a bad value is caught when
 * `play` validates the finished recipe.
 */
function presetUnit({ key, catalogRevision, speed, intensity, direction, customColor = null }: PlainRecord) {
  const preset = lightStripReferenceCatalog.get(String(key))
  // A known key isn't enough: the client must also have chosen from the current catalogue
  // revision.
  if (!preset || catalogRevision !== lightStripReferenceRevision) {
    throw new Refusal(400, 'preset_catalog_revision', 'The strip has no such preset')
  }
  const { effect, variant } = preset
  const colors = check(() =>
    presetColorsForRevision(String(key), customColor as string | null, lightStripReferenceRevision),
  )
  return { payloadVersion: 1, effect, variant, speed, intensity, direction, paletteId: 0, colors }
}

/**
 * Wraps the parameters of one built-in effect as a recipe for the whole strip. Music is marked
 * `Once`, everything else `Loop`. The result isn't validated here; `play` does that.
 */
const recipeOf = (parameters: { effect: unknown }) => ({
  schemaVersion: 1,
  abiRevision: lightStripAbiRevision,
  loopType: parameters.effect === 'Music' ? 'Once' : 'Loop',
  units: [{ kind: 'builtIn', parameters }],
  target: { scope: 'wholeEndpoint' },
})

/**
 * An assertion, so TypeScript treats the claim as true after the call and callers need no casts. A
 * refused `on` reads: "on" is missing or wrong.
 */
function demand(claim: boolean, field: string): asserts claim {
  if (!claim) throw new Refusal(400, 'bad_request', `"${field}" is missing or wrong`)
}
