/*
 * Adds the limits of the two modes to the general recipe check, which runs last, so a recipe that
 * breaks both is reported by its mode's error code.
 */
import { type BuiltInRecipe, validateBuiltInRecipe } from '../recipes'

/** "simple" is one effect, "mixed" a loop of several. */
export type DiyRecipeMode = 'simple' | 'mixed'

export function validateDiyRecipeMode(mode: DiyRecipeMode, recipe: BuiltInRecipe): void {
  if (recipe.scope !== 'wholeEndpoint') throw new Error('diy_recipe_must_target_whole_endpoint')
  if (mode === 'simple' && recipe.units.length !== 1) throw new Error('diy_simple_requires_one_unit')
  if (mode === 'mixed') {
    if (recipe.units.some((unit) => unit.effect === 'music')) {
      throw new Error('diy_mixed_does_not_support_music')
    }
    if (recipe.loopType !== 'loop') throw new Error('diy_mixed_must_loop')
  }
  validateBuiltInRecipe(recipe)
}
