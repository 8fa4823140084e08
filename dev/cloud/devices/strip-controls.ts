// What the cloud says of a strip on which everything works.

import type { CloudColorMode, LightControlState } from '../../../src/cloud'
import {
  isPlainRecord,
  type LightStripRecipe,
  lightStripAbiRevision,
  lightStripBuiltInFingerprint,
  lightStripPresetCatalog,
  lightStripReferenceCatalog,
  lightStripReferenceRevision,
  stripRecipeFingerprint,
  toDeviceColor,
} from '../../../src/domain'
import type { Call } from '../call'
import { Refusal } from '../refusal'
import { type BoundDevice, findDevice, type LightState } from './devices'

/**
 * Together with the segment count this is the identity that `compatibleStrip` demands. Designs
 * that carry another value are refused.
 */
export const profileRevision = 'rgbw-pixel-100mm.1'

/**
 * Also the limit for painted ranges and recipes: segments are numbered from 0 to 59.
 */
export const activeSegmentCount = 60

const compatibility = { profileRevision, activeSegmentCount }

/**
 * Music presets are picked out by the prefix of their key and offered after those of the reference
 * catalogue.
 */
const musicPresetKeys = [...lightStripPresetCatalog.keys()].filter((key) => key.startsWith('music_'))

/**
 * These limits are only reported to the client, in `controlState`; nothing in this module enforces
 * them.
 */
export const warmestKelvin = 2_700
export const coldestKelvin = 6_500

/** The scenes that every strip has stored, by group. */
export const storedScenes: Record<number, number[]> = { 0: [1, 2] }

type Strip = BoundDevice & { state: LightState }

/**
 * Besides finding the device this narrows its type, so callers can read `state` as that of a
 * light. A device of another kind is answered with a 404, like one that doesn't exist.
 */
export function findStrip(call: Call, yardId: string, deviceId: string): Strip {
  const device = findDevice(call, yardId, deviceId)
  if (device.kind === 'light-strip') return device
  throw new Refusal(404, 'device_not_found', 'This device is no light strip')
}

/** What the strip shows: part of its state, and of every answer on how a command is getting on. */
export function stripReports({ state, stateVersion, observedAt }: Strip) {
  // Hue, saturation and mireds are all reported, whichever is in use; `colorMode` tells which of
  // them counts.
  const { on, level, hue, saturation, mireds, colorMode, recipe, isPainted } = state
  const reported = <Value>(value: Value) => ({ value, observedAt })
  // Painted segments count as a show even though they have no recipe. After painting, `active` is
  // therefore true while both fingerprints are null.
  const show = { endpointId: '1', active: isPainted || recipe !== null, stateVersion }
  return {
    reportedPower: { on, stateVersion, observedAt },
    reportedLight: {
      stateVersion,
      level: reported(level),
      hue: reported(hue),
      saturation: reported(saturation),
      colorTemperatureMireds: reported(mireds),
      colorMode: reported<CloudColorMode>(colorMode === 'rgb' ? 'hueSaturation' : 'colorTemperature'),
    },
    colorShow: { ...show, stopAvailable: true, observedAt },
    recipeReport: {
      ...show,
      profileRevision,
      fingerprint: recipe && stripRecipeFingerprint(recipe),
      observedAt,
    },
    presetReport: {
      ...show,
      profileRevision,
      fingerprint: recipe && builtInFingerprint(recipe),
      inputSource: 'device' as const,
      observedAt: { active: observedAt, loop: observedAt, sequence: observedAt, target: observedAt },
    },
  }
}

/**
 * Looks at the first unit alone. A recipe without units, or one whose first unit isn't built in,
 * has no such fingerprint.
 */
export function builtInFingerprint({ units: [unit] }: LightStripRecipe): string | null {
  if (unit?.kind !== 'builtIn') return null
  const { parameters } = unit
  // The colours are converted to the device's form first, so the fingerprint describes what the
  // strip holds and not the colours as they were written.
  return lightStripBuiltInFingerprint({ ...parameters, colors: parameters.colors.map(toDeviceColor) })
}

/**
 * Combines the live reports with fixed abilities. Only the reports and the device information
 * depend on the strip, so every strip offers the same controls. `satisfies` checks the answer
 * against the client's type without widening it.
 */
export function controlState(strip: Strip) {
  const { thingId, serialNumber } = strip
  // `storedScenes` is keyed by group number, but object keys are strings, so `Object.keys` gives
  // "0" and `Number` turns it back into 0.
  return {
    ...stripReports(strip),
    deviceInformation: { firmwareVersion: '1.4.0', serialNumber, thingId },
    supportedColorModes: ['hueSaturation', 'colorTemperature'],
    segmentControl: { available: true, activeSegmentCount, unavailableReason: null },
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
  } satisfies LightControlState
}

/** Designs are made for one kind of strip and one number of segments. */
export function compatibleStrip(value: unknown) {
  // Both values must match exactly; further members are ignored. The order matters, since members
  // can be read only once the value is known to be a record.
  const fits =
    isPlainRecord(value) &&
    value.profileRevision === profileRevision &&
    value.activeSegmentCount === activeSegmentCount
  // A 409 and not a 400: the request may be well formed, but it doesn't fit this strip. Nothing is
  // returned on success, as this is purely a check.
  if (!fits) throw new Refusal(409, 'recipe_topology_or_profile_changed', 'Made for another strip')
}
