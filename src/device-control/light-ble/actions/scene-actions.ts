// A built-in scene is a template. The user may run it as it is, or with a speed, a look and colours of their own.

import {
  type RecipeDirection,
  recipeTemplateForBuiltinSceneId,
  SceneDirection,
} from '../../../light-protocol'
import { toRgbw8 } from '../color-conversions'
import { sceneDirectionFromSemantic } from '../session/shows'
import type { LightAction } from './light-action'
import { requireByte, requireColor } from './parameter-checks'

export const applyScene: LightAction<'light.scene.apply'> = async ({
  session,
  deviceId,
  parameters,
  markWriting,
}) => {
  // Throws for an unknown scene before the session is called.
  const scene = requireScene(parameters.sceneId)
  return { observation: await session.applyScene(deviceId, scene, markWriting) }
}

export const setSceneParameters: LightAction<'light.scene.parameters.set'> = async ({
  session,
  deviceId,
  parameters: { sceneId, speed = null, intensity = null, direction = null, colors = [] },
  markWriting,
}) => {
  const scene = requireScene(sceneId)
  // Null means not given and skips the check; 0 is a value like any other and is checked.
  if (speed !== null) requireByte(speed, 'light_scene_speed_invalid')
  if (intensity !== null) requireByte(intensity, 'light_scene_intensity_invalid')
  if (colors.length > 8) throw new Error('light_scene_color_slots_exceeded')
  const customColors = colors.map((color) => toRgbw8(requireColor(color)))
  // Colours alone are enough to count as a change. A request that changes nothing is refused here;
  // running the plain template is what light.scene.apply does.
  if (speed === null && intensity === null && direction === null && customColors.length === 0) {
    throw new Error('light_scene_parameters_empty')
  }

  // What the caller leaves out comes from the template. The fallback applies to null and not to 0,
  // so a requested speed of 0 stays 0.
  const changed = {
    sceneId: scene.sceneId,
    speed: speed ?? scene.speed,
    intensity: intensity ?? scene.intensity,
    direction: sceneDirectionFromSemantic(direction, scene.direction),
    customColors,
  }
  return { observation: await session.applyScene(deviceId, changed, markWriting) }
}

/** The template as a request of its own. */
function requireScene(sceneId: number) {
  // Only the first unit of the recipe supplies the values. An unknown id and a recipe without
  // units both leave unit undefined and end in the same error.
  const [unit] = recipeTemplateForBuiltinSceneId(sceneId)?.recipe.units ?? []
  if (!unit) throw new Error('light_scene_not_found')
  const { speed, intensity, direction } = unit
  return { sceneId, speed, intensity, direction: sceneDirections[direction] }
}

/**
 * Several directions share a number: fromCenter and toCenter both become center, and bidirectional
 * becomes forward. The way back from a number is therefore ambiguous.
 */
const sceneDirections: Readonly<Record<RecipeDirection, number>> = {
  forward: SceneDirection.forward,
  reverse: SceneDirection.reverse,
  pingPong: SceneDirection.bounce,
  fromCenter: SceneDirection.center,
  toCenter: SceneDirection.center,
  bidirectional: SceneDirection.forward,
}
