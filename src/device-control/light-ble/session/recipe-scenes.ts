// Recipes that the strip keeps itself, each under a group id and a scene id.

import type { DeviceObservation } from '../../../domain'
import {
  type BuiltInRecipe,
  decodeQelScene,
  decodeQelSceneMembership,
  field,
  type QelInvokeResponse,
  QelSceneCommand,
  QelStatusError,
  qelScene,
  qelSceneMembership,
  type RecipeScene,
  type RecipeSceneSummary,
  uint,
  validateRecipeForActiveSegments,
} from '../../../light-protocol'
import { readObservation } from './basic-state'
import { requireRecipeSceneStoreCapability, requireSnapshot } from './capability-guards'
import type { LightStripSession } from './light-strip-session'
import { invokeQel } from './qel-requests'
import { readRecipeState } from './shows'

/**
 * Concerns one group, 0 unless the caller names another. Adding and deleting end with this same
 * read, so their callers get the strip's own account of the group.
 */
export async function readRecipeSceneSummary(
  session: LightStripSession,
  groupId = 0,
): Promise<RecipeSceneSummary> {
  // Comes before any request, so a strip without a scene store isn't asked at all.
  requireRecipeSceneStoreCapability(session)
  return decodeQelSceneMembership(await invokeQel(session, qelSceneMembership(groupId)))
}

export async function viewRecipeScene(
  session: LightStripSession,
  sceneId: number,
  groupId = 0,
): Promise<RecipeScene> {
  requireRecipeSceneStoreCapability(session)
  return decodeQelScene(
    await invokeQel(session, qelScene({ command: QelSceneCommand.view, groupId, sceneId })),
  )
}

export async function upsertRecipeScene(
  session: LightStripSession,
  sceneId: number,
  recipe: BuiltInRecipe,
  groupId = 0,
): Promise<RecipeSceneSummary> {
  requireRecipeSceneStoreCapability(session)
  // The recipe is measured against the segments now active, before it is sent. A session without a
  // snapshot fails here too.
  validateRecipeForActiveSegments(recipe, requireSnapshot(session).activeLogicalSegments)
  const scene = { groupId, sceneId, recipe }
  // The answer is examined before the summary is read, so a refused scene ends in an error and not
  // in a summary that lacks it.
  requireSceneAdded(scene, await invokeQel(session, qelScene({ command: QelSceneCommand.add, ...scene })))
  return readRecipeSceneSummary(session, groupId)
}

/** The answer names the scene and says whether there was room for it. */
export function requireSceneAdded(
  { groupId, sceneId }: Pick<RecipeScene, 'groupId' | 'sceneId'>,
  { fields }: QelInvokeResponse,
): void {
  // Field 1 holds the group and field 2 the scene, the order in which they are compared below. For
  // scene 5 of group 0 they must be the unsigned numbers 0 and 5.
  const answered = [field(fields, 1), field(fields, 2)]
  if (!answered.every((node, index) => node?.kind === 'uint' && node.value === [groupId, sceneId][index])) {
    throw new Error('qel_schedule_scene_response')
  }
  // Read after the names, so that the status of some other scene isn't reported as the result of
  // this one.
  const status = uint(field(fields, 0))
  if (status !== 0) throw new QelStatusError(status)
}

export async function recallRecipeScene(
  session: LightStripSession,
  deviceId: string,
  sceneId: number,
  groupId = 0,
  transitionTime = 0,
): Promise<DeviceObservation> {
  // Set before the checks, so the id stays bound even if the recall fails.
  session.deviceId = deviceId
  requireRecipeSceneStoreCapability(session)
  const scene = { groupId, sceneId, transitionTime }
  await invokeQel(session, qelScene({ command: QelSceneCommand.recall, ...scene }))
  // Both reads follow the recall, so the observation returned is taken after the scene was called
  // up. The recipe state comes first and its result isn't passed on.
  await readRecipeState(session)
  return readObservation(session, deviceId)
}

export async function deleteRecipeScene(
  session: LightStripSession,
  sceneId: number,
  groupId = 0,
): Promise<RecipeSceneSummary> {
  requireRecipeSceneStoreCapability(session)
  await invokeQel(session, qelScene({ command: QelSceneCommand.remove, groupId, sceneId }))
  // Read anew from the strip and not reckoned from an earlier summary, which might be out of date.
  return readRecipeSceneSummary(session, groupId)
}
