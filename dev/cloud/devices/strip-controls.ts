// What the cloud says of a strip on which everything works, and what each command does to it.

import {
  type LightStripRecipe,
  lightHueToLevel,
  lightKelvinToMireds,
  lightPercentToLevel,
  lightStripAbiRevision,
  lightStripPresetCatalog,
  lightStripReferenceCatalog,
  lightStripReferenceRevision,
  musicBuiltIn,
  presetColorsForRevision,
  validateLightStripRecipe,
  validateStripMusicConfig,
} from '../../../src/domain/light'
import { isLightStripColor } from '../../../src/domain/light/strip-color'
import {
  isNumberWithin,
  isPlainRecord,
  isWholeNumberWithin,
  type PlainRecord,
} from '../../../src/domain/plain-values'
import type { Call } from '../call'
import { check, refuse } from '../fields'
import { Refusal } from '../refusal'
import { type BoundDevice, findDevice, type LightState } from './devices'

export const profileRevision = 'rgbw-pixel-100mm.1'

export const activeSegmentCount = 60

const compatibility = { profileRevision, activeSegmentCount }

const musicPresetKeys = [...lightStripPresetCatalog.keys()].filter((key) => key.startsWith('music_'))

export const warmestKelvin = 2_700
export const coldestKelvin = 6_500

/** The scenes that every strip has stored, by group. */
export const storedScenes: Record<number, number[]> = { 0: [1, 2] }

type Strip = BoundDevice & { state: LightState }

export function findStrip(call: Call, yardId: string, deviceId: string): Strip {
  const device = findDevice(call, yardId, deviceId)
  if (device.kind === 'light-strip') return device
  throw new Refusal(404, 'device_not_found', 'This device is no light strip')
}

export function reportedPower({ state, stateVersion, observedAt }: Strip) {
  return { on: state.on, stateVersion, observedAt }
}

export function controlState(strip: Strip) {
  const { level, hue, saturation, mireds, colorMode, recipe } = strip.state
  const { stateVersion, observedAt, thingId, serialNumber } = strip
  const reported = <Value>(value: Value) => ({ value, observedAt })
  return {
    reportedPower: reportedPower(strip),
    reportedLight: {
      stateVersion,
      level: reported(level),
      hue: reported(hue),
      saturation: reported(saturation),
      colorTemperatureMireds: reported(mireds),
      colorMode: reported(colorMode === 'rgb' ? 'hueSaturation' : 'colorTemperature'),
    },
    deviceInformation: { firmwareVersion: '1.4.0', serialNumber, thingId },
    supportedColorModes: ['hueSaturation', 'colorTemperature'],
    segmentControl: { available: true, activeSegmentCount },
    segmentCompatibility: compatibility,
    standardControl: {
      brightness: true,
      hueSaturation: true,
      colorTemperature: { minimumKelvin: warmestKelvin, maximumKelvin: coldestKelvin },
    },
    recipeControl: {
      compatibility,
      canExecute: true,
      canReadRecipe: true,
      doodleAvailable: true,
      abiRevision: lightStripAbiRevision,
    },
    musicControl: { available: true, abiRevision: lightStripAbiRevision },
    presetControl: {
      catalogRevision: lightStripReferenceRevision,
      availableKeys: [...lightStripReferenceCatalog.keys(), ...musicPresetKeys],
    },
    sceneQueryControl: { available: true, groups: Object.keys(storedScenes).map(Number) },
    colorShow: { stopAvailable: true, endpointId: '1', active: recipe !== null, observedAt, stateVersion },
  }
}

/** What a strip is after the command; the parameters are checked on the way. */
export function stripChange(operation: string, parameters: PlainRecord): Partial<LightState> {
  const { on, brightness, color, ranges, recipe, configuration } = parameters
  switch (operation) {
    case 'setPower':
      demand(typeof on === 'boolean', 'on')
      return { on }
    case 'setBrightness':
      demand(isNumberWithin(brightness, 0, 100), 'brightness')
      return { level: lightPercentToLevel(brightness) }
    case 'setGlobalColor':
      return colorChange(color)
    case 'paintSegments':
      demand(Array.isArray(ranges) && ranges.length > 0 && ranges.every(isPaintedRange), 'ranges')
      return { on: true, recipe: null }
    case 'applyPreset':
      return play(recipeOf(presetUnit(parameters)))
    case 'applyRecipe':
      return play(recipe)
    case 'configureMusic':
      demand(validateStripMusicConfig(configuration), 'configuration')
      return play(recipeOf(musicBuiltIn(configuration)))
    case 'stopColorShow':
      return { recipe: null }
    default:
      throw new Refusal(400, 'bad_request', `Unknown operation: ${operation}`)
  }
}

/** Designs are made for one kind of strip and one number of segments. */
export function compatibleStrip(value: unknown) {
  const fits =
    isPlainRecord(value) &&
    value.profileRevision === profileRevision &&
    value.activeSegmentCount === activeSegmentCount
  if (!fits) throw new Refusal(409, 'recipe_topology_or_profile_changed', 'Made for another strip')
}

function play(recipe: unknown): Partial<LightState> {
  refuse(validateLightStripRecipe(recipe, activeSegmentCount))
  return { on: true, recipe: recipe as LightStripRecipe }
}

function colorChange(color: unknown): Partial<LightState> {
  demand(isLightStripColor(color) && color.mode !== 'xy', 'color')
  const level = lightPercentToLevel(color.brightnessPercent)
  if (color.mode === 'colorTemperature') {
    return { level, colorMode: 'cct', mireds: lightKelvinToMireds(color.kelvin), recipe: null }
  }
  const hue = lightHueToLevel(color.hueDegrees)
  return {
    level,
    colorMode: 'rgb',
    hue,
    saturation: lightPercentToLevel(color.saturationPercent),
    recipe: null,
  }
}

function isPaintedRange(range: unknown): boolean {
  if (!isPlainRecord(range)) return false
  const { startIndex, segmentCount, color } = range
  return (
    isWholeNumberWithin(startIndex, 0, activeSegmentCount) &&
    isWholeNumberWithin(segmentCount, 1, activeSegmentCount - startIndex) &&
    isLightStripColor(color)
  )
}

function presetUnit({ key, catalogRevision, speed, intensity, direction, customColor = null }: PlainRecord) {
  const preset = lightStripReferenceCatalog.get(String(key))
  if (!preset || catalogRevision !== lightStripReferenceRevision) {
    throw new Refusal(400, 'preset_catalog_revision', 'The strip has no such preset')
  }
  const { effect, variant } = preset
  const colors = check(() =>
    presetColorsForRevision(String(key), customColor as string | null, lightStripReferenceRevision),
  )
  return { payloadVersion: 1, effect, variant, speed, intensity, direction, paletteId: 0, colors }
}

const recipeOf = (parameters: { effect: unknown }) => ({
  schemaVersion: 1,
  abiRevision: lightStripAbiRevision,
  loopType: parameters.effect === 'Music' ? 'Once' : 'Loop',
  units: [{ kind: 'builtIn', parameters }],
  target: { scope: 'wholeEndpoint' },
})

function demand(claim: boolean, field: string): asserts claim {
  if (!claim) throw new Refusal(400, 'bad_request', `"${field}" is missing or wrong`)
}
