// What a strip is to show, as one command to the cloud: a recipe to play, or segments to paint.

import type { StripPaintRange } from './color-show/recipe-builders'
import type { LightStripRecipe } from './color-show/strip-recipe'

/** The cloud takes it only while the strip is still the one that it was made for. */
export type StripCloudIntent = {
  compatibility: StripCompatibility
  /** Only when it comes from a saved effect. */
  sourceEffect?: StripSourceEffect
} & (
  | { operation: 'applyRecipe'; recipe: LightStripRecipe }
  | { operation: 'paintSegments'; ranges: StripPaintRange[] }
)

/** What a recipe or a painting was made for: it fits only a strip that reports the same. */
export type StripCompatibility = { profileRevision: string; activeSegmentCount: number | null }

/** The saved effect that a command's content came from. */
export type StripSourceEffect = { id: string; revision: number }
