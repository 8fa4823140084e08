// Checks a command against what the light can do now, and sends it.

import type { LightCommandAccepted, LightControlState } from '../../cloud'
import {
  GardenError,
  isNumberWithin,
  isWholeNumberWithin,
  lightStripAbiRevision,
  presetColorsForRevision,
  presetDefinition,
  presetEditable,
  type StripCompatibility,
  validateLightStripRecipe,
  validateStripMusicConfig,
} from '../../domain'
import type { ApplyPresetIntent, GlobalLightColor, LightCommandRequest, LightIntent } from '../light-command'
import { demand, offered, type StripCloud } from './garden-cloud'

/**
 * Picks the one member of the intent union that has this operation, so each check below sees just
 * the fields of its own command.
 */
type Intent<Operation extends LightIntent['operation']> = Extract<LightIntent, { operation: Operation }>

/** Nothing is sent unless every check has passed. */
export function writeIntent(
  light: StripCloud,
  state: LightControlState,
  { yardId, deviceId, requestId, intent }: LightCommandRequest,
): Promise<LightCommandAccepted> {
  // These three ids go with each command, whichever branch sends it.
  const strip = { yardId, deviceId, requestId }
  switch (intent.operation) {
    // Power needs no capability check, in line with `capabilitiesOf`, which reports it as true for
    // each light.
    case 'setPower':
      return light.setPower({ ...strip, on: intent.on })

    case 'setBrightness': {
      // The method is taken off the client and later called as a plain function, so a client must
      // not rely on `this` in its optional methods.
      const setBrightness = offered(light.setBrightness)
      demand(state.standardControl?.brightness, 'capability_unavailable')
      demand(isNumberWithin(intent.brightness, 0, 100), 'bad_request')
      return setBrightness({ ...strip, brightness: intent.brightness })
    }
    case 'setGlobalColor': {
      const setGlobalColor = offered(light.setGlobalColor)
      demandColor(intent.color, state)
      return setGlobalColor({ ...strip, color: intent.color })
    }
    case 'paintSegments': {
      demandRanges(intent, state)
      const { ranges, compatibility, sourceEffect } = intent
      return light.paintSegments({
        ...strip,
        ranges,
        ...(sourceEffect && { sourceEffect }),
        ...(compatibility && { compatibility }),
      })
    }
    case 'applyPreset': {
      const applyPreset = offered(light.applyPreset)
      // The revision sent is the one the light reports, so the command names a catalog even when
      // the intent left it out.
      const catalogRevision = demandPreset(intent, state)
      const { key, speed, intensity, direction, customColor = null, sensitivity } = intent
      // Sensitivity is tested against undefined, so a value of 0 would still be sent. When it is
      // absent, the key is left out altogether.
      const parameters = {
        speed,
        intensity,
        direction,
        customColor,
        ...(sensitivity !== undefined && { sensitivity }),
      }
      return applyPreset({ ...strip, key, catalogRevision, parameters })
    }
    case 'configureMusic': {
      const { configureMusic } = light
      // A light without music control gives two undefined values here, which the check below
      // refuses.
      const { available, abiRevision } = state.musicControl ?? {}
      const canFollow = available && abiRevision === lightStripAbiRevision
      demand(configureMusic && canFollow, 'capability_unavailable')
      demand(validateStripMusicConfig(intent.configuration), 'bad_request')
      return configureMusic({ ...strip, configuration: intent.configuration })
    }
    case 'applyRecipe': {
      const { applyRecipe } = light
      demand(applyRecipe, 'capability_unavailable')
      demandRecipe(intent, state)
      const { recipe, compatibility, sourceEffect } = intent
      return applyRecipe({ ...strip, recipe, compatibility, ...(sourceEffect && { sourceEffect }) })
    }
    case 'stopColorShow': {
      const stopColorShow = offered(light.stopColorShow)
      demand(state.colorShow?.stopAvailable, 'capability_unavailable')
      return stopColorShow(strip)
    }
  }
}

function demandColor(color: GlobalLightColor, { standardControl }: LightControlState) {
  // Brightness is part of both colour modes, so it is checked before they part.
  demand(isNumberWithin(color.brightnessPercent, 0, 100), 'bad_request')
  if (color.mode === 'hueSaturation') {
    demand(standardControl?.hueSaturation, 'capability_unavailable')
    const isColor =
      isNumberWithin(color.hueDegrees, 0, 360) && isNumberWithin(color.saturationPercent, 0, 100)
    // The return keeps a hue colour from running on into the colour temperature checks.
    return demand(isColor, 'bad_request')
  }
  // The limits are the light's own. With a reported range of 2000 to 6500, a request for 7000 is a
  // bad request. The range has to be demanded first, because its two ends are read next.
  const range = standardControl?.colorTemperature
  demand(range, 'capability_unavailable')
  demand(isNumberWithin(color.kelvin, range.minimumKelvin, range.maximumKelvin), 'bad_request')
}

function demandRanges(
  { ranges, compatibility }: Intent<'paintSegments'>,
  { segmentCompatibility, segmentControl, supportedColorModes }: LightControlState,
) {
  // An intent may leave out the strip it was made for. If it names one, a changed strip is
  // reported as such before any index is measured against the new length.
  if (compatibility) demandSameStrip(segmentCompatibility, compatibility)
  const { available, activeSegmentCount } = segmentControl
  // At least one active segment is required, which keeps the upper bounds below from falling under
  // zero.
  const canPaint = available && isWholeNumberWithin(activeSegmentCount, 1, Number.MAX_SAFE_INTEGER)
  demand(canPaint, 'capability_unavailable')

  // A range must end within the active segments. With 10 of them and a start at 8, the length may
  // be 1 or 2; a length of 3 would need a segment 10, while the last index is 9.
  const fits = ranges.every(
    ({ startIndex, segmentCount, color }) =>
      isWholeNumberWithin(startIndex, 0, activeSegmentCount - 1) &&
      isWholeNumberWithin(segmentCount, 1, activeSegmentCount - startIndex) &&
      (supportedColorModes as string[]).includes(color.mode),
  )
  // `every` is true for an empty list, so the length needs its own check.
  demand(ranges.length > 0 && fits, 'bad_request')
}

/** Gives the revision of the catalog that the light has. */
function demandPreset(intent: ApplyPresetIntent, { presetControl }: LightControlState): string {
  const { key, catalogRevision, speed, intensity, direction, customColor = null, sensitivity } = intent
  demand(presetControl, 'capability_unavailable')
  const preset = presetDefinition(key, presetControl.catalogRevision)
  // An intent that names no revision accepts the current one. One that names another revision is
  // refused, since its values were chosen from a different catalog.
  const isOffered =
    (catalogRevision === undefined || catalogRevision === presetControl.catalogRevision) &&
    presetControl.availableKeys.includes(key)
  demand(preset?.effect && isOffered, 'capability_unavailable')

  // The usual value passes even when the user may not edit it. For a preset with a usual speed of
  // 55 and no speed bit in `editable`, 55 is allowed and 56 is not; with the bit set, whole
  // numbers from 0 to 100 are.
  const isAllowed = (value: number, usual: number, bit: number) =>
    isWholeNumberWithin(value, 0, 100) && (value === usual || (preset.editable & bit) !== 0)
  // Only music presets have a sensitivity, and it is fixed.
  demand(sensitivity === preset.sensitivity, 'bad_request')
  demand(isAllowed(speed, preset.speed, presetEditable.speed), 'bad_request')
  demand(isAllowed(intensity, preset.intensity, presetEditable.intensity), 'bad_request')
  demand(preset.directions.includes(direction), 'bad_request')
  try {
    // Called only to see whether it throws; the colours it gives are not used. Whatever the
    // failure, the caller gets a bad request.
    presetColorsForRevision(key, customColor, presetControl.catalogRevision)
  } catch {
    throw new GardenError('bad_request')
  }
  return presetControl.catalogRevision
}

function demandRecipe(
  { recipe, compatibility }: Intent<'applyRecipe'>,
  { recipeControl }: LightControlState,
) {
  // The compatibility must be present as well, because the strip comparison that follows needs
  // something to compare with.
  const canPlay =
    recipeControl?.canExecute &&
    recipeControl.compatibility !== null &&
    recipeControl.abiRevision === lightStripAbiRevision
  demand(canPlay, 'capability_unavailable')
  demandSameStrip(recipeControl.compatibility, compatibility)
  // By now the intended segment count equals the reported one, so the recipe is validated for the
  // strip as it is. An unknown count goes in as undefined instead of null.
  const issue = validateLightStripRecipe(recipe, compatibility.activeSegmentCount ?? undefined)
  demand(issue === null, 'bad_request')
}

function demandSameStrip(reported: StripCompatibility | null | undefined, intended: StripCompatibility) {
  // If nothing was reported, the first comparison fails and the second, which reads `reported`
  // without a guard, isn't reached. Two null segment counts are equal.
  const isSame =
    reported?.profileRevision === intended.profileRevision &&
    reported.activeSegmentCount === intended.activeSegmentCount
  demand(isSame, 'recipe_topology_or_profile_changed')
}
