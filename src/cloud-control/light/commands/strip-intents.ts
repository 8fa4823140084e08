// What a strip is to show for an effect.

import {
  type StripCloudIntent,
  type StripCompatibility,
  type StripEffectDesign,
  type StripEffectRecord,
  stripCloudEffectIssue,
  stripDoodleRecipe,
  stripSegmentRanges,
  validateStripEffectDesign,
} from '../../../domain'

/**
 * For a design that isn't a saved effect: the intent names no source. The design is checked as a
 * whole before its segments are compared with the strip.
 */
export function stripDesignIntent(
  design: StripEffectDesign,
  compatibility: StripCompatibility,
): StripCloudIntent {
  const issue = validateStripEffectDesign(design)
  if (issue) throw new Error(issue)
  return intentOf(design, { compatibility })
}

export function stripEffectIntent(
  effect: StripEffectRecord,
  compatibility: StripCompatibility,
): StripCloudIntent {
  const issue = stripCloudEffectIssue(effect)
  if (issue) throw new Error(`effect_read_only:${issue}`)

  const { id, revision, profileRevision, activeSegmentCount = null, content } = effect
  // Null means that the effect isn't tied to a profile and may go to any.
  if (profileRevision !== null && profileRevision !== compatibility.profileRevision) {
    throw new Error('effect_profile_changed')
  }
  // A record without a count skips this check, but intentOf still compares the count of a segment
  // or doodle design.
  if (activeSegmentCount !== null) demandSegmentCount(activeSegmentCount, compatibility)
  return intentOf(content, { compatibility, sourceEffect: { id, revision } })
}

/** Phones can send whatever a saved effect asks for. */
export const mobileStripEffectIntent = stripEffectIntent

function intentOf(
  design: StripEffectDesign,
  origin: Pick<StripCloudIntent, 'compatibility' | 'sourceEffect'>,
): StripCloudIntent {
  // Returns before the count is checked, as a recipe design has none.
  if (design.kind === 'recipe') return { operation: 'applyRecipe', ...origin, recipe: design.recipe }

  demandSegmentCount(design.segmentCount, origin.compatibility)
  if (design.kind === 'segment') {
    return { operation: 'paintSegments', ...origin, ranges: stripSegmentRanges(design) }
  }
  // What is left is a doodle, which reaches the strip as a recipe too.
  const { canvas, effect, speed } = design
  return { operation: 'applyRecipe', ...origin, recipe: stripDoodleRecipe(canvas, effect, speed) }
}

/**
 * The counts must be equal, so a design for 50 segments fits neither 49 nor 60, nor a strip whose
 * count is null.
 */
function demandSegmentCount(segmentCount: number, { activeSegmentCount }: StripCompatibility) {
  if (segmentCount !== activeSegmentCount) throw new Error('effect_topology_changed')
}
