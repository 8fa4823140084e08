// Recipes and paintings that the app made for a strip as it was: they are sent only if it's still the same.

import type { LightControlState } from '../../../cloud'
import {
  holdsEffect,
  isWholeNumberWithin,
  type LightStripRecipe,
  lightStripAbiRevision,
  type StripCompatibility,
  type StripPaintRange,
  validateLightStripRecipe,
} from '../../../domain'
import { demand, readControlState, type StripSender, unavailable, write } from './strip-command'

/** The cloud tells that the strip carried the command out, not what it shows since. */
export const executionOnly = { stateReadback: 'execution-only' } as const

/**
 * The intent carries the compatibility of the strip it was made for. It is compared with a state
 * read just now, so a recipe for 50 segments never goes to a strip that has 60 by then.
 */
export const dispatchStrip: StripSender<'light.strip.execute'> = async (run) => {
  const { light, binding, command } = run
  const { intent } = command.parameters
  const state = await readControlState(light, binding, command)
  const { compatibility, sourceEffect } = intent
  // Without a source effect the key is left out altogether, instead of being sent as undefined.
  const origin = { compatibility, ...(sourceEffect && { sourceEffect }) }

  switch (intent.operation) {
    case 'applyRecipe': {
      const { recipe } = intent
      demandRecipe(recipe, compatibility, state)
      return write(run, (strip) => light.applyRecipe({ ...strip, recipe, ...origin }), {
        resultMetadata: executionOnly,
      })
    }
    case 'paintSegments': {
      const { ranges } = intent
      demandRanges(ranges, compatibility, state)
      return write(run, (strip) => light.paintSegments({ ...strip, ranges, ...origin }), {
        resultMetadata: executionOnly,
      })
    }
    // Reached only by an operation outside the known types. Nothing has been written yet, so the
    // command ends as not started.
    default:
      throw unavailable('light_cloud_action_unsupported')
  }
}

const stripChanged = 'recipe_topology_or_profile_changed'

function demandRecipe(
  recipe: LightStripRecipe,
  compatibility: StripCompatibility,
  { recipeControl }: LightControlState,
) {
  // Also refuses a strip without a recipe control, and lets the lines below read its fields. These
  // three checks come before the recipe's own, so that a changed strip is reported as changed and
  // not as an invalid recipe.
  demand(recipeControl?.canExecute === true, stripChanged)
  demand(recipeControl.abiRevision === lightStripAbiRevision, stripChanged)
  demand(sameCompatibility(recipeControl.compatibility, compatibility), stripChanged)

  // Turns an unknown count from null into undefined, the form in which the validator is given it.
  const activeSegmentCount = compatibility.activeSegmentCount ?? undefined
  demand(validateLightStripRecipe(recipe, activeSegmentCount) === null, 'light_recipe_invalid')
  // Only a recipe that holds a doodle needs the strip to offer doodles.
  demand(recipeControl.doodleAvailable || !holdsEffect(recipe, 'Doodle'), 'light_doodle_unavailable')
}

function demandRanges(
  ranges: StripPaintRange[],
  compatibility: StripCompatibility,
  { segmentControl, segmentCompatibility, supportedColorModes }: LightControlState,
) {
  demand(segmentControl.available, stripChanged)
  demand(sameCompatibility(segmentCompatibility, compatibility), stripChanged)

  const { activeSegmentCount } = segmentControl
  // The room left depends on the start: on 60 segments, a range from 58 may hold 1 or 2. The
  // colour mode must be one that the strip lists.
  const fits = ({ startIndex, segmentCount, color }: StripPaintRange) =>
    isWholeNumberWithin(startIndex, 0, activeSegmentCount - 1) &&
    isWholeNumberWithin(segmentCount, 1, activeSegmentCount - startIndex) &&
    supportedColorModes.includes(color.mode)
  // The length is tested as well, because every() is true for an empty list.
  demand(ranges.length > 0 && ranges.every(fits), 'light_segment_range_invalid')
}

/**
 * A missing report yields undefined, which equals no revision, so the second comparison is reached
 * only with a report at hand.
 */
const sameCompatibility = (reported: StripCompatibility | null | undefined, intended: StripCompatibility) =>
  reported?.profileRevision === intended.profileRevision &&
  reported.activeSegmentCount === intended.activeSegmentCount
