/*
 * Merges the capabilities stored with a strip and those its session reports, the session winning
 * field by field. Without a snapshot the stored ones are returned unchanged, and fields the
 * session doesn't report keep their stored value.
 */
import type { LightStripSessionSnapshot } from '../../../device-control'
import type { LocalDevice } from '../../../domain'
import {
  hasLightFeature,
  LightCapabilityFeature,
  type LocalLightCapabilities,
  localLightCapabilities,
  recipeTemplateBitmap,
} from '../../../light-protocol'

/** What was stored with the strip, and in its place what the strip says itself. */
export function capabilitiesNow(
  device: Pick<LocalDevice, 'capabilities'>,
  snapshot: LightStripSessionSnapshot | null,
): LocalLightCapabilities {
  const stored = localLightCapabilities(device)
  if (!snapshot) return stored

  const { activeLogicalSegments, topology, stripProfile, profileDetail } = snapshot
  const { colorFeatureMap, featureBits, maxSupportedLogicalSegments, effects } = snapshot.capabilities
  // The scene bitmap is derived from the reported effects. It becomes 0 when the feature bits lack
  // the built-in recipe, whatever was stored before.
  const playsRecipes = hasLightFeature({ featureBits }, LightCapabilityFeature.builtinRecipe)
  return {
    ...stored,
    colorFeatureMap,
    featureBits,
    maxSupportedLogicalSegments,
    activeLogicalSegments,
    topology,
    stripProfile,
    profileDetail,
    supportedSceneBitmap: playsRecipes ? recipeTemplateBitmap(effects) : 0,
  }
}
