// Recipes that a light keeps under a group id and a scene id.

import { assertUint16 } from '../bytes'
import type { BuiltInRecipe } from '../recipes/recipe-model'
import { assertRecipeSceneKey, type RecipeSceneSummary } from '../recipes/recipe-scene-store'
import { Qel } from './body'
import { recipeFromNode, recipeNode } from './color-show'
import type { QelInvokeResponse, QelRequest } from './messages'
import { children, field, QelStatusError, type TlvNode, tlv, uint } from './tlv'

/**
 * `as const` keeps the numbers as literal types. `QelSceneRequest` needs them to tell by the
 * command which further members a request has.
 */
export const QelSceneCommand = { add: 0, view: 1, remove: 2, recall: 5, membership: 6 } as const

type SceneKey = { groupId: number; sceneId: number }

export type RecipeScene = SceneKey & { recipe: BuiltInRecipe }

/**
 * An add must bring a recipe and a recall a transition time; view and remove have nothing beyond
 * the two ids.
 */
export type QelSceneRequest = SceneKey &
  (
    | { command: typeof QelSceneCommand.add; recipe: BuiltInRecipe }
    | { command: typeof QelSceneCommand.view | typeof QelSceneCommand.remove }
    | { command: typeof QelSceneCommand.recall; transitionTime: number }
  )

/**
 * Tag 2 has two meanings, the recipe for an add and the transition time for a recall. A request
 * has one command, so at most one of them is written.
 */
export function qelScene(request: QelSceneRequest): QelRequest {
  const fields = [tlv.uint(request.groupId, 0), tlv.uint(request.sceneId, 1)]
  if (request.command === QelSceneCommand.add) fields.push(recipeNode(request.recipe, 2))
  if (request.command === QelSceneCommand.recall) fields.push(tlv.uint(request.transitionTime, 2))
  return { cluster: Qel.scenes, command: request.command, fields: tlv.struct(fields) }
}

export const qelSceneMembership = (groupId: number): QelRequest => ({
  cluster: Qel.scenes,
  command: QelSceneCommand.membership,
  fields: tlv.struct([tlv.uint(groupId, 0)]),
})

/** The answer to a view: status, group, scene and the recipe at tags 0 to 3. */
export function decodeQelScene({ fields }: QelInvokeResponse): RecipeScene {
  // Comes first because a refused view may lack the recipe. Its status should reach the caller,
  // not a complaint about a missing field.
  assertSuccess(fields)
  const groupId = uint(field(fields, 1))
  const sceneId = uint(field(fields, 2))
  assertRecipeSceneKey(groupId, sceneId)
  return { groupId, sceneId, recipe: recipeFromNode(field(fields, 3)) }
}

/** The answer to a membership request: status, room left, group and its scene ids at tags 0 to 3. */
export function decodeQelSceneMembership({ fields }: QelInvokeResponse): RecipeSceneSummary {
  assertSuccess(fields)
  const capacity = uint(field(fields, 1))
  const groupId = uint(field(fields, 2))
  const sceneIds = children(field(fields, 3), 'array').map(uint)
  // Checked apart from the scene ids, because the loop below does nothing for a group without
  // scenes.
  assertUint16('groupId', groupId)
  for (const sceneId of sceneIds) assertRecipeSceneKey(groupId, sceneId)
  return { groupId, sceneIds, capacity }
}

/**
 * This status is a field within the answer, apart from the one for which
 * `decodeQelInvokeResponses` throws. An answer without fields has no such number and fails with
 * "qel_value_invalid:uint", so a bare success isn't enough here.
 */
function assertSuccess(fields: TlvNode | null): void {
  const status = uint(field(fields, 0))
  if (status !== 0) throw new QelStatusError(status)
}
