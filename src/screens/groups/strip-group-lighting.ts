// The lighting that a group of light strips starts with: only what every member can show.

import type { LightControlState } from '../../cloud'
import { mobileStripEffectIntent } from '../../cloud-control'
import { supportedLightCctRange } from '../../device-control'
import {
  isNumberWithin,
  type LightStripColor,
  type LightStripDirection,
  type LocalDevice,
  lightStripReferenceRevision,
  presetDefinition,
  presetParametersForRevision,
  type StripEffectRecord,
  stripCloudEffectIssue,
} from '../../domain'
import { LIGHT_SCENE_CATALOG, type LightSceneCatalogEntry } from '../../light-protocol'

/**
 * An ability counts only if each member has it; one strip without it takes it from the group.
 */
export type StripGroupLightingCapabilities = {
  /** Every member's state is known. */
  ready: boolean
  brightness: boolean
  rgb: boolean
  /**
   * Null where the members' ranges do not overlap, or where one has no range.
   */
  temperature: { minimumKelvin: number; maximumKelvin: number } | null
  /** In the catalog's order. */
  scenes: readonly LightSceneCatalogEntry[]
}

/** At most one brightness, and at most one of the others. */
export type StripLightingIntent =
  | { operation: 'setBrightness'; brightness: number }
  | { operation: 'setGlobalColor'; color: LightStripColor }
  | {
      operation: 'applyPreset'
      key: string
      /**
       * Has to equal the reference revision, or isPossiblePreset refuses the preset.
       */
      catalogRevision: string
      speed: number
      intensity: number
      direction: LightStripDirection
      /** As #RRGGBB. */
      customColor?: string | null
    }

/**
 * Null stands for a strip whose state is not known.
 */
type ControlStates = readonly (LightControlState | null)[]

/**
 * One answer for no strips, too few states and unread strips alike, so callers only have to look
 * at `ready`.
 */
const nothingKnown: StripGroupLightingCapabilities = {
  ready: false,
  brightness: false,
  rgb: false,
  temperature: null,
  scenes: [],
}

/** Takes the states in the strips' order. */
export function commonStripGroupLightingCapabilities(
  strips: readonly Pick<LocalDevice, 'id'>[],
  states: ControlStates,
): StripGroupLightingCapabilities {
  const known = states.filter((state) => state !== null)
  // Dropping nulls makes an unread strip visible as a difference in length: two strips with one
  // state and one null give 1 against 2. No strips must be refused here, because `every` is true
  // for an empty list and would grant all abilities.
  if (strips.length === 0 || known.length !== strips.length || states.length !== strips.length) {
    return nothingKnown
  }
  // A missing standardControl or presetControl counts as not able. Scenes also need the reference
  // revision, since stripSceneLightingIntent takes their parameters from it.
  return {
    ready: true,
    brightness: known.every(({ standardControl }) => standardControl?.brightness === true),
    rgb: known.every(({ standardControl }) => standardControl?.hueSaturation === true),
    temperature: commonTemperature(known),
    scenes: LIGHT_SCENE_CATALOG.filter(({ key }) =>
      known.every(
        ({ presetControl }) =>
          presetControl?.catalogRevision === lightStripReferenceRevision &&
          presetControl.availableKeys.includes(key),
      ),
    ),
  }
}

/**
 * The overlap of all ranges: the highest minimum and the lowest maximum. 2700 to 6500 and 3000 to
 * 5000 give 3000 to 5000, while 2000 to 3000 and 4000 to 6000 give 4000 above 3000, so null. A
 * member without a range contributes infinities that can never overlap.
 */
function commonTemperature(states: readonly LightControlState[]) {
  const ranges = states.map(({ standardControl }) =>
    supportedLightCctRange(standardControl?.colorTemperature),
  )
  const minimumKelvin = Math.max(...ranges.map((range) => range?.minimumKelvin ?? Number.POSITIVE_INFINITY))
  const maximumKelvin = Math.min(...ranges.map((range) => range?.maximumKelvin ?? Number.NEGATIVE_INFINITY))
  return minimumKelvin <= maximumKelvin ? { minimumKelvin, maximumKelvin } : null
}

const usualBrightness = 50

/** Null where the members have nothing in common. */
export function stripGroupLightingDefault(
  capabilities: StripGroupLightingCapabilities,
): StripLightingIntent[] | null {
  const { ready, brightness, rgb, temperature, scenes } = capabilities
  if (!ready) return null
  const [scene] = scenes
  // White is preferred, then red, then the first shared scene. Strips that share 3000 to 5000
  // kelvin and brightness start with a brightness of 50 and white of 3000 kelvin, also at 50.
  const look = temperature
    ? whiteIntent(temperature.minimumKelvin, usualBrightness)
    : rgb
      ? colorIntent({ hueDegrees: 0, saturationPercent: 100 }, usualBrightness)
      : scene && stripSceneLightingIntent(scene)
  const intents: StripLightingIntent[] = [
    ...(brightness ? [{ operation: 'setBrightness', brightness: usualBrightness } as const] : []),
    ...(look ? [look] : []),
  ]
  // An empty list would not pass stripGroupLightingIsValid, so it is turned into null.
  return intents.length > 0 ? intents : null
}

export const whiteIntent = (kelvin: number, brightnessPercent: number): StripLightingIntent => ({
  operation: 'setGlobalColor',
  color: { mode: 'colorTemperature', kelvin, brightnessPercent },
})

/**
 * Saturation is a percentage here, unlike the wheel's range of 0 to 1.
 */
export const colorIntent = (
  color: { hueDegrees: number; saturationPercent: number },
  brightnessPercent: number,
): StripLightingIntent => ({
  operation: 'setGlobalColor',
  color: { mode: 'hueSaturation', ...color, brightnessPercent },
})

/**
 * Leaves customColor out, which isPossiblePreset accepts.
 */
export function stripSceneLightingIntent({ key }: Pick<LightSceneCatalogEntry, 'key'>): StripLightingIntent {
  const { speed, intensity, direction } = presetParametersForRevision(key, lightStripReferenceRevision)
  return {
    operation: 'applyPreset',
    key,
    catalogRevision: lightStripReferenceRevision,
    speed,
    intensity,
    direction,
  }
}

export function stripGroupLightingIsValid(
  capabilities: StripGroupLightingCapabilities,
  intents: readonly StripLightingIntent[] | null,
): boolean {
  if (!capabilities.ready || !intents?.length) return false
  // Whatever is not a brightness counts as a look. Brightness with a colour passes, as 2 - 1 is 1;
  // a colour with a scene fails, as 2 - 0 is 2. The order of the intents does not matter.
  const brightnessCount = intents.filter(({ operation }) => operation === 'setBrightness').length
  return (
    brightnessCount <= 1 &&
    intents.length - brightnessCount <= 1 &&
    intents.every((intent) => isPossible(intent, capabilities))
  )
}

function isPossible(intent: StripLightingIntent, capabilities: StripGroupLightingCapabilities): boolean {
  switch (intent.operation) {
    case 'setBrightness':
      return capabilities.brightness && isNumberWithin(intent.brightness, 1, 100)
    case 'setGlobalColor':
      return isPossibleColor(intent.color, capabilities)
    case 'applyPreset':
      return isPossiblePreset(intent, capabilities)
    default:
      // Types are not checked at run time, so an unknown operation is refused instead of falling
      // through.
      return false
  }
}

function isPossibleColor(
  color: LightStripColor,
  { rgb, temperature }: StripGroupLightingCapabilities,
): boolean {
  // A colour carries its own brightness, which must be in range even where the group shares no
  // separate brightness control.
  if (!isNumberWithin(color.brightnessPercent, 1, 100)) return false
  switch (color.mode) {
    case 'colorTemperature':
      return (
        temperature !== null &&
        isNumberWithin(color.kelvin, temperature.minimumKelvin, temperature.maximumKelvin)
      )
    case 'hueSaturation':
      return (
        rgb && isNumberWithin(color.hueDegrees, 0, 360) && isNumberWithin(color.saturationPercent, 0, 100)
      )
    default:
      return false
  }
}

function isPossiblePreset(
  preset: Extract<StripLightingIntent, { operation: 'applyPreset' }>,
  { scenes }: StripGroupLightingCapabilities,
): boolean {
  const { key, catalogRevision, speed, intensity, direction, customColor } = preset
  const definition = presetDefinition(key, lightStripReferenceRevision)
  // The scene must be shared by the members and also defined in the reference revision, because
  // the allowed directions come from that definition. A custom colour may be absent or null, but
  // otherwise needs six digits: #FFAA00 passes and #FA0 does not.
  return (
    catalogRevision === lightStripReferenceRevision &&
    scenes.some((scene) => scene.key === key) &&
    definition !== null &&
    isNumberWithin(speed, 0, 100) &&
    isNumberWithin(intensity, 0, 100) &&
    definition.directions.includes(direction) &&
    (customColor === undefined || customColor === null || /^#[\da-f]{6}$/i.test(customColor))
  )
}

/** An effect was made for one shape of strip, so every member must have that shape. */
export function stripGroupSavedEffectIsValid(
  strips: readonly Pick<LocalDevice, 'id'>[],
  states: ControlStates,
  effect: StripEffectRecord,
): boolean {
  // The empty case has to be caught here, since `every` below would accept it.
  if (strips.length === 0 || states.length !== strips.length || stripCloudEffectIssue(effect)) return false
  return states.every((state) => {
    // Segment effects and the other kinds are matched against different compatibility data. An
    // unread strip has neither and so refuses the effect.
    const compatibility =
      effect.content.kind === 'segment' ? state?.segmentCompatibility : state?.recipeControl?.compatibility
    if (!compatibility) return false
    try {
      // The result is dropped. The conversion runs only to learn whether it throws for this strip.
      mobileStripEffectIntent(effect, compatibility)
      return true
    } catch {
      return false
    }
  })
}
