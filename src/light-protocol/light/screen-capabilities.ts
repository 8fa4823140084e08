// What screens may offer for a light, judged from the record that is stored with it. Stored data may lack
// any field or hold nonsense there, so it is put in order first and only then asked.

import { isPlainRecord, isWholeNumber, type PlainRecord } from '../../domain'
import { ColorFeature, hasLightFeature, LightCapabilityFeature } from '../messages/features'
import type { EffectCapabilities } from '../recipes/recipe-model'
import { LIGHT_RECIPE_SCENE_TEMPLATES } from '../recipes/recipe-templates'
import { type LightSceneCatalogEntry, supportedLightScenes } from '../recipes/scene-catalog'
import type { LightColorModel } from './color-model'
import type { LightChannelKind } from './colors'
import {
  type LightControlDomain,
  type ProfileDetail,
  profileSupportsChannels,
  profileSupportsWholeStripCctMix,
} from './hardware-profile'
import { logicalSegmentsForCutUnits, type StripProfile } from './strip-profile'
import type { LightTopology } from './topology'

/**
 * A stored record after it was put in order. Most fields are filled with a default or null where
 * the record held nothing usable. The two optional fields stay absent instead, because their mere
 * presence changes which source the functions below go by.
 */
export type LocalLightCapabilities = {
  firmwareVersion: string | null
  /** Bits of `ColorFeature`. Where it is present, it alone decides. */
  colorFeatureMap?: number
  /**
   * Where present, it wins in `activeSegmentCount` over the count worked out from the topology and
   * the strip profile.
   */
  activeLogicalSegments?: number
  colorModel: LightColorModel
  /**
   * `kind` stays a plain string, since a stored kind isn't compared with the known channel kinds.
   */
  channels: { kind: string; minimum: number; maximum: number }[]
  /** Bit n for the n-th scene of the catalog. */
  supportedSceneBitmap: number
  sceneParameterFeatures: number
  featureBits: number
  maxSupportedLogicalSegments: number
  /**
   * Null as soon as one required number is missing, so a reader never meets a half-filled
   * topology. The same goes for `stripProfile`.
   */
  topology: LightTopology | null
  stripProfile: StripProfile | null
  profileDetail: ProfileDetail | null
  stableHardwareIdentity: boolean
  diyProgramV1: boolean
  /**
   * Not stored under this name: it follows from the recipe feature and the stored effects, as
   * `doodleMode` does.
   */
  musicMode: boolean
  doodleMode: boolean
  phoneMusicInput: boolean
  wifiProvisioning: boolean
}

export type WhiteEmitterKind = Extract<LightChannelKind, 'white' | 'coolWhite' | 'warmWhite' | 'yellow'>

const { hueSaturation, colorTemperature } = ColorFeature

/**
 * Accepts anything as the record. What isn't a plain record counts as an empty one, which gives
 * the colour model 'rgb', no channels, a limit of one segment and null for the topology and both
 * profiles.
 */
export function localLightCapabilities(device: { capabilities: unknown }): LocalLightCapabilities {
  const stored = isPlainRecord(device.capabilities) ? device.capabilities : {}
  const { firmwareVersion, colorFeatureMap, activeLogicalSegments, colorModel } = stored
  const featureBits = finiteOr(stored.featureBits, 0)
  // Gates the scenes as well as the music and doodle modes: without this feature, stored scenes
  // and effects count for nothing.
  const hasRecipes = hasLightFeature({ featureBits }, LightCapabilityFeature.builtinRecipe)
  const effects = effectCapabilities(stored.effects)
  // Used only where the record has no finite scene bitmap. A stored 0 is finite, so it stays 0 and
  // isn't replaced by the derived one.
  const derivedBitmap = effects ? recipeTemplateBitmap(effects) : 0
  // Compares with undefined because 0 is a valid highest variant: `{ music: 0 }` still means that
  // the light has the effect.
  const supportsEffect = (effect: 'music' | 'doodle') =>
    hasRecipes && effects?.maximumVariants[effect] !== undefined

  // Spreading `false` adds no key, so an optional field without a stored number is truly absent.
  // `>>> 0` makes the bitmap an unsigned 32-bit number: a stored -1 becomes 4294967295. The stored
  // flags count only when they are exactly `true`; 1 or 'true' gives false.
  return {
    firmwareVersion: typeof firmwareVersion === 'string' ? firmwareVersion.trim() || null : null,
    ...(typeof colorFeatureMap === 'number' && { colorFeatureMap }),
    ...(typeof activeLogicalSegments === 'number' && { activeLogicalSegments }),
    colorModel: colorModel === 'rgbw' || colorModel === 'rgbww' ? colorModel : 'rgb',
    channels: storedChannels(stored.channels),
    supportedSceneBitmap: hasRecipes ? finiteOr(stored.supportedSceneBitmap, derivedBitmap) >>> 0 : 0,
    sceneParameterFeatures: finiteOr(stored.sceneParameterFeatures, 0),
    featureBits,
    maxSupportedLogicalSegments: finiteOr(stored.maxSupportedLogicalSegments, 1),
    topology: storedTopology(stored.topology),
    stripProfile: storedStripProfile(stored.stripProfile),
    profileDetail: isProfileDetail(stored.profileDetail) ? stored.profileDetail : null,
    stableHardwareIdentity: stored.stableHardwareIdentity === true,
    diyProgramV1: stored.diyProgramV1 === true,
    musicMode: supportsEffect('music'),
    doodleMode: supportsEffect('doodle'),
    phoneMusicInput: hasLightFeature({ featureBits }, LightCapabilityFeature.phoneMusicInput),
    wifiProvisioning: hasLightFeature({ featureBits }, LightCapabilityFeature.wifiProvisioning),
  }
}

/**
 * NaN, the infinities and numbers kept as text, such as '5', give the fallback. Negative numbers
 * and fractions pass, so a caller that can't use them has to check further.
 */
function finiteOr(value: unknown, fallback: number): number {
  return typeof value === 'number' && Number.isFinite(value) ? value : fallback
}

function storedChannels(value: unknown): LocalLightCapabilities['channels'] {
  if (!Array.isArray(value)) return []
  // An empty array drops the entry, so one bad channel doesn't cost the others: `[{ kind: 'red' },
  // 7]` gives a single red channel from 0 to 255.
  return value.flatMap((channel) => {
    if (!isPlainRecord(channel) || typeof channel.kind !== 'string') return []
    const { kind, minimum, maximum } = channel
    return [{ kind, minimum: finiteOr(minimum, 0), maximum: finiteOr(maximum, 255) }]
  })
}

/**
 * Null when there is no table of variants at all. Inside a table, just the bad entries go: `{
 * music: 2, doodle: -1 }` keeps `music: 2`, and doodle then counts as an effect that the light
 * lacks.
 */
function effectCapabilities(value: unknown): EffectCapabilities | null {
  if (!isPlainRecord(value) || !isPlainRecord(value.maximumVariants)) return null
  const variants = Object.entries(value.maximumVariants).filter(
    (entry): entry is [string, number] => isWholeNumber(entry[1]) && entry[1] >= 0,
  )
  return { maximumVariants: Object.fromEntries(variants) }
}

/**
 * Fields that must be known fall back to -1, which makes `allKnown` refuse the whole topology.
 * Flags and remaining seconds fall back to 0, so their absence does no harm; a negative number
 * stored there still does.
 */
function storedTopology(value: unknown): LightTopology | null {
  if (!isPlainRecord(value)) return null
  return allKnown({
    stripProfileId: finiteOr(value.stripProfileId, -1),
    maxCutUnits: finiteOr(value.maxCutUnits, -1),
    committedCutUnits: finiteOr(value.committedCutUnits, -1),
    effectiveCutUnits: finiteOr(value.effectiveCutUnits, -1),
    flags: finiteOr(value.flags, 0),
    previewRemainingSeconds: finiteOr(value.previewRemainingSeconds, 0),
    topologyRevision: finiteOr(value.topologyRevision, -1),
  })
}

/**
 * Works like `storedTopology`, with 0 for missing flags alone. `colorModel` is the numeric code of
 * a strip profile here, not the text that the capabilities hold under the same name.
 */
function storedStripProfile(value: unknown): StripProfile | null {
  if (!isPlainRecord(value)) return null
  return allKnown({
    id: finiteOr(value.id, -1),
    driverProfileId: finiteOr(value.driverProfileId, -1),
    colorModel: finiteOr(value.colorModel, -1),
    logicalSegmentsPerCutUnit: finiteOr(value.logicalSegmentsPerCutUnit, -1),
    physicalLedsPerLogicalSegment: finiteOr(value.physicalLedsPerLogicalSegment, -1),
    cutUnitLengthTenthMillimeter: finiteOr(value.cutUnitLengthTenthMillimeter, -1),
    flags: finiteOr(value.flags, 0),
  })
}

/** A number below 0 stands for one that isn't known. */
function allKnown<Fields extends Record<string, number>>(fields: Fields): Fields | null {
  // 0 has to pass: it is a real topology revision, and as segments per cut unit it marks a strip
  // that is one segment.
  return Object.values(fields).every((value) => value >= 0) ? fields : null
}

/**
 * Checks just the two lists and that each channel is a record, as the functions below read
 * `domain` and `kind` from the channels. Other fields keep whatever was stored.
 */
function isProfileDetail(value: unknown): value is PlainRecord & ProfileDetail {
  return (
    isPlainRecord(value) &&
    Array.isArray(value.buses) &&
    Array.isArray(value.channels) &&
    value.channels.every(isPlainRecord)
  )
}

/** The scenes whose effects the light has. */
export function recipeTemplateBitmap({ maximumVariants }: EffectCapabilities): number {
  // Scene `id` owns bit `id - 1`. The power of two keeps the sum positive where a shift would not:
  // id 32 adds 2147483648. Adding instead of or-ing relies on no id occurring twice in the
  // templates.
  let bitmap = 0
  for (const { id, recipe } of LIGHT_RECIPE_SCENE_TEMPLATES) {
    const [unit] = recipe.units
    // Only the first unit of a recipe decides. The -1 makes an effect that the light lacks fail
    // even for variant 0; with a highest variant of 2, a template with variant 2 counts and one
    // with variant 3 doesn't.
    if (unit && (maximumVariants[unit.effect] ?? -1) >= unit.variant) bitmap += 2 ** (id - 1)
  }
  return bitmap
}

export const supportedScenesFor = (capabilities: LocalLightCapabilities): LightSceneCatalogEntry[] =>
  supportedLightScenes(capabilities.supportedSceneBitmap)

/** The number of logical segments that a screen works with. */
export function activeSegmentCount(capabilities: LocalLightCapabilities): number {
  const { activeLogicalSegments, topology, stripProfile, maxSupportedLogicalSegments } = capabilities
  // The lower bound is applied last, so the result is at least 1 even where the count or the limit
  // is 0.
  const limited = (count: number) => Math.max(1, Math.min(count, maxSupportedLogicalSegments))
  if (activeLogicalSegments !== undefined) return limited(activeLogicalSegments)
  if (!topology || !stripProfile) return 1
  // Takes the effective length, so a running preview counts. With 40 cut units of one segment each
  // and a limit of 30, the result is 30.
  return limited(logicalSegmentsForCutUnits(stripProfile, topology.effectiveCutUnits))
}

const rgbKinds = ['red', 'green', 'blue'] as const

/**
 * Without a feature map and a profile, colour is assumed. With a profile, red, green and blue must
 * all be in the same domain; two per segment and one global don't add up to colour.
 */
export function supportsRgbColor({ colorFeatureMap, profileDetail }: LocalLightCapabilities): boolean {
  if (colorFeatureMap !== undefined) return (colorFeatureMap & hueSaturation) !== 0
  if (!profileDetail) return true
  return (
    profileSupportsChannels(profileDetail, 'global', rgbKinds) ||
    profileSupportsChannels(profileDetail, 'perSegment', rgbKinds)
  )
}

/**
 * Unlike `supportsRgbColor`, an unknown profile means no here.
 */
export function supportsSegmentColor({ colorFeatureMap, profileDetail }: LocalLightCapabilities): boolean {
  if (colorFeatureMap !== undefined) return (colorFeatureMap & hueSaturation) !== 0
  return profileDetail !== null && profileSupportsChannels(profileDetail, 'perSegment', rgbKinds)
}

/**
 * One channel per segment is enough, even a white one; colour isn't needed. An unknown profile
 * gives false.
 */
export function supportsSegmentControl({ colorFeatureMap, profileDetail }: LocalLightCapabilities): boolean {
  if (colorFeatureMap !== undefined) return (colorFeatureMap & (hueSaturation | colorTemperature)) !== 0
  return profileDetail?.channels.some((channel) => channel.domain === 'perSegment') ?? false
}

export const supportsGlobalWhite = (capabilities: LocalLightCapabilities): boolean =>
  globalWhiteEmitters(capabilities).length > 0

export function wholeStripColorTemperatureRoute({
  colorFeatureMap,
  profileDetail,
}: LocalLightCapabilities): 'native' | null {
  if (colorFeatureMap !== undefined) return colorFeatureMap & colorTemperature ? 'native' : null
  return profileDetail && profileSupportsWholeStripCctMix(profileDetail) ? 'native' : null
}

/** While the light is ready over Bluetooth, what the cloud offers doesn't count. */
export function effectiveWholeStripColorTemperatureRoute(
  bleReady: boolean,
  capabilities: LocalLightCapabilities | null,
  cloudAvailable: boolean,
): { source: 'ble' | 'cloud' } | null {
  // Without Bluetooth the capabilities aren't looked at, so they may be null here.
  if (!bleReady) return cloudAvailable ? { source: 'cloud' } : null
  return capabilities && wholeStripColorTemperatureRoute(capabilities) ? { source: 'ble' } : null
}

export const globalWhiteEmitters = (capabilities: LocalLightCapabilities): WhiteEmitterKind[] =>
  whiteEmitters(capabilities, 'global')

export const segmentWhiteEmitters = (capabilities: LocalLightCapabilities): WhiteEmitterKind[] =>
  whiteEmitters(capabilities, 'perSegment')

function whiteEmitters(
  { colorFeatureMap, profileDetail }: LocalLightCapabilities,
  domain: LightControlDomain,
): WhiteEmitterKind[] {
  // A feature map empties the list even where the profile names white channels, so
  // `supportsGlobalWhite` is false for such a light.
  if (colorFeatureMap !== undefined || !profileDetail) return []
  const kinds = profileDetail.channels
    .filter((channel) => channel.domain === domain)
    .map((channel) => channel.kind)
    .filter(isWhiteEmitter)
  // Removes repeats and keeps the order of the profile: white, warmWhite, white becomes white,
  // warmWhite.
  return [...new Set(kinds)]
}

/**
 * TypeScript doesn't compare this list with `WhiteEmitterKind`; a kind added to the type must be
 * added here too.
 */
function isWhiteEmitter(kind: LightChannelKind): kind is WhiteEmitterKind {
  return kind === 'white' || kind === 'coolWhite' || kind === 'warmWhite' || kind === 'yellow'
}

/** An emitter that the whole strip shares isn't set for each segment again. */
export function wholeStripWhiteEmitterRouting(capabilities: LocalLightCapabilities) {
  const globalEmitters = globalWhiteEmitters(capabilities)
  // Keeps the two lists disjoint. With white global, and white and warmWhite per segment, only
  // warmWhite is left for the segments.
  const segmentEmitters = segmentWhiteEmitters(capabilities).filter((kind) => !globalEmitters.includes(kind))
  return { emitters: [...globalEmitters, ...segmentEmitters], globalEmitters, segmentEmitters }
}

/** Unknown while the light's features were never read. */
export function lightFeatureSupport(
  { featureBits }: { featureBits?: unknown },
  flag: number,
): 'supported' | 'unsupported' | 'unknown' {
  // Meant for a raw record: `localLightCapabilities` turns missing bits into 0, after which
  // 'unknown' can't come out any more.
  if (typeof featureBits !== 'number' || !Number.isFinite(featureBits)) return 'unknown'
  return hasLightFeature({ featureBits }, flag) ? 'supported' : 'unsupported'
}

/**
 * 0 is a real revision, so callers must compare with null and not test for truth.
 */
export const topologyRevision = (capabilities: LocalLightCapabilities): number | null =>
  capabilities.topology?.topologyRevision ?? null

/** Screens never mix the cloud's view into a light that they drive over Bluetooth. */
export const effectiveCloudLightControlState = <State>(
  bleReady: boolean,
  cloudState: State | null,
): State | null => (bleReady ? null : cloudState)
