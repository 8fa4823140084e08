/*
 * Decides what a new effect of each kind starts as and whether a strip can get one. The segment
 * count is looked up first, then handed to both the permission check and the factory, which treat
 * null and 0 alike. Recipes need no count, segment paintings need one, and doodles need one of at
 * most 100.
 */
import {
  createStripDoodle,
  defaultStripRecipe,
  isUnpainted,
  type StripEffectDesign,
  validateStripEffectDesign,
} from '../../../domain'
import { activeSegmentCount, supportsSegmentControl, topologyRevision } from '../../../light-protocol'
import type { StripEffectApplication, StripEffectContext, StripEffectKind } from './contract'

/**
 * The satisfies clause checks that each entry is a known kind, not that every kind is listed.
 */
export const stripEffectKinds = ['recipe', 'segment', 'doodle'] as const satisfies StripEffectKind[]

const maxDoodleSegments = 100

/** Null while the strip's length isn't known, or doesn't allow it. */
export function createDesign(kind: StripEffectKind, segmentCount: number | null): StripEffectDesign | null {
  if (kind === 'recipe') {
    return { schemaVersion: 1, kind, mode: 'simple', recipe: defaultStripRecipe() }
  }
  if (!segmentCount) return null
  if (kind === 'segment') return { schemaVersion: 1, kind, segmentCount, assignments: [] }
  if (segmentCount > maxDoodleSegments) return null
  const canvas = createStripDoodle(segmentCount)
  return { schemaVersion: 1, kind, segmentCount, canvas, effect: 'breathe', speed: 82 }
}

/** What it lacks. A doodle without any light on it is refused like an empty painting, and with the same words. */
export const designIssue = (design: StripEffectDesign): string | null =>
  validateStripEffectDesign(design) ?? (isUnpainted(design) ? 'effect_segment_shape' : null)

type Target = {
  cloud: Pick<StripEffectContext, 'state'>
  application: Pick<StripEffectApplication, 'local' | 'segmentCount' | 'canCreate'>
}

/** Of the strip for which a new effect is made; null while nobody has told. */
export function newSegmentCount({ cloud, application }: Target, kind: StripEffectKind): number | null {
  const { segmentCompatibility, recipeControl } = cloud.state ?? {}
  // A segment painting skips the count of the recipe profile. The chain below goes on only past
  // null or undefined, so a 0 from an earlier source ends it and is refused later as no count.
  const ofRecipes = kind === 'segment' ? null : recipeControl?.compatibility?.activeSegmentCount
  return (
    application.segmentCount ??
    localSegmentCount(application.local) ??
    ofRecipes ??
    segmentCompatibility?.activeSegmentCount ??
    null
  )
}

function localSegmentCount({ ready, capabilities }: StripEffectApplication['local']): number | null {
  const isKnown =
    ready && capabilities && supportsSegmentControl(capabilities) && topologyRevision(capabilities) !== null
  return isKnown ? activeSegmentCount(capabilities) : null
}

export function canCreateKind(
  { cloud, application }: Target,
  kind: StripEffectKind,
  segmentCount: number | null,
): boolean {
  const { canCreate, local } = application
  // A missing canCreate refuses nothing, while one that is there can refuse recipes too.
  if (canCreate && !canCreate(kind)) return false
  if (kind === 'recipe') return true
  if (!segmentCount) return false
  if (kind === 'segment') return true
  // A canCreate that got this far has already agreed to doodles, so its presence is enough.
  // Without it, the local capabilities or the cloud must say so with an explicit true.
  const knowsDoodles =
    canCreate !== undefined ||
    local.capabilities?.doodleMode === true ||
    cloud.state?.recipeControl?.doodleAvailable === true
  return knowsDoodles && segmentCount <= maxDoodleSegments
}
