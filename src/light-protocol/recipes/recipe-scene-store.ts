// A light with a recipe scene store keeps recipes under a group id and a scene id.

import { isWholeNumberWithin } from '../../domain'

export const DEFAULT_RECIPE_SCENE_ID = 254
export const MAX_USER_RECIPE_SCENES = 79

/** What a light reports for one group of its store; the capacity is the room left in the light. */
export type RecipeSceneSummary = { groupId: number; sceneIds: readonly number[]; capacity: number }

export function assertRecipeSceneId(sceneId: number, allowDefault = true): void {
  const maximum = allowDefault ? DEFAULT_RECIPE_SCENE_ID : DEFAULT_RECIPE_SCENE_ID - 1
  if (!isWholeNumberWithin(sceneId, 1, maximum)) {
    throw new RangeError(`sceneId must be between 1 and ${maximum}`)
  }
}

export function assertRecipeSceneKey(groupId: number, sceneId: number): void {
  if (!isWholeNumberWithin(groupId, 0, 0xffff) || !isWholeNumberWithin(sceneId, 0, 254)) {
    throw new RangeError('Invalid GroupID/SceneID')
  }
}

export function firstAvailableRecipeSceneId(summary: RecipeSceneSummary): number | null {
  if (recipeSceneSummaryIsFull(summary)) return null
  const taken = new Set(summary.sceneIds)
  const highest = summary.groupId === 0 ? 239 : 254
  for (let sceneId = 1; sceneId <= highest; sceneId += 1) if (!taken.has(sceneId)) return sceneId
  return null
}

export function recipeSceneSummaryIsFull(summary: RecipeSceneSummary): boolean {
  return summary.capacity === 0
}
