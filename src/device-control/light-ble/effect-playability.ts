/*
 * Judges a design, perhaps with its library record, against one strip's snapshot, and keeps no
 * state between calls. The checks go from the general to the particular: a valid design and
 * record, then the segment count, then what the kind of effect needs. Recipes and doodles both end
 * up as a Bluetooth recipe, which must fit the strip's segments, effects and colours. The first
 * check that fails throws, so the caller gets one code even when several things are wrong.
 */
import {
  isWholeNumber,
  type StripDoodleDesign,
  type StripEffectDesign,
  type StripEffectRecord,
  type StripRecipeDesign,
  stripCloudEffectIssue,
  validateStripEffectDesign,
} from '../../domain'
import {
  ColorFeature,
  type EffectCapabilities,
  hasLightFeature,
  LightCapabilityFeature,
  type RecipeColorSource,
  validateRecipeForActiveSegments,
  validateRecipeForEffectCapabilities,
} from '../../light-protocol'
import { stripDesignBluetoothRecipe } from './recipe-conversion'

/** What decides about effects in the snapshot of a light strip's session. */
export type EffectStripSnapshot = {
  activeLogicalSegments: number
  topology?: object | null
  capabilities: { featureBits: number; colorFeatureMap?: number; effects?: EffectCapabilities }
}

const colorFeatures: Record<RecipeColorSource, number> = {
  hsb: ColorFeature.hueSaturation,
  xy: ColorFeature.xy,
  cct: ColorFeature.colorTemperature,
}

export function bluetoothEffectSegmentCount({
  activeLogicalSegments,
}: Pick<EffectStripSnapshot, 'activeLogicalSegments'>): number {
  // Refuses 0 and fractions, so the comparisons that follow rest on a real length.
  if (!isWholeNumber(activeLogicalSegments) || activeLogicalSegments < 1) {
    throw new Error('effect_topology_changed')
  }
  return activeLogicalSegments
}

/**
 * Throws the code of what keeps this strip, as it is now, from playing the effect. The record is the library's
 * entry, when the design comes from there.
 */
export function validateBluetoothStripEffect(
  design: unknown,
  snapshot: EffectStripSnapshot,
  record?: StripEffectRecord | null,
): asserts design is StripEffectDesign {
  // The record is looked at only when the design has no issue of its own.
  const issue = validateStripEffectDesign(design) ?? (record ? stripCloudEffectIssue(record) : null)
  if (issue) throw new Error(issue)
  if (record?.profileRevision) throw new Error('effect_profile_changed')

  const segmentCount = bluetoothEffectSegmentCount(snapshot)
  const valid = design as StripEffectDesign
  // A recipe has no length, but its record may set one. Null and undefined set none: a doodle for
  // 50 without a record gives [50, undefined], which passes on 50 segments and throws on 60.
  const madeForSegments = [valid.kind === 'recipe' ? null : valid.segmentCount, record?.activeSegmentCount]
  if (madeForSegments.some((count) => count != null && count !== segmentCount)) {
    throw new Error('effect_topology_changed')
  }
  if (valid.kind === 'segment') assertPaintable(snapshot)
  else assertRecipePlayable(valid, segmentCount, snapshot.capabilities)
}

/**
 * A strip that reports no map counts as 0 and shows no source.
 */
export const showsColors = (
  { colorFeatureMap = 0 }: EffectStripSnapshot['capabilities'],
  source: RecipeColorSource,
): boolean => (colorFeatureMap & colorFeatures[source]) !== 0

function assertPaintable({ topology, capabilities }: EffectStripSnapshot) {
  if (!topology || !showsColors(capabilities, 'hsb')) throw new Error('light_segment_unavailable')
}

function assertRecipePlayable(
  design: StripRecipeDesign | StripDoodleDesign,
  segmentCount: number,
  capabilities: EffectStripSnapshot['capabilities'],
) {
  const { effects } = capabilities
  // This holds for doodles too, as they are converted to a recipe below.
  if (!effects || !hasLightFeature(capabilities, LightCapabilityFeature.builtinRecipe)) {
    throw new Error('recipe_bluetooth_unsupported')
  }

  const recipe = stripDesignBluetoothRecipe(design)
  validateRecipeForActiveSegments(recipe, segmentCount)
  validateRecipeForEffectCapabilities(recipe, effects)
  const colors = recipe.units.flatMap((unit) => unit.colors)
  // One colour the strip can't show refuses the whole recipe.
  if (!colors.every(({ source }) => showsColors(capabilities, source))) {
    throw new Error('light_color_unsupported')
  }
}
