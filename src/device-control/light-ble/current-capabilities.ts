/*
 * Lays what a connected strip reports over the stored capabilities. Whatever the snapshot does not
 * cover keeps its stored value.
 */
import type { LocalDevice } from '../../domain'
import {
  hasLightFeature,
  LightCapabilityFeature,
  type LocalLightCapabilities,
  localLightCapabilities,
  recipeTemplateBitmap,
} from '../../light-protocol'
import type { LightStripSessionSnapshot } from './session/snapshot'

/** What a strip can do, as it tells itself while it is connected, else as it was stored. */
export function currentLightCapabilities(
  device: Pick<LocalDevice, 'capabilities'>,
  snapshot: LightStripSessionSnapshot | null,
): LocalLightCapabilities {
  const stored = localLightCapabilities(device)
  // Without a session the stored record is returned unchanged.
  if (!snapshot) return stored

  const { firmwareVersion, activeLogicalSegments, topology, stripProfile, profileDetail } = snapshot
  const { colorFeatureMap, colorModel, channels, featureBits, maxSupportedLogicalSegments, effects } =
    snapshot.capabilities
  // Asks the feature bits of the snapshot, not the stored ones, which may be out of date.
  const has = (feature: number) => hasLightFeature({ featureBits }, feature)
  const playsRecipes = has(LightCapabilityFeature.builtinRecipe)
  // Needs both the recipe feature and an entry for the effect. The comparison with undefined lets
  // an entry of 0 count as well; without the recipe feature the answer is false, whatever entries
  // there are.
  const plays = (effect: 'music' | 'doodle') => playsRecipes && effects.maximumVariants[effect] !== undefined

  return {
    ...stored,
    firmwareVersion,
    colorFeatureMap,
    activeLogicalSegments,
    topology,
    stripProfile,
    profileDetail,
    colorModel,
    channels: [...channels],
    featureBits,
    maxSupportedLogicalSegments,
    supportedSceneBitmap: playsRecipes ? recipeTemplateBitmap(effects) : 0,
    sceneParameterFeatures: 15,
    musicMode: plays('music'),
    doodleMode: plays('doodle'),
    phoneMusicInput: has(LightCapabilityFeature.phoneMusicInput),
  }
}
