// The app doesn't use this yet.

import { decodeBuiltInRecipe, RecipeReader } from './recipe-bytes'
import type { BuiltInRecipe } from './recipe-model'

/** What a light reports of the recipe that it runs, and the scene that the recipe came from. */
export type RecipeState =
  | { running: false; sourceSceneId: 0; currentUnit: 0; currentFrame: 0 }
  | { running: true; sourceSceneId: number; currentUnit: number; currentFrame: number; recipe: BuiltInRecipe }

export function decodeRecipeState(bytes: Uint8Array): RecipeState {
  const reader = new RecipeReader(bytes)
  const running = reader.byte()
  const sourceSceneId = reader.byte()
  const currentUnit = reader.byte()
  const currentFrame = reader.byte()
  const recipeLength = reader.uint16()

  if (running === 0) {
    if (bytes.length > 6 || bytes.some((byte) => byte !== 0)) {
      throw new RangeError('Stopped RecipeState must be empty')
    }
    return { running: false, sourceSceneId: 0, currentUnit: 0, currentFrame: 0 }
  }
  if (running !== 1 || sourceSceneId === 255 || recipeLength !== reader.remaining) {
    throw new RangeError('Invalid RecipeState prefix')
  }
  const recipe = decodeBuiltInRecipe(reader.bytes(recipeLength))
  return { running: true, sourceSceneId, currentUnit, currentFrame, recipe }
}
