// The app doesn't use this yet.

// A colour show that the user composed and named: one recipe on the whole strip.

import { BUILTIN_LIGHT_SCENE_IDS, type BuiltInRecipe, recipeTemplateForBuiltinSceneId } from '../recipes'
import { type DiyRecipeMode, validateDiyRecipeMode } from './diy-recipe-mode'
import { decodeRecipeBase64, encodeRecipeBase64 } from './recipe-base64'

export const LIGHT_DIY_RECIPE_SCHEMA_VERSION = 2

export type DiyRecipeProgram = {
  schemaVersion: number
  id: string
  name: string
  mode: DiyRecipeMode
  recipeBase64: string
  createdAt: number
  updatedAt: number
}

export function createDefaultLightDiyRecipeProgram(options: {
  id: string
  name: string
  now?: number
}): DiyRecipeProgram {
  const { id, name, now = Date.now() } = options
  // The lookup can come back empty, and then creation stops with an error instead of building a
  // program without a recipe.
  const template = recipeTemplateForBuiltinSceneId(BUILTIN_LIGHT_SCENE_IDS.rainbow_cycle)
  if (!template) throw new Error('diy_default_recipe_missing')
  return {
    schemaVersion: LIGHT_DIY_RECIPE_SCHEMA_VERSION,
    id,
    name,
    mode: 'simple',
    recipeBase64: encodeRecipeBase64(template.recipe),
    createdAt: now,
    updatedAt: now,
  }
}

export function updateDiyProgramRecipe(
  program: DiyRecipeProgram,
  mode: DiyRecipeMode,
  recipe: BuiltInRecipe,
  now = Date.now(),
): DiyRecipeProgram {
  // Checked before anything is built: a recipe that doesn't fit the mode throws, and the caller
  // still holds the old program, which is never changed in place.
  validateDiyRecipeMode(mode, recipe)
  return { ...program, mode, recipeBase64: encodeRecipeBase64(recipe), updatedAt: now }
}

/** With a new id the program is saved as a new one. */
export function prepareDiyProgramForSave(
  program: DiyRecipeProgram,
  options: { name: string; now?: number; newId?: string },
): DiyRecipeProgram {
  const { now = Date.now(), newId } = options
  const name = options.name.trim()
  if (!name) throw new Error('diy_program_name_required')
  // The order of the spreads matters, as later fields override those of the old program. Without a
  // new id, or with an empty one, the last spread adds nothing, so id and creation time stay and
  // only name and update time change.
  return { ...program, name, updatedAt: now, ...(newId && { id: newId, createdAt: now }) }
}

export function validateDiyRecipeProgram(program: DiyRecipeProgram): void {
  if (!program.id.trim()) throw new Error('diy_program_id_required')
  if (!program.name.trim()) throw new Error('diy_program_name_required')
  // The recipe is dropped here; the call is made for its errors, so schema version, Base64 text
  // and mode are checked by the same path that later reads the recipe.
  recipeForDiyProgram(program)
}

export function recipeForDiyProgram(program: DiyRecipeProgram): BuiltInRecipe {
  // Only the exact version passes, so older and newer programs are both refused before their text
  // is decoded.
  if (program.schemaVersion !== LIGHT_DIY_RECIPE_SCHEMA_VERSION) {
    throw new Error('diy_recipe_schema_unsupported')
  }
  const recipe = decodeRecipeBase64(program.recipeBase64)
  validateDiyRecipeMode(program.mode, recipe)
  return recipe
}
